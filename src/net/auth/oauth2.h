// The user's account at a service that speaks OAuth 2: signing in with the browser, and the tokens. They are stored
// encrypted in a section of the settings.
//
//   LOAuth2Account account(kGoogleSignIn, "YouTubeAuthCache");
//   LResult result = account.Refresh(task, web, scopes);
//   if (result == LResult::Failed) result = account.SignIn(task, web, scopes);
//   if (result == LResult::Done) result = account.Send(task, web, {.url = "https://example.org/videos"}, reply);
//
// Another service is another row of LOAuth2Provider. Scopes are joined with "+".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/text/param_map.h"
#include "corelib/threads/task_context.h"
#include "net/http/client.h"

struct LOAuth2Provider {
    std::string_view name;  // of its host and its client id in the settings, see net/auth/services.h
    std::string_view usualHost, usualClientId, usualClientSecret;
    std::string_view redirectUri;  // registered with the service; answers are assigned to sign-ins by its last word
    std::string_view signInPath;
    std::string_view signInQuery;    // further parameters for this service
    std::string_view tokenPath;      // "": the browser returns the token itself
    const char* opening = nullptr;   // status line while the browser opens
    bool givesRefreshToken = false;  // always; a reply without one is damaged
    bool repeatsScopes = false;      // with each new token, since users may revoke some

    std::string Host() const;  // "" if the user has removed it from the settings
    std::string ClientId() const;
    std::string ClientSecret() const;
};

extern const LOAuth2Provider kGoogleSignIn, kMicrosoftSignIn, kDropboxSignIn, kVimeoSignIn;

class LOAuth2Account {
public:
    LOAuth2Account(const LOAuth2Provider& provider, std::string section)
        : provider_(provider), section_(std::move(section)) {}

    // Signs in with the browser. Failures have been shown to the user.
    LResult SignIn(LTaskContext& task, const LHttpClient& web, const std::string& scopes);

    // Gets a new token without the browser. Failures aren't shown: the user has to sign in again, unless `trouble` says
    // why the service couldn't be reached.
    LResult Refresh(LTaskContext& task, const LHttpClient& web, const std::string& scopes,
                    std::string* trouble = nullptr);

    // Renews a token that is about to expire, if possible.
    LResult KeepFresh(LTaskContext& task, const LHttpClient& web);

    // Sends a request with the user's token. A token that is about to expire, or is refused, is renewed once.
    LResult Send(LTaskContext& task, const LHttpClient& web, const LHttpRequest& request, LHttpReply& reply);
    LResult Download(LTaskContext& task, const LHttpClient& web, const LHttpRequest& request, const std::string& path,
                     LHttpReply& reply);

    bool HasScopes(std::string_view scopes) const;
    std::string AccessToken() const;  // "" when nobody is signed in
    int64_t ExpiresAt() const;        // seconds since 1970
    LHttpHeader AuthorizationHeader() const { return {"Authorization", "Bearer " + AccessToken()}; }

    void SignOut();

private:
    struct Tokens;

    LResult AskInBrowser(LTaskContext& task, const std::string& scopes, LParamMap& answer);
    LResult RequestTokens(LTaskContext& task, const LHttpClient& web, const std::vector<LHttpHeader>& fields,
                          Tokens& tokens, LHttpReply& reply) const;
    LResult RefreshAside(LTaskContext& task, const LHttpClient& web);
    template <class Run>
    LResult RunAuthorized(LTaskContext& task, const LHttpClient& web, LHttpRequest request, LHttpReply& reply, Run run);
    void Store(const Tokens& tokens);
    void AddScopes(std::string_view scopes);

    const LOAuth2Provider& provider_;
    const std::string section_;
};

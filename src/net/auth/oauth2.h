// The user's account at a service that uses OAuth 2: signs in with the browser, and manages the tokens. These are
// stored encrypted in a section of the settings.
//
//   LOAuth2Account account(kGoogleSignIn, "YouTubeAuthCache");
//   LResult result = account.Refresh(task, web, scopes);
//   if (result == LResult::Failed) result = account.SignIn(task, web, scopes);
//   if (result == LResult::Done) result = account.Send(task, web, {.url = "https://example.org/videos"}, reply);
//
// To support another service, add another LOAuth2Provider. Several scopes are joined with "+".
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
    // The prefix of the names under which the settings store the host and the client id, see net/auth/services.h.
    std::string_view name;
    std::string_view usualHost, usualClientId, usualClientSecret;
    // Registered with the service; its last word identifies the sign-in to which an answer belongs.
    std::string_view redirectUri;
    std::string_view signInPath;
    std::string_view signInQuery;   // further parameters that this service needs
    std::string_view tokenPath;     // "" if the browser returns the token itself
    const char* opening = nullptr;  // the status line while the browser opens
    // True if the service always returns a refresh token; a reply without one is then invalid.
    bool givesRefreshToken = false;
    bool repeatsScopes = false;  // true if each reply lists the granted scopes, since users can revoke some of them
    bool wantsScopes = false;    // true if each request for a token must name the scopes and the redirect address
    // What to tell the user if the browser returned no code, if the request for a token failed, and if the reply has
    // none.
    const char* noCode = "Не удалось интерпретировать маркер доступа из ответа сервера.";
    const char* noReply = "Не удалось отправить запрос на авторизацию";
    const char* noToken = "Маркеры не действительны";

    std::string Host() const;  // "" if the user has removed it from the settings
    std::string ClientId() const;
    std::string ClientSecret() const;
};

extern const LOAuth2Provider kGoogleSignIn, kMicrosoftSignIn, kDropboxSignIn, kVimeoSignIn;

class LOAuth2Account {
public:
    LOAuth2Account(const LOAuth2Provider& provider, std::string section)
        : provider_(provider), section_(std::move(section)) {}

    // Signs in with the browser. Shows errors to the user.
    LResult SignIn(LTaskContext& task, const LHttpClient& web, const std::string& scopes);

    // Gets a new token without the browser. Doesn't show errors. After a failure, the user has to sign in again, unless
    // `trouble` tells why the service couldn't be reached.
    LResult Refresh(LTaskContext& task, const LHttpClient& web, const std::string& scopes,
                    std::string* trouble = nullptr);

    // Renews a token that is about to expire, if possible.
    LResult KeepFresh(LTaskContext& task, const LHttpClient& web);

    // Sends a request with the user's token. If the token is about to expire or is refused, it is renewed once.
    LResult Send(LTaskContext& task, const LHttpClient& web, const LHttpRequest& request, LHttpReply& reply);
    LResult Download(LTaskContext& task, const LHttpClient& web, const LHttpRequest& request, const std::string& path,
                     LHttpReply& reply);

    bool HasScopes(std::string_view scopes) const;
    std::string AccessToken() const;  // "" if the user isn't signed in
    int64_t ExpiresAt() const;        // in seconds since 1970
    bool IsFresh() const;             // false if the token expires too soon for a long request
    LHttpHeader AuthorizationHeader() const { return {"Authorization", "Bearer " + AccessToken()}; }

    void SignOut();

private:
    struct Tokens;

    LResult AskInBrowser(LTaskContext& task, const std::string& scopes, LParamMap& answer);
    LResult RequestTokens(LTaskContext& task, const LHttpClient& web, const std::vector<LHttpHeader>& fields,
                          const std::string& scopes, Tokens& tokens, LHttpReply& reply) const;
    LResult RefreshAside(LTaskContext& task, const LHttpClient& web);
    template <class Run>
    LResult RunAuthorized(LTaskContext& task, const LHttpClient& web, LHttpRequest request, LHttpReply& reply, Run run);
    void Store(const Tokens& tokens);
    void AddScopes(std::string_view scopes);

    const LOAuth2Provider& provider_;
    const std::string section_;
};

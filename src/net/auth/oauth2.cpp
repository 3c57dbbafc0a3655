#include "net/auth/oauth2.h"

#include <algorithm>
#include <ctime>
#include <random>

#include "corelib/crypto/base64.h"
#include "corelib/parsers/json.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "net/auth/redirect.h"
#include "net/auth/services.h"
#include "platform/desktop.h"

namespace {

constexpr char kAccessToken[] = "AccessToken", kRefreshToken[] = "RefreshToken", kExpires[] = "AccessTokenExpires",
               kScopes[] = "Scopes";
constexpr int64_t kYear = 31'557'600;  // in seconds; used if the service doesn't tell when a token expires
constexpr int64_t kSpareTime = 1'200;  // in seconds; a token must be valid at least this long when a request starts
constexpr int kReplyTimeout = 120'000;
constexpr int kUnauthorized = 401;

constexpr char kNotSignedIn[] = "Не удалось авторизовать приложение.";

// Returns a random text. The service returns it with its answer, which proves that the answer belongs to this sign-in.
std::string MakeState() {
    std::random_device random;
    return FormatString("%08x%08x%08x%08x", random(), random(), random(), random());
}

std::vector<std::string_view> SplitScopes(std::string_view text) {
    std::vector<std::string_view> scopes;
    while (!text.empty()) {
        if (const std::string_view scope = TakeUntil(text, "+ "); !scope.empty()) scopes.push_back(scope);
        if (!text.empty()) text.remove_prefix(1);
    }
    return scopes;
}

bool Contains(const std::vector<std::string_view>& all, std::string_view scope) {
    return std::ranges::find(all, scope) != all.end();
}

// Returns "googleauth" for "tessaly.morvane:googleauth".
std::string RedirectWord(std::string_view uri) { return std::string(uri.substr(uri.find_last_of(":/") + 1)); }

std::string BuildJson(const std::vector<LHttpHeader>& fields) {
    std::string json;
    for (const auto& [name, value] : fields)
        AppendFormat(json, json.empty() ? "{\"%J\":\"%J\"" : ",\"%J\":\"%J\"", name, value);
    return json + "}";
}

}  // namespace

const LOAuth2Provider kGoogleSignIn = {
    .name = "Google",
    .usualHost = "accounts.google.com",
    .usualClientId = "802736159420-k3q8v1m6x2c9b4n7z5h0j3f8t6r1w4y2.apps.googleusercontent.com",
    .redirectUri = "tessaly.morvane:googleauth",
    .signInPath = "/o/oauth2/auth",
    .signInQuery = "&include_granted_scopes=true",
    .tokenPath = "/o/oauth2/token",
    .givesRefreshToken = true,
    .repeatsScopes = true,
};
const LOAuth2Provider kMicrosoftSignIn = {
    .name = "Microsoft",
    .usualHost = "login.microsoftonline.com",
    .usualClientId = "9e4b7c21-3f58-4d60-a9c2-5b8e17d04f36",
    .redirectUri = "tessaly.morvane://msauth",
    .signInPath = "/consumers/oauth2/v2.0/authorize",
    .signInQuery = "&response_mode=query",
    .tokenPath = "/consumers/oauth2/v2.0/token",
    .opening = "Ожидание авторизации от Microsoft...",
    .wantsScopes = true,
    .noCode = "Не удалось обработать ответный токен запроса авторизации.",
    .noReply = "Не удалось запросить маркер доступа.",
    .noToken = "Не удалось интерпретировать маркер доступа из ответа сервера.",
};
const LOAuth2Provider kDropboxSignIn = {
    .name = "Dropbox",
    .usualHost = "www.dropbox.com",
    .usualClientId = "r4t8y2u6i0o3p7a",
    .redirectUri = "tessaly.morvane:dropboxauth",
    .signInPath = "/oauth2/authorize",
};
const LOAuth2Provider kVimeoSignIn = {
    .name = "Vimeo",
    .usualHost = "api.vimeo.com",
    .usualClientId = "a1c3e5f7092b4d6f8a0c2e4f6b8d0a2c4e6f8b0d",
    .usualClientSecret =
        "Zq3Xv8Lm2Np7Rt5WhK9jF4dS6gA1sD0fG7hJ2kL5zX8cV3bN6mQ1wE4rT9yU0iO2"
        "pA5sD8fG3hJ7kL1zX4cV9bN2mQ6wE0rT8yU3iO5pA1sD7fG9hJ4kL6zX2cV0bN5m",
    .redirectUri = "tessaly.morvane://vimeoauth",
    .signInPath = "/oauth/authorize",
    .tokenPath = "/oauth/access_token",
};

std::string LOAuth2Provider::Host() const { return ReadServiceHost(std::string(name) + "SignIn", usualHost); }

std::string LOAuth2Provider::ClientId() const {
    return ReadServiceCredential(std::string(name) + "ClientId", usualClientId);
}

std::string LOAuth2Provider::ClientSecret() const {
    if (usualClientSecret.empty()) return {};
    return ReadServiceCredential(std::string(name) + "ClientSecret", usualClientSecret);
}

struct LOAuth2Account::Tokens {
    std::string access, refresh, scopes;
    int64_t expiresAt = 0;
};

LResult LOAuth2Account::SignIn(LTaskContext& task, const LHttpClient& web, const std::string& scopes) {
    LParamMap answer;
    LResult result = AskInBrowser(task, scopes, answer);
    if (result != LResult::Done) return result;

    Tokens tokens{.access = answer.GetString("access_token"), .expiresAt = time(nullptr) + kYear};
    if (!provider_.tokenPath.empty()) {
        task.SetStatusLine("Запрос маркера доступа");
        const std::vector<LHttpHeader> fields = {{"grant_type", "authorization_code"},
                                                 {"code", answer.GetString("code")},
                                                 {"redirect_uri", std::string(provider_.redirectUri)}};
        LHttpReply reply;
        result = RequestTokens(task, web, fields, scopes, tokens, reply);
        std::string error = FormatString("%s\n%s", provider_.noReply, reply.error);
        const bool isDamaged = tokens.access.empty() || (provider_.givesRefreshToken && tokens.refresh.empty());
        if (result == LResult::Done && isDamaged) {
            error = provider_.noToken;
            result = LResult::Failed;
        }
        if (result == LResult::Failed) task.SetStatus(error);
        if (result != LResult::Done) return result;
    }
    DeleteSecureSetting(section_, kRefreshToken);  // the old token may belong to another account
    Store(tokens);
    AddScopes(scopes);
    return LResult::Done;
}

// Waits for the service's answer. Answers with a different state don't come from the service, and are ignored.
LResult LOAuth2Account::AskInBrowser(LTaskContext& task, const std::string& scopes, LParamMap& answer) {
    const std::string host = provider_.Host(), clientId = provider_.ClientId();
    if (host.empty() || clientId.empty()) {
        task.SetStatus(FormatString("Вход в %s не настроен: в настройках нет адреса сервиса или ключа программы.",
                                    provider_.name));
        return LResult::Failed;
    }
    const std::string state = MakeState();
    std::string page = FormatString("https://%s%s?client_id=%U&redirect_uri=%U&response_type=%s&state=%s%s", host,
                                    provider_.signInPath, clientId, provider_.redirectUri,
                                    provider_.tokenPath.empty() ? "token" : "code", state, provider_.signInQuery);
    if (!scopes.empty()) page += "&scope=" + scopes;

    if (provider_.opening) task.SetStatusLine(provider_.opening);
    LRedirectWaiter waiter(RedirectWord(provider_.redirectUri));
    if (!platform::openUrl(page)) {
        task.SetStatus(kNotSignedIn);
        return LResult::Failed;
    }
    do {
        std::string address;
        const LResult result = waiter.Wait(task, address);
        if (result == LResult::Failed) task.SetStatus(kNotSignedIn);
        if (result != LResult::Done) return result;
        std::string_view query = address;
        query.remove_prefix(std::min(query.find_first_of("?#") + 1, query.size()));
        answer = LParamMap(query.substr(0, query.find('#')));
    } while (answer.GetString("state") != state);

    if (answer.GetString("error") == "access_denied") return LResult::Cancelled;  // the user has refused access
    if (!answer.GetString(provider_.tokenPath.empty() ? "access_token" : "code").empty()) return LResult::Done;
    task.SetStatus(provider_.noCode);
    return LResult::Failed;
}

LResult LOAuth2Account::RequestTokens(LTaskContext& task, const LHttpClient& web,
                                      const std::vector<LHttpHeader>& fields, const std::string& scopes, Tokens& tokens,
                                      LHttpReply& reply) const {
    const std::string secret = provider_.ClientSecret();
    LHttpRequest request{.method = "POST",
                         .url = FormatString("https://%s%s", provider_.Host(), provider_.tokenPath),
                         .replyTimeoutMs = kReplyTimeout};
    if (secret.empty()) {
        request.headers = {{"Content-Type", "application/x-www-form-urlencoded"}};
        request.body = BuildForm(fields) + FormatString("&client_id=%U", provider_.ClientId());
        if (provider_.wantsScopes) AppendFormat(request.body, "&scope=%U", ReplaceChar(scopes, '+', ' '));
    } else {
        const std::string credentials = Base64Encode(provider_.ClientId() + ":" + secret, kBase64OneLine);
        request.headers = {{"Content-Type", "application/json"}, {"Authorization", "basic " + credentials}};
        request.body = BuildJson(fields);
    }
    const LResult result = web.Send(task, request, reply);
    if (result != LResult::Done) return result;
    LJsonValue json;
    json.ParseQuietly(reply.body);
    const int64_t seconds = ParseInt64(json["expires_in"].Text());  // some services send it as a text
    tokens = {.access = json["access_token"].Text(),
              .refresh = json["refresh_token"].Text(),
              .scopes = json["scope"].Text(),
              .expiresAt = time(nullptr) + (seconds > 0 ? std::min(seconds, kYear) : kYear)};
    return task.ShouldStop() ? LResult::Cancelled : LResult::Done;
}

LResult LOAuth2Account::Refresh(LTaskContext& task, const LHttpClient& web, const std::string& scopes,
                                std::string* trouble) {
    if (trouble) trouble->clear();
    const std::string refreshToken = ReadEncipheredSetting(section_, kRefreshToken);
    if (!HasScopes(scopes) || refreshToken.empty()) return LResult::Failed;
    task.SetStatusLine("Получение маркера доступа...");
    Tokens tokens;
    LHttpReply reply;
    std::vector<LHttpHeader> fields = {{"grant_type", "refresh_token"}, {"refresh_token", refreshToken}};
    if (provider_.wantsScopes) fields.push_back({"redirect_uri", std::string(provider_.redirectUri)});
    const std::string wanted = scopes.empty() ? ReadSetting(section_, kScopes) : scopes;
    const LResult result = RequestTokens(task, web, fields, wanted, tokens, reply);
    if (trouble && result == LResult::Failed && reply.MaySucceedLater()) *trouble = reply.error;
    if (result != LResult::Done) return result;
    const std::vector<std::string_view> granted = SplitScopes(tokens.scopes);
    const auto isGranted = [&](std::string_view scope) {
        return std::ranges::any_of(granted, [&](std::string_view part) { return scope.starts_with(part); });
    };
    const bool isEnough = !provider_.repeatsScopes || std::ranges::all_of(SplitScopes(scopes), isGranted);
    if (tokens.access.empty() || !isEnough) return LResult::Failed;
    Store(tokens);
    return LResult::Done;
}

LResult LOAuth2Account::KeepFresh(LTaskContext& task, const LHttpClient& web) {
    return IsFresh() ? LResult::Done : RefreshAside(task, web);
}

// Renews the token without changing the title and the progress of the current task.
LResult LOAuth2Account::RefreshAside(LTaskContext& task, const LHttpClient& web) {
    LQuietTaskContext quiet(task);
    LRangeTaskContext step(quiet, 0, 0);
    return Refresh(step, web, {});
}

template <class Run>
LResult LOAuth2Account::RunAuthorized(LTaskContext& task, const LHttpClient& web, LHttpRequest request,
                                      LHttpReply& reply, Run run) {
    if (KeepFresh(task, web) == LResult::Cancelled) return LResult::Cancelled;
    if (AccessToken().empty()) {
        reply = {.error = kNotSignedIn};
        return LResult::Failed;
    }
    request.headers.push_back(AuthorizationHeader());
    const LResult result = run(request);
    if (result != LResult::Failed || reply.status != kUnauthorized) return result;
    if (const LResult renewal = RefreshAside(task, web); renewal != LResult::Done) {
        return renewal == LResult::Cancelled ? renewal : result;
    }
    request.headers.back() = AuthorizationHeader();
    return run(request);
}

LResult LOAuth2Account::Send(LTaskContext& task, const LHttpClient& web, const LHttpRequest& request,
                             LHttpReply& reply) {
    return RunAuthorized(task, web, request, reply,
                         [&](const LHttpRequest& authorized) { return web.Send(task, authorized, reply); });
}

LResult LOAuth2Account::Download(LTaskContext& task, const LHttpClient& web, const LHttpRequest& request,
                                 const std::string& path, LHttpReply& reply) {
    return RunAuthorized(task, web, request, reply,
                         [&](const LHttpRequest& authorized) { return web.Download(task, authorized, path, reply); });
}

bool LOAuth2Account::HasScopes(std::string_view scopes) const {
    const std::string stored = ReadSetting(section_, kScopes);
    const std::vector<std::string_view> granted = SplitScopes(stored);
    return std::ranges::all_of(SplitScopes(scopes), [&](std::string_view scope) { return Contains(granted, scope); });
}

void LOAuth2Account::AddScopes(std::string_view scopes) {
    std::string all = ReadSetting(section_, kScopes);
    for (const std::string_view scope : SplitScopes(scopes)) {
        if (!Contains(SplitScopes(all), scope)) AppendFormat(all, all.empty() ? "%s" : "+%s", scope);
    }
    if (!all.empty()) WriteSetting(section_, kScopes, all);
}

std::string LOAuth2Account::AccessToken() const { return ReadEncipheredSetting(section_, kAccessToken); }
int64_t LOAuth2Account::ExpiresAt() const { return ReadSettingNumber(section_, kExpires, 0); }
bool LOAuth2Account::IsFresh() const { return ExpiresAt() - time(nullptr) >= kSpareTime; }

void LOAuth2Account::Store(const Tokens& tokens) {
    WriteEncipheredSetting(section_, kAccessToken, tokens.access);
    WriteSettingNumber(section_, kExpires, tokens.expiresAt);
    if (!tokens.refresh.empty())
        // Without a new refresh token, the old one remains valid.
        WriteEncipheredSetting(section_, kRefreshToken, tokens.refresh);
}

void LOAuth2Account::SignOut() { DeleteSettingSection(section_); }

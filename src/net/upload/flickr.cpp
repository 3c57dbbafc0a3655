#include "net/upload/flickr.h"

#include <algorithm>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/parsers/xml.h"
#include "corelib/text/format.h"
#include "corelib/text/param_map.h"
#include "corelib/text/strings.h"
#include "corelib/threads/failure.h"
#include "net/auth/oauth1.h"
#include "net/auth/redirect.h"
#include "net/auth/services.h"
#include "net/http/multipart.h"
#include "platform/desktop.h"

namespace {

constexpr char kRedirectWord[] = "flickrauth";
constexpr int kReplyTimeout = 1'200'000;
constexpr int kUnknownAccount = 98;

constexpr char kNoToken[] = "Не удалось получить токен авторизации.", kNotUploaded[] = "Загрузка не сработала.";

std::string Site() { return "https://" + ReadServiceHost("FlickrSite", "www.flickr.com"); }

OAuthCredentials Program() {
    return {.consumerKey = ReadServiceCredential("FlickrApiKey", "7d2f9a41c8e06b35d1a9f4c72e80b6d3"),
            .consumerSecret = ReadServiceCredential("FlickrSecret", "e5b19c07f3a28d64")};
}

// Performs one step of signing in. The answer has the form of a query.
LResult Ask(LTaskContext& task, const LHttpClient& web, const OAuthCredentials& credentials, const std::string& what,
            LParamMap& answer) {
    const std::string url = Site() + "/services/oauth/" + what;
    LHttpReply reply;
    const LResult result =
        web.Send(task, {.url = url, .headers = {OAuthAuthorizationHeader(credentials, "GET", url)}}, reply);
    answer = LParamMap(reply.body);
    return result == LResult::Failed ? Fail(task, FormatString("%s\n%s", kNoToken, reply.error)) : result;
}

// Asks the user for permission in the browser. Answers with a different token don't come from the service, and are
// ignored.
LResult AskUser(LTaskContext& task, const std::string& token, std::string& verifier) {
    LRedirectWaiter waiter(kRedirectWord);
    if (!platform::openUrl(Site() + FormatString("/services/oauth/authorize?oauth_token=%U&perms=write", token))) {
        return Fail(task, "Не удалось авторизовать приложение.");
    }
    LParamMap answer;
    do {
        std::string address;
        const LResult result = waiter.Wait(task, address);
        if (result == LResult::Failed) return Fail(task, "Не удалось авторизовать приложение.");
        if (result != LResult::Done) return result;
        answer = LParamMap(address.substr(std::min(address.find('?') + 1, address.size())));
    } while (answer.GetString("oauth_token") != token);
    verifier = answer.GetString("oauth_verifier");
    if (verifier.empty()) return Fail(task, "Не удалось интерпретировать маркер доступа из ответа сервера.");
    return LResult::Done;
}

const char* DescribeFailure(LHttpStep step) {
    switch (step) {
        case LHttpStep::Connecting: return "Не удается подключиться к Flickr";
        case LHttpStep::Sending: return "Не удается отправить запрос к Flickr";
        case LHttpStep::SendingFile: return "Не удается отправить файл на Flickr";
        case LHttpStep::Receiving: return kNotUploaded;
    }
    return "";
}

std::vector<LHttpHeader> DescribeUpload(const LFlickrUploadRequest& request, const std::string& apiKey,
                                        const std::string& token, bool isPhoto) {
    std::vector<LHttpHeader> fields = {{"api_key", apiKey}, {"auth_token", token}};
    const auto addText = [&](const char* name, const std::string& value) {
        if (!value.empty()) fields.push_back({name, value});
    };
    const auto addNumber = [&](const char* name, int value) { fields.push_back({name, FormatString("%d", value)}); };
    addText("title", request.title);
    addText("description", request.description);
    addText("tags", request.tags);
    addNumber("content_type", isPhoto ? 1 : 3);
    addNumber("is_public", request.isPublic);
    addNumber("is_friend", request.forFriends);
    addNumber("is_family", request.forFamily);
    addNumber("hidden", request.hidden ? 2 : 1);
    addNumber("safety_level", request.safety);
    addNumber("async", 0);
    return fields;
}

}  // namespace

LResult LFlickrAuth::Authorize(LTaskContext& task, const LHttpClient& web) {
    *this = {};
    OAuthCredentials credentials = Program();
    if (credentials.consumerKey.empty() || credentials.consumerSecret.empty()) {
        return Fail(task, "Неверный API ключ для Flickr");
    }
    LParamMap answer;
    LResult result = Ask(task, web, credentials,
                         FormatString("request_token?oauth_callback=%U%s", kSignInScheme, kRedirectWord), answer);
    if (result != LResult::Done) return result;
    credentials.token = answer.GetString("oauth_token");
    credentials.tokenSecret = answer.GetString("oauth_token_secret");
    if (credentials.token.empty() || credentials.tokenSecret.empty()) {
        return Fail(task, "Не удалось обработать ответный токен запроса авторизации.");
    }
    std::string verifier;
    result = AskUser(task, credentials.token, verifier);
    if (result != LResult::Done) return result;
    result = Ask(task, web, credentials, FormatString("access_token?oauth_verifier=%U", verifier), answer);
    if (result != LResult::Done) return result;
    const LFlickrAuth account{.token = answer.GetString("oauth_token"),
                              .tokenSecret = answer.GetString("oauth_token_secret"),
                              .userId = answer.GetString("user_nsid")};
    if (!account.IsSignedIn()) return Fail(task, "Не удалось обработать ответный токен авторизации на доступ.");
    *this = account;
    return result;
}

LResult FlickrUpload(LTaskContext& task, const LHttpClient& web, LFlickrAuth& account,
                     const LFlickrUploadRequest& request, std::string& page) {
    page.clear();
    const std::string extension = PathExtension(request.path);
    const bool isPhoto = EqualNoCase(extension, ".jpg") || EqualNoCase(extension, ".png");
    task.SetStatusLine(isPhoto ? "Загрузка изображения на сервер Flickr" : "Загрузка видео на сервер Flickr");
    OAuthCredentials credentials = Program();
    credentials.token = account.token;
    credentials.tokenSecret = account.tokenSecret;
    if (credentials.consumerKey.empty() || credentials.consumerSecret.empty()) {
        return Fail(task, "Неверный API ключ для Flickr");
    }
    if (!account.IsSignedIn()) return Fail(task, "Неверный маркер авторизации");
    LFile file;
    if (!file.Open(request.path, LFile::Read) || file.Size() == 0) return Fail(task, "Неверный файл");

    const std::string url = "https://" + ReadServiceHost("FlickrUpload", "up.flickr.com") + "/services/upload/";
    const std::vector<LHttpHeader> fields =
        DescribeUpload(request, credentials.consumerKey, credentials.token, isPhoto);
    LHttpRequest upload{.method = "POST",
                        .url = url,
                        .headers = {OAuthAuthorizationHeader(credentials, "POST", url, fields)},
                        .replyTimeoutMs = kReplyTimeout,
                        .lines = {.connecting = "Отправка запроса на загрузку...",
                                  .receiving = "Получение ответа",
                                  .file = "Идет загрузка..."}};
    SetMultipartBody(upload, fields,
                     {.field = "photo",
                      .path = request.path,
                      .name = GetFileName(request.path),
                      .contentType = "image/" + extension.substr(std::min<size_t>(1, extension.size()))});
    LHttpReply reply;
    const LResult result = web.Send(task, upload, reply);
    if (result == LResult::Cancelled) return result;
    if (result == LResult::Done && reply.Header("Content-Length") == "0") return result;

    std::string photo;
    int error = 0;
    if (result == LResult::Done && ReadFlickrReply(reply.body, "photoid", photo, error)) {
        if (!photo.empty()) page = Site() + FormatString("/photos/%U/%U", account.userId, photo);
        return result;
    }
    if (result == LResult::Failed) return Fail(task, FormatString("%s\n%s", DescribeFailure(reply.step), reply.error));
    if (error == kUnknownAccount) account = {};
    return Fail(task, error ? GetFlickrErrorText(error) : kNotUploaded);
}

bool ReadFlickrReply(std::string_view reply, std::string_view element, std::string& text, int& error) {
    text.clear();
    error = 0;
    LXmlNode document;
    document.ParseChildren(reply);
    const LXmlNode* const answer = document.FindChild("rsp");
    if (!answer) return false;
    if (answer->attributes.GetString("stat") != "ok") {
        if (const LXmlNode* const refusal = answer->FindChild("err")) error = refusal->attributes.GetInt("code");
        return false;
    }
    const LXmlNode* const found = answer->FindChild(element);
    if (found && !found->children.empty()) text = found->children.front().text;
    return true;
}

const char* GetFlickrErrorText(int code) {
    switch (code) {
        case 2: return "Никаких фотографий не указано";
        case 3: return "Общая ошибка при загрузке";
        case 4: return "Размер файла был равен нулю";
        case 5: return "Незнакомый тип файла";
        case 6: return "Пользователь превысил загрузочный лимит";
        case 96: return "Неверная подпись";
        case 97: return "Отсутствует подпись";
        case kUnknownAccount: return "Не удалось войти / неверный маркер авторизации";
        case 99: return "Пользователь не вошел / недостаточный доступ";
        case 100: return "Неверный API ключ";
        case 105: return "Сервис временно недоступен";
        case 108: return "Неверный frob";
        case 111: return "Формат не найден";
        case 112: return "Метод не найден";
        case 114: return "Неверный SOAP-конверт";
        case 115: return "Неверный вызов метода XML-RPC";
        case 116: return "Обнаружена неверная гиперссылка";
        default: return "Неизвестная ошибка";
    }
}

// Accesses files at OneDrive with version 1.0 of Microsoft Graph.
#include <algorithm>
#include <utility>

#include "corelib/files/path.h"
#include "corelib/parsers/json.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/threads/task_context.h"
#include "net/auth/oauth2.h"
#include "net/auth/services.h"
#include "net/cloud/storage.h"
#include "net/mail/address.h"
#include "net/upload/resumable_upload.h"

namespace {

constexpr int kReplyTimeout = 120'000;
constexpr int kUnauthorized = 401, kForbidden = 403, kNotFound = 404;

constexpr char kScopes[] = "https://graph.microsoft.com/user.read+https://graph.microsoft.com/files.readwrite";

std::string ApiUrl(const std::string& path) {
    return "https://" + ReadServiceHost("MicrosoftGraph", "graph.microsoft.com") + "/v1.0/me" + path;
}

// Returns the address of a file or folder, or of an operation on it.
std::string ItemUrl(const std::string& path, const std::string& action = {}) {
    if (path.empty() || path == "/") return ApiUrl("/drive/root" + action);
    const std::string full = path.front() == '/' ? path : "/" + path;
    return ApiUrl(FormatString(action.empty() ? "/drive/root:%U" : "/drive/root:%U:%s", full, action));
}

// Returns the token for the next page of a list, still escaped, or "" at the end of the list.
std::string ReadSkipToken(std::string_view link) {
    link.remove_prefix(std::min(link.find('?'), link.size()));
    while (!link.empty()) {
        link.remove_prefix(1);
        std::string_view parameter = TakeUntil(link, "&");
        const std::string_view name = TakeUntil(parameter, "=");
        const bool isToken = EqualNoCase(name, "$skipToken") || EqualNoCase(name, "%24skipToken");
        if (isToken && parameter.size() > 1) return std::string(parameter.substr(1));
    }
    return {};
}

class Session : public LUploadPolicy {
public:
    explicit Session(std::string url) : url_(std::move(url)) { mostTries = 11; }

    uint64_t PartSize() const override { return 3'276'800; }  // the service requires a multiple of 327,680

    LHttpRequest PartRequest(const LUploadPart& part) override {
        return {.method = "PUT",
                .url = url_,
                .headers = {{"Content-Range", part.ContentRange()}},
                .replyTimeoutMs = kReplyTimeout};
    }

    std::optional<uint64_t> ReceivedBytes(const LHttpReply& reply) override {
        LJsonValue json;
        json.ParseQuietly(reply.body);
        const std::string missing = json["nextExpectedRanges"][size_t(0)].Text();  // for example "3276800-"
        if (missing.empty()) return {};
        return static_cast<uint64_t>(std::max<int64_t>(ParseInt64(missing), 0));
    }

    std::optional<LHttpRequest> StateRequest() override { return LHttpRequest{.url = url_}; }

private:
    const std::string url_;
};

class LOneDriveStorage : public LCloudStorage {
public:
    using LCloudStorage::LCloudStorage;

    // Signing in

    void SignOut() override { account_.SignOut(); }

    // If there is no refresh token, the current access token is tested.
    LResult CheckAuthorization(LTaskContext& task, LCloudAccess& access, LCloudScope) override {
        task.SetStatusLine("Обновление маркера доступа");
        access = LCloudAccess::Granted;
        std::string trouble;
        const LResult renewal = account_.Refresh(task, web_, kScopes, &trouble);
        if (renewal != LResult::Failed) return renewal;
        access = LCloudAccess::Refused;
        if (!trouble.empty()) {
            error_ = trouble;
            return Fail(renewal, "Не удалось запросить маркер доступа.");
        }
        access = LCloudAccess::SignInNeeded;
        if (!account_.IsFresh()) return LResult::Failed;
        LHttpReply reply;
        const LResult result = account_.Send(task, web_, {.url = ApiUrl("")}, reply);
        error_ = reply.error;
        if (result == LResult::Done) access = LCloudAccess::Granted;
        if (result == LResult::Failed && reply.status != kUnauthorized && reply.status != kForbidden) {
            access = LCloudAccess::Refused;
        }
        return result;
    }

    LResult Authorize(LTaskContext& task, LCloudScope) override {
        error_.clear();
        return account_.SignIn(task, web_, kScopes);
    }

    // Files

    LResult UploadFile(LTaskContext& task, const std::string& remote, const std::string& local,
                       const LCloudUpload& options) override {
        task.SetStatusLine(GetFileName(remote));
        LShareTaskContext opening(task, 0, 0.1), sending(task, 0.1, 0.9);
        error_.clear();
        if (!FileExists(local)) return Fail(LResult::Failed, "Не удалось открыть локальный файл.");
        LJsonValue session;
        LResult result =
            Call(opening,
                 {.method = "POST",
                  .url = ItemUrl(remote, "/createUploadSession"),
                  .headers = {{"Content-Type", "application/json"}},
                  .body = options.overwrites ? "" : "{\"item\":{\"@microsoft.graph.conflictBehavior\":\"fail\"}}",
                  .replyTimeoutMs = kReplyTimeout},
                 session);
        if (result != LResult::Done) return Fail(result, "Не удалось инициировать загрузку.");
        const std::string url = session["uploadUrl"].Text();
        if (!url.starts_with("https://")) return Fail(LResult::Failed, "Не удалось интерпретировать URL загрузки.");

        Session policy(url);
        LHttpReply reply;
        result = UploadInParts(sending, web_, local, policy, reply);
        error_ = reply.error;
        LJsonValue item;
        item.ParseQuietly(reply.body);
        const std::string link = item["webUrl"].Text();
        if (result == LResult::Done && link.empty()) result = LResult::Failed;
        if (result == LResult::Done && options.link) *options.link = link;
        return Fail(result, "Не удалось загрузить содержимое файла.");
    }

    LResult DownloadFile(LTaskContext& task, const RemoteEntry& file, const std::string& local,
                         const std::string&) override {
        task.SetStatusLine(file.name);
        const LHttpRequest request{.url = ItemUrl(file.path, "/content"), .largestReply = file.LargestDownload()};
        LHttpReply reply;
        const LResult result = account_.Download(task, web_, request, local, reply);
        error_ = reply.error;
        return Fail(result, "Не удалось скачать файл.");
    }

    LResult DeleteFile(LTaskContext& task, const std::string& path) override {
        task.SetStatusLine("Удаление файла");
        LJsonValue reply;
        return Call(task, {.method = "DELETE", .url = ItemUrl(path)}, reply);
    }

    LResult RemoteFileExists(LTaskContext& task, const std::string& path, bool& exists) override {
        task.SetStatusLine("Проверка существования файла");
        LJsonValue item;
        const LResult result = Call(task, {.url = ItemUrl(path)}, item);
        exists = result == LResult::Done && !item["folder"].Exists();
        return result == LResult::Failed && status_ == kNotFound ? LResult::Done : result;
    }

    LResult ListFolder(LTaskContext& task, const std::string& path, Entries& entries) override {
        entries.clear();
        const LBusyTask busy(task);
        const std::string url = ItemUrl(path, "/children");
        Entries found;
        std::string skipToken;
        for (;;) {
            task.SetStatusLine("Загрузка списка файлов");
            LJsonValue page;
            const LResult result =
                Call(task, {.url = skipToken.empty() ? url : url + "?$skipToken=" + skipToken}, page);
            // The root doesn't exist until the drive is used for the first time.
            if (path == "/" && page["error"]["code"].Text() == "itemNotFound") break;
            if (result != LResult::Done) return Fail(result, "Не удалось скачать список файлов.");

            task.SetStatusLine("Чтение списка файлов");
            for (const LJsonValue& item : page["value"]) {
                const std::string name = item["name"].Text();
                const bool isFolder = item["folder"].Exists();
                if (name.empty() || (!isFolder && !item["size"].Exists())) continue;
                const int64_t size = std::max<int64_t>(item["size"].Integer(), 0);
                found.emplace_back(name, JoinPath(path, name), isFolder, static_cast<uint64_t>(size), "");
            }
            const std::string next = page["@odata.nextLink"].Text();
            const std::string last = std::exchange(skipToken, ReadSkipToken(next));
            if (page["value"].Exists() && next.empty()) break;
            if (skipToken.empty() || skipToken == last) {
                return Fail(LResult::Failed, "Не удалось интерпретировать список файлов.");
            }
        }
        entries = std::move(found);
        return LResult::Done;
    }

    LResult ShareFolder(LTaskContext& task, const std::string& path, const std::string& email,
                        const std::string& message, LFolderAccess access) override {
        error_.clear();
        if (!IsValidEmailAddress(email))
            return Fail(LResult::Failed, "Неверный электронный адрес назначения: " + email);
        task.SetStatusLine(FormatString("Поделиться папкой \"%s\" на \"%s\"", FileTitle(path), email));
        LJsonValue reply;
        const LResult result =
            Call(task,
                 {.method = "POST",
                  .url = ItemUrl(path, "/invite"),
                  .headers = {{"Content-Type", "application/json"}},
                  .body = FormatString("{\"recipients\":[{\"email\":\"%J\"}],\"message\":\"%J\",\"requireSignIn\":true,"
                                       "\"sendInvitation\":true,\"roles\":[\"%s\"]}",
                                       email, message, access == LFolderAccess::Viewer ? "read" : "write"),
                  .replyTimeoutMs = kReplyTimeout},
                 reply);
        return Fail(result, "Не удалось поделиться папкой.");
    }

private:
    LResult Call(LTaskContext& task, const LHttpRequest& request, LJsonValue& reply) {
        LHttpReply answer;
        const LResult result = account_.Send(task, web_, request, answer);
        reply.ParseQuietly(answer.body);
        error_ = result == LResult::Failed ? reply["error"]["message"].Text() : "";
        if (error_.empty()) error_ = answer.error;
        status_ = answer.status;
        return result;
    }

    // Puts the failed operation before the reason.
    LResult Fail(LResult result, const std::string& message) {
        if (result == LResult::Failed) error_ = error_.empty() ? message : message + "\n" + error_;
        return result;
    }

    int status_ = 0;  // the status of the last reply
    LOAuth2Account account_{kMicrosoftSignIn, "MicrosoftAuth"};
};

}  // namespace

std::unique_ptr<LCloudStorage> MakeOneDriveStorage(const LHttpClient& web) {
    return std::make_unique<LOneDriveStorage>(web);
}

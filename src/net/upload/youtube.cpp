#include "net/upload/youtube.h"

#include <algorithm>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/parsers/json.h"
#include "corelib/parsers/xml.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "corelib/threads/failure.h"
#include "corelib/threads/task_context.h"
#include "net/auth/oauth2.h"
#include "net/auth/services.h"
#include "net/upload/resumable_upload.h"
#include "platform/desktop.h"

namespace {

constexpr char kScopes[] =
    "https://www.googleapis.com/auth/youtube.readonly+https://www.googleapis.com/auth/youtube.upload";
constexpr int kReplyTimeout = 1'200'000;
constexpr uint32_t kPollPause = 1'000;
constexpr int kMostUnclearStates = 60;  // successive replies without a clear state
constexpr int kCategoryTries = 4;

constexpr char kNoStatus[] = "Не удалось получить статус обработки от YouTube.";

LOAuth2Account& Account() {
    static LOAuth2Account account(kGoogleSignIn, "YouTubeAuthCache");
    return account;
}

std::string ApiUrl(const std::string& path) {
    return "https://" + ReadServiceHost("GoogleApi", "www.googleapis.com") + path;
}

std::string ApiKey() { return ReadServiceCredential("YouTubeApiKey", "AIzaQm7RkT2xVw9-Lp4Zc8Hn_Jd6Bf3Gs5Ye1Ua"); }

std::string Escape(std::string_view text) {
    std::string escaped;
    AppendXmlEscaped(escaped, text);
    return escaped;
}

std::string DescribeVideo(const YouTubeUploadRequest& request) {
    std::string tags;
    for (LCsvReader tag(request.tags); !tag.AtEnd(); tag.NextField()) {
        AppendFormat(tags, tags.empty() ? "\"%J\"" : ",\"%J\"", Escape(tag.Field()));
    }
    const char* const privacy = request.privacy == YouTubePrivacy::Private    ? "private"
                                : request.privacy == YouTubePrivacy::Unlisted ? "unlisted"
                                                                              : "public";
    const std::string category =
        request.categoryId.empty() ? "" : FormatString(",\"categoryId\":\"%J\"", request.categoryId);
    return FormatString(
        "{\"snippet\":{\"title\":\"%J\",\"description\":\"%J\",\"tags\":[%s]%s},\"status\":{\"privacyStatus\":\"%s\"}}",
        Escape(request.title), Escape(request.description), tags, category, privacy);
}

class VideoUpload : public LUploadPolicy {
public:
    VideoUpload(LTaskContext& task, const LHttpClient& web, std::string url)
        : task_(task), web_(web), url_(std::move(url)) {}

    LHttpRequest PartRequest(const LUploadPart& part) override {
        fileSize_ = part.fileSize;
        LHttpRequest request = Request();
        request.headers.push_back({"Content-Type", "video/*"});
        if (part.offset > 0) request.headers.push_back({"Content-Range", part.ContentRange()});
        return request;
    }

    std::optional<uint64_t> ReceivedBytes(const LHttpReply& reply) override {
        constexpr int kIncomplete = 308;
        if (reply.status != kIncomplete) return {};
        const std::string range = reply.Header("Range");  // for example "bytes=0-999"; missing if nothing was received
        const size_t last = range.find('-') + 1;
        return last == 0 ? 0 : static_cast<uint64_t>(std::max<int64_t>(ParseInt64(range.substr(last)), -1) + 1);
    }

    std::optional<LHttpRequest> StateRequest() override {
        LHttpRequest request = Request();
        request.headers.push_back({"Content-Range", FormatString("bytes */%d", fileSize_)});
        return request;
    }

private:
    LHttpRequest Request() {
        (void)Account().KeepFresh(task_, web_);
        return {.method = "POST",
                .url = url_,
                .headers = {Account().AuthorizationHeader()},
                .replyTimeoutMs = kReplyTimeout};
    }

    LTaskContext& task_;
    const LHttpClient& web_;
    const std::string url_;
    uint64_t fileSize_ = 0;
};

// Registers the video. The service returns the address for the upload.
LResult BeginUpload(LTaskContext& task, const LHttpClient& web, const YouTubeUploadRequest& request,
                    std::string& address) {
    task.SetStatusLine("Начало процесса загрузки...");
    LFile video;
    if (!video.Open(request.path, LFile::Read)) {
        return Fail(task, FormatString("Не удалось прочитать файл \"%s\".", request.path));
    }
    LHttpReply reply;
    const LResult result =
        Account().Send(task, web,
                       {.method = "POST",
                        .url = ApiUrl("/upload/youtube/v3/videos?uploadType=resumable&part=snippet,status"),
                        .headers = {{"Content-Type", "application/json; charset=UTF-8"},
                                    {"X-Upload-Content-Length", FormatString("%d", video.Size())},
                                    {"X-Upload-Content-Type", "video/*"}},
                        .body = DescribeVideo(request),
                        .lines = {.connecting = "Подключение к YouTube.",
                                  .sending = "Отправление запроса для загрузки.",
                                  .receiving = "Получение ответа от YouTube."}},
                       reply);
    if (result == LResult::Cancelled) return result;
    address = reply.Header("Location");
    if (result == LResult::Done && address.starts_with("https://")) return result;

    std::string message = "Не удалось начать загрузку на YouTube.";
    LJsonValue json;
    json.ParseQuietly(reply.body);
    const std::string reason = json["error"]["errors"][size_t(0)]["reason"].Text();
    if (!reason.empty()) {
        message += "\n\nКод ошибки: " + reason;
    } else if (!reply.error.empty()) {
        message += "\n" + reply.error;
    }
    return Fail(task, message);
}

enum class Progress { Wait, Unclear, Done, Failed };

// Reads how far the processing of the video is. If it was rejected, `message` receives the reason.
Progress ReadProgress(LTaskContext& task, const LJsonValue& video, std::string& message) {
    const std::string processing = video["processingDetails"]["processingStatus"].Text();
    if (processing == "processing") {
        const LJsonValue parts = video["processingDetails"]["processingProgress"];
        const double total = ParseDecimal(parts["partsTotal"].Text()),  // the service returns these numbers as texts
            processed = ParseDecimal(parts["partsProcessed"].Text());
        if (total > 0) task.SetProgress(std::clamp(processed / total, 0.0, 0.95));
        return Progress::Wait;
    }
    const bool isBroken = processing == "failed" || processing == "terminated";
    if (processing != "succeeded" && !isBroken) return Progress::Unclear;

    task.SetProgress(0.98);
    const LJsonValue status = video["status"];
    const std::string upload = status["uploadStatus"].Text(), failure = status["failureReason"].Text(),
                      rejection = status["rejectionReason"].Text();
    if (upload == "failed" && !failure.empty()) message = "Загрузка видео не сработала. Причина сбоя: " + failure;
    if (upload == "rejected" && !rejection.empty()) {
        message = "Видео было отвергнуто со стороны YouTube. Причина отказа: " + rejection;
    }
    if (isBroken || upload == "failed" || upload == "rejected" || upload == "deleted") return Progress::Failed;
    return upload == "processed" || upload == "uploaded" ? Progress::Done : Progress::Unclear;
}

// The service already has the video. Uploading it again would make a second one, so this fails only if the service
// can't use it, and not if the user stops waiting or the state remains unknown.
LResult WaitForProcessing(LTaskContext& task, const LHttpClient& web, const std::string& id, const std::string& page) {
    task.SetStatusLine("YouTube обрабатывает видео...");
    task.SetStatusLine("", 1);
    task.SetProgress(0);
    LQuietTaskContext quiet(task);
    const std::string url =
        ApiUrl(FormatString("/youtube/v3/videos?part=status,processingDetails&id=%U&key=%U", id, ApiKey()));
    bool wasSeen = false;
    for (int unclear = 0; unclear < kMostUnclearStates; ++unclear) {
        LHttpReply reply;
        const LResult result = Account().Send(quiet, web, {.url = url}, reply);
        if (result == LResult::Cancelled) break;
        LJsonValue json;
        json.ParseQuietly(reply.body);
        const LJsonValue videos = json["items"];
        if (result == LResult::Done ? !videos.Exists() : !reply.MaySucceedLater()) break;
        if (videos.Size() > 0) {
            std::string message = kNoStatus;
            const Progress progress = ReadProgress(task, videos[size_t(0)], message);
            if (progress == Progress::Done) return LResult::Done;
            if (progress == Progress::Failed) return Fail(task, message);
            if (progress == Progress::Wait) {
                unclear = 0;
                wasSeen = true;
            }
        } else if (result == LResult::Done && wasSeen) {
            return Fail(task,
                        "Обработка YouTube не удалась. Пожалуйста, проверьте страницу видео для более подробной "
                        "информации: " +
                            page);
        }
        if (task.Sleep(kPollPause)) break;
    }
    return LResult::Done;
}

}  // namespace

// Signing in

LResult YouTubeSignIn(LTaskContext& task, const LHttpClient& web) {
    task.SetStatusLine("Авторизация");
    LShareTaskContext signIn(task, 0, 0.8), check(task, 0.8, 0.2);
    LResult result = Account().SignIn(signIn, web, kScopes);
    if (result != LResult::Done) return result;
    std::string error;
    result = YouTubeCheckChannel(check, web, error);
    return result == LResult::Failed ? Fail(task, error) : result;
}

LResult YouTubeRefreshToken(LTaskContext& task, const LHttpClient& web, std::string& trouble) {
    return Account().Refresh(task, web, kScopes, &trouble);
}

LResult YouTubeCheckChannel(LTaskContext& task, const LHttpClient& web, std::string& error) {
    task.SetStatusLine("Проверка канала YouTube");
    LHttpReply reply;
    const LResult result = Account().Send(
        task, web, {.url = ApiUrl(FormatString("/youtube/v3/channels?part=status&mine=true&key=%U", ApiKey()))}, reply);
    error = reply.error;
    if (result != LResult::Done) return result;
    LJsonValue json;
    json.ParseQuietly(reply.body);
    if (json["items"][size_t(0)]["status"]["isLinked"].Boolean()) return result;
    error =
        "В вашем аккаунте YouTube нет каналов для загрузки. Вам необходимо создать его перед загрузкой любых видео.";
    const std::string help = ReadServiceHost("GoogleHelp", "support.google.com");
    if (!help.empty()) platform::openUrl("https://" + help + "/youtube/answer/1646861");
    return LResult::Failed;
}

bool IsSignedInToYouTube() { return !Account().AccessToken().empty(); }
void YouTubeSignOut() { Account().SignOut(); }

// Videos

LResult YouTubeUploadVideo(LTaskContext& task, const LHttpClient& web, const YouTubeUploadRequest& request,
                           std::string& page) {
    page.clear();
    std::string address;
    LResult result = BeginUpload(task, web, request, address);
    if (result != LResult::Done) return result;

    task.SetStatusLine("Загрузка видео...");
    task.SetStatusLine("", 1);
    VideoUpload upload(task, web, address);
    LHttpReply reply;
    result = UploadInParts(task, web, request.path, upload, reply);
    if (result == LResult::Failed) return Fail(task, reply.error);
    if (result != LResult::Done) return result;
    LJsonValue json;
    json.ParseQuietly(reply.body);
    const std::string id = json["id"].Text();
    if (id.empty()) return Fail(task, kNoStatus);
    page = FormatString("https://%s/watch?v=%U", ReadServiceHost("YouTubeSite", "www.youtube.com"), id);
    return WaitForProcessing(task, web, id, page);
}

size_t YouTubeEscapedLength(std::string_view text) { return Escape(text).size(); }

LResult ListYouTubeCategories(LTaskContext& task, const LHttpClient& web, std::vector<YouTubeCategory>& categories) {
    const std::string url =
        ApiUrl(FormatString("/youtube/v3/videoCategories?part=snippet&regionCode=RU&hl=ru&key=%U", ApiKey()));
    for (int tries = 0; tries < kCategoryTries; ++tries) {
        LHttpReply reply;
        if (web.Send(task, {.url = url}, reply) == LResult::Cancelled) return LResult::Cancelled;
        LJsonValue json;
        json.ParseQuietly(reply.body);
        if (!json["items"].Exists()) continue;
        categories.clear();
        for (const LJsonValue& item : json["items"]) {
            const std::string id = item["id"].Text(), title = item["snippet"]["title"].Text();
            if (id.empty() || title.empty() || !item["snippet"]["assignable"].Boolean()) continue;
            categories.push_back({id, title});
        }
        return LResult::Done;
    }
    return LResult::Failed;
}

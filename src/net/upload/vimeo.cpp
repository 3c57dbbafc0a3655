#include "net/upload/vimeo.h"

#include <algorithm>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/parsers/json.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/threads/failure.h"
#include "net/auth/oauth2.h"
#include "net/auth/services.h"
#include "net/upload/resumable_upload.h"

namespace {

LOAuth2Account& Account() {
    static LOAuth2Account account(kVimeoSignIn, "VimeoAuth");
    return account;
}

std::string ApiUrl(const char* path) { return "https://" + ReadServiceHost("VimeoApi", "api.vimeo.com") + path; }

std::string DescribeVideo(const LVimeoUploadRequest& request, uint64_t size) {
    std::string video = FormatString("{\"upload\":{\"approach\":\"tus\",\"size\":%d}", size);
    const bool hasPassword = request.privacy == VimeoPrivacy::Password && !request.password.empty();
    if (!request.title.empty()) AppendFormat(video, ",\"name\":\"%J\"", request.title);
    if (!request.description.empty()) AppendFormat(video, ",\"description\":\"%J\"", request.description);
    if (hasPassword) AppendFormat(video, ",\"password\":\"%J\"", request.password);
    const char* const view = hasPassword                                 ? "password"
                             : request.privacy == VimeoPrivacy::Contacts ? "contacts"
                             : request.privacy == VimeoPrivacy::Nobody   ? "nobody"
                                                                         : "anybody";
    return video + FormatString(",\"privacy\":{\"view\":\"%s\"}}", view);
}

// Implements version 1.0 of the "tus" protocol.
class VideoUpload : public LUploadPolicy {
public:
    explicit VideoUpload(std::string url) : url_(std::move(url)) {}

    uint64_t PartSize() const override { return 512 << 20; }

    LHttpRequest PartRequest(const LUploadPart& part) override {
        return {.method = "PATCH",
                .url = url_,
                .headers = {{"Tus-Resumable", "1.0.0"},
                            {"Upload-Offset", FormatString("%d", part.offset)},
                            {"Content-Type", "application/offset+octet-stream"}},
                .lines = {.file = "Процесс загрузки: %d кб из %d кб", .fileLine = 0}};
    }

    std::optional<uint64_t> ReceivedBytes(const LHttpReply& reply) override {
        const std::string offset = reply.Header("Upload-Offset");
        if (offset.empty()) return {};
        return static_cast<uint64_t>(std::max<int64_t>(ParseInt64(offset), 0));
    }

    std::optional<LHttpRequest> StateRequest() override {
        return LHttpRequest{.method = "HEAD", .url = url_, .headers = {{"Tus-Resumable", "1.0.0"}}};
    }

private:
    const std::string url_;
};

}  // namespace

LResult VimeoSignIn(LTaskContext& task, const LHttpClient& web) { return Account().SignIn(task, web, "upload"); }

LResult VimeoVerifyToken(LTaskContext& task, const LHttpClient& web, std::string& trouble) {
    trouble.clear();
    if (!IsSignedInToVimeo()) return LResult::Failed;
    LHttpReply reply;
    const LResult result = Account().Send(task, web, {.url = ApiUrl("/oauth/verify")}, reply);
    if (result == LResult::Failed && reply.MaySucceedLater()) trouble = reply.error;
    return result;
}

bool IsSignedInToVimeo() { return !Account().AccessToken().empty(); }
void VimeoSignOut() { Account().SignOut(); }

LResult VimeoUploadFile(LTaskContext& task, const LHttpClient& web, const LVimeoUploadRequest& request,
                        std::string& page) {
    page.clear();
    LFile file;
    if (!file.Open(request.path, LFile::Read)) {
        return Fail(task, FormatString("Не удалось прочитать файл \"%s\".", request.path));
    }
    LHttpReply reply;
    LResult result = Account().Send(
        task, web,
        {.method = "POST",
         .url = ApiUrl("/me/videos"),
         .headers = {{"Content-Type", "application/json"}, {"Accept", "application/vnd.vimeo.*+json;version=3.4"}},
         .body = DescribeVideo(request, file.Size())},
        reply);
    if (result == LResult::Cancelled) return result;
    LJsonValue video;
    video.ParseQuietly(reply.body);
    const std::string link = video["upload"]["upload_link"].Text(), id = GetFileName(video["uri"].Text());
    if (result == LResult::Failed || !link.starts_with("https://")) {
        const std::string reason = video["error"].Text();
        return Fail(task, "Vimeo не принимает видео.\n" + (reason.empty() ? reply.error : reason));
    }

    VideoUpload upload(link);
    result = UploadInParts(task, web, request.path, upload, reply);
    if (result == LResult::Failed) return Fail(task, reply.error);
    if (result == LResult::Done && !id.empty()) {
        page = FormatString("https://%s/%U", ReadServiceHost("VimeoSite", "vimeo.com"), id);
    }
    return result;
}

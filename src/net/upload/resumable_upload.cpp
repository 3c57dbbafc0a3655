#include "net/upload/resumable_upload.h"

#include <algorithm>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "corelib/threads/task_context.h"

namespace {

class Upload {
public:
    Upload(LTaskContext& task, const LHttpClient& web, LUploadPolicy& policy, LHttpReply& reply)
        : task_(task), web_(web), policy_(policy), reply_(reply) {}

    LResult Run(const std::string& path, uint64_t fileSize) {
        LUploadPart part{.fileSize = fileSize};
        uint64_t farthest = 0;  // the most bytes received so far; a server may also lose data
        for (int tries = 0; tries < policy_.mostTries;) {
            part.size = std::min(policy_.PartSize(), fileSize - part.offset);
            std::optional<uint64_t> received;
            const LResult result = SendPart(path, part, received);
            // The server may refuse the last part although it has received everything. In this case the end of the file
            // is sent again.
            if (result != LResult::Done || (received == fileSize && reply_.Succeeded())) return result;
            part.offset = received.value_or(part.offset);
            if (part.offset > fileSize) break;
            if (part.offset > farthest) {
                farthest = part.offset;
                tries = 0;
            } else if (++tries < policy_.mostTries && task_.Sleep(policy_.pauseMs)) {
                return LResult::Cancelled;
            }
        }
        if (reply_.error.empty()) reply_.error = "Сервер не принимает файл.";
        return LResult::Failed;
    }

private:
    // If the result is Done but `received` is empty, the part has to be sent again.
    LResult SendPart(const std::string& path, const LUploadPart& part, std::optional<uint64_t>& received) {
        const double fileSize = std::max(static_cast<double>(part.fileSize), 1.0);
        LShareTaskContext task(task_, static_cast<double>(part.offset) / fileSize,
                               static_cast<double>(part.size) / fileSize);
        LHttpRequest request = policy_.PartRequest(part);
        request.file = {path, part.offset, part.size};
        const LResult result = web_.Send(task, request, reply_);
        if (result == LResult::Cancelled) return result;
        const std::optional<uint64_t> told = reply_.status ? policy_.ReceivedBytes(reply_) : std::nullopt;
        if (told || reply_.Succeeded()) {
            received = told.value_or(part.offset + part.size);
            return LResult::Done;
        }
        if (!reply_.MaySucceedLater()) return LResult::Failed;
        task_.SetStatusLine("Сервер не отвечает. Повторная попытка...", request.lines.fileLine);
        return AskState(part, received);
    }

    LResult AskState(const LUploadPart& part, std::optional<uint64_t>& received) {
        const std::optional<LHttpRequest> request = policy_.StateRequest();
        if (!request) return LResult::Done;
        LQuietTaskContext task(task_);
        LHttpReply state;
        if (web_.Send(task, *request, state) == LResult::Cancelled) return LResult::Cancelled;
        const std::optional<uint64_t> told = state.status ? policy_.ReceivedBytes(state) : std::nullopt;
        if (told || state.Succeeded()) {
            // If the state has no size, the upload is complete, and only its reply was lost.
            received = told.value_or(part.fileSize);
            reply_ = std::move(state);
        }
        return LResult::Done;
    }

    LTaskContext& task_;
    const LHttpClient& web_;
    LUploadPolicy& policy_;
    LHttpReply& reply_;
};

}  // namespace

std::string LUploadPart::ContentRange() const {
    if (size == 0) return FormatString("bytes */%d", fileSize);
    return FormatString("bytes %d-%d/%d", offset, offset + size - 1, fileSize);
}

LResult UploadInParts(LTaskContext& task, const LHttpClient& web, const std::string& path, LUploadPolicy& policy,
                      LHttpReply& reply) {
    LFile file;
    if (!file.Open(path, LFile::Read)) {
        reply = {.error = FormatString("Не удалось прочитать файл \"%s\".", path)};
        return LResult::Failed;
    }
    return Upload(task, web, policy, reply).Run(path, file.Size());
}

// Sends large files in parts, and continues after interrupted connections. Each service has a policy, which builds the
// requests for the parts, and reads from the replies how much the server has received.
//
//   class TusUpload : public LUploadPolicy {
//       LHttpRequest PartRequest(const LUploadPart& part) override {
//           return {.method = "PATCH", .url = link, .headers = {{"Upload-Offset", FormatString("%d", part.offset)}}};
//       }
//       std::optional<uint64_t> ReceivedBytes(const LHttpReply& reply) override {
//           return ParseUploadOffset(reply.Header("Upload-Offset"));
//       }
//       std::optional<LHttpRequest> StateRequest() override { return LHttpRequest{.method = "HEAD", .url = link}; }
//   };
//   LResult result = UploadInParts(task, web, video, policy, reply);
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "net/http/client.h"

struct LUploadPart {
    uint64_t offset, size;
    uint64_t fileSize;

    bool IsLast() const { return offset + size == fileSize; }
    std::string ContentRange() const;  // for example "bytes 0-99/1000", the form that most services expect
};

class LUploadPolicy {
public:
    virtual ~LUploadPolicy() = default;

    virtual uint64_t PartSize() const { return UINT64_MAX; }  // the last part may be shorter

    virtual LHttpRequest PartRequest(const LUploadPart& part) = 0;  // without the body, which UploadInParts adds

    // Returns the number of bytes that the server has received according to this reply, which may also be an error.
    // Returns nothing if the reply doesn't tell; if the request has succeeded, everything sent then counts as received.
    virtual std::optional<uint64_t> ReceivedBytes(const LHttpReply& /*reply*/) { return {}; }

    // Returns a request that asks how much the server has received, for use after an interruption. If it returns
    // nothing, the whole part is sent again.
    virtual std::optional<LHttpRequest> StateRequest() { return {}; }

    int mostTries = 3;         // the most successive tries without progress
    uint32_t pauseMs = 1'000;  // the pause between two tries
};

// `reply` receives the server's last reply: the one to the last part, or the one that ended the upload.
LResult UploadInParts(LTaskContext& task, const LHttpClient& web, const std::string& path, LUploadPolicy& policy,
                      LHttpReply& reply);

// Sends large files in parts, and resumes after broken connections. A policy for each service builds the request for a
// part, and finds out how much the server has received.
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
    std::string ContentRange() const;  // "bytes 0-99/1000", as most services want it
};

class LUploadPolicy {
public:
    virtual ~LUploadPolicy() = default;

    virtual uint64_t PartSize() const { return UINT64_MAX; }  // of all parts but the last

    virtual LHttpRequest PartRequest(const LUploadPart& part) = 0;  // its body is added

    // The number of bytes that the server has according to this reply, also if it is an error. Nothing: the reply
    // doesn't say it; then a success means that everything sent has arrived.
    virtual std::optional<uint64_t> ReceivedBytes(const LHttpReply& /*reply*/) { return {}; }

    // A request for how much the server has, after a part was interrupted. Nothing: the whole part is sent again.
    virtual std::optional<LHttpRequest> StateRequest() { return {}; }

    int mostTries = 3;         // in a row without progress
    uint32_t pauseMs = 1'000;  // before the next one
};

// `reply` receives the last reply: the one to the last part, or the one that ended the upload.
LResult UploadInParts(LTaskContext& task, const LHttpClient& web, const std::string& path, LUploadPolicy& policy,
                      LHttpReply& reply);

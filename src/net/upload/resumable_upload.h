// Sends large files in parts. When a connection breaks, it goes on where the server stopped. Each service has a policy:
// what the request for a part looks like, and how the server tells what it has.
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
//   LResult result = UploadInParts(task, web, film, policy, reply);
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

    // How much of the file the server has by this reply, whatever its status. None: it doesn't tell; then a success
    // means all that was sent.
    virtual std::optional<uint64_t> ReceivedBytes(const LHttpReply& /*reply*/) { return {}; }

    // Asks a server that may have got only a piece of a part. None: it can't be asked, and gets the part again.
    virtual std::optional<LHttpRequest> StateRequest() { return {}; }

    int mostTries = 3;         // in a row that bring nothing
    uint32_t pauseMs = 1'000;  // before the next one
};

// `reply` is the last one: of the request that brought the end of the file, or of the one that ended the upload.
LResult UploadInParts(LTaskContext& task, const LHttpClient& web, const std::string& path, LUploadPolicy& policy,
                      LHttpReply& reply);

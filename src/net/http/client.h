// The program's web client, used for all downloads, uploads and services. Each call opens a connection, sends one
// request, reads the whole reply, and follows redirects.
//
//   const LHttpClient web;
//   LHttpReply reply;
//   LResult result = web.Send(task, {.url = "https://example.org/list", .headers = {{"Accept", "text/csv"}}}, reply);
//   result = web.Download(task, {.url = "https://example.org/a.zip"}, path, reply);
//
// The result is Done if the server has answered with a 2xx status and the reply is complete, and Cancelled if the task
// was stopped. Otherwise it is Failed, and `reply.error` contains a message for the user; if the server has refused the
// request, `reply` also contains its status and text. Calls block, and can be made on any thread.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

struct LHttpHeader {
    std::string name, value;
};

// A part of a file that is sent as the body of a request. The file isn't loaded as a whole.
struct LHttpFilePart {
    static constexpr uint64_t kToEnd = UINT64_MAX;

    std::string path;
    uint64_t offset = 0;
    uint64_t size = kToEnd;
};

enum class LHttpStep { Connecting, Sending, SendingFile, Receiving };

// What the task shows during a long request, on line 1. Null keeps the current text.
struct LHttpStatusLines {
    const char* connecting = nullptr;
    const char* sending = nullptr;
    const char* receiving = nullptr;
    // Shown while a file is sent; may have places for the kilobytes sent so far and in all. Null shows the usual text.
    const char* file = nullptr;
    unsigned fileLine = 1;
};

struct LHttpRequest {
    std::string method = "GET";
    std::string url;  // "http://" or "https://", including the query
    std::vector<LHttpHeader> headers = {};
    std::string body = {};
    LHttpFilePart file = {};              // if it has a path, this part of a file follows `body`
    std::string bodyEnd = {};             // sent after the file
    int replyTimeoutMs = 180'000;         // how long to wait for the server's answer
    uint64_t largestReply = 200'000'000;  // in bytes; a longer body counts as a failure
    LHttpStatusLines lines = {};
};

struct LHttpReply {
    int status = 0;  // 0 if the server hasn't answered
    std::vector<LHttpHeader> headers;
    std::string body;
    std::string error;                       // a message for the user
    LHttpStep step = LHttpStep::Connecting;  // the last step that has begun

    bool Succeeded() const { return status >= 200 && status < 300; }
    bool MaySucceedLater() const;                     // true if the failure may be temporary
    std::string Header(std::string_view name) const;  // "" if the header is missing; upper and lower case don't matter
};

// Builds an "application/x-www-form-urlencoded" body or query from names and values.
std::string BuildForm(const std::vector<LHttpHeader>& fields);

class LHttpClient {
public:
    LResult Send(LTaskContext& task, const LHttpRequest& request, LHttpReply& reply) const;

    // Writes the reply's body into a file. An existing file is replaced only when the download is complete; after a
    // failure it is unchanged.
    LResult Download(LTaskContext& task, const LHttpRequest& request, const std::string& path, LHttpReply& reply) const;

    // Timeouts in milliseconds.
    int connectTimeout = 60'000;  // applies to the connection, and again to the TLS handshake
    int stallTimeout = 60'000;    // the longest time in which the server sends or takes less than 64 KB
};

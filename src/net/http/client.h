// The program's web client, used by all downloads, uploads and services. Each call makes one connection, sends one
// request, reads the whole reply and follows redirects.
//
//   const LHttpClient web;
//   LHttpReply reply;
//   LResult result = web.Send(task, {.url = "https://example.org/list", .headers = {{"Accept", "text/csv"}}}, reply);
//   result = web.Download(task, {.url = "https://example.org/a.zip"}, path, reply);
//
// Done: the server has answered with a status of 2xx, and all of the reply is there. Cancelled: by the task. Failed:
// everything else; `reply.error` tells the user why, and when the server refused, the status and its text stand in the
// reply. Calls block, on any thread; they share nothing.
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

// A part of a file as the body of a request. It is read piece by piece.
struct LHttpFilePart {
    static constexpr uint64_t kToEnd = UINT64_MAX;

    std::string path;
    uint64_t offset = 0;
    uint64_t size = kToEnd;
};

enum class LHttpStep { Connecting, Sending, SendingFile, Receiving };

// Status lines for long requests.
struct LHttpStatusLines {
    const char* connecting = nullptr;  // for line 1; null: unchanged
    const char* sending = nullptr;
    const char* receiving = nullptr;
    const char* file = "Загрузка файла... [%d из %d кб]";  // counts the whole file, also if only a part is sent
    int fileLine = 0;
};

struct LHttpRequest {
    std::string method = "GET";
    std::string url;  // "http://" or "https://", with its query
    std::vector<LHttpHeader> headers = {};
    std::string body = {};
    LHttpFilePart file = {};       // more of the body, when it has a path
    std::string bodyEnd = {};      // what follows the file
    int replyTimeoutMs = 180'000;  // how long the server may take to answer
    LHttpStatusLines lines = {};
};

struct LHttpReply {
    int status = 0;  // 0: no answer
    std::vector<LHttpHeader> headers;
    std::string body;                        // at most 200,000,000 bytes
    std::string error;                       // a sentence for the user
    LHttpStep step = LHttpStep::Connecting;  // the last step that was begun

    bool Succeeded() const { return status >= 200 && status < 300; }
    bool MaySucceedLater() const;                     // the failure may be temporary
    std::string Header(std::string_view name) const;  // "" if it is missing; the case of `name` doesn't matter
};

// An "application/x-www-form-urlencoded" body or query: pairs of name and value.
std::string BuildForm(const std::vector<LHttpHeader>& fields);

class LHttpClient {
public:
    LResult Send(LTaskContext& task, const LHttpRequest& request, LHttpReply& reply) const;

    // The body goes into a file, which is replaced at the end; until then, and after any failure, the old one stays.
    LResult Download(LTaskContext& task, const LHttpRequest& request, const std::string& path, LHttpReply& reply) const;

    // In milliseconds.
    int connectTimeout = 60'000;  // for the connection, and again for making it secure
    int stallTimeout = 60'000;    // the longest time without any data
};

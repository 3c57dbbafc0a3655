#include "net/http/fetch.h"

#include "corelib/text/strings.h"
#include "net/http/client.h"

LResult FetchUrlText(LTaskContext& task, const std::string& url, std::string& text, size_t maxBytes, int timeoutMs) {
    LHttpClient web;
    web.connectTimeout = web.stallTimeout = timeoutMs;
    LHttpReply reply;
    const LResult result = web.Send(task, {.url = url, .replyTimeoutMs = timeoutMs}, reply);
    text = result == LResult::Done ? std::string(CutText(reply.body, maxBytes)) : std::string();
    return result;
}

/*
 * Fetches the start of a text, allowing one byte more than wanted so that a longer body can be
 * recognised.
 */
#include "net/http/fetch.h"

#include "corelib/text/strings.h"
#include "net/http/client.h"

LResult FetchUrlText(LTaskContext& task, const std::string& url, std::string& text, size_t maxBytes, int timeoutMs) {
    LHttpClient web;
    web.connectTimeout = web.stallTimeout = timeoutMs;
    const LHttpRequest request{.url = url, .replyTimeoutMs = timeoutMs, .largestReply = maxBytes + 1};
    LHttpReply reply;
    LResult result = web.Send(task, request, reply);
    // Once more than maxBytes have arrived, the wanted part is complete, whatever made the
    // transfer fail.
    if (result == LResult::Failed && reply.Succeeded() && reply.body.size() > maxBytes) result = LResult::Done;
    text = result == LResult::Done ? std::string(CutText(reply.body, maxBytes)) : std::string();
    return result;
}

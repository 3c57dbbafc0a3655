// Reads the reply to a request. Supports all ways in which a server can indicate the length of the body.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "net/http/client.h"
#include "net/transport/secure_socket.h"

class LReplyReader {
public:
    LReplyReader(LTaskContext& task, LSecureSocket& socket, LHttpReply& reply, int stallTimeout)
        : task_(task), socket_(socket), reply_(reply), stallTimeout_(stallTimeout) {}

    // These read the status and the headers, which must begin within `timeoutMs`. ReadFinalHead skips interim replies
    // (1xx).
    LResult ReadHead(int timeoutMs);
    LResult ReadFinalHead(int timeoutMs);
    bool IsFinal() const { return reply_.status >= 200; }

    // Passes the body to `take` in pieces. If `take` returns false, reading fails.
    using Take = std::function<bool(std::string_view piece)>;
    LResult ReadBody(bool isReplyToHead, const Take& take);

private:
    LResult ReadStatusLine(int timeoutMs);
    LResult ReadHeaders();
    LResult ReadLengthOfBody();
    LResult ReadChunks(const Take& take);
    LResult ReadTrailer();
    LResult Pass(uint64_t bytes, const Take& take);
    LResult PassToEnd(const Take& take);
    LResult ReceivePiece(size_t most, const Take& take, size_t& count);
    LResult FailUnclear();

    LTaskContext& task_;
    LSecureSocket& socket_;
    LHttpReply& reply_;
    const int stallTimeout_;

    std::optional<uint64_t> length_;  // the length of the body; empty if it ends with the connection
    bool isChunked_ = false;
    uint64_t received_ = 0;
    std::string block_;
};

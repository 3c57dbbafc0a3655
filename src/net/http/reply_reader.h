// Reads the reply to a request. Supports all ways in which a server can indicate the length of the body. The socket
// limits the time, and this class the size of everything but the body, so that an endless reply ends as a failure.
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
    LReplyReader(LTaskContext& task, LSecureSocket& socket, LHttpReply& reply)
        : task_(task), socket_(socket), reply_(reply) {}

    // These read the status and the headers. ReadFinalHead skips interim replies (1xx).
    LResult ReadHead();
    LResult ReadFinalHead();
    bool IsFinal() const { return reply_.status >= 200; }

    // Passes the body to `take` in pieces. If `take` returns false, reading fails.
    using Take = std::function<bool(std::string_view piece)>;
    LResult ReadBody(bool isReplyToHead, const Take& take);

private:
    LResult ReadStatusLine();
    LResult ReadHeaders();
    LResult ReadLengthOfBody();
    LResult ReadChunks(const Take& take);
    LResult ReadTrailer();
    LResult ReceiveLine(std::string& line);
    LResult Pass(uint64_t bytes, const Take& take);
    LResult PassToEnd(const Take& take);
    LResult ReceivePiece(size_t most, const Take& take, size_t& count);
    LResult FailUnclear();

    LTaskContext& task_;
    LSecureSocket& socket_;
    LHttpReply& reply_;

    std::optional<uint64_t> length_;  // the length of the body; empty if it ends with the connection
    bool isChunked_ = false;
    uint64_t received_ = 0;  // bytes of the body
    uint64_t lines_ = 0;     // bytes of everything else
    std::string block_;
};

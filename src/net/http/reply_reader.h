// Reads the reply to a request from a connection, for all ways in which its length may be given.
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

    // Reads status and headers. They must begin within `timeoutMs`; interim replies (1xx) are skipped.
    LResult ReadHead(int timeoutMs);
    LResult ReadFinalHead(int timeoutMs);
    bool IsFinal() const { return reply_.status >= 200; }

    // Passes the body piece by piece to `take`. If that returns false, reading fails.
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

    std::optional<uint64_t> length_;  // of the body; nothing: it ends with the connection
    bool isChunked_ = false;
    uint64_t received_ = 0;
    std::string block_;
};

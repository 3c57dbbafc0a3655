// A connection to a server, on which TLS can be started at any time. The server's certificate is always checked.
//
//   LSecureSocket socket;
//   LResult result = socket.ConnectSecure(task, "example.org", 60'000);
//   if (result == LResult::Done) result = socket.SendAll(task, "QUIT\r\n");
//
// Stopping the task interrupts all of these functions. Times are in milliseconds. After a failure, Error returns a
// message for the user.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/os/descriptor.h"
#include "corelib/threads/task_context.h"
#include "net/transport/host_addresses.h"

namespace platform {
class TlsClient;
}

class LSecureSocket {
public:
    LSecureSocket();
    ~LSecureSocket();
    LSecureSocket(LSecureSocket&&) noexcept;
    LSecureSocket& operator=(LSecureSocket&&) noexcept;

    // `host` may contain a port, as in "example.org:25". An existing connection is closed first.
    LResult Connect(LTaskContext& task, std::string_view host, uint16_t defaultPort, int timeoutMs);
    LResult StartTls(LTaskContext& task, int timeoutMs);  // discards unencrypted data that has already arrived
    // Connects and starts TLS; the default port is 443.
    LResult ConnectSecure(LTaskContext& task, std::string_view host, int timeoutMs);

    bool IsOpen() const { return bool(socket_); }
    void Disconnect();

    // Limits how long the functions below wait for the server, all of them together. Large transfers get this time
    // again after every 64 KB, but single bytes don't extend it: a server can't hold up the program by sending little.
    void SetTimeout(int timeoutMs);

    LResult SendAll(LTaskContext& task, std::string_view data);

    // A `count` of 0 means that the server has closed the connection.
    LResult ReceiveSome(LTaskContext& task, char* to, size_t size, size_t& count);
    // Returns the line without its line end. Fails if the connection is closed before the line is complete.
    LResult ReceiveLine(LTaskContext& task, std::string& line);

    bool HasArrived();  // true if there is data to receive; never waits

    const std::string& Error() const { return error_; }

private:
    using Clock = std::chrono::steady_clock;
    enum { Again = -1, AgainWhenWritable = -2, Broken = -3 };  // the same numbers as in TlsClient

    LResult ConnectTo(LTaskContext& task, in_addr address, uint16_t port);
    LResult Wait(LTaskContext& task, short events);
    void CountProgress(size_t bytes);
    int FillBuffer();
    int Read(char* to, size_t size);
    int ReadPlain(char* to, int size);
    int Write(std::string_view data);
    LResult Fail(std::string_view reason);  // "%s" in `reason` is replaced by the host

    LDescriptor socket_;
    bool isBroken_ = false;
    std::unique_ptr<platform::TlsClient> tls_;
    std::string host_;
    std::string buffer_;  // received data; the bytes from bufferAt_ on haven't been returned yet
    size_t bufferAt_ = 0;
    Clock::duration timeout_{}, patience_{};  // the time limit, and what is left of it
    size_t progress_ = 0;                     // bytes transferred since the time limit was last extended
    std::string error_;
};

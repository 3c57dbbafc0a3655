// A connection to a server, over which TLS can be started at any time. The server's certificate is always checked.
//
//   LSecureSocket socket;
//   LResult result = socket.ConnectSecure(task, "example.org", 60'000);
//   if (result == LResult::Done) result = socket.SendAll(task, "QUIT\r\n", 20'000);
//
// Every wait goes through the task, so that the user can stop it. Times are in milliseconds. After a failure Error
// says in the user's words what went wrong.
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

    // The host may have a port: "example.org:25". An open connection is closed first.
    LResult Connect(LTaskContext& task, std::string_view host, uint16_t defaultPort, int timeoutMs);
    LResult StartTls(LTaskContext& task, int timeoutMs);  // drops unencrypted data that has already arrived
    LResult ConnectSecure(LTaskContext& task, std::string_view host, int timeoutMs);  // both; the usual port is 443

    bool IsOpen() const { return bool(socket_); }
    void Disconnect();

    LResult SendAll(LTaskContext& task, std::string_view data, int timeoutMs);  // the time limit is for each pause

    // Done with a count of 0: the server has closed the connection. The time is for the first byte.
    LResult ReceiveSome(LTaskContext& task, char* to, size_t size, size_t& count, int timeoutMs);
    // Returns the line without its end. Fails if the connection is closed before the line is complete.
    LResult ReceiveLine(LTaskContext& task, std::string& line, int timeoutMs);

    bool HasArrived();  // something to receive; never waits

    const std::string& Error() const { return error_; }

private:
    using Clock = std::chrono::steady_clock;
    enum { Again = -1, AgainWhenWritable = -2, Broken = -3 };  // as TlsClient has them

    LResult ConnectTo(LTaskContext& task, in_addr address, uint16_t port, Clock::time_point end);
    LResult Wait(LTaskContext& task, short events, Clock::time_point end);
    int FillBuffer();
    int Read(char* to, size_t size);
    int ReadPlain(char* to, int size);
    int Write(std::string_view data);
    LResult Fail(std::string_view reason);  // "%s" in it stands for the host

    LDescriptor socket_;
    bool isBroken_ = false;
    std::unique_ptr<platform::TlsClient> tls_;
    std::string host_;
    std::string buffer_;  // received data; from bufferAt_ on it hasn't been returned yet
    size_t bufferAt_ = 0;
    std::string error_;
};

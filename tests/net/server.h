// Servers on this machine for tests of the web client and of services.
//
//   const RawServer server;
//   server.Reply("/list", "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nab");
//   web.Send(task, {.url = server.Url("/list")}, reply);
//   EXPECT_THAT(server.Request(0), StartsWith("GET /list HTTP/1.1\r\n"));
#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "corelib/os/process.h"
#include "corelib/threads/task_context.h"

// The certificate that the server shows; Plain: no TLS at all.
enum class Identity { Plain, Good, OtherHost, Expired, SelfSigned };

// Runs a Python file of this folder, which prints its port, with the arguments and then the certificate and its key.
// The program trusts the authority behind Identity::Good.
class Server {
public:
    Server(const std::string& file, const std::vector<std::string>& arguments, Identity identity = Identity::Good);

    std::string Host() const { return "127.0.0.1:" + port_; }
    std::string Url(const std::string& path) const { return (isPlain_ ? "http://" : "https://") + Host() + path; }

private:
    LProcess process_;
    std::string port_;
    bool isPlain_;
};

// Sends the replies that a test has written; raw_server.py explains the marks that they may contain.
class RawServer {
public:
    explicit RawServer(Identity identity = Identity::Good);

    std::string Host() const { return server_.Host(); }
    std::string Url(const std::string& path) const { return server_.Url(path); }
    void Reply(const std::string& path, const std::string& bytes) const;
    std::string Request(int number) const;  // "" when there was none

private:
    const std::string folder_;
    Server server_;
};

// Stops after some time, as when somebody clicks "Cancel".
class ImpatientTask : public LPlainTaskContext {
public:
    explicit ImpatientTask(int milliseconds) : end_(Clock::now() + std::chrono::milliseconds(milliseconds)) {}
    bool ShouldStop() override { return Clock::now() >= end_; }

private:
    using Clock = std::chrono::steady_clock;
    const Clock::time_point end_;
};

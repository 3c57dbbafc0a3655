// Sockets between programs of one user on this machine: a second start of the editor hands its arguments to the first.
#pragma once

#include <functional>
#include <string>

#include "corelib/os/descriptor.h"
#include "corelib/threads/thread.h"

std::string GetLocalSocketPath(const std::string& name);

// Never blocks in reading and writing. None: nobody listens.
LDescriptor ConnectLocalSocket(const std::string& name);
LDescriptor ConnectToSocket(const std::string& path);

class LPipeListenerWithThreads {
public:
    // Talks with one client, on a thread of its own. The socket never blocks; it is closed when this returns.
    using Connection = std::function<void(LTaskContext& task, int socket)>;

    LPipeListenerWithThreads() = default;
    ~LPipeListenerWithThreads() { Stop(); }

    // Takes the name over from a program that has died, and from one that lives: ask first whether somebody listens.
    bool Start(const std::string& name, Connection startConnection);
    void Stop();  // waits for the connections, too

private:
    void Accept(LTaskContext& task);

    std::string path_;
    LDescriptor socket_;
    Connection startConnection_;
    LDetachedThreadsOwner connections_;
    LThread thread_;
};

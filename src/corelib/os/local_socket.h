// Sockets between programs of the same user on this machine. When the editor is started a second time, it sends its
// arguments to the first one.
#pragma once

#include <functional>
#include <string>

#include "corelib/os/descriptor.h"
#include "corelib/threads/thread.h"

std::string GetLocalSocketPath(const std::string& name);

// The socket never blocks. Empty if no program listens.
LDescriptor ConnectLocalSocket(const std::string& name);
LDescriptor ConnectToSocket(const std::string& path);

class LPipeListenerWithThreads {
public:
    // Handles one client, on a thread of its own. The socket never blocks, and is closed when this function returns.
    using Connection = std::function<void(LTaskContext& task, int socket)>;

    LPipeListenerWithThreads() = default;
    ~LPipeListenerWithThreads() { Stop(); }

    // Takes over the name even if another program is listening, so first check with ConnectLocalSocket.
    bool Start(const std::string& name, Connection startConnection);
    void Stop();  // waits until all connections have ended

private:
    void Accept(LTaskContext& task);

    std::string path_;
    LDescriptor socket_;
    Connection startConnection_;
    LDetachedThreadsOwner connections_;
    LThread thread_;
};

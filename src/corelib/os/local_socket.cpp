#include "corelib/os/local_socket.h"

#include <memory>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/program.h"
#include "corelib/text/format.h"

namespace {

constexpr int kWaitingClients = 5;
constexpr timeval kLongestConnect = {.tv_sec = 10};  // if many clients connect at once, each waits for its turn
constexpr uint32_t kPauseAfterFailure = 100;         // in milliseconds

// The address of a socket file. The system accepts at most 107 bytes, and a home folder's path may be longer. Such a
// file is addressed through its folder, which stays open for this.
class SocketAddress {
public:
    explicit SocketAddress(std::string path) {
        if (path.size() >= sizeof address_.sun_path) {
            folder_ = LDescriptor(open(GetParentFolder(path).c_str(), O_PATH | O_CLOEXEC));
            path = FormatString("/proc/self/fd/%d/%s", folder_.Get(), GetFileName(path));
        }
        // A shortened name could belong to another program.
        isValid_ = !path.empty() && path.size() < sizeof address_.sun_path;
        if (isValid_) path.copy(address_.sun_path, path.size());
    }

    bool Connect(const LDescriptor& socket) const {
        return isValid_ && connect(socket.Get(), reinterpret_cast<const sockaddr*>(&address_), sizeof address_) == 0;
    }
    bool Bind(const LDescriptor& socket) const {
        return isValid_ && bind(socket.Get(), reinterpret_cast<const sockaddr*>(&address_), sizeof address_) == 0;
    }

private:
    sockaddr_un address_{.sun_family = AF_UNIX};
    LDescriptor folder_;
    bool isValid_ = false;
};

LDescriptor NewSocket() {
    IgnoreBrokenPipes();
    return LDescriptor(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
}
void NeverBlock(const LDescriptor& socket) { fcntl(socket.Get(), F_SETFL, O_NONBLOCK); }

}  // namespace

std::string GetLocalSocketPath(const std::string& name) {
    const bool isShared = name == "morvaned";  // the service that all our programs use
    return JoinPath(isShared ? MakeAppDataSubfolder("Shared") : GetRuntimeFolder(), ".spipe." + name);
}

LDescriptor ConnectLocalSocket(const std::string& name) { return ConnectToSocket(GetLocalSocketPath(name)); }

LDescriptor ConnectToSocket(const std::string& path) {
    LDescriptor socket = NewSocket();
    setsockopt(socket.Get(), SOL_SOCKET, SO_SNDTIMEO, &kLongestConnect, sizeof kLongestConnect);
    if (!SocketAddress(path).Connect(socket)) return {};
    NeverBlock(socket);
    return socket;
}

bool LPipeListenerWithThreads::Start(const std::string& name, Connection startConnection) {
    Stop();
    const std::string path = GetLocalSocketPath(name);
    LDescriptor socket = NewSocket();
    NeverBlock(socket);
    fchmod(socket.Get(), 0600);  // the file that bind creates gets these permissions
    unlink(path.c_str());
    if (!SocketAddress(path).Bind(socket)) return false;
    path_ = path;
    socket_ = std::move(socket);
    startConnection_ = std::move(startConnection);
    const bool started = listen(socket_.Get(), kWaitingClients) == 0 &&
                         thread_.StartThread([this](LTaskContext& task) { Accept(task); });
    if (!started) Stop();
    return started;
}

void LPipeListenerWithThreads::Accept(LTaskContext& task) {
    LWaitSet clients;
    clients.Add(socket_.Get());
    while (task.WaitAny(clients) != LWait::Stopped) {
        const auto client =
            std::make_shared<LDescriptor>(accept4(socket_.Get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (!*client) {
            task.Sleep(kPauseAfterFailure);  // the client has disconnected, or no descriptor is free at the moment
            continue;
        }
        connections_.StartDetachedThread([this, client](LTaskContext& own) { startConnection_(own, client->Get()); });
    }
}

void LPipeListenerWithThreads::Stop() {
    thread_.StopAndWait();
    connections_.StopAll();
    if (socket_) unlink(path_.c_str());
    socket_.Close();
}

#include "corelib/os/local_socket.h"

#include <memory>
#include <optional>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/program.h"

namespace {

constexpr int kWaitingClients = 5;
constexpr timeval kLongestConnect = {.tv_sec = 10};  // if many clients connect at once, each waits for its turn
constexpr uint32_t kPauseAfterFailure = 100;         // in milliseconds

// Returns nothing if the path is empty or too long. A shortened path could belong to another program.
std::optional<sockaddr_un> AddressOf(const std::string& path) {
    sockaddr_un address{};
    if (path.empty() || path.size() >= sizeof address.sun_path) return std::nullopt;
    address.sun_family = AF_UNIX;
    path.copy(address.sun_path, path.size());
    return address;
}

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
    const auto address = AddressOf(path);
    LDescriptor socket = NewSocket();
    setsockopt(socket.Get(), SOL_SOCKET, SO_SNDTIMEO, &kLongestConnect, sizeof kLongestConnect);
    if (!address || connect(socket.Get(), reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0)
        return {};
    NeverBlock(socket);
    return socket;
}

bool LPipeListenerWithThreads::Start(const std::string& name, Connection startConnection) {
    Stop();
    const std::string path = GetLocalSocketPath(name);
    const auto address = AddressOf(path);
    if (!address) return false;
    LDescriptor socket = NewSocket();
    NeverBlock(socket);
    fchmod(socket.Get(), 0600);  // the file that bind creates gets these permissions
    unlink(path.c_str());
    if (bind(socket.Get(), reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0) return false;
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

#include "net/transport/secure_socket.h"

#include <algorithm>
#include <cerrno>
#include <climits>

#include <sys/socket.h>

#include "corelib/text/format.h"
#include "platform/tls.h"

using platform::TlsClient;
using std::chrono::milliseconds;

namespace {

constexpr milliseconds kSlice(200);  // how often to check tasks that can't interrupt a wait
constexpr int kSendBuffer = 256 << 10, kReceiveBuffer = 512 << 10;
constexpr size_t kReadAhead = 16 << 10;
constexpr size_t kLongestLine = 64 << 10;
constexpr size_t kProgress = 64 << 10;  // the number of bytes that extends the time limit

constexpr char kSilent[] = "Сервер %s не отвечает.";
constexpr char kBroken[] = "Соединение с сервером %s прервано.";

}  // namespace

static_assert(TlsClient::WantRead == -1 && TlsClient::WantWrite == -2 && TlsClient::Failed == -3);

LSecureSocket::LSecureSocket() = default;
LSecureSocket::~LSecureSocket() { Disconnect(); }
LSecureSocket::LSecureSocket(LSecureSocket&&) noexcept = default;
LSecureSocket& LSecureSocket::operator=(LSecureSocket&&) noexcept = default;

LResult LSecureSocket::Connect(LTaskContext& task, std::string_view host, uint16_t defaultPort, int timeoutMs) {
    Disconnect();
    error_.clear();
    const auto end = Clock::now() + milliseconds(timeoutMs);
    const LHostPort target = ParseHostPort(host, defaultPort);
    host_ = target.host;
    LHostAddressList addresses;
    LResult result = task.ShouldStop() ? LResult::Cancelled : LResult::Failed;
    if (result == LResult::Failed && target.port) {
        result = ResolveHostAddresses(task, host_, timeoutMs, addresses);
    }
    if (result == LResult::Failed) return Fail("Не удалось найти сервер %s.");
    if (result != LResult::Done) return result;
    auto left = std::ssize(addresses);
    for (const in_addr address : addresses) {
        // Divides the remaining time, so that one silent address doesn't use up all of it.
        patience_ = (end - Clock::now()) / left--;
        result = ConnectTo(task, address, target.port);
        if (result != LResult::Failed) break;
    }
    SetTimeout(timeoutMs);
    return result;
}

LResult LSecureSocket::ConnectTo(LTaskContext& task, in_addr address, uint16_t port) {
    socket_ = LDescriptor(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    setsockopt(socket_.Get(), SOL_SOCKET, SO_SNDBUF, &kSendBuffer, sizeof kSendBuffer);
    setsockopt(socket_.Get(), SOL_SOCKET, SO_RCVBUF, &kReceiveBuffer, sizeof kReceiveBuffer);
    sockaddr_in where{};
    where.sin_family = AF_INET;
    where.sin_addr = address;
    where.sin_port = htons(port);
    int error = 0;
    if (connect(socket_.Get(), reinterpret_cast<const sockaddr*>(&where), sizeof where) != 0) error = errno;
    if (error == EINPROGRESS) {
        const LResult result = Wait(task, POLLOUT);
        socklen_t size = sizeof error;
        if (result != LResult::Done || getsockopt(socket_.Get(), SOL_SOCKET, SO_ERROR, &error, &size) != 0) {
            socket_.Close();
            return result == LResult::Done ? Fail(kSilent) : result;
        }
    }
    if (!error) return LResult::Done;
    socket_.Close();
    return Fail(kSilent);
}

LResult LSecureSocket::StartTls(LTaskContext& task, int timeoutMs) {
    SetTimeout(timeoutMs);
    buffer_.clear();
    bufferAt_ = 0;
    tls_ = std::make_unique<TlsClient>();
    int step = tls_->start(socket_.Get(), host_) ? Again : Broken;
    LResult result = LResult::Done;
    while (step != Broken && (step = tls_->handshake()) != 0) {
        if (step == Broken) break;
        result = Wait(task, step == Again ? POLLIN : POLLOUT);
        if (result != LResult::Done) break;
    }
    if (step == Broken) {
        result = Fail("Не удалось установить защищенное соединение с сервером %s");
        error_ += " (" + tls_->error() + ").";
    }
    if (result != LResult::Done) Disconnect();
    return result;
}

LResult LSecureSocket::ConnectSecure(LTaskContext& task, std::string_view host, int timeoutMs) {
    constexpr uint16_t kPort = 443;
    const LResult result = Connect(task, host, kPort, timeoutMs);
    return result == LResult::Done ? StartTls(task, timeoutMs) : result;
}

void LSecureSocket::Disconnect() {
    if (tls_) tls_->close();
    tls_ = nullptr;
    socket_.Close();
    isBroken_ = false;
    buffer_.clear();
    bufferAt_ = 0;
}

void LSecureSocket::SetTimeout(int timeoutMs) {
    timeout_ = patience_ = milliseconds(timeoutMs);
    progress_ = 0;
}

void LSecureSocket::CountProgress(size_t bytes) {
    progress_ += bytes;
    if (progress_ < kProgress) return;
    progress_ = 0;
    patience_ = timeout_;
}

LResult LSecureSocket::SendAll(LTaskContext& task, std::string_view data) {
    while (!data.empty()) {
        if (task.ShouldStop()) return LResult::Cancelled;
        const int sent = Write(data);
        if (sent == Broken) return Fail(kBroken);
        if (sent > 0) {
            data.remove_prefix(static_cast<size_t>(sent));
            CountProgress(static_cast<size_t>(sent));
        } else if (const LResult result = Wait(task, sent == Again ? POLLIN : POLLOUT); result != LResult::Done) {
            return result;
        }
    }
    return LResult::Done;
}

LResult LSecureSocket::ReceiveSome(LTaskContext& task, char* to, size_t size, size_t& count) {
    count = std::min(size, buffer_.size() - bufferAt_);
    buffer_.copy(to, count, bufferAt_);
    bufferAt_ += count;
    while (count < size) {
        const int got = Read(to + count, size - count);
        if (got > 0) {
            count += static_cast<size_t>(got);
            continue;
        }
        if (got == 0 || count > 0) break;  // first returns the data that has arrived
        if (got == Broken) return Fail(kBroken);
        const LResult result = Wait(task, got == Again ? POLLIN : POLLOUT);
        if (result != LResult::Done) return result;
    }
    return task.ShouldStop() ? LResult::Cancelled : LResult::Done;
}

bool LSecureSocket::HasArrived() {
    if (bufferAt_ == buffer_.size()) FillBuffer();
    return bufferAt_ < buffer_.size();
}

LResult LSecureSocket::ReceiveLine(LTaskContext& task, std::string& line) {
    line.clear();
    while (!task.ShouldStop()) {
        const size_t lineEnd = buffer_.find('\n', bufferAt_);
        line.append(buffer_, bufferAt_, lineEnd == buffer_.npos ? buffer_.npos : lineEnd - bufferAt_);
        bufferAt_ = lineEnd == buffer_.npos ? buffer_.size() : lineEnd + 1;
        if (line.size() > kLongestLine) return Fail("Сервер %s прислал слишком длинный ответ.");
        if (lineEnd != buffer_.npos) {
            if (line.ends_with('\r')) line.pop_back();
            return LResult::Done;
        }
        const int got = FillBuffer();
        if (got > 0) continue;
        if (got == 0 || got == Broken) return Fail(kBroken);
        if (const LResult result = Wait(task, got == Again ? POLLIN : POLLOUT); result != LResult::Done) return result;
    }
    return LResult::Cancelled;
}

// Counts only the time in which the server could have done something. The task may take longer to return, since it can
// ask the user something meanwhile.
LResult LSecureSocket::Wait(LTaskContext& task, short events) {
    LWaitSet ready;
    ready.Add(socket_.Get(), events);
    while (!task.ShouldStop()) {
        if (patience_.count() <= 0) return Fail(kSilent);
        const auto slice = std::min(std::chrono::ceil<milliseconds>(patience_), kSlice);
        const auto begin = Clock::now();
        const LWait wait = task.WaitAny(ready, static_cast<int>(slice.count()));
        patience_ -= std::min<Clock::duration>(Clock::now() - begin, slice);
        if (wait != LWait::TimedOut) return wait == LWait::Ready ? LResult::Done : LResult::Cancelled;
    }
    return LResult::Cancelled;
}

int LSecureSocket::FillBuffer() {
    buffer_.resize(kReadAhead);
    bufferAt_ = 0;
    const int got = Read(buffer_.data(), buffer_.size());
    buffer_.resize(static_cast<size_t>(std::max(got, 0)));
    return got;
}

// The system reports a broken connection only once. Afterwards it looks as if the server had closed the connection.
int LSecureSocket::Read(char* to, size_t size) {
    if (isBroken_) return Broken;
    const int most = static_cast<int>(std::min<size_t>(size, INT_MAX));
    const int got = tls_ ? tls_->read(to, most) : ReadPlain(to, most);
    if (got > 0) CountProgress(static_cast<size_t>(got));
    isBroken_ = got == Broken;
    return got;
}

int LSecureSocket::ReadPlain(char* to, int size) {
    ssize_t got;
    do {
        got = recv(socket_.Get(), to, static_cast<size_t>(size), 0);
    } while (got < 0 && errno == EINTR);
    return got >= 0 ? static_cast<int>(got) : errno == EAGAIN ? Again : Broken;
}

int LSecureSocket::Write(std::string_view data) {
    if (tls_) return tls_->write(data.data(), static_cast<int>(std::min<size_t>(data.size(), INT_MAX)));
    ssize_t sent;
    do {
        sent = send(socket_.Get(), data.data(), data.size(), MSG_NOSIGNAL);
    } while (sent < 0 && errno == EINTR);
    return sent >= 0 ? static_cast<int>(sent) : errno == EAGAIN ? AgainWhenWritable : Broken;
}

LResult LSecureSocket::Fail(std::string_view reason) {
    error_ = FormatString(reason, host_);
    return LResult::Failed;
}

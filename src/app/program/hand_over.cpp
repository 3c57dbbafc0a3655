/*
 * Gives the arguments of a later start to the instance that already runs, as one Message of fixed
 * size for each connection. The sender alternates between Deliver and taking the marker, until one
 * of them succeeds or the time is up. On the other side, LHandOverListener reads the message with
 * Receive, checks it with Unpack and lets the main thread decide and answer. Arguments that don't
 * fit travel in a temporary file, whose path is sent instead.
 */
#include "app/program/hand_over.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <thread>
#include <tuple>

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/program.h"
#include "corelib/text/param_map.h"
#include "corelib/text/strings.h"
#include "net/auth/redirect.h"

namespace {

using Clock = std::chrono::steady_clock;

// The option before the path of a file with the arguments, each of which ends with a zero byte.
constexpr char kListOption[] = "-arguments";
constexpr size_t kMostArguments = 127;  // of a message
constexpr std::chrono::milliseconds kPause(20);

// The message sent over the socket. The answer is one byte; if there is none, the arguments weren't accepted.
struct Message {
    int32_t count = 1;
    char arguments[1 + kMostArguments][260] = {};  // the first one is the program itself
};
// The struct is sent as raw bytes, so its layout is the protocol: 4 bytes for the count and 128 *
// 260 = 33280 for the texts. Any change here must reach both sides.
static_assert(sizeof(Message) == 33'284);

// Each text needs room for its final zero byte, so the longest one has 259 bytes.
bool Fit(const LArguments& arguments) {
    return arguments.size() <= kMostArguments && std::ranges::all_of(arguments, [](const std::string& argument) {
               return argument.size() < sizeof Message::arguments[0];
           });
}

// Needs arguments for which Fit is true: more of them would run past the array, and longer ones
// would be cut. The count starts at 1 for the program, so two arguments fill slots 1 and 2 and
// leave it at 3. The array starts as zeros, which terminates each text.
Message Pack(const std::string& program, const LArguments& arguments) {
    Message message;
    const auto add = [&](const std::string& text) {
        text.copy(message.arguments[message.count], sizeof message.arguments[0] - 1);
        ++message.count;
    };
    program.copy(message.arguments[0], sizeof message.arguments[0] - 1);
    std::ranges::for_each(arguments, add);
    return message;
}

// Returns nothing if the message is invalid.
std::optional<LArguments> Unpack(const Message& message) {
    // The count comes from another process and is used as an index below, so it must be from 1 to
    // 128.
    if (message.count < 1 || message.count > static_cast<int32_t>(std::size(message.arguments))) return {};
    LArguments arguments;
    for (int i = 1; i < message.count; ++i) {
        const char* const text = message.arguments[i];
        arguments.emplace_back(text, strnlen(text, sizeof message.arguments[i] - 1));
    }
    if (arguments.size() != 2 || arguments[0] != kListOption) return arguments;

    // The file still exists here, since the sender deletes it only after an answer or when it
    // gives up. In the latter case it may be gone, and the message counts as invalid.
    const std::optional<std::string> list = ReadWholeFile(arguments[1]);
    if (!list) return {};
    arguments.clear();
    // Each round removes one argument and its zero byte, so empty arguments survive: "a", 0, 0,
    // "b", 0 gives "a", "" and "b".
    for (std::string_view rest = *list; !rest.empty(); rest.remove_prefix(!rest.empty())) {
        arguments.emplace_back(TakeUntil(rest, {"\0", 1}));
    }
    return arguments;
}

// A temporary file for arguments that are too many or too long for a message. The destructor deletes it.
class ArgumentFile {
public:
    explicit ArgumentFile(const LArguments& arguments) {
        path_ = file_.OpenUnique(JoinPath(GetRuntimeFolder(), "arguments-"), {});
        std::string list;
        // The extra byte is the terminator of c_str(), which separates the arguments in the file.
        for (const std::string& argument : arguments) list.append(argument.c_str(), argument.size() + 1);
        isWhole_ = file_.WriteText(list);
    }
    ~ArgumentFile() { unlink(path_.c_str()); }

    const std::string& Path() const { return path_; }
    bool IsWhole() const { return isWhole_; }  // false if the disk is full

private:
    LFile file_;
    std::string path_;
    bool isWhole_ = false;
};

enum class Delivery { Taken, NotTaken, TimedOut };

// Sends the message and then waits for the answer in the same loop, with one deadline for both.
// NotTaken invites another attempt, while TimedOut means that something accepted the connection
// but was too slow.
Delivery Deliver(const Message& message, const RunMarker& marker, Clock::time_point end) {
    LDescriptor socket = ConnectLocalSocket(kProgramName);
    if (!socket) socket = ConnectToSocket(marker.GetInstanceSocket());
    if (!socket) return Delivery::NotTaken;
    const auto* const bytes = reinterpret_cast<const char*>(&message);
    size_t sent = 0;
    for (;;) {
        const bool isSent = sent == sizeof message;
        LWaitSet ready;
        ready.Add(socket.Get(), isSent ? POLLIN : POLLOUT);
        // Rounds up, so that a remaining 0.4 ms is a wait of 1 ms and not already a timeout.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        if (left <= 0 || !ready.Poll(static_cast<int>(left))) return Delivery::TimedOut;

        char answer;
        const ssize_t done =
            isSent ? read(socket.Get(), &answer, 1) : write(socket.Get(), bytes + sent, sizeof message - sent);
        if (done > 0 && isSent) return Delivery::Taken;
        if (done > 0) sent += static_cast<size_t>(done);
        // Zero bytes while reading means that the other side closed the connection without an
        // answer. EAGAIN and EINTR only lead to another round with the time that is left.
        if (done == 0 || (done < 0 && errno != EAGAIN && errno != EINTR)) return Delivery::NotTaken;
    }
}

// A read may return any part of the message, so the parts are collected until it is complete. If
// the sender closes early or the wait ends otherwise, there is no result.
std::optional<Message> Receive(LTaskContext& task, int socket) {
    std::optional<Message> message(std::in_place);
    auto* const bytes = reinterpret_cast<char*>(&*message);
    LWaitSet ready;
    ready.Add(socket);
    for (size_t got = 0; got < sizeof(Message);) {
        if (task.WaitAny(ready) != LWait::Ready) return {};
        const ssize_t more = read(socket, bytes + got, sizeof(Message) - got);
        if (more > 0) got += static_cast<size_t>(more);
        if (more == 0 || (more < 0 && errno != EAGAIN && errno != EINTR)) return {};
    }
    return message;
}

// Converts a "file://" address to a path, since desktops pass files as addresses.
std::string GetPathOfAddress(const std::string& argument) {
    constexpr std::string_view kFile = "file://";
    if (!argument.starts_with(kFile)) return argument;
    const size_t path = argument.find('/', kFile.size());  // skips the host name, if there is one
    std::string decoded;
    for (std::string_view rest = std::string_view(argument).substr(std::min(path, argument.size())); !rest.empty();) {
        UrlDecodeAppend(decoded, TakeUntil(rest, "+"));
        if (!rest.empty()) decoded += '+';
        rest.remove_prefix(!rest.empty());
    }
    return decoded;
}

}  // namespace

LArguments GetStartArguments() {
    std::error_code error;
    const std::string folder = std::filesystem::current_path(error);
    LArguments arguments;
    for (const std::string& given : std::span(GetArguments()).subspan(1)) {
        const std::string argument = GetPathOfAddress(given);
        const bool isAddress = argument.starts_with(kSignInScheme) || argument.find("://") != argument.npos;
        // Options, other addresses and empty arguments are passed on unchanged; only what remains
        // is treated as a path.
        const bool isPath = !argument.empty() && argument[0] != '-' && !isAddress;
        arguments.push_back(isPath && argument[0] != '/' ? JoinPath(folder, argument) : argument);
    }
    if (!arguments.empty() && arguments[0] == "-installer") arguments.erase(arguments.begin());
    return arguments;
}

LStart HandOverToRunningInstance(RunMarker& marker, const LArguments& arguments, int timeoutMs) {
    const auto end = Clock::now() + std::chrono::milliseconds(timeoutMs);
    // Must live until the function returns, since the running instance reads the file before it
    // answers.
    std::optional<ArgumentFile> file;
    if (!Fit(arguments)) file.emplace(arguments);
    if (file && !file->IsWhole()) return LStart::NoAnswer;
    const Message message = Pack(GetExecutablePath(), file ? LArguments{kListOption, file->Path()} : arguments);
    do {
        switch (Deliver(message, marker, end)) {
            case Delivery::Taken: return LStart::HandedOver;
            case Delivery::TimedOut: return LStart::NoAnswer;
            case Delivery::NotTaken: break;  // no instance runs, or it is starting or ending
        }
        // Nobody took the message, so this start tries to become the instance itself. If the
        // marker is still held, the other one may be just starting or ending, and both steps are
        // repeated after a pause.
        if (marker.Acquire()) return LStart::Instance;
        std::this_thread::sleep_for(kPause);
    } while (Clock::now() < end);
    return LStart::NoAnswer;
}

LResult SendToRunningInstance(LTaskContext& task, const std::string& program, const LArguments& arguments) {
    constexpr int kLongestMs = 15'000;
    // There is no file for long arguments here: without an answer, nothing would tell when it may
    // be deleted. Done means that all bytes were written, not that they were acted on.
    if (!Fit(arguments)) return LResult::Failed;
    const LDescriptor socket = ConnectLocalSocket(program);
    if (!socket) return LResult::Failed;
    const Message message = Pack(program, arguments);
    const auto* const bytes = reinterpret_cast<const char*>(&message);
    const auto end = Clock::now() + std::chrono::milliseconds(kLongestMs);
    LWaitSet ready;
    ready.Add(socket.Get(), POLLOUT);
    for (size_t sent = 0; sent < sizeof message;) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        const LWait wait = task.WaitAny(ready, static_cast<int>(std::max<int64_t>(left, 0)));
        if (wait == LWait::Stopped) return LResult::Cancelled;
        if (wait == LWait::TimedOut) return LResult::Failed;
        const ssize_t done = write(socket.Get(), bytes + sent, sizeof message - sent);
        if (done > 0) sent += static_cast<size_t>(done);
        if (done == 0 || (done < 0 && errno != EAGAIN && errno != EINTR)) return LResult::Failed;
    }
    return LResult::Done;
}

// listener_ is declared last and so destroyed first, while take_ and mainThread_, which its
// function uses, still exist.
LHandOverListener::LHandOverListener(Take take) : take_(std::move(take)) {
    listener_.Start(kProgramName, [this](LTaskContext& task, int socket) {
        const std::optional<Message> message = Receive(task, socket);
        const std::optional<LArguments> arguments = message ? Unpack(*message) : std::nullopt;
        if (!arguments) return;
        // If the main thread ends without an answer, the socket closes, and the sender notices that.
        const auto answer = std::make_shared<LDescriptor>(fcntl(socket, F_DUPFD_CLOEXEC, 0));
        // The posted function owns a duplicate of the socket, which keeps the connection open
        // until the main thread has decided. If take_ returns false, no byte is written, and
        // Deliver reports NotTaken.
        mainThread_.PostNotifyData([this, arguments, answer] {
            if (take_(*arguments)) std::ignore = write(answer->Get(), "1", 1);
        });
    });
}

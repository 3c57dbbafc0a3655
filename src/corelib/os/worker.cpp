#include "corelib/os/worker.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <limits>
#include <map>
#include <memory>
#include <optional>

#include <sys/prctl.h>
#include <unistd.h>

#include "corelib/base/clock.h"
#include "corelib/os/process.h"
#include "corelib/text/strings.h"
#include "corelib/threads/thread.h"

namespace {

// The first byte of a record from the worker. Numbers follow in the machine's own byte order.
enum Tag : uint8_t {
    Failure = 0,  // followed by the block
    Success = 1,  // followed by the block
    Cancelled = 2,
    Progress = 16,  // followed by a double
    BeginIndeterminate = 17,
    EndIndeterminate = 18,
    Heartbeat = 19,
    Status = 128,      // this and all higher tags are followed by a 16-bit length and a text
    StatusLine = 129,  // the first of three lines
};
constexpr unsigned kStatusLines = 3;
constexpr size_t kLongestText = 0xFFFF;
constexpr char kStopRequest = '\xFF';

constexpr int kSilenceOfQuick = 120'000, kSilence = 7'200'000;  // all times are in milliseconds
constexpr int kTimeToEnd = 1200;
constexpr int kHeartbeatEvery = 1000, kProgressEvery = 250;

// Collects the output of the worker and splits it into records, which can arrive in pieces.
class RecordReader {
public:
    RecordReader(LTaskContext& task, std::string& block) : task_(task), block_(block) {}

    std::string& Buffer() { return buffer_; }

    // Passes complete records on to the task. Returns the worker's result if it has arrived.
    std::optional<LResult> Read() {
        size_t at = 0;
        std::optional<LResult> result;
        while (!result && at < buffer_.size()) {
            const auto tag = static_cast<uint8_t>(buffer_[at]);
            std::string_view data = std::string_view(buffer_).substr(at + 1);
            const size_t length = LengthOf(tag, data);
            if (length > data.size()) break;
            data = data.substr(0, length);
            at += 1 + length;
            result = PassOn(tag, data);
        }
        buffer_.erase(0, at);
        return result;
    }

private:
    size_t LengthOf(uint8_t tag, std::string_view data) const {
        uint16_t textLength = 0;
        if (tag >= Status) {
            if (data.size() >= sizeof textLength) std::memcpy(&textLength, data.data(), sizeof textLength);
            return sizeof textLength + textLength;
        }
        if (tag == Failure || tag == Success) return block_.size();
        return tag == Progress ? sizeof(double) : 0;
    }

    std::optional<LResult> PassOn(uint8_t tag, std::string_view data) {
        if (tag >= Status) {
            const std::string text(data.substr(sizeof(uint16_t)));
            if (tag == Status) task_.SetStatus(text);
            const unsigned line = tag - StatusLine;
            if (line < kStatusLines) task_.SetStatusLine(text, line);
        }
        double fraction = 0;
        switch (tag) {
            case Failure:
            case Success: block_ = data; return tag == Success ? LResult::Done : LResult::Failed;
            case Cancelled: return LResult::Cancelled;
            case Progress:
                std::memcpy(&fraction, data.data(), sizeof fraction);
                task_.SetProgress(fraction);
                break;
            case BeginIndeterminate: task_.BeginIndeterminateProgress(); break;
            case EndIndeterminate: task_.EndIndeterminateProgress(); break;
        }
        return std::nullopt;
    }

    LTaskContext& task_;
    std::string& block_;
    std::string buffer_;
};

std::map<std::string, LExeSubprogram>& Subprograms() {
    static std::map<std::string, LExeSubprogram> all;
    return all;
}

}  // namespace

LResult RunWorkerProcess(LTaskContext& task, const std::string& name, std::string& block, bool quick,
                         const std::string& program) {
    const auto process = std::make_shared<LProcess>();
    LProcess& worker = *process;
    if (!worker.Start({program, "-exe", name}) || !worker.WriteInput(block)) return LResult::Failed;
    RecordReader records(task, block);
    LWaitSet news;
    news.Add(worker.OutputDescriptor());
    news.Add(worker.ExitDescriptor());
    while (true) {
        const LWait wait = task.WaitAny(news, quick ? kSilenceOfQuick : kSilence);
        if (wait == LWait::TimedOut) return LResult::Failed;
        if (wait == LWait::Stopped || task.ShouldStop()) break;
        const bool ended = worker.ExitCode().has_value();
        const bool more = worker.ReadOutput(records.Buffer());
        if (const auto result = records.Read()) return *result;
        if (ended || !more) return LResult::Failed;
    }
    worker.WriteInput({&kStopRequest, 1});
    const auto letEnd = [process](LTaskContext& own) {  // the worker may need time to clean up
        LWaitSet ended;
        ended.Add(process->ExitDescriptor());
        own.WaitAny(ended, kTimeToEnd);
    };
    static LDetachedThreadsOwner ending;
    LPlainTaskContext waiting;
    if (!quick || !ending.StartDetachedThread(letEnd)) letEnd(waiting);
    return LResult::Cancelled;
}

bool LConsoleTaskContext::ShouldStop() {
    if (GetSteadyMilliseconds() >= nextHeartbeat_) {
        nextHeartbeat_ = GetSteadyMilliseconds() + kHeartbeatEvery;
        Send(Heartbeat);
    }
    LWaitSet request;
    request.Add(input_);
    return request.Poll(0);
}

bool LConsoleTaskContext::Sleep(uint32_t milliseconds) {
    constexpr uint32_t kLongest = std::numeric_limits<int>::max();
    return WaitAny({}, milliseconds > kLongest ? -1 : static_cast<int>(milliseconds)) == LWait::Stopped;
}

LWait LConsoleTaskContext::WaitAny(const LWaitSet& set, int timeoutMs) {
    LWaitSet withRequest = set;
    withRequest.Add(input_);
    const int64_t end = timeoutMs < 0 ? std::numeric_limits<int64_t>::max() : GetSteadyMilliseconds() + timeoutMs;
    while (!ShouldStop()) {
        const int64_t left = std::max<int64_t>(end - GetSteadyMilliseconds(), 0);
        if (withRequest.Poll(static_cast<int>(std::min<int64_t>(left, kHeartbeatEvery)))) {
            return ShouldStop() ? LWait::Stopped : LWait::Ready;
        }
        if (left <= kHeartbeatEvery) return LWait::TimedOut;
    }
    return LWait::Stopped;
}

void LConsoleTaskContext::SetStatus(const std::string& text) { SendText(Status, text); }

void LConsoleTaskContext::SetStatusLine(const std::string& text, unsigned line) {
    if (line < kStatusLines) SendText(static_cast<uint8_t>(StatusLine + line), text);
}

void LConsoleTaskContext::SetProgress(double fraction) {
    if (fraction < 1 && GetSteadyMilliseconds() < nextProgress_) return;
    nextProgress_ = GetSteadyMilliseconds() + kProgressEvery;
    Send(Progress, {reinterpret_cast<const char*>(&fraction), sizeof fraction});
}

void LConsoleTaskContext::BeginIndeterminateProgress() { Send(BeginIndeterminate); }
void LConsoleTaskContext::EndIndeterminateProgress() { Send(EndIndeterminate); }

std::string LConsoleTaskContext::ReadInput(size_t length) {
    std::string block(length, '\0');
    size_t done = 0;
    while (done < length) {
        const ssize_t got = read(input_, block.data() + done, length - done);
        if (got > 0) done += static_cast<size_t>(got);
        if (got == 0 || (got < 0 && errno != EINTR)) break;
    }
    block.resize(done);
    return block;
}

void LConsoleTaskContext::Finish(LResult result, std::string_view block) {
    if (result == LResult::Cancelled) return Send(Cancelled);
    Send(result == LResult::Done ? Success : Failure, block);
}

void LConsoleTaskContext::Send(uint8_t tag, std::string_view data) {
    std::string record(1, static_cast<char>(tag));
    record += data;
    for (std::string_view rest = record; !rest.empty();) {
        const ssize_t done = write(output_, rest.data(), rest.size());
        if (done < 0 && errno != EINTR) return;  // the editor has ended, which the next ShouldStop detects
        if (done > 0) rest.remove_prefix(static_cast<size_t>(done));
    }
}

void LConsoleTaskContext::SendText(uint8_t tag, std::string_view text) {
    text = CutText(text, kLongestText);
    const auto length = static_cast<uint16_t>(text.size());
    std::string data(reinterpret_cast<const char*>(&length), sizeof length);
    Send(tag, data += text);
}

void AddExeSubprogram(const std::string& name, LExeSubprogram run) { Subprograms()[name] = std::move(run); }

LResult RunExeSubprogram(const std::string& name) {
    // The editor reports crashes of its workers.
    for (const int crash : {SIGQUIT, SIGILL, SIGFPE, SIGBUS, SIGSEGV}) signal(crash, SIG_DFL);
    prctl(PR_SET_NAME, name.c_str());  // the name in system monitors
    const auto found = Subprograms().find(name);
    if (found == Subprograms().end()) return LResult::Failed;
    // Other output must not get between the records, so it goes to the standard error stream.
    const int output = dup(STDOUT_FILENO);
    dup2(STDERR_FILENO, STDOUT_FILENO);
    LConsoleTaskContext task(STDIN_FILENO, output);
    return found->second(task);
}

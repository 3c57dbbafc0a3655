/*
 * Prepares for fatal signals while the process is still healthy, and writes a log when one
 * arrives. InstallCrashCatcher fills the one Prepared object and then registers OnFatalSignal,
 * which writes the ready-made header, the time, the signal and the stack, starts the program again
 * as a reporter and lets the signal end the process. The remaining functions run in a healthy
 * process: they find the newest log, compare its header with this program and demangle its names.
 * The labels in the header are the link between both halves, so writer and reader must change
 * together.
 */
#include "app/program/crash_log.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <map>
#include <memory>
#include <string_view>
#include <tuple>

#include <backtrace.h>
#include <cxxabi.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/prctl.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/machine.h"
#include "corelib/os/program.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace {

constexpr char kIdentifier[] = "tessaly.morvane";
constexpr int kMostFrames = 100;
constexpr unsigned kLongestSeconds = 20;  // after this time the program ends, even if the log isn't complete

struct FatalSignal {
    int number;
    std::string_view name;
};
// The handler looks up the signal here without checking for the end of the table. That holds
// because InstallCrashCatcher registers exactly these signals.
constexpr FatalSignal kFatalSignals[] = {
    {SIGSEGV, "SIGSEGV: memory that isn't there"}, {SIGBUS, "SIGBUS: memory that can't be read"},
    {SIGILL, "SIGILL: no such instruction"},       {SIGFPE, "SIGFPE: arithmetic"},
    {SIGABRT, "SIGABRT: gave up by itself"},
};

// Everything that a crashing program needs is prepared in advance: its heap may be damaged, and its locks may be held.
struct Prepared {
    std::string program, path, header;
    long secondsFromUtc = 0;
    backtrace_state* symbols = nullptr;
    std::array<char, 256 << 10> stack;  // a separate stack, since the normal one may be full
};
// Stays null until InstallCrashCatcher has run, and is never freed, since a signal can arrive
// until the very end of the process.
Prepared* prepared = nullptr;

// Uses only system calls, which are safe after a crash.
class LogWriter {
public:
    // The file is created only when a crash happens, so runs that end well leave none. If it can't
    // be opened, the descriptor is -1, each write fails without effect, and the reporter is
    // started all the same.
    explicit LogWriter(const char* path) : file_(open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600)) {}
    ~LogWriter() { close(file_); }

    LogWriter& operator<<(std::string_view text) {
        std::ignore = write(file_, text.data(), text.size());
        return *this;
    }
    // Pads with zeros to `digits`, at most four: Number(7, 2) has length 1, takes 2 - 1 = 1 zero
    // and writes "07", while a longer number is written in full. The buffer just holds the 20
    // decimal digits of the largest uint64_t, so a base below 10 wouldn't fit. to_chars needs
    // neither heap nor locale.
    LogWriter& Number(uint64_t value, size_t digits = 1, int base = 10) {
        char text[20];
        const char* const end = std::to_chars(text, std::end(text), value, base).ptr;
        const auto length = static_cast<size_t>(end - text);
        return *this << std::string_view("0000").substr(0, digits - std::min(digits, length))
                     << std::string_view(text, length);
    }

private:
    const int file_;
};

// Calculates the date by arithmetic, since localtime may take locks. With an offset of 3600, the
// time 1700000000 becomes 1700003600, which is day 19675 and 83600 seconds, and is written as
// "2023-11-14 23:13:20".
void WriteDate(LogWriter& log) {
    using namespace std::chrono;
    const sys_seconds now(seconds(time(nullptr) + prepared->secondsFromUtc));
    const auto day = floor<days>(now);
    const year_month_day date(day);
    const hh_mm_ss clock(now - day);
    log.Number(static_cast<uint64_t>(static_cast<int>(date.year())), 4) << "-";
    log.Number(static_cast<unsigned>(date.month()), 2) << "-";
    log.Number(static_cast<unsigned>(date.day()), 2) << " ";
    log.Number(static_cast<uint64_t>(clock.hours().count()), 2) << ":";
    log.Number(static_cast<uint64_t>(clock.minutes().count()), 2) << ":";
    log.Number(static_cast<uint64_t>(clock.seconds().count()), 2);
}

struct Stack {
    LogWriter& log;
    uint64_t frame = 0;
    bool named = false;  // true if the function name of the current frame has been written
};

// Errors while looking up symbols are dropped, as WriteFrame then falls back to a simpler
// description.
void Ignore(void*, const char*, int) {}

// Writes one numbered line for each frame, with the best description it can get: function, file
// and line from the debug information, else the name from the symbol table, else the module and
// the offset in it. An address 0xa10 bytes after the start of its module ends in " + 0xa10".
int WriteFrame(void* data, uintptr_t at) {
    auto& stack = *static_cast<Stack*>(data);
    LogWriter& log = stack.log;
    // Adding 1 makes the highest address wrap to 0, so this one comparison catches both 0 and the
    // highest address.
    if (at + 1 <= 1) return 0;  // marks the end of the stack
    log.Number(stack.frame, 2) << "  ";
    stack.named = false;
    const auto writeLine = [](void* data, uintptr_t, const char* file, int line, const char* function) {
        auto& stack = *static_cast<Stack*>(data);
        if (!function) return 0;
        stack.log << (stack.named ? "\n    " : "") << function;  // the function into which the previous one was inlined
        if (file) (stack.log << "  " << file << ":").Number(static_cast<uint64_t>(line));
        stack.named = true;
        return 0;
    };
    backtrace_pcinfo(prepared->symbols, at, writeLine, Ignore, data);
    const auto writeName = [](void* data, uintptr_t, const char* name, uintptr_t, uintptr_t) {
        auto& stack = *static_cast<Stack*>(data);
        if (name) stack.log << name;
        stack.named = name;
    };
    if (!stack.named) backtrace_syminfo(prepared->symbols, at, writeName, Ignore, data);
    Dl_info module;
    if (!stack.named && dladdr(reinterpret_cast<void*>(at), &module)) {
        (log << module.dli_fname << " + 0x").Number(at - reinterpret_cast<uintptr_t>(module.dli_fbase), 1, 16);
    }
    log << "\n";
    // A nonzero result stops the walk, here after the frames 00 to 99. Endless recursion would
    // otherwise fill the log.
    return ++stack.frame == kMostFrames;
}

void StartReporter() {
    char option[sizeof kCrashHandlerOption];
    memcpy(option, kCrashHandlerOption, sizeof option);
    char* const arguments[] = {prepared->program.data(), option, nullptr};
    // Unlike fork, _Fork runs no atfork handlers, which could wait for locks held at the time of
    // the crash. The parent returns here, also if no child could be made. The child doesn't
    // inherit the alarm, so the time limit doesn't apply to the reporter.
    if (_Fork() != 0) return;
    sigset_t none;
    // The child starts with the signal mask of the handler, and execv would keep it. Without this,
    // the reporter would run with the fatal signals blocked.
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    execv(prepared->program.c_str(), arguments);
    _exit(1);
}

void OnFatalSignal(int number, siginfo_t* info, void*) {
    static std::atomic_flag entered;
    while (entered.test_and_set()) pause();  // another thread has crashed first and is writing the log
    alarm(kLongestSeconds);
    {
        // The inner block completes and closes the log before the reporter starts, since that
        // process reads it.
        LogWriter log(prepared->path.c_str());
        log << prepared->header << "Date/Time:   ";
        WriteDate(log);
        log << "\nSignal:      " << std::ranges::find(kFatalSignals, number, &FatalSignal::number)->name << ", 0x";
        log.Number(reinterpret_cast<uintptr_t>(info->si_addr), 1, 16);
        char thread[16] = {};
        prctl(PR_GET_NAME, thread);
        // The empty line ends the header: ReadCrashLog stops there and never reads the stack.
        log << "\nThread:      " << thread << "\n\n";
        Stack stack{log};
        backtrace_simple(prepared->symbols, 2, WriteFrame, Ignore, &stack);  // skips this function and its caller
    }
    StartReporter();
    // The default action must be restored first. Otherwise the raised signal would enter this
    // handler again and wait at the flag, which is never cleared, until the alarm.
    signal(number, SIG_DFL);
    raise(number);  // takes effect after this function has returned
}

struct CrashLog {
    LDateTime time = 0;
    bool isOwn = false;
};

// Splits each header line at its first space, so values such as paths may contain spaces
// themselves. A file that can't be opened gives time 0, and a missing field is empty, which makes
// the log count as foreign.
CrashLog ReadCrashLog(const std::string& path) {
    constexpr size_t kLongestLine = 4096;
    std::map<std::string, std::string, std::less<>> fields;  // if a name occurs twice, the first value counts
    LFile file;
    if (!file.Open(path, LFile::Read)) return {};
    for (std::string line; file.ReadLine(line, kLongestLine) && !line.empty();) {
        std::string_view rest = line;
        const std::string key(TakeUntil(rest, " "));
        fields.emplace(key, TrimWhitespace(rest));
    }
    std::string_view version = fields["Version:"];  // for example "7.55 (additional text)"
    const bool isOwn = fields["Process:"].find(kProgramName) != std::string::npos &&
                       fields["Path:"] == GetExecutablePath() && fields["Identifier:"] == kIdentifier &&
                       TakeUntil(version, " ") == kProgramVersion;
    std::string_view time = fields["Date/Time:"];
    const std::string_view date = TakeUntil(time, " ");
    return {ParseDateTime(date, TrimWhitespace(time)), isOwn};
}

}  // namespace

std::string GetCrashLogFolder() { return MakeAppDataSubfolder("CrashReports"); }

void InstallCrashCatcher() {
    prepared = new Prepared;
    Prepared& all = *prepared;
    all.program = GetExecutablePath();
    const time_t now = time(nullptr);
    tm local;
    all.secondsFromUtc = localtime_r(&now, &local)->tm_gmtoff;
    all.path = JoinPath(GetCrashLogFolder(), FormatString("%s_%d_%d.crash", kProgramName, now, getpid()));
    // A label must not contain a space, since the reader takes the text up to the first one as the
    // key.
    all.header = FormatString(
        "Process:     %s [%d]\n"
        "Path:        %s\n"
        "Identifier:  %s\n"
        "Version:     %s\n"
        "System:      %s\n",
        kProgramName, getpid(), all.program, kIdentifier, kProgramVersion, GetSystemName());
    // `false` means that the state isn't shared between threads. The flag in OnFatalSignal lets
    // only one thread use it.
    all.symbols = backtrace_create_state(all.program.c_str(), false, Ignore, nullptr);

    const stack_t stack{.ss_sp = all.stack.data(), .ss_flags = 0, .ss_size = all.stack.size()};
    sigaltstack(&stack, nullptr);
    struct sigaction action {};
    action.sa_sigaction = OnFatalSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    // The mask blocks all fatal signals during the handler, so that a second fault there ends the
    // process instead of entering the handler again.
    for (const FatalSignal& fatal : kFatalSignals) sigaddset(&action.sa_mask, fatal.number);
    for (const FatalSignal& fatal : kFatalSignals) sigaction(fatal.number, &action, nullptr);
}

std::string FindNewestOwnCrashLog(LDateTime since) {
    std::string path;
    // Starting one second earlier lets a log from exactly `since` count: for 1000 the limit is
    // 999, so 1000 passes and 999 doesn't. The newest log decides even if it is foreign; an older
    // one of our own isn't returned instead.
    CrashLog newest{.time = since - 1};
    for (LDirectoryIterator file(GetCrashLogFolder(), "*.crash"); file.Next();) {
        const CrashLog log = ReadCrashLog(file.Path());
        if (log.time <= newest.time) continue;
        newest = log;
        path = file.Path();
    }
    return newest.isOwn ? path : std::string();
}

// Copies the text word by word with its separators, so the layout stays: "05  _ZN3Foo3barEv"
// becomes "05  Foo::bar()". A word that can't be demangled is kept as it is.
void DemangleCrashLog(const std::string& path) {
    const std::string text = ReadWholeFile(path).value_or("");
    std::string readable;
    for (std::string_view rest = text; !rest.empty();) {
        const std::string word(TakeUntil(rest, " \n"));
        const std::unique_ptr<char, decltype(&free)> name(
            word.starts_with("_Z") ? abi::__cxa_demangle(word.c_str(), nullptr, nullptr, nullptr) : nullptr, free);
        readable += name ? name.get() : word;
        readable += rest.substr(0, 1);
        rest.remove_prefix(!rest.empty());
    }
    if (!readable.empty()) (void)WriteWholeFile(path, readable, 0600);  // if the log couldn't be read, it isn't changed
}

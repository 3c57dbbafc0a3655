#include "corelib/os/program.h"

#include <clocale>
#include <csignal>
#include <filesystem>
#include <string_view>

#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

namespace {

std::vector<std::string>& Arguments() {
    static std::vector<std::string> kept;
    return kept;
}

// If a standard stream were missing, the next opened file would take its place, and messages would be written into it.
void OpenMissingStandardStreams() {
    int descriptor;
    do {
        descriptor = open("/dev/null", O_RDWR);
    } while (descriptor >= 0 && descriptor <= STDERR_FILENO);
    close(descriptor);
}

}  // namespace

void InitProgram(int argumentCount, const char* const* given) {
    OpenMissingStandardStreams();
    Arguments().clear();
    for (int i = 0; i < argumentCount; ++i) {
        // Some desktops add an argument of their own.
        const bool isOurs = i != 1 || !std::string_view(given[i]).starts_with("-psn");
        if (isOurs) Arguments().push_back(given[i]);
    }
    setlocale(LC_ALL, "");
    setlocale(LC_NUMERIC, "C");
    IgnoreBrokenPipes();
}

const std::vector<std::string>& GetArguments() { return Arguments(); }

std::string GetExecutablePath() {
    // Read once, as the system tells another path after the process has changed its mounts.
    static const std::string path = [] {
        constexpr std::string_view kReplaced = " (deleted)";  // added when a newer version has replaced the program
        std::error_code error;
        std::string link = std::filesystem::read_symlink("/proc/self/exe", error);
        if (link.ends_with(kReplaced)) link.resize(link.size() - kReplaced.size());
        return link;
    }();
    return path;
}

std::string GetLocaleLanguageCode() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = getenv(variable);
        if (!value || !*value) continue;
        const std::string_view locale(value);  // for example ru_RU.UTF-8
        const std::string_view language = locale.substr(0, locale.find_first_of("_.@"));
        if (language != "C" && language != "POSIX") return std::string(language);
        break;
    }
    return "ru";
}

void IgnoreBrokenPipes() { signal(SIGPIPE, SIG_IGN); }

#include "corelib/files/zip_archive.h"

#include <filesystem>
#include <string_view>

#include "corelib/os/process.h"
#include "corelib/text/strings.h"

namespace {

bool LeavesFolder(std::string_view name) {
    if (name.starts_with('/')) return true;
    while (!name.empty()) {
        if (TakeUntil(name, "/") == "..") return true;
        name.remove_prefix(!name.empty());
    }
    return false;
}

// Links are refused, since archives that are unpacked later could write through them.
bool IsLink(std::string_view listed) { return listed.starts_with('l'); }

}  // namespace

LResult ExtractZipArchive(LTaskContext& task, const std::string& archive, const std::string& folder) {
    std::error_code error;
    // Absolute, so that it can't look like an option.
    const std::string path = std::filesystem::absolute(archive, error);
    const struct {
        const char* listing;
        bool (*isRefused)(std::string_view line);
    } tests[] = {{"-1", LeavesFolder}, {"-s", IsLink}};
    for (const auto& test : tests) {
        const LRunResult entries = RunProgram(task, {"unzip", "-Z", test.listing, path});
        if (!entries.Succeeded()) return entries.result == LResult::Cancelled ? LResult::Cancelled : LResult::Failed;
        for (std::string_view rest = entries.output; !rest.empty(); rest.remove_prefix(!rest.empty())) {
            if (test.isRefused(TakeUntil(rest, "\n"))) return LResult::Failed;
        }
    }
    // Without a password, unzip would ask for one on the terminal.
    const LRunResult run = RunProgram(task, {"unzip", "-q", "-o", "-P", "", path, "-d", folder});
    return run.result == LResult::Done && run.exitCode != 0 ? LResult::Failed : run.result;
}

#include "corelib/os/library_files.h"

#include <cstdio>
#include <utility>

#include <sys/stat.h>

#include "corelib/files/copy.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"

namespace {

LLibraryDownloader& Downloader() {
    static LLibraryDownloader downloader;
    return downloader;
}

// Hides status lines, since the caller has already told the user what is being downloaded.
class TaskWithoutStatus : public LRangeTaskContext {
public:
    explicit TaskWithoutStatus(LTaskContext& inner) : LRangeTaskContext(inner, 0, 1) {}
    void SetStatusLine(const std::string&, unsigned) override {}
};

LResult Fetch(LTaskContext& caller, const std::string& name, const std::string& path) {
    TaskWithoutStatus task(caller);
    const std::string host = ReadSetting("ServiceHosts", "Library");
    if (host.empty()) return CopyFileWithProgress(task, GetResourcesFolder() + "/library" + name, path);
    const std::string server = host.find("://") == host.npos ? "http://" + host : host;
    return Downloader() ? Downloader()(task, server + UrlEscapePath(name), path) : LResult::Failed;
}

bool IsKeptInUrl(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
           std::string_view("!-./:_~").find(c) != std::string_view::npos;
}

}  // namespace

void SetLibraryDownloader(LLibraryDownloader downloader) { Downloader() = std::move(downloader); }

LResult FetchLibraryFile(LTaskContext& task, const std::string& name, const std::string& path,
                         const std::function<bool(const std::string& file)>& isGood) {
    const std::string unproven = path + ".part" + PathExtension(path);
    LResult result = Fetch(task, name, unproven);
    if (result == LResult::Done) {
        const bool isKept = (!isGood || isGood(unproven)) && chmod(unproven.c_str(), 0600) == 0 &&
                            std::rename(unproven.c_str(), path.c_str()) == 0;
        if (!isKept) result = LResult::Failed;
    }
    if (result != LResult::Done) std::remove(unproven.c_str());
    return result;
}

std::string UrlEscapePath(std::string_view url) {
    std::string escaped;
    for (const char c : url) {
        if (IsKeptInUrl(c)) {
            escaped += c;
        } else if (c == '\\') {
            escaped += '/';
        } else {
            AppendFormat(escaped, "%%%02X", static_cast<unsigned char>(c));
        }
    }
    return escaped;
}

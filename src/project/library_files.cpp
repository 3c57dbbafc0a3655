#include "project/library_files.h"

#include <utility>

#include "corelib/files/copy.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"

namespace {

LLibraryDownloader& Downloader() {
    static LLibraryDownloader downloader;
    return downloader;
}

}  // namespace

void SetLibraryDownloader(LLibraryDownloader downloader) { Downloader() = std::move(downloader); }

LResult FetchLibraryFile(LTaskContext& task, const std::string& name, const std::string& path) {
    const std::string host = ReadSetting("ServiceHosts", "Library");
    if (host.empty()) return CopyFileWithProgress(task, GetResourcesFolder() + "/library" + name, path);
    return Downloader() ? Downloader()(task, "http://" + host + name, path) : LResult::Failed;
}

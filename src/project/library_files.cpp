/*
 * Copies library files from the resources while no host is set, and otherwise passes their URL to
 * a replaceable downloader.
 */
#include "project/library_files.h"

#include <utility>

#include "corelib/files/copy.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"

namespace {

LLibraryDownloader& Downloader() {
    // Created on first use, so it can be set even during static initialization.
    static LLibraryDownloader downloader;
    return downloader;
}

}  // namespace

void SetLibraryDownloader(LLibraryDownloader downloader) { Downloader() = std::move(downloader); }

LResult FetchLibraryFile(LTaskContext& task, const std::string& name, const std::string& path) {
    const std::string host = ReadSetting("ServiceHosts", "Library");
    if (host.empty()) return CopyFileWithProgress(task, GetResourcesFolder() + "/library" + name, path);
    const std::string server = host.find("://") == host.npos ? "http://" + host : host;
    // Calling an empty std::function would throw, hence the test.
    return Downloader() ? Downloader()(task, server + name, path) : LResult::Failed;
}

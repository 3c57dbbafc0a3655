// Files of the program's libraries: backgrounds, sounds, clipart, samples. They come from the download host that the
// settings name (section "ServiceHosts", key "Library"). While none is named, those that the program brought along are
// used: its resources have a folder that is laid out like that host.
#pragma once

#include <functional>
#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Puts the file "/components/..." into `path`. Unless it is done, nothing is there.
LResult FetchLibraryFile(LTaskContext& task, const std::string& name, const std::string& path);

// How a file comes from a host, set at the start of the program. Until then no host answers.
using LLibraryDownloader =
    std::function<LResult(LTaskContext& task, const std::string& url, const std::string& path)>;
void SetLibraryDownloader(LLibraryDownloader downloader);

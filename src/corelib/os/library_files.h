// Files of the program's libraries: backgrounds, particles, sounds, clipart, samples. They come from the download host
// that the settings name (section "ServiceHosts", key "Library"). While none is named, those that the program brought
// along are used: its resources have a folder that is laid out like that host.
#pragma once

#include <functional>
#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Saves the file "/components/..." as `path`, for the user alone. Unless the result is Done, what was there stays.
//
// `isGood` is given the new file under another name with the same extension: a network that wants its users to log in
// answers every request with its own page, which must not be kept in place of an image.
LResult FetchLibraryFile(LTaskContext& task, const std::string& name, const std::string& path,
                         const std::function<bool(const std::string& file)>& isGood = {});

// How a file comes from a host, set at the start of the program. Until then no host answers.
using LLibraryDownloader = std::function<LResult(LTaskContext& task, const std::string& url, const std::string& path)>;
void SetLibraryDownloader(LLibraryDownloader downloader);

// For names that people gave their files: all but ASCII letters, digits and "!-./:_~" is escaped, "\" becomes "/".
std::string UrlEscapePath(std::string_view url);

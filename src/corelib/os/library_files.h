// Files of the program's libraries: backgrounds, particles, sounds, clipart and samples. They are downloaded from the
// host in the settings (section "ServiceHosts", key "Library"). If no host is set, they are taken from a folder in the
// program's resources, which has the same layout as the host.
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

// Downloads a file from a host. Set when the program starts; until then, downloads fail.
using LLibraryDownloader = std::function<LResult(LTaskContext& task, const std::string& url, const std::string& path)>;
void SetLibraryDownloader(LLibraryDownloader downloader);

// For file names that people have chosen. Escapes everything except ASCII letters, digits and "!-./:_~", and replaces
// "\" by "/".
std::string UrlEscapePath(std::string_view url);

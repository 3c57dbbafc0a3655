// Files and folders for a single operation. Callers must delete them. By default they are in the caches folder.
#pragma once

#include <string>
#include <string_view>

#include "corelib/os/folders.h"

// These create the file or folder at once, readable only for this user. They return its path, or "" on failure.
std::string MakeTemporaryFile(std::string_view extension = {}, const std::string& folder = GetCachesFolder());
std::string MakeTemporaryFolder(const std::string& folder = GetCachesFolder());

// True for files on phones and cameras, and for those that other programs will delete: mail programs, browsers and
// archive managers unpack what the user opens into such folders.
bool MayVanish(const std::string& path);

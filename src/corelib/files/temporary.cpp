/*
 * Creates uniquely named files and folders, and judges from a path's text whether the file may
 * soon be gone.
 */
#include "corelib/files/temporary.h"

#include <algorithm>
#include <array>

#include <stdlib.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"

std::string MakeTemporaryFile(std::string_view extension, const std::string& folder) {
    return LFile().OpenUnique(JoinPath(folder, "0"), extension);
}

std::string MakeTemporaryFolder(const std::string& folder) {
    // mkdtemp replaces the six X in place, so path holds the real name afterwards.
    std::string path = JoinPath(folder, "0XXXXXX");
    return mkdtemp(path.data()) ? path : std::string();
}

bool MayVanish(const std::string& path) {
    // KDE mounts phones, cameras and archives for a session.
    constexpr std::array kDevices = {"/gvfs/mtp:", "/gvfs/gphoto2:", "/gvfs/afc:", "/gvfs/archive:", "/kio-fuse-"};
    if (std::ranges::any_of(kDevices, [&](const char* device) { return path.find(device) != std::string::npos; }))
        return true;
    // If the home folder itself lies in one of the folders below, that one is ignored, or all
    // files of the user would match. The added slashes keep "/tmp" from matching "/tmpfiles".
    const std::string home = GetUserFolder(LUserFolder::Home) + "/";
    return std::ranges::any_of(
        std::array{std::string("/tmp"), std::string("/var/tmp"), GetParentFolder(GetCachesFolder())},
        [&](const std::string& folder) { return path.starts_with(folder + "/") && !home.starts_with(folder + "/"); });
}

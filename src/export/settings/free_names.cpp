/*
 * Probes the disk for the first name that isn't taken. Only existence is checked and nothing is
 * created, so a result holds just until a file of that name appears.
 */
#include "export/settings/free_names.h"

#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"

namespace {

std::string AddNumber(const std::string& path, int number, const std::string& extension) {
    return FormatString("%s %d%s", path, number, extension);
}

int FindFreeNumber(const std::string& path, const std::string& extension) {
    int number = 1;
    while (FileExists(AddNumber(path, number, extension))) ++number;
    return number;
}

}  // namespace

std::string MakeUniqueFileName(const std::string& path, const std::string& extension) {
    if (!FileExists(path + extension)) return path + extension;
    const size_t blank = path.find_last_not_of("0123456789");
    // Digits count as an added number only after a blank that isn't the first character of the
    // name. If "clip", "clip 1" and "clip 2" exist, "clip 2" gives "clip 3"; an existing "Trip
    // 2019" without a "Trip" gives "Trip 2019 1".
    if (blank != path.npos && blank > path.rfind('/') + 1 && path[blank] == ' ') {
        const std::string stem = path.substr(0, blank);
        const int free = FindFreeNumber(stem, extension);
        // Our own numbers begin at 1, and have no gaps. Others belong to the name.
        if (FileExists(stem + extension) && ParseInt(path.substr(blank + 1)) < free)
            return AddNumber(stem, free, extension);
    }
    return AddNumber(path, FindFreeNumber(path, extension), extension);
}

#include "export/settings/free_names.h"

#include <algorithm>

#include "corelib/files/path.h"
#include "corelib/text/format.h"

std::string MakeUniqueFileName(const std::string& path, const std::string& extension) {
    if (!FileExists(path + extension)) return path + extension;
    const size_t nameAt = path.rfind('/') + 1;
    size_t end = std::max(path.find_last_not_of("0123456789") + 1, nameAt + 1);  // keeps at least the first character
    if (end > nameAt + 1 && end < path.size() && path[end - 1] == ' ') --end;
    const std::string stem = path.substr(0, end);
    for (int number = 1;; ++number) {
        std::string free = FormatString("%s %d%s", stem, number, extension);
        if (!FileExists(free)) return free;
    }
}

#include "corelib/files/temporary.h"

#include <stdlib.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"

std::string MakeTemporaryFile(std::string_view extension, const std::string& folder) {
    return LFile().OpenUnique(JoinPath(folder, "0"), extension);
}

std::string MakeTemporaryFolder(const std::string& folder) {
    std::string path = JoinPath(folder, "0XXXXXX");
    return mkdtemp(path.data()) ? path : std::string();
}

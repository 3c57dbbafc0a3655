// Empties a single trash folder. emptyTrash() uses it for all of them, which tests must not do.
#pragma once

#include <string>

namespace platform {

bool emptyTrashFolder(const std::string& folder);  // true if nothing is left in it

}  // namespace platform

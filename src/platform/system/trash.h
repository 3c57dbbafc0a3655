// One of the folders behind emptyTrash(): tests must not touch the others.
#pragma once

#include <string>

namespace platform {

bool emptyTrashFolder(const std::string& folder);  // true when nothing is left in it

}  // namespace platform

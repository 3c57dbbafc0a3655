// Files that another program promises in a drag, and writes only after the drop. LDropTarget delivers them as it does
// others, once the receiver has them.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "corelib/base/result.h"

class LWindow;

// Gets a folder into which the other program is writing; "" if it has refused. May ask the user, and wait.
using LPromisedFilesReceiver =
    std::function<LResult(LWindow* owner, const std::string& folder, std::vector<std::string>& paths)>;
void SetPromisedFilesReceiver(LPromisedFilesReceiver receiver);

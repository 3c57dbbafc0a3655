// Asks the user about files that another program has promised in a drag, and waits until they are there.
#pragma once

#include <string>
#include <vector>

#include "corelib/base/result.h"

class LWindow;

// The other program is writing the files into `folder`, where they stay unless the user chooses another one; "" if it
// has refused. If the user cancels, the folder is deleted. Another call for the same folder asks nothing again.
LResult ReceivePromisedFiles(LWindow* owner, const std::string& folder, std::vector<std::string>& paths);

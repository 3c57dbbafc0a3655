// Files that another program writes only after they were dropped, by X11's direct save protocol. Browsers and archive
// managers offer what they show in this way.
#pragma once

#include <string>

namespace platform {

struct DragInfo;

bool promisesFiles(const DragInfo& drag);

// Call it while a view handles the drop. Lets the other program write into `folder`, which must be empty. Returns false
// if it refuses. The files may appear and grow long after this returns.
bool takePromisedFiles(const DragInfo& drag, const std::string& folder);

}  // namespace platform

// Files that another program writes only after they were dropped, by X11's direct save protocol. Browsers and archive
// managers offer what they show in this way.
#pragma once

#include <string>

class QMimeData;

namespace platform {

bool promisesFile(const QMimeData& data);

// Call it while Qt handles the drop. Returns the path of the new file in `folder`, or "" on failure.
std::string receivePromisedFile(const QMimeData& data, const std::string& folder);

}  // namespace platform

// Checks of file names, for our file panel and the desktop's.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/panels.h"

namespace platform {

bool has(const FileFilter& filter, const std::string& extension);  // `extension` has a dot, as in ".mp4"

// The index of the filter that has the extension of `name`; the chosen filter is preferred. -1 if there is none.
int filterOf(const std::vector<FileFilter>& filters, int chosen, const std::string& name);

// Tells the user why a name can't be used.
void refuse(Window* owner, const std::string& message, const std::string& detail = {});

// Returns the path under which to save. Adds an extension if necessary, and updates the panel's filter. Returns "" if
// the path can't be used or the user doesn't want to replace a file; messages have been shown, and the panel stays
// open. `agreed` is a file that the user has already agreed to replace.
std::string pathToSave(std::string path, FilePanel& panel, Window* owner, const std::string& agreed = {});

// Shows the desktop's own panel. Returns the result of FilePanel::run, or nothing if the desktop has no suitable panel.
std::optional<bool> runDesktopFilePanel(FilePanel& panel, Window* owner);

}  // namespace platform

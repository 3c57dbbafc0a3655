// What our file panel and the desktop's have in common.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/panels.h"

namespace platform {

bool has(const FileFilter& filter, const std::string& extension);  // ".mp4"

// The filter that a name belongs to; the chosen one first. -1: none knows its extension.
int filterOf(const std::vector<FileFilter>& filters, int chosen, const std::string& name);

// Tells the user why a name can't be used.
void refuse(Window* owner, const std::string& message, const std::string& detail = {});

// The path to save under, with the extension of its filter, which it chooses. "": something speaks against it, which
// the user has been told; the panel stays open. `agreed`: a file that the user has already agreed to replace.
std::string pathToSave(std::string path, FilePanel& panel, Window* owner, const std::string& agreed = {});

// The desktop's panel in place of ours. Nothing: it has none that can do this.
std::optional<bool> runDesktopFilePanel(FilePanel& panel, Window* owner);

}  // namespace platform

#pragma once

#include <optional>
#include <string>

#include "model/project_item.h"

class LWindow;

// Shows information about a file, and lets the user replace it. Returns the new path, or nothing if it is the same. The
// source is read before the dialog opens.
std::optional<std::string> RunFileSourceDialog(LWindow* owner, const std::string& objectName,
                                               const MVMediaSource& source);

// For example "1920 x 1080 [16:9], 25.00 fps, YUV; 48000 Гц, ...".
std::string DescribeMediaFormat(const MVMediaSource& source);

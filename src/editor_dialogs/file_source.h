#pragma once

#include <optional>
#include <string>

#include "model/project_item.h"

class LWindow;

// Shows what a file is and lets the user choose another one in its place: the answer, unless it is the same. The source
// is read before the dialog opens.
std::optional<std::string> RunFileSourceDialog(LWindow* owner, const std::string& objectName,
                                               const MVMediaSource& source);

std::string DescribeMediaFormat(const MVMediaSource& source);  // "1920 x 1080 [16:9], 25.00 fps, YUV; 48000 Гц, ..."

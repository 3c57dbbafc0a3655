// What players of Blu-ray discs want to know of a stream before they read it: what is in it, and where they can start.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Writes the ".clpi" file of a stream that was exported for a disc, with one video and one sound. It fails when the
// stream can't be read, or has no picture to start at.
LResult WriteClipInformation(LTaskContext& task, const std::string& stream, double frameRate, const std::string& path);

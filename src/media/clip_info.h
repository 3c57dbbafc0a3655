// Clip information for players of Blu-ray discs: the content of a stream, and the places where playing can start.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Writes the ".clpi" file of a stream that was exported for a disc, with one video and one sound. Fails if the stream
// can't be read, or has no frame to start at.
LResult WriteClipInformation(LTaskContext& task, const std::string& stream, double frameRate, const std::string& path);

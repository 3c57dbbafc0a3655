// Clip information for Blu-ray players: describes the content of a stream, and the points at which playback can start.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Writes the ".clpi" file for a stream that was exported for a disc, with one video and one sound stream. Fails if the
// stream can't be read, or has no point at which playback can start.
LResult WriteClipInformation(LTaskContext& task, const std::string& stream, double frameRate, const std::string& path);

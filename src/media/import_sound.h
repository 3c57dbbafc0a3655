// Opens whatever sound file the user has: by our own readers, or else by FFmpeg's.
//
//   LSoundSource sound;
//   if (ImportSoundFile(task, path, sound) != LResult::Done) return;
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// A failure is told to the task, and leaves an unusable source whose status says why.
LResult ImportSoundFile(LTaskContext& task, const std::string& path, LSoundSource& sound);

// What has to be installed before such a file can be heard; "": nothing.
std::string DescribeMissingPart(const std::string& path);

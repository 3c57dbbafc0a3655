// Opens a sound file of any format, with our own readers or with FFmpeg.
//
//   LSoundSource sound;
//   if (ImportSoundFile(task, path, sound) != LResult::Done) return;
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// On a failure the task gets a message, and the source is unusable, with the reason as its status.
LResult ImportSoundFile(LTaskContext& task, const std::string& path, LSoundSource& sound);

// Names the component that must be installed to play the file; "": none.
std::string DescribeMissingPart(const std::string& path);

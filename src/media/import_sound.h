// Opens sound files of all formats, with our own decoders or with FFmpeg.
//
//   LSoundSource sound;
//   if (ImportSoundFile(task, path, sound) != LResult::Done) return;
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// On failure, the task gets an error message, and the status of the source tells the reason.
LResult ImportSoundFile(LTaskContext& task, const std::string& path, LSoundSource& sound);

// Tells the user which component must be installed to play the file; "" if none is missing.
std::string DescribeMissingPart(const std::string& path);

// Files whose sound must be converted first, which may take a while. Use ImportSoundFile (media/import_sound.h).
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/threads/task_context.h"

// All tracks of a project of another sound editor (".aup"), mixed into one channel.
LSoundSource ImportMultitrackProject(LTaskContext& task, const std::string& path);

// Dictations (".dct"). The task is told what is wrong with a damaged one.
LSoundSource OpenDctFile(LTaskContext& task, const std::string& path);

// Decodes it with an external program, if one for this kind of file is installed.
LSoundSource DecodeWithComponent(LTaskContext& task, const std::string& path);

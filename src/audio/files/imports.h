// Opens files whose sound must be converted first, which may take a while. Use ImportSoundFile (media/import_sound.h)
// instead.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/threads/task_context.h"

// Opens a project of another sound editor (".aup"), and mixes all its tracks into one channel.
LSoundSource ImportMultitrackProject(LTaskContext& task, const std::string& path);
std::string FindMultitrackFolder(const std::string& path);  // holds the sound of such a project; "" if it is damaged

// Opens a dictation (".dct"). If the file is damaged, the task gets the error message.
LSoundSource OpenDctFile(LTaskContext& task, const std::string& path);

// Decodes the file with an external program, if one for this format is installed.
LSoundSource DecodeWithComponent(LTaskContext& task, const std::string& path);

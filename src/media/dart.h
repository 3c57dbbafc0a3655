// Opens dictations of a voice recording program (".dart"). FFmpeg decodes them.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/threads/task_context.h"

LSoundSource OpenDartFile(LTaskContext& task, const std::string& path);

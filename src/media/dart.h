// Dictations of a computer's voice recorder (".dart"), which FFmpeg decodes.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/threads/task_context.h"

LSoundSource OpenDartFile(LTaskContext& task, const std::string& path);

// Copies a whole sound into a writer and reports the progress to a task.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "audio/core/writer.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Converts the source to the writer's format, and limits it to the level that fits into 16 bits.
LSoundSource ConvertForWriter(LSoundSource source, const LSoundWriter& writer);

struct LSoundCopyJob {
    std::string title = "Обработка звука";
    LSoundSource source;  // copied from its current position
    LSoundWriterRef writer = MakeNullSoundWriter();
    LSoundSource crossfadeSource;  // the copy fades in from this sound, and fades out into it; not used if it is silent
};

// Converts the source to the writer's format, and limits it to the level that fits into 16 bits. Doesn't finish the
// writer, so that more sounds can follow.
LResult CopySoundToWriter(LTaskContext& task, const LSoundCopyJob& job);

struct LSoundRenderJob {
    std::string title;
    LSoundSource source;  // copied from its start
    LSoundWriterRef writer = MakeNullSoundWriter();
    int64_t duration = 0;  // the expected length in milliseconds; 0 if unknown
};

// Does the same for a sound that may still be growing, and waits until it is complete.
LResult RenderSoundToWriter(LTaskContext& task, const LSoundRenderJob& job);

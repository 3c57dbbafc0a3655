// Copies a whole sound into a writer and reports the progress to a task.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "audio/core/writer.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Converts to the writer's format, and limits what is too loud for 16 bits.
LSoundSource ConvertForWriter(LSoundSource source, const LSoundWriter& writer);

struct LSoundCopyJob {
    std::string title = "Обработка звука";
    LSoundSource source;  // from its current position on
    LSoundWriterRef writer = MakeNullSoundWriter();
    LSoundSource crossfadeSource;  // the copy fades in from this sound and out into it; silence: no fades
};

// Converts to the writer's format, and limits what is too loud for 16 bits. The writer isn't finished: others may
// follow.
LResult CopySoundToWriter(LTaskContext& task, const LSoundCopyJob& job);

struct LSoundRenderJob {
    std::string title;
    LSoundSource source;  // all of it
    LSoundWriterRef writer = MakeNullSoundWriter();
    int64_t duration = 0;  // expected, in milliseconds; 0: unknown
};

// The same for a sound that may still be growing: waits until it is complete.
LResult RenderSoundToWriter(LTaskContext& task, const LSoundRenderJob& job);

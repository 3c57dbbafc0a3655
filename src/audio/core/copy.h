// Pours a whole sound into a writer, while a task shows how far it is.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "audio/core/writer.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// In the writer's format, and nowhere too loud for 16 bits.
LSoundSource ConvertForWriter(LSoundSource source, const LSoundWriter& writer);

struct LSoundCopyJob {
    std::string title = "Обработка звука";
    LSoundSource source;  // from its present position on
    LSoundWriterRef writer = MakeNullSoundWriter();
    LSoundSource crossfadeSource;  // fades in from it and out into it, unless it is silence
};

// Converts to the writer's format, and limits what is too loud for 16 bits. The writer isn't finished: others may
// follow.
LResult CopySoundToWriter(LTaskContext& task, const LSoundCopyJob& job);

struct LSoundRenderJob {
    std::string title;
    LSoundSource source;  // all of it
    LSoundWriterRef writer = MakeNullSoundWriter();
    int64_t duration = 0;  // that it will probably have, in milliseconds; 0: nobody knows
};

// The same for a sound that may still be growing: waits until it is complete.
LResult RenderSoundToWriter(LTaskContext& task, const LSoundRenderJob& job);

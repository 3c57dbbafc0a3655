// A film that is to be made of a composition. It needs no window, and the editor goes on: what it shows is a copy.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/settings/output_settings.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/video_format.h"
#include "model/project.h"
#include "project/file_cache.h"

struct MVFilmJob {
    std::string path;
    LOutputSettings settings;
    LMediaVideoFormat format;  // size and frame rate of the pictures
};

// Failed or cancelled, it leaves nothing behind, and an older file of that name stays.
LResult ExportFilm(LTaskContext& task, const MVProject& project, MVManagerFileCache& cache, const MVFilmJob& job);

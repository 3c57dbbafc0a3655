// One export, with everything that it needs: the wizard's choices, and a copy of the project that nobody changes.
// It has no windows, and the editor may go on.
//
//   MVExportJob job(session.GetProject(), session.GetFileCache(), settings);
//   if (RunExportJob(task, job) == LResult::Failed) ShowError(window, job.error);
#pragma once

#include <memory>
#include <string>

#include "audio/core/source.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "export/settings/export_settings.h"
#include "media/source.h"
#include "model/project.h"
#include "project/file_cache.h"

struct MVExportJob {
    MVExportJob(const MVProject& project, MVManagerFileCache& cache, const MVExportSettings& settings);

    LMediaSourceRef MakeFilm() const;  // of the composition, as far as there is something in it
    LSoundSource MakeSound() const;

    MVExportSettings settings;
    LOutputSettings output;                                  // of the destination's preset
    LMediaVideoFormat format;                                // of the pictures that are rendered
    std::shared_ptr<const MVSourceComposition> composition;  // null: there is nothing to export
    int64_t length = 0;                                      // milliseconds
    MVManagerFileCache& cache;

    // After the run
    std::string path;               // of the file, or of the folder with the pictures
    std::string link;               // to its page on the web, after an upload; may be empty
    std::string error;              // why it failed, for the user's eyes; may be empty
    bool isEncoderMissing = false;  // this is why
    bool isCopyKept = false;        // an upload didn't succeed, and the local file is still there
};

LSize FitComposition(const MVSourceComposition& composition, LSize size);  // as large as that size holds

// Makes the film. Failed or cancelled, it leaves nothing behind, and an older file of that name stays.
LResult RunExportJob(LTaskContext& task, MVExportJob& job);

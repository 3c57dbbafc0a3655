// One export, with everything that it needs: the settings and a copy of the project. Runs on any thread, without
// windows.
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

    LMediaSourceRef MakeVideo() const;  // of the composition, up to the end of its last object
    LSoundSource MakeSound() const;

    MVExportSettings settings;
    LOutputSettings output;                                  // of the destination's preset
    LMediaVideoFormat format;                                // of the images that are rendered
    std::shared_ptr<const MVSourceComposition> composition;  // null: there is nothing to export
    int64_t length = 0;                                      // milliseconds
    MVManagerFileCache& cache;

    // After the run
    std::string path;               // of the file, or of the folder with the images
    std::string link;               // to its page on the web, after an upload; may be empty
    std::string error;              // the reason of a failure, for the user; may be empty
    bool isEncoderMissing = false;  // the reason of the failure
    bool isCopyKept = false;        // the upload failed, and the local file is kept
};

LSize FitComposition(const MVSourceComposition& composition, LSize size);  // fits the composition into that size

// Makes the video. If it fails or is cancelled, no files are left, and an older file of that name stays.
LResult RunExportJob(LTaskContext& task, MVExportJob& job);

// One export, with everything that it needs: the settings and a copy of the project. Runs on any thread, without
// windows.
//
//   MVExportJob job(session.GetProject(), session.GetFileCache(), settings);
//   if (RunExportJob(task, job) == LResult::Failed) ShowError(window, job.error);
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "audio/core/source.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "export/run/media_watch.h"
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
    std::shared_ptr<const MVSourceComposition> composition;  // null if there is nothing to export
    int64_t length = 0;                                      // milliseconds
    MVManagerFileCache& cache;
    MVMediaWatch media;                // the files of the composition
    std::vector<std::string> sources;  // the files of the whole project, which must not be replaced

    // Set by RunExportJob and the upload
    std::string path;         // of the file, or of the folder with the images
    std::string link;         // the address of the uploaded video; may be empty
    std::string error;        // the reason of a failure, for the user; may be empty
    bool isCopyKept = false;  // true if the upload has failed and the local file is kept
};

LSize FitComposition(const MVSourceComposition& composition, LSize size);  // fits the composition into that size

std::string DescribeFullDisk(const std::string& folder);  // why nothing can be written there

// Makes the video. If that fails or is cancelled, no new files are left, and an existing file with that name is kept.
LResult RunExportJob(LTaskContext& task, MVExportJob& job);

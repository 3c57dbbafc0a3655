// The sample projects. Their list, thumbnails, projects and media files are fetched from the library (library_files.h)
// on first use, and stay in a folder of the user's documents.
//
//   DownloadManifest(task);  // on a failure the earlier list is used
//   for (const MVSample& sample : ReadManifest()) Show(sample, LoadThumbnail(task, sample));
//   if (DownloadSample(task, sample) == LResult::Done) Open(GetSamplePath(sample));
#pragma once

#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "platform/image.h"

struct MVSample {
    std::string category;  // shown to the user
    std::string name;      // also of its files
    bool operator==(const MVSample&) const = default;
};

std::string GetSamplesFolder();
std::string GetSamplePath(const MVSample& sample);  // of the project file, which may not exist yet

LResult DownloadManifest(LTaskContext& task);
std::vector<MVSample> ReadManifest();                                       // empty: there is no list
platform::Image LoadThumbnail(LTaskContext& task, const MVSample& sample);  // empty on failure
LResult DownloadSample(LTaskContext& task, const MVSample& sample);         // with its media files

// The sample projects, in groups. Their list, pictures, projects and media files come out of the library
// (library_files.h) when they are first asked for, and stay in a folder of the user's documents.
//
//   DownloadManifest(task);  // where that fails, the list of the last time serves
//   for (const MVSample& sample : ReadManifest()) Show(sample, LoadThumbnail(task, sample));
//   if (DownloadSample(task, sample) == LResult::Done) Open(GetSamplePath(sample));
#pragma once

#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "platform/image.h"

struct MVSample {
    std::string category;  // as users read it
    std::string name;      // also of its files
    bool operator==(const MVSample&) const = default;
};

std::string GetSamplesFolder();
std::string GetSamplePath(const MVSample& sample);  // of its project, which may not be there yet

LResult DownloadManifest(LTaskContext& task);
std::vector<MVSample> ReadManifest();                                       // none: there is no list
platform::Image LoadThumbnail(LTaskContext& task, const MVSample& sample);  // empty: it can't be had
LResult DownloadSample(LTaskContext& task, const MVSample& sample);         // with all that it shows and plays

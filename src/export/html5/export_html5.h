// Exports a composition as a web page: a folder with index.html, which any browser plays. Runs on any thread, without
// windows.
//
//   MVHtml5ExportJob job(session.GetProject(), session.GetFileCache(), settings, folder);
//   if (ExportHtml5(task, job) == LResult::Done) ShowReport(job.problems);
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "export/html5/scene.h"
#include "export/html5/settings.h"
#include "model/project.h"
#include "project/file_cache.h"

struct MVHtml5ExportJob {
    MVHtml5ExportJob(const MVProject& project, MVManagerFileCache& cache, const MVHtml5ExportSettings& settings,
                     std::string folder);

    const std::shared_ptr<const MVProject> project;  // an immutable copy; its active composition is exported
    MVManagerFileCache& cache;
    MVHtml5ExportSettings settings;
    const std::string folder;  // created by the export; it must not exist yet

    // After the run
    std::vector<MVHtml5ExportProblem> problems;  // objects that are missing or look different
    std::string error;                           // why it failed; "" if unknown
};

// If it fails or is cancelled, no files are left.
LResult ExportHtml5(LTaskContext& task, MVHtml5ExportJob& job);

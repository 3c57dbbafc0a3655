// A composition as a web page: a folder with index.html, which any browser plays. It has no windows, and the editor may
// go on.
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

    const std::shared_ptr<const MVProject> project;  // a copy that nobody changes; its active composition is exported
    MVManagerFileCache& cache;
    MVHtml5ExportSettings settings;
    const std::string folder;  // that the export makes; there must be nothing of that name

    std::vector<MVHtml5ExportProblem> problems;  // after the run: what is missing or looks different
};

// Failed or cancelled, it leaves nothing behind.
LResult ExportHtml5(LTaskContext& task, MVHtml5ExportJob& job);

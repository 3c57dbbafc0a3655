// Renders and encodes what the page shows and plays as files, which get the ids of their objects as names.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"
#include "project/file_cache.h"

// Objects whose own file can't be read leave the scene, with a problem that says so.
LResult MakeHtml5Media(LTaskContext& task, MVHtml5Scene& scene, const MVHtml5ExportSettings& settings,
                       MVManagerFileCache& cache, const std::string& folder);

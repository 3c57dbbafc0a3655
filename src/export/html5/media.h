// Renders and encodes the media files of the page. They are named after the ids of their objects.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"
#include "project/file_cache.h"

// Objects with an unreadable media file are removed from the scene, and reported as problems.
LResult MakeHtml5Media(LTaskContext& task, MVHtml5Scene& scene, const MVHtml5ExportSettings& settings,
                       MVManagerFileCache& cache, const std::string& folder);

// The files that a browser needs to play the scene: index.html, data.js, script.js, and the background's image.
#pragma once

#include "export/html5/scene.h"
#include "export/html5/settings.h"

// False if a file can't be written.
bool WriteHtml5Page(const MVHtml5Scene& scene, const MVHtml5ExportSettings& settings, const std::string& folder);

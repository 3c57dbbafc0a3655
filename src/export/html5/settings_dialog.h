// The dialogs around the export of a web page: what it is to be like, and what has become of it.
#pragma once

#include <vector>

#include "export/html5/scene.h"
#include "export/html5/settings.h"

class LWindow;

// `aspect`: of the composition. False: cancelled, and nothing has changed. Otherwise the settings are stored, too.
bool ShowHtml5ExportSettings(LWindow* owner, MVHtml5ExportSettings& settings, double aspect);

// True: the user wants to see the page.
bool ShowHtml5ExportReport(LWindow* owner, const std::string& folder,
                           const std::vector<MVHtml5ExportProblem>& problems);

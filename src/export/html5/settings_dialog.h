// The dialogs of the web page export: its settings, and the report at the end.
#pragma once

#include <vector>

#include "export/html5/scene.h"
#include "export/html5/settings.h"

class LWindow;

// `aspect`: of the composition. False: cancelled; only what was accepted in the encoders' own dialogs is stored.
// Otherwise all settings are.
bool ShowHtml5ExportSettings(LWindow* owner, MVHtml5ExportSettings& settings, double aspect);

// True: open the page.
bool ShowHtml5ExportReport(LWindow* owner, const std::string& folder,
                           const std::vector<MVHtml5ExportProblem>& problems);

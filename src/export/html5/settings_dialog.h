// The dialogs of the web page export: its settings, and the report at the end.
#pragma once

#include <vector>

#include "export/html5/scene.h"
#include "export/html5/settings.h"

class LWindow;

// `aspect` is the aspect ratio of the composition. False if the user has cancelled; the settings are unchanged then,
// but changes in the dialogs of the encoders may have been stored. Otherwise all settings are stored.
bool ShowHtml5ExportSettings(LWindow* owner, MVHtml5ExportSettings& settings, double aspect);

// True if the user wants to open the page.
bool ShowHtml5ExportReport(LWindow* owner, const std::string& folder,
                           const std::vector<MVHtml5ExportProblem>& problems);

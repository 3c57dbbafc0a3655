// Dialogs for the presets of sound plug-ins (audio/plugins/plugin.h).
#pragma once

#include <optional>
#include <string>

class LWindow;

std::optional<std::string> AskPresetName(LWindow* owner);  // a valid file name

// For exporting and importing a single preset.
std::optional<std::string> AskSavePresetPath(LWindow* owner);
std::optional<std::string> AskImportPresetPath(LWindow* owner);

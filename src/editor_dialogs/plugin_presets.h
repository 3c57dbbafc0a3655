// What people are asked about the presets of sound plug-ins (audio/plugins/plugin.h).
#pragma once

#include <optional>
#include <string>

class LWindow;

std::optional<std::string> AskPresetName(LWindow* owner);  // one that a file can have

// Of a single preset that goes to somebody else, or comes from there.
std::optional<std::string> AskSavePresetPath(LWindow* owner);
std::optional<std::string> AskImportPresetPath(LWindow* owner);

// Presets: named output settings. Each destination has a list of them, stored as a folder of files. Standard presets
// are written again in every run of the program; "Custom" has the user's last settings.
//
//   LOutputSettings settings;
//   if (LoadPreset(kComputerPresets, "YouTube 720p", settings)) ...
//
// Lists show names; the settings store identifiers, which are the file names.
#pragma once

#include <string>

#include "media/output/output_settings.h"

class LWindowControls;

inline constexpr char kDvdDataPresets[] = "DVDDataDiscPresets", kBlurayDataPresets[] = "BlurayDataDiscPresets",
                      kComputerPresets[] = "ComputerPresets", kPortablePresets[] = "PortablePresets",
                      kDropboxPresets[] = "DropboxPresets", kGoogleDrivePresets[] = "GoogleDrivePresets",
                      kOneDrivePresets[] = "OneDrivePresets", kVimeoPresets[] = "VimeoPresets";

inline constexpr char kCustomPreset[] = "Custom", kCustomPresetText[] = "Другое";
inline constexpr char kOutputProfile[] = "VideoOutput";  // the section with the user's last output settings

void SelectUserProfile(LOutputSettings& settings, LOutputKind kind);  // loads the user's last settings for this kind

// False if the preset doesn't exist; the settings are unchanged then.
bool LoadPreset(const std::string& list, const std::string& id, LOutputSettings& settings);
bool SavePreset(const std::string& list, const std::string& id, const LOutputSettings& settings);

// Writes the standard presets. Settings that they don't define are taken from the user's last ones.
void WriteStandardPresets(const std::string& list);
void WritePortablePresets(const std::string& list);
void WriteAllPresets();  // for all lists

std::string PresetIdFromDisplayName(const std::string& name);  // "" if there is none
std::string PresetDisplayNameFromId(const std::string& id);

// Fills a pull-down list with the names of the presets, in groups, below the entry `first`.
void FillPresetCombo(LWindowControls& window, int id, const std::string& list, const std::string& first = {});

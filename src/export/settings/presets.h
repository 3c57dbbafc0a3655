// Named sets of output settings. Each destination has a list of them, a folder of record files: the standard ones are
// written anew in every run of the program, "Custom" keeps what the user has set up last.
//
//   LOutputSettings settings;
//   if (LoadPreset(kComputerPresets, "YouTube 720p", settings)) ...
//
// People see other names than the files have: lists show the names, settings keep the identifiers.
#pragma once

#include <string>

#include "corelib/settings/output_settings.h"

class LWindowControls;

inline constexpr char kDvdDataPresets[] = "DVDDataDiscPresets", kBlurayDataPresets[] = "BlurayDataDiscPresets",
                      kComputerPresets[] = "ComputerPresets", kPortablePresets[] = "PortablePresets",
                      kDropboxPresets[] = "DropboxPresets", kGoogleDrivePresets[] = "GoogleDrivePresets",
                      kOneDrivePresets[] = "OneDrivePresets", kVimeoPresets[] = "VimeoPresets";

inline constexpr char kCustomPreset[] = "Custom", kCustomPresetText[] = "Другое";
inline constexpr char kOutputProfile[] = "VideoOutput";  // the section with the user's last output settings

// False: there is none of that name, and the settings stay as they are.
bool LoadPreset(const std::string& list, const std::string& id, LOutputSettings& settings);
bool SavePreset(const std::string& list, const std::string& id, const LOutputSettings& settings);

// The standard ones, with the user's last output settings for all that they leave open.
void WriteStandardPresets(const std::string& list);
void WritePortablePresets(const std::string& list);
void WriteAllPresets();  // of every list

std::string PresetIdFromDisplayName(const std::string& name);  // "": there is none
std::string PresetDisplayNameFromId(const std::string& id);

// Fills a pull-down list with the names of that list's presets, in their groups; `first` stands above them.
void FillPresetCombo(LWindowControls& window, int id, const std::string& list, const std::string& first = {});

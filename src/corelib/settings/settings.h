// The program's settings: texts under a section and a key, read at the point of use with a default and written at
// once. Any thread, several processes: each sees what the others wrote, and nobody's keys get lost.
//
//   const int size = ReadSettingInt("Canvas", "GridSize", 10);
//   WriteSetting("Canvas", "GridSize", FormatString("%d", size));
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/text/param_map.h"

std::string ReadSetting(std::string_view section, std::string_view key, std::string_view defaultValue = {});
int ReadSettingInt(std::string_view section, std::string_view key, int defaultValue);
int64_t ReadSettingNumber(std::string_view section, std::string_view key, int64_t defaultValue);
double ReadSettingDouble(std::string_view section, std::string_view key, double defaultValue);
bool ReadSettingBool(std::string_view section, std::string_view key, bool defaultValue);
bool SettingExists(std::string_view section, std::string_view key);

void WriteSetting(std::string_view section, std::string_view key, std::string_view value);
void WriteSettings(std::string_view section, const LParamMap& values);  // writes several keys at once
void WriteSettingNumber(std::string_view section, std::string_view key, int64_t value);
void DeleteSetting(std::string_view section, std::string_view key);
void DeleteSettingSection(std::string_view section);

bool SettingSectionExists(std::string_view section);
// The names one level below the section, sorted and without duplicates.
std::vector<std::string> SettingChildren(std::string_view section);

// Writes into the settings of another program of ours.
void WriteAppSetting(std::string_view application, std::string_view section, std::string_view key,
                     std::string_view value);

// For passwords and tokens, which are stored enciphered.
std::string ReadEncipheredSetting(std::string_view section, std::string_view key);
void WriteEncipheredSetting(std::string_view section, std::string_view key, std::string_view value);
void DeleteSecureSetting(std::string_view section, std::string_view key);

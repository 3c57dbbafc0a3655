/*
 * Keeps the burning options in the application's settings. Both Load and Save walk the same two
 * tables, which pair a key with a member, so a new switch or decimal number needs just one more
 * row there.
 */
#include "disc/burner/drive_options.h"

#include <algorithm>

#include "corelib/settings/settings.h"
#include "disc/burner/drive_list.h"

namespace {

constexpr char kSection[] = "CDRecorder", kDriveKey[] = "CDDrive";

constexpr struct {
    const char* key;
    bool LDiscDriveOptions::*value;
} kSwitches[] = {
    {"EraseCDRW", &LDiscDriveOptions::eraseRewritable},
    {"Overburn", &LDiscDriveOptions::overburn},
    {"CDLoadEject", &LDiscDriveOptions::loadEject},
    {"VerifyBurn", &LDiscDriveOptions::verify},
    {"SAO", &LDiscDriveOptions::sessionAtOnce},
    {"CDTEXT", &LDiscDriveOptions::cdText},
    {"Finalize", &LDiscDriveOptions::finalize},
    {"FullErase", &LDiscDriveOptions::fullErase},
    {"BufferUnderRun", &LDiscDriveOptions::bufferUnderrun},
    {"Bootable", &LDiscDriveOptions::bootable},
};
constexpr struct {
    const char* key;
    double LDiscDriveOptions::*value;  // stored in tenths
} kTenths[] = {{"Speed", &LDiscDriveOptions::speed}, {"AudioPause", &LDiscDriveOptions::audioPause}};

}  // namespace

void LDiscDriveOptions::Load() {
    *this = {};
    // The scan queries the drives one by one, so it runs only while no drive is stored. It then
    // proposes the first one that can write CDs.
    if (!SettingExists(kSection, kDriveKey)) {
        LPlainTaskContext silent;
        const std::vector<LDiscDriveRecord> drives = ScanDrives(silent);
        const auto writer = std::ranges::find_if(drives, [](const auto& record) { return record.caps.cd; });
        if (writer != drives.end()) drive = writer->number;
    }
    for (const auto& [key, value] : kSwitches) {
        const std::string text = ReadSetting(kSection, key);
        // Only the first character counts; an empty setting keeps the default.
        if (!text.empty()) this->*value = text[0] != '0';
    }
    for (const auto& [key, value] : kTenths) {
        const int tenths = ReadSettingInt(kSection, key, static_cast<int>(this->*value * 10));
        // A stored 25 means 2.5, and anything below 0 means -1, including the default of -1 * 10.
        this->*value = tenths < 0 ? -1 : tenths / 10.0;
    }
    // If no drive is stored or found, this stays at 255, which is kNoDrive.
    drive = std::clamp(ReadSettingInt(kSection, kDriveKey, drive), 0, kNoDrive);
    copies = std::clamp(ReadSettingInt(kSection, "Copies", copies), 1, 0xFFFF);
    bootImage = ReadSetting(kSection, "BootableSectors");
}

void LDiscDriveOptions::Save() const {
    LParamMap values;
    for (const auto& [key, value] : kSwitches) values.SetInt(key, this->*value);
    // Steps smaller than a tenth are cut off: 2.57 is stored as 25.
    for (const auto& [key, value] : kTenths)
        values.SetInt(key, this->*value < 0 ? -1 : static_cast<int>(this->*value * 10));
    values.SetInt(kDriveKey, drive);
    values.SetInt("Copies", copies);
    values.Set("BootableSectors", bootImage);
    WriteSettings(kSection, values);
}

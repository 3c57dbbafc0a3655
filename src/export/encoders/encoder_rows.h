// The rows of the encoder dialogs for each kind of file. They edit the settings in place.
#pragma once

#include "dialogs/settings_dialog.h"
#include "export/encoders/encoder_settings.h"

using LSettingsRows = std::vector<LSettingsRow>;

LSettingsRows ListAviRows(LOutputSettings& settings, const LSourceSound& sound);
LSettingsRows ListDivxRows(LOutputSettings& settings, const LSourceSound&);  // also for XviD
LSettingsRows ListWindowsMediaRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListMpegRows(LOutputSettings& settings, const LSourceSound& sound);
LSettingsRows ListThreeGpRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListContainerRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListDvdRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListM2tsRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListDvRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListDpgRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListAmvRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListGifRows(LOutputSettings& settings, const LSourceSound&);
LSettingsRows ListFrameRows(LOutputSettings& settings, const LSourceSound&);  // for kinds without encoder settings

// Rows that several kinds share.

inline constexpr std::initializer_list<int> kMpegSoundBitrates = {32,  48,  56,  64,  80,  96,  112,
                                                                  128, 160, 192, 224, 256, 320, 384};

struct LQualityOrBitrate {
    bool& useQuality;
    int& quality;
    int& bitrate;
};
LSettingsRow QualityRow(const std::string& caption, LQualityOrBitrate edited, std::vector<int> bitrates);
LSettingsRow LosslessRow(LVideoQuality& video);
LSettingsRow KeyFrameRow(LVideoQuality& video);
LSettingsRows ListVideoQualityRows(LVideoQuality& video, bool withKeyFrames);

// Two rows for bit rates. The average must not exceed the maximum, and both must lie within the limits.
struct LBitrateRows {
    int& average;
    int& maximum;
    std::vector<int> proposals;
    int lowest = 0, highest = 0;  // 0 if there are no limits
    const char* limitsError = "Указан неверный битрейт, должен быть от %d до %d";
    const char* averageError =
        "Указан неверный средний видео битрейт, должен быть меньше или равен максимальному битрейту";
};
LSettingsRow AverageBitrateRow(const LBitrateRows& rows);
LSettingsRow MaximumBitrateRow(const LBitrateRows& rows);

// The choices of the video page for each format, and values computed from the settings. Needs no window.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "export/pages/custom_size.h"
#include "media/output/output_settings.h"

struct LVideoFileFormat {
    const char* extension;
    LOutputKind kind;
};
// All formats, or in lossless mode only those that support copying.
std::vector<LVideoFileFormat> ListVideoFileFormats(bool losslessMode);
bool CanKeepLossless(const LVideoFileFormat& format);

// Changes the format, and restores the user's last settings for it. Keeps size and frame rate, and the bit rates if
// `carriesBitrates`.
void ChangeFormat(LOutputSettings& settings, const LVideoFileFormat& format, bool carriesBitrates);

// The properties of the resulting video. Some formats have fixed sizes and rates.
LSize GetVideoSize(const LOutputSettings& settings);
LFrameRateChoice GetVideoRate(const LOutputSettings& settings);
void SetVideoSize(LOutputSettings& settings, LSize size);
void SetVideoRate(LOutputSettings& settings, LFrameRateChoice choice);
bool HasSizeChoice(const LOutputSettings& settings);
bool HasConstantRateOnly(LOutputKind kind);

// The items of the lists, including the current settings. For upright compositions, the usual sizes are upright, too:
// else most of the video would be black.
struct LSizeItem {
    std::string text;
    LSize size;
};
struct LFrameRateItem {
    std::string text;
    LFrameRateChoice choice;
};
std::vector<LSizeItem> ListVideoSizes(const LOutputSettings& settings, bool isPortable, bool isUpright = false);
std::vector<LFrameRateItem> ListVideoRates(const LOutputSettings& settings, bool isPortable);
int FindVideoSize(const std::vector<LSizeItem>& items, LSize size);
int FindVideoRate(const std::vector<LFrameRateItem>& items, LFrameRateChoice choice);

void RememberCustomSize(LSize size);  // adds it to the list, which keeps the latest five

LVideoQuality* FindVideoQuality(LOutputSettings& settings);  // null if the encoder has no quality steps
std::string DescribeEncoder(LOutputSettings settings);  // for example "Высокое / Большой размер"
double EstimateMegabytes(const LOutputSettings& settings, int64_t milliseconds);

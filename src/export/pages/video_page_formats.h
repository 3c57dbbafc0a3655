// What the video page offers for each format, and what it works out from the settings. No windows.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "corelib/settings/output_settings.h"
#include "export/pages/custom_size.h"

struct LVideoFileFormat {
    const char* extension;
    LOutputKind kind;
};
inline constexpr LVideoFileFormat kVideoFileFormats[] = {
    {".3gp", LOutputKind::ThreeGp},  {".asf", LOutputKind::WindowsMedia},
    {".avi", LOutputKind::Avi},      {".dv", LOutputKind::Dv},
    {".flv", LOutputKind::Flv},      {".gif", LOutputKind::Gif},
    {".apng", LOutputKind::Apng},    {".mkv", LOutputKind::Mkv},
    {".mov", LOutputKind::Mov},      {".mp4", LOutputKind::Mp4},
    {".mpg", LOutputKind::Mpeg},     {".ogv", LOutputKind::Ogg},
    {".rm", LOutputKind::RealMedia}, {".swf", LOutputKind::Swf},
    {".webm", LOutputKind::WebM},    {".wmv", LOutputKind::WindowsMedia},
};

// All of them, or those into which a film can be copied: for exports that don't encode anything.
std::vector<LVideoFileFormat> ListVideoFileFormats(bool losslessMode);
bool CanKeepLossless(const LVideoFileFormat& format);

// Goes over to another format, with what the user has set up for that one before. Size and frame rate stay; the bit
// rates do when they are carried.
void ChangeFormat(LOutputSettings& settings, const LVideoFileFormat& format, bool carriesBitrates);

// The film that comes out: some formats have sizes and rates of their own, whatever else has been chosen.
LSize GetFilmSize(const LOutputSettings& settings);
LFrameRateChoice GetFilmRate(const LOutputSettings& settings);
void SetFilmSize(LOutputSettings& settings, LSize size);
void SetFilmRate(LOutputSettings& settings, LFrameRateChoice choice);
bool HasSizeChoice(const LOutputSettings& settings);
bool HasConstantRateOnly(LOutputKind kind);

// The items of the lists, with that of the settings among them.
struct LSizeItem {
    std::string text;
    LSize size;
};
struct LFrameRateItem {
    std::string text;
    LFrameRateChoice choice;
};
std::vector<LSizeItem> ListFilmSizes(const LOutputSettings& settings, bool isPortable);
std::vector<LFrameRateItem> ListFilmRates(const LOutputSettings& settings, bool isPortable);
int FindFilmSize(const std::vector<LSizeItem>& items, LSize size);
int FindFilmRate(const std::vector<LFrameRateItem>& items, LFrameRateChoice choice);

void RememberCustomSize(LSize size);  // and offers it from now on; the latest five are kept

LVideoQuality* FindVideoQuality(LOutputSettings& settings);  // null: the encoder knows no steps
std::string DescribeEncoder(LOutputSettings settings);       // "Высокое / Большой размер"
double EstimateMegabytes(const LOutputSettings& settings, int64_t milliseconds);

// Computes sizes and bit rates before an export starts.
#pragma once

#include <cstdint>

#include "corelib/base/geometry.h"
#include "media/output/output_settings.h"

// The limits of players for a DivX or XviD profile.
struct LDivxXvidProfile {
    const char* id;
    const char* name;  // the name that users see
    LSize maxSize;
    double maxFrameRate;
    int averageBitrate, peakBitrate, bufferKbit;
};
const LDivxXvidProfile* FindDivxXvidProfile(const LOutputSettings& settings);  // null for other kinds of files

// Fits the video to the profile, and stores in the settings whether and how it is resized.
void ApplyDivxXvidProfileLimits(LSize& size, double& frameRate, LOutputSettings& settings);

// Reduces the size to the largest one with the same proportions that fits and has even sides. False if it fitted
// already.
bool FitSizeWithin(LSize& size, LSize largest);

// For codecs without quality levels: the bit rates for a quality from 0 to 4. False for other codecs.
struct LVideoBitrate {
    int average = 0, peak = 0;  // in kbit/s
};
bool EstimateVideoBitrate(int codec, LSize size, int quality, double frameRate, LVideoBitrate& bitrate);

constexpr int64_t kDvdImageBytes = 4'692'251'771;

// The average bit rate with which video and sound fill the disc. Also raises the peak rate to it if necessary.
int ComputeDiscVideoBitrate(int64_t milliseconds, int audioBitrate, int& peakBitrate, int64_t capacityBytes);

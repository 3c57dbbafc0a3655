// Calculations of sizes and bit rates that encoders and discs need before they start.
#pragma once

#include <cstdint>

#include "corelib/base/geometry.h"
#include "corelib/settings/output_settings.h"

// What players of a DivX or XviD profile can show.
struct LDivxXvidProfile {
    const char* id;
    const char* name;  // for people
    LSize maxSize;
    double maxFrameRate;
    int averageBitrate, peakBitrate, bufferKbit;
    int bFrames;
};
const LDivxXvidProfile* FindDivxXvidProfile(const LOutputSettings& settings);  // null for other kinds

// Fits the video to the profile; the settings then say whether it is resized, and to what.
void ApplyDivxXvidProfileLimits(LSize& size, double& frameRate, LOutputSettings& settings);

// Shrinks the size to its largest that fits, of the same shape and with an even side. False when it fitted already.
bool FitSizeWithin(LSize& size, LSize largest);

// For codecs that know no quality steps of their own: the bit rates of a step from 0 to 4. False for other codecs.
struct LVideoBitrate {
    int average = 0, peak = 0;  // kbit/s
};
bool EstimateVideoBitrate(int codec, LSize size, int quality, double frameRate, LVideoBitrate& bitrate);

constexpr int64_t kDvdImageBytes = 4'692'251'771;

// The average that fills a disc beside the sound; raises the peak to it.
int ComputeDiscVideoBitrate(int64_t milliseconds, int audioBitrate, int& peakBitrate, int64_t capacityBytes);

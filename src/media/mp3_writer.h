// Writes MP3 files with the LAME library.
//
//   LMp3EncoderSettings settings;
//   settings.Load();
//   LSoundWriterRef writer = OpenMp3FileWriter(path, settings, 44100, 2);
#pragma once

#include <string>

#include "audio/core/writer.h"

struct LMp3EncoderSettings {
    // The order of the list in the dialog.
    enum ChannelMode { Stereo, Joint, MidSide, Mono, Auto };

    bool constantBitrate = true;
    int bitrate = 224;        // all bit rates are in kbit/s
    bool highQuality = true;  // slower; only for constant bit rates
    int minBitrate = 32, maxBitrate = 320;
    int variableQuality = 3;  // from 0 (best) to 9
    bool errorProtection = false;
    int channelMode = Auto;

    // These settings aren't used, but stored for older versions.
    int quality = 3, lowpass = 0, averageBitrate = 224;
    int controlMethod = 1;  // 2 means that both limits are independent

    void Load();
    bool operator==(const LMp3EncoderSettings&) const = default;
};
void WriteMp3EncoderSettings(const LMp3EncoderSettings& settings);

// `channels` must be 1 or 2. The writer fails if LAME is missing or the file can't be created. An older file is only
// replaced by Finish.
LSoundWriterRef OpenMp3FileWriter(const std::string& path, const LMp3EncoderSettings& settings, int sampleRate,
                                  int channels);

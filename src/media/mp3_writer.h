// Writes MP3 files with the LAME library.
//
//   LMp3EncoderSettings settings;
//   settings.Load();
//   LSoundWriterRef writer = OpenMp3FileWriter(path, settings, 44100, 2);
#pragma once

#include <string>

#include "audio/core/writer.h"

struct LMp3EncoderSettings {
    // In the order of the dialog.
    enum ChannelMode { Stereo, Joint, MidSide, Mono, Auto };

    bool constantBitrate = true;
    int bitrate = 224;        // kbit/s, like all bit rates here
    bool highQuality = true;  // slower; with a constant bit rate
    int minBitrate = 32, maxBitrate = 320;
    int variableQuality = 3;  // 0, the best, to 9
    bool errorProtection = false;
    int channelMode = Auto;

    // Stored for older versions, and not used.
    int quality = 3, lowpass = 0, averageBitrate = 224;
    int controlMethod = 1;  // 2: the two limits are independent

    void Load();
    bool operator==(const LMp3EncoderSettings&) const = default;
};
void WriteMp3EncoderSettings(const LMp3EncoderSettings& settings);

// One or two channels. The writer is failed if LAME is missing or the file can't be created. An older file stays until
// Finish.
LSoundWriterRef OpenMp3FileWriter(const std::string& path, const LMp3EncoderSettings& settings, int sampleRate,
                                  int channels);

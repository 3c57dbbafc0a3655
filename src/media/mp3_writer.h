// Sound into MP3 files, by the LAME library.
//
//   LMp3EncoderSettings settings;
//   settings.Load();
//   LSoundWriterRef writer = OpenMp3FileWriter(path, settings, 44100, 2);
#pragma once

#include <string>

#include "audio/core/writer.h"

struct LMp3EncoderSettings {
    // As people list them.
    enum ChannelMode { Stereo, Joint, MidSide, Mono, Auto };

    bool constantBitrate = true;
    int bitrate = 224;        // kbit/s, as all bit rates here
    bool highQuality = true;  // slower; with a constant bit rate
    int minBitrate = 32, maxBitrate = 320;
    int variableQuality = 3;  // 0, the best, to 9
    bool errorProtection = false;
    int channelMode = Auto;

    // Kept for those who stored them, and used by nobody.
    int quality = 3, lowpass = 0, averageBitrate = 224;
    int controlMethod = 1;  // 2: any two limits go together

    void Load();
    bool operator==(const LMp3EncoderSettings&) const = default;
};
void WriteMp3EncoderSettings(const LMp3EncoderSettings& settings);

// One or two channels. Failed when LAME is missing or the file can't be made. An older file stays until Finish.
LSoundWriterRef OpenMp3FileWriter(const std::string& path, const LMp3EncoderSettings& settings, int sampleRate,
                                  int channels);

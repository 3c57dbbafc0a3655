// Turns the user's settings for a video into FFmpeg's terms: the container, the encoders and their options. Each kind
// of file and each codec is a row of a table.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "corelib/settings/output_settings.h"
#include "imaging/core/video_format.h"

struct LVideoEncoding {
    std::string encoder;  // "libx264"
    std::string options;  // "deadline=good:cpu-used=2"
    LMediaVideoFormat format;
    LRational frameRate;
    std::string pixelFormat;  // for types that we don't have: "yuv411p"
    std::string tag;          // of the codec in the file, four letters; "": the usual one

    // The quality, by one of these. All bit rates are in kbit/s.
    int rateFactor = 0;  // "crf": of H.264 and later codecs
    int quantiser = 0;
    int bitrate = 0, peakBitrate = 0;
    int buffer = 0;  // kbit that a player buffers

    int keyFrameInterval = 0;          // frames; 0: the encoder decides
    std::optional<int> betweenFrames;  // the number of B-frames in a row
    int threads = 0;                   // 0: the encoder decides
    bool isInterlaced = false;         // as fields for television
    bool hasTwoPasses = false;         // the first one measures where bits are needed
};

struct LSoundEncoding {
    std::string encoder;  // "": no sound
    std::string options;
    int sampleRate = 0, channels = 0;
    int bitrate = 0;
    bool isLate = false;  // the container can't store the encoder's delay, so it is cut off at the start
};

struct LSubtitleEncoding {
    enum Kind { Pictures = 1, Text, StyledText };  // the last one with ASS styles

    int kind = Pictures;
    std::string language, name;
    bool isMenu = false;  // its images are invisible until the highlights of a DVD's menu colour them
};

struct LVideoPlan {
    std::string container;
    std::string options;
    LVideoEncoding video;
    LSoundEncoding sound;
    std::vector<LSubtitleEncoding> subtitles;
    LSize shownSize;         // with square pixels; the video is fitted into this size
    uint64_t fileLimit = 0;  // bytes; a longer video is continued in the next file
};

// A sample rate of 0: without sound. Returns nothing for kinds of files that FFmpeg doesn't write.
std::optional<LVideoPlan> PlanVideo(const LOutputSettings& settings, const LMediaVideoFormat& source, int sampleRate,
                                    int channels);

std::string GetEncoderName(int storedCodec);  // one of LCodec; "" for unknown numbers

LRational GetExactFrameRate(double frameRate);  // 29.97 is 30000/1001

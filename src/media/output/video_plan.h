// Converts the user's settings for a video to those of FFmpeg: the container, the encoders and their options. The
// codecs are rows of tables.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "imaging/core/video_format.h"
#include "media/output/output_settings.h"

struct LVideoEncoding {
    std::string encoder;  // for example "libx264"
    std::string options;  // for example "deadline=good:cpu-used=2"
    LMediaVideoFormat format;
    LRational frameRate;
    std::string pixelFormat;  // for pixel types that LPixelType doesn't have, for example "yuv411p"
    std::string tag;          // the four letters that identify the codec in the file; "" for the usual ones

    // Only one of rateFactor, quantiser and bitrate determines the quality. All bit rates are in kbit/s.
    int rateFactor = 0;  // the option "crf" of H.264 and later codecs
    int quantiser = 0;
    int bitrate = 0, peakBitrate = 0;
    int buffer = 0;  // the size of a player's buffer, in kbit

    int keyFrameInterval = 0;          // in frames; 0 lets the encoder decide
    std::optional<int> betweenFrames;  // the greatest number of successive B-frames
    int threads = 0;                   // 0 lets the encoder decide
    bool isInterlaced = false;         // true if frames consist of two fields, for television
    bool isVariable = false;           // true if a frame that equals the one before may be left out
    bool hasTwoPasses = false;         // the first pass measures which parts need more bits
};

struct LSoundEncoding {
    std::string encoder;  // "" for a video without sound
    std::string options;
    int sampleRate = 0, channels = 0;
    int bitrate = 0;
    bool isLate = false;  // true if the container can't store the encoder's delay, which is then left out
};

struct LSubtitleEncoding {
    enum Kind { Pictures = 1, Text, StyledText };  // StyledText uses ASS styles

    int kind = Pictures;
    std::string language, name;
    bool isMenu = false;  // if true, the images are invisible until the highlights of a DVD menu colour them
};

struct LVideoPlan {
    std::string container;
    std::string options;
    LVideoEncoding video;
    LSoundEncoding sound;
    std::vector<LSubtitleEncoding> subtitles;
    LSize shownSize;         // the size in square pixels to which the video is fitted
    uint64_t fileLimit = 0;  // in bytes; longer videos continue in further files
};

// A `sampleRate` of 0 means no sound. Returns nothing for kinds of files that FFmpeg doesn't write.
std::optional<LVideoPlan> PlanVideo(const LOutputSettings& settings, const LMediaVideoFormat& source, int sampleRate,
                                    int channels);

std::string GetEncoderName(int storedCodec);  // takes a number of LCodec; "" for unknown numbers

LRational GetExactFrameRate(double frameRate);  // for example 30000/1001 for 29.97

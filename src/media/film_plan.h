// What a film's settings come down to: the container, the encoders and their options, in FFmpeg's words. Each kind of
// file and each codec is a row of a table.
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
    std::string pixelFormat;  // where it is none of our pixel types: "yuv411p"
    std::string tag;          // four letters; "": the usual one

    // What decides on the quality, and thus on the size: one of these. All bit rates are in kbit/s.
    int rateFactor = 0;  // "crf": of H.264 and later codecs
    int quantiser = 0;
    int bitrate = 0, peakBitrate = 0;
    int buffer = 0;  // kbit that a player keeps

    int keyFrameInterval = 0;          // frames; 0: as the encoder likes
    std::optional<int> betweenFrames;  // how many in a row may look ahead (B-frames)
    int threads = 0;                   // 0: as many as suit the encoder
    bool isInterlaced = false;         // half of the rows at a time
    bool hasTwoPasses = false;         // the first one finds out where bits are needed
};

struct LSoundEncoding {
    std::string encoder;  // "": no sound
    std::string options;
    int sampleRate = 0, channels = 0;
    int bitrate = 0;
    bool isLate = false;  // the container can't tell how long the encoder's delay is: leave out as much at the start
};

struct LSubtitleEncoding {
    enum Kind { Pictures = 1, Text, StyledText };  // the latter in the words of ASS

    int kind = Pictures;
    std::string language, name;
    bool isMenu = false;  // its pictures are invisible until a DVD's menu colours them
};

struct LFilmPlan {
    std::string container;
    std::string options;
    LVideoEncoding video;
    LSoundEncoding sound;
    std::vector<LSubtitleEncoding> subtitles;
    LSize shownSize;         // the size with square pixels, into which the film is fitted
    uint64_t fileLimit = 0;  // bytes; more of them go into the next file
};

// For a film and a sound of that format; a rate of 0: without sound. None for kinds that FFmpeg doesn't write.
std::optional<LFilmPlan> PlanFilm(const LOutputSettings& settings, const LMediaVideoFormat& film, int sampleRate,
                                  int channels);

std::string GetEncoderName(int storedCodec);  // one of LCodec; "" for a number that nobody knows

LRational GetExactFrameRate(double frameRate);  // 29.97 is 30000/1001

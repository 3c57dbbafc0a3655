// MPEG streams that were joined from several: the episodes of a DVD, or the clips of a camera. The times of each part
// start anew, and FFmpeg sees only one of them. Here they follow one another.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "media/ffmpeg/input.h"

class LJoinedParts {
public:
    // Null if there is only one part. To find out, large files are read through once.
    static std::shared_ptr<const LJoinedParts> Find(const std::string& path, const AVFormatContext& file);

    const LTimeSpan& GetTimeSpan() const { return span_; }
    int64_t GetDelay(int64_t place) const;        // of packets at that byte of the file, in microseconds
    int64_t FindPlaceBefore(int64_t time) const;  // the byte at which decoding can start

private:
    struct Part {
        int64_t place, delay;
    };
    struct EntryPoint {
        int64_t time, place;
    };

    bool Measure(const std::string& path);

    std::vector<Part> parts_;
    std::vector<EntryPoint> entries_;
    LTimeSpan span_;
};

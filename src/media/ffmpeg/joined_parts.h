// MPEG streams that were joined from several parts, for example the episodes of a DVD or the clips of a camera. The
// times begin again with each part, so FFmpeg finds only one of them. This class makes the times continuous.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "media/ffmpeg/input.h"

class LJoinedParts {
public:
    // Returns null if the file has only one part. To find the parts, large files are read completely once.
    static std::shared_ptr<const LJoinedParts> Find(const std::string& path, const AVFormatContext& file);

    // As bytes, to be stored.
    std::string Write() const;
    bool Read(std::string_view bytes);

    bool HasSeveral() const { return parts_.size() > 1; }
    const LTimeSpan& GetTimeSpan() const { return span_; }
    int64_t GetDelay(int64_t place) const;        // in microseconds; must be added to the times of packets at that byte
    int64_t FindPlaceBefore(int64_t time) const;  // returns the byte at which decoding can start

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

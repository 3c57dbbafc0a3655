/*
 * Keeps frames in the order in which they were stored and looks them up by composition and time.
 * SetView has to come before Store, since its size determines how many frames fit into the limit.
 */
#include "render/frame_cache.h"

#include <algorithm>

void MVFrameCache::SetView(LSize size, const MVMatrix& view) {
    if (IsView(size, view)) return;
    Clear();
    size_ = size;
    view_ = view;
}

std::shared_ptr<const LImageBuffer> MVFrameCache::Find(MVSerial composition, int64_t time) const {
    const auto found = std::ranges::find_if(
        frames_, [&](const Frame& frame) { return frame.composition == composition && frame.time == time; });
    return found == frames_.end() ? nullptr : found->image;
}

void MVFrameCache::Store(MVSerial composition, int64_t time, std::shared_ptr<const LImageBuffer> frame) {
    // Removing the old copy first keeps each time unique, and the new frame counts as the
    // youngest.
    std::erase_if(frames_, [&](const Frame& old) { return old.composition == composition && old.time == time; });
    frames_.push_back({composition, time, std::move(frame)});
    while (frames_.size() * FrameBytes() > limit_) frames_.erase(frames_.begin());
}

int64_t MVFrameCache::FramesForPreview() const {
    // One less than the limit holds: 100,000,000 bytes have room for 12 frames of 1920 by 1080,
    // which gives 11. The check avoids a division by zero before a size is set.
    return FrameBytes() ? std::max<int64_t>(0, static_cast<int64_t>(limit_ / FrameBytes()) - 1) : 0;
}

std::vector<int64_t> MVFrameCache::GetTimes(MVSerial composition) const {
    std::vector<int64_t> times;
    for (const Frame& frame : frames_) {
        if (frame.composition == composition) times.push_back(frame.time);
    }
    return times;
}

void MVFrameCache::KeepFramesInRange(MVSerial composition, int64_t from, int64_t to) {
    std::erase_if(frames_, [&](const Frame& frame) {
        // If `to` isn't after `from`, nothing is kept.
        return frame.composition != composition || frame.time < from || frame.time >= to;
    });
}

void MVFrameCache::DropCompositionFrames(MVSerial composition) {
    std::erase_if(frames_, [&](const Frame& frame) { return frame.composition == composition; });
}

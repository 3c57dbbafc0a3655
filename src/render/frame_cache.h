// A cache of whole frames, to play a composition from memory.
#pragma once

#include <memory>
#include <vector>

#include "imaging/core/image_buffer.h"
#include "model/node.h"
#include "model/values/matrix.h"

class MVFrameCache {
public:
    explicit MVFrameCache(size_t limit) : limit_(limit) {}  // in bytes

    // All frames have one size and show one part of the composition. A change empties the cache.
    void SetView(LSize size, const MVMatrix& view);
    bool IsView(LSize size, const MVMatrix& view) const { return size == size_ && view == view_; }

    std::shared_ptr<const LImageBuffer> Find(MVSerial composition, int64_t time) const;  // null: there is none
    // Removes the oldest ones if there is no room.
    void Store(MVSerial composition, int64_t time, std::shared_ptr<const LImageBuffer> frame);

    int64_t FramesForPreview() const;                           // the number that fits
    std::vector<int64_t> GetTimes(MVSerial composition) const;  // of its frames, unsorted

    void KeepFramesInRange(MVSerial composition, int64_t from, int64_t to);  // removes all others; `to` isn't included
    void DropCompositionFrames(MVSerial composition);
    void Clear() { frames_.clear(); }

private:
    struct Frame {
        MVSerial composition;
        int64_t time;
        std::shared_ptr<const LImageBuffer> image;
    };
    size_t FrameBytes() const { return static_cast<size_t>(size_.width) * static_cast<size_t>(size_.height) * 4; }

    size_t limit_;
    LSize size_;
    MVMatrix view_;
    std::vector<Frame> frames_;  // the oldest first
};

// Whole frames, so that a scene can be played from memory.
#pragma once

#include <memory>
#include <vector>

#include "imaging/core/image_buffer.h"
#include "model/node.h"
#include "model/values/matrix.h"

class MVFrameCache {
public:
    explicit MVFrameCache(size_t limit) : limit_(limit) {}  // in bytes

    // All frames are of the same size and show the same part: others are forgotten.
    void SetView(LSize size, const MVMatrix& view);
    bool IsView(LSize size, const MVMatrix& view) const { return size == size_ && view == view_; }

    std::shared_ptr<const LImageBuffer> Find(MVSerial composition, int64_t time) const;         // null: there is none
    void Store(MVSerial composition, int64_t time, std::shared_ptr<const LImageBuffer> frame);  // the oldest make room

    int64_t FramesForPreview() const;                           // that fit
    std::vector<int64_t> GetTimes(MVSerial composition) const;  // of its frames, in no order

    void KeepFramesInRange(MVSerial composition, int64_t from, int64_t to);  // up to `to`, and no others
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

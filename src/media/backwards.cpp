// Plays videos backwards. A frame can only be decoded after the frames before it. So several frames are decoded at
// once, and returned in reverse order.
#include <algorithm>
#include <cmath>
#include <deque>
#include <memory>
#include <utility>

#include "corelib/os/memory.h"
#include "media/nodes.h"

namespace {

constexpr int64_t kFewest = 3, kMost = 120;  // the number of frames to decode at once
constexpr double kShortStep = 500;  // in milliseconds; longer steps back count as seeking, not as playing backwards

// The memory for decoded frames. Each stretch of frames is decoded from the key frame before it, so longer ones save
// much time. `users` is the number of videos that play backwards. If there are many, they share the memory of a few.
size_t GetMostBytes(long users) {
    constexpr long kFew = 4;
    static const uint64_t physical = GetPhysicalMemory();
    const uint64_t most = std::clamp<uint64_t>(physical / 32, uint64_t{96} << 20, uint64_t{512} << 20);
    return most * kFew / static_cast<uint64_t>(std::max(users, kFew));
}

class BackwardNode : public LMediaFilter {
public:
    using LMediaFilter::LMediaFilter;

    bool Seek(int64_t milliseconds) override { return SeekExactly(static_cast<double>(milliseconds)); }
    bool SeekExactly(double milliseconds) override {
        const double step = last_ - milliseconds;
        if (step != 0) steps_ = step > 0 && step <= kShortStep ? steps_ + 1 : 0;
        last_ = milliseconds;
        isFromStretch_ = steps_ > 1;  // for a single step back, normal seeking is enough
        if (isFromStretch_) return true;
        stretch_.clear();
        share_ = nullptr;
        isElsewhere_ = false;
        return upstream_->SeekExactly(milliseconds);
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (std::exchange(isFromStretch_, false)) {
            isElsewhere_ = true;
            const LVideoFrame* found = Find();
            if (!found && Decode(task, timeoutMs)) found = &stretch_.back();
            if (!found || !frame.image.CopyFrom(found->image)) return false;
            frame.time = found->time;
            frame.duration = found->duration;
            return true;
        }
        if (std::exchange(isElsewhere_, false)) {  // continues after the last requested frame
            if (!upstream_->SeekExactly(last_) || !LMediaFilter::ReadFrame(task, frame, timeoutMs)) return false;
        }
        return LMediaFilter::ReadFrame(task, frame, timeoutMs);
    }

private:
    // The start of a frame, whose time is rounded down to whole milliseconds.
    double GetStart(const LVideoFrame& frame) const {
        const auto time = static_cast<double>(frame.time);
        const double exact = std::round(time * format_.frameRate / 1000) * 1000 / format_.frameRate;
        return exact > time && exact < time + 1 ? exact : time;  // the frame rate may vary
    }

    // The latest start of the requested frame. Readers of files round to microseconds, too, and allow the same
    // tolerance.
    double GetLatestStart() const { return std::round(last_ * 1000) / 1000 + kFrameTolerance; }

    const LVideoFrame* Find() const {
        const auto start = [this](const LVideoFrame& frame) { return GetStart(frame); };
        const auto after = std::ranges::upper_bound(stretch_, GetLatestStart(), {}, start);
        return after == stretch_.begin() ? nullptr : &*(after - 1);
    }

    // Decodes several frames, up to the requested one.
    bool Decode(LTaskContext& task, uint32_t timeoutMs) {
        static const auto shared = std::make_shared<char>();
        stretch_.clear();
        share_ = shared;
        const auto bytes = std::max<size_t>(format_.GetByteSize(), 1);
        const int64_t most =
            std::clamp(static_cast<int64_t>(GetMostBytes(shared.use_count() - 1) / bytes), kFewest, kMost);
        const double rate = format_.frameRate > 0 ? format_.frameRate : 25;
        const double length = static_cast<double>(most - 1) * 1000 / rate;
        if (!upstream_->SeekExactly(std::max(last_ - length, 0.0))) return false;
        for (LVideoFrame next; LMediaFilter::ReadFrame(task, next, timeoutMs);) {
            if (GetStart(next) > GetLatestStart()) break;
            stretch_.push_back(std::move(next));
            if (std::ssize(stretch_) > most) stretch_.pop_front();
            next = {};
        }
        return !stretch_.empty();
    }

    std::deque<LVideoFrame> stretch_;
    std::shared_ptr<char> share_;  // counts the nodes that have a stretch
    double last_ = 0;              // the last requested time, in milliseconds
    int steps_ = 0;                // the number of successive steps back
    bool isFromStretch_ = false;   // true if the next frame is taken from `stretch_`
    bool isElsewhere_ = false;     // true if decoding `stretch_` has changed the position of the video
};

}  // namespace

LMediaSourceRef CreateBackwardNode(LMediaSourceRef source) { return MakeCounted<BackwardNode>(std::move(source)); }

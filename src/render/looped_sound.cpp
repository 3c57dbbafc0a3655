/*
 * Maps a position that counts on through all repetitions to one in the input, which is moved only
 * when a repetition begins or after SetPosition.
 */
#include "render/looped_sound.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int64_t kEndless = int64_t{1} << 50;

}  // namespace

MVLoopedSound::MVLoopedSound(const LSoundSource& sound, double start, double end)
    : LSoundSourceFilter(sound), start_(start), end_(std::max(end, start + 1)), length_(GetEndOf(0)) {}

int64_t MVLoopedSound::GetEndOf(int64_t pass) const {
    // Only the sum is rounded: from 10 to 20.4, the passes end at 20, 31 and 41.
    return std::llround(end_ + static_cast<double>(pass) * (end_ - start_));
}

int64_t MVLoopedSound::FindPass() const {
    // The cast cuts towards zero, so position 15 of that example gives 1, which the first loop
    // corrects to 0.
    auto pass = static_cast<int64_t>(std::max((static_cast<double>(position_) - end_) / (end_ - start_), -1.0)) + 1;
    while (pass > 0 && GetEndOf(pass - 1) > position_) --pass;
    while (GetEndOf(pass) <= position_) ++pass;
    return pass;
}

void MVLoopedSound::SetEnd(double end) {
    // At least one frame, or FindPass could divide by zero.
    end_ = std::max(end, start_ + 1);
    length_ = GetEndOf(0);
}

void MVLoopedSound::SetLooping(bool loops) { length_ = loops ? kEndless : GetEndOf(FindPass()); }

void MVLoopedSound::SetPosition(int64_t frame) {
    position_ = std::max<int64_t>(frame, 0);
    isPlaced_ = false;
}

void MVLoopedSound::Read(int32_t* samples, int64_t frames) {
    while (frames > 0 && position_ < length_) {
        const int64_t pass = FindPass(), end = GetEndOf(pass);
        const int64_t count = std::min({frames, end - position_, length_ - position_});
        if (!isPlaced_) {
            // The position that matches frame 0 of the input: 20 - 10 = 10 for pass 1 of the
            // example.
            const int64_t begin = pass > 0 ? GetEndOf(pass - 1) - std::llround(start_) : 0;
            input_->SetPosition(position_ - begin);
        }
        input_->Read(samples, count);
        position_ += count;
        isPlaced_ = position_ < end;
        samples += count * GetChannels();
        frames -= count;
    }
    // Past the length there is silence, but the position still counts on.
    std::fill_n(samples, frames * GetChannels(), 0);
    position_ += frames;
}

// A video whose frames show their numbers, and a matching sound.
#pragma once

#include <vector>

#include "audio/core/source.h"
#include "media/nodes.h"

constexpr int64_t kLength = 3000;
constexpr double kRate = 25;
constexpr LSize kSize = {320, 240};
constexpr uint32_t kColors[8] = {0xFFFF0000, 0xFF00C000, 0xFF2020FF, 0xFFFFE000,
                                 0xFF808080, 0xFFC89678, 0xFF141E28, 0xFFF0F0F0};

inline int64_t TimeOf(int64_t number, double rate = kRate) { return static_cast<int64_t>(number * 1000 / rate); }

// The upper half of each frame shows its number as stripes, which are white where a bit is set. The lower half shows
// colours.
class NumberedVideo : public LMediaSource {
public:
    explicit NumberedVideo(LSize size) {
        format_ = LMediaVideoFormat(LImageFormat(PixelBGRA32, size.width, size.height), kRate);
        duration_ = kLength;
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        if (IsAtEnd() || !frame.image.Create(format_)) return false;
        for (int y = 0; y < format_.GetHeight(); ++y) {
            for (int x = 0; x < format_.GetWidth(); ++x) {
                const int stripe = x * 8 / format_.GetWidth();
                const uint32_t bit = number_ >> stripe & 1 ? 0xFFFFFFFF : 0xFF000000;
                frame.image.Row<uint32_t>(y)[x] = y < format_.GetHeight() / 2 ? bit : kColors[stripe];
            }
        }
        frame.time = TimeOf(number_++);
        frame.duration = TimeOf(number_) - frame.time;
        return true;
    }
    bool Seek(int64_t time) override {
        number_ = static_cast<int64_t>(static_cast<double>(time) * kRate / 1000);
        return true;
    }
    bool IsAtEnd() const override { return TimeOf(number_) >= duration_; }

private:
    int64_t number_ = 0;
};

// A sound that is longer than the video, with clicks at 1 s and 2 s.
class Clicks : public LSoundSourceBase {
public:
    Clicks() : LSoundSourceBase(44100, 2, kPeak16Bit) {}
    void Read(int32_t* samples, int64_t frames) override {
        for (int64_t i = 0; i < frames; ++i, ++position_)
            samples[2 * i] = samples[2 * i + 1] = IsClick(position_) ? kPeak16Bit : 0;
    }
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return 10 * 44100; }
    void SetPosition(int64_t frame) override { position_ = frame; }

private:
    static bool IsClick(int64_t frame) { return frame >= 44100 && frame < 3 * 44100 && frame % 44100 < 40; }
    int64_t position_ = 0;
};

// The numbers of the frames, whatever was done to the video.
inline std::vector<int> ReadNumbers(const LMediaSourceRef& source) {
    const LMediaSourceRef video = MakePixelFormatNode(source, PixelBGRA32);
    LPlainTaskContext task;
    std::vector<int> numbers;
    for (LVideoFrame frame; video->ReadFrame(task, frame);) {
        numbers.push_back(0);
        for (int i = 0; i < 8; ++i) {
            const int x = frame.image.GetWidth() * (2 * i + 1) / 16, y = frame.image.GetHeight() / 4;
            if (frame.image.Row<uint32_t>(y)[x] & 0x80) numbers.back() |= 1 << i;
        }
    }
    return numbers;
}

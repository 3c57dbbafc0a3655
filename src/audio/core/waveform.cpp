#include "audio/core/waveform.h"

#include <algorithm>

namespace {

constexpr int kPointsBetweenStops = 64;

uint8_t ToByte(int64_t distance) { return uint8_t(std::clamp<int64_t>(distance >> 11, 0, 255)); }

}  // namespace

LWaveformPeak ToWaveformPeak(const LSampleRange& range) {
    return {ToByte(range.greatest), ToByte(-int64_t{range.least})};
}

bool ComputeWaveformPeaks(LTaskContext& task, const LSoundSource& sound, int64_t start, int64_t end,
                          std::vector<LWaveformPeak>& peaks) {
    sound->SetPosition(start);
    const auto points = int64_t(peaks.size());
    std::vector<int32_t> samples(kSoundBlock * sound->GetChannels());
    int64_t done = 0;  // frames
    for (int64_t i = 0; i < points; i++) {
        if (i % kPointsBetweenStops == 0 && task.ShouldStop()) return false;
        LSampleRange range;
        for (const int64_t next = (end - start) * (i + 1) / points; done < next;) {
            const int64_t count = std::min(next - done, kSoundBlock);
            sound->Read(samples.data(), count);
            const auto [least, greatest] = GetSampleRange(samples.data(), count * sound->GetChannels());
            range = {std::min(range.least, least), std::max(range.greatest, greatest)};
            done += count;
        }
        peaks[size_t(i)] = ToWaveformPeak(range);
    }
    return true;
}

/*
 * Reduces a stretch of sound to one pair of bytes per point of a drawing. The sound is read in
 * blocks whose borders are independent of the points, so a block can serve several points and a
 * point can need several blocks.
 */
#include "audio/core/waveform.h"

#include <algorithm>

namespace {

// Full scale, 2^19, gives 256 and is limited to 255; half of it gives 128. The distance is
// negative if a span lies wholly on the other side of zero, and then gives 0.
uint8_t ToByte(int64_t distance) { return uint8_t(std::clamp<int64_t>(distance >> 11, 0, 255)); }

}  // namespace

LWaveformPeak ToWaveformPeak(const LSampleRange& range) {
    // Widened before the negation, since the lowest 32-bit value has no positive counterpart.
    return {ToByte(range.greatest), ToByte(-int64_t{range.least})};
}

bool ComputeWaveformPeaks(LTaskContext& task, const LSoundSource& sound, int64_t start, int64_t end,
                          std::vector<LWaveformPeak>& peaks) {
    sound->SetPosition(start);
    const auto points = int64_t(peaks.size());
    const int channels = sound->GetChannels();
    std::vector<int32_t> samples(kSoundBlock * channels);
    // Frames: processed in total, read into the block, and processed from the block.
    int64_t done = 0, held = 0, used = 0;
    for (int64_t i = 0; i < points; i++) {
        LSampleRange range;
        // Each border is computed from the start, so rounding errors don't add up: 10 frames in 3
        // points end at 3, 6 and 10.
        for (const int64_t next = (end - start) * (i + 1) / points; done < next;) {
            if (used == held) {
                if (task.ShouldStop()) return false;
                held = std::min(end - start - done, kSoundBlock);
                used = 0;
                sound->Read(samples.data(), held);
            }
            const int64_t count = std::min(next - done, held - used);
            const auto [least, greatest] = GetSampleRange(&samples[size_t(used * channels)], count * channels);
            range = {std::min(range.least, least), std::max(range.greatest, greatest)};
            done += count;
            used += count;
        }
        peaks[size_t(i)] = ToWaveformPeak(range);
    }
    return true;
}

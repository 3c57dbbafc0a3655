/*
 * Turns a file of fixed-size blocks and a codec for them into a mono sound source. OpenBlockData
 * measures the data from the file's current position, asks the codec how many samples it holds,
 * and hands an LBlockReader to the general decoder source. The reader fetches one block at a time
 * and lets the codec decode it; a seek goes to the start of a block, resets the codec and decodes
 * as many earlier blocks as the codec asks for.
 */
#include "audio/files/block_codec.h"

#include <algorithm>
#include <utility>

#include "audio/core/process.h"

namespace {

class LBlockReader : public LSoundDecoder {
public:
    LBlockReader(LFile file, uint64_t start, uint64_t end, std::unique_ptr<LBlockCodec> codec)
        : file_(std::move(file)), start_(start), end_(end), codec_(std::move(codec)), at_(start) {}

    bool DecodeBlock(std::vector<int32_t>& block) override {
        bytes_.resize(size_t(std::min<uint64_t>(codec_->BlockBytes(), end_ - at_)));
        // The second resize drops what the file couldn't deliver, so a truncated file just gives a
        // shorter last block. No samples means the end of the data.
        bytes_.resize(file_.ReadBytes(bytes_.data(), bytes_.size()));
        at_ += bytes_.size();
        block.resize(size_t(codec_->SamplesIn(bytes_.size())));
        if (!block.empty()) codec_->Decode(bytes_, block.data());
        return !block.empty();
    }

    int64_t Seek(int64_t frame) override {
        // Seeks are only exact to a block, and the result tells where decoding really continues.
        // With 505 samples in a block, frame 1200 lies in block 2, and 1010 is returned.
        const int64_t samples = codec_->SamplesIn(codec_->BlockBytes()), target = frame / samples;
        const int64_t first = std::max<int64_t>(target - std::min(codec_->RunUp(), target), 0);
        at_ = start_ + uint64_t(first) * codec_->BlockBytes();
        if (at_ >= end_ || !file_.Seek(at_)) return -1;
        // The reset must come before the run-up, whose only purpose is to build up the codec's
        // state; its samples are thrown away.
        codec_->Restart();
        std::vector<int32_t> unheard;
        for (int64_t block = first; block < target; block++)
            if (!DecodeBlock(unheard)) return -1;
        return target * samples;
    }

private:
    LFile file_;
    const uint64_t start_, end_;
    const std::unique_ptr<LBlockCodec> codec_;
    uint64_t at_;
    std::vector<uint8_t> bytes_;
};

}  // namespace

LSoundSource OpenBlockData(LFile file, uint64_t bytes, int32_t sampleRate, int32_t peak,
                           std::unique_ptr<LBlockCodec> codec) {
    // If the position is already past the end, the inner minimum makes the available size 0
    // instead of letting the subtraction wrap.
    const uint64_t start = file.Tell(), present = std::min(bytes, file.Size() - std::min(start, file.Size()));
    const auto blocks = int64_t(present / codec->BlockBytes());
    const int64_t length =
        blocks * codec->SamplesIn(codec->BlockBytes()) + codec->SamplesIn(present % codec->BlockBytes());
    return MakeDecoderSource({sampleRate, 1, length, peak},
                             std::make_unique<LBlockReader>(std::move(file), start, start + present, std::move(codec)));
}

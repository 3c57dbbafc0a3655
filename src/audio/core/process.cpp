/*
 * Runs effects over the samples of their input, and turns a decoder's blocks into a source that
 * can be read in portions of any size. LSoundProcessor changes samples directly in the caller's
 * buffer. LSoundBlockProcessor copies them from a processed block and has read further than it has
 * returned, so it corrects positions, lengths and delays. After a seek, both call Restart() and
 * process a run-up whose result is dropped: the first at once, the second at the next Read().
 */
#include "audio/core/process.h"

#include <algorithm>
#include <limits>
#include <utility>

void LSoundProcessor::Read(int32_t* samples, int64_t frames) {
    // Without an earlier seek, the first read still needs the run-up, so this seeks to the current
    // position.
    if (!started_ && RunUp() > 0) SetPosition(GetPosition());
    started_ = true;
    while (frames > 0) {
        const int64_t count = std::min(frames, kSoundBlock);
        blockStart_ = input_->GetPosition();
        input_->Read(samples, count);
        Process(samples, count);
        samples += count * GetChannels();
        frames -= count;
    }
}

void LSoundProcessor::SetPosition(int64_t frame) {
    const int64_t runUp = RunUp();
    // Must be set before the Read() below, which would otherwise call SetPosition() again without
    // end.
    started_ = true;
    input_->SetPosition(frame - runUp);
    Restart();
    // Reading the run-up into a temporary buffer moves the input forward to `frame` again.
    if (runUp > 0) Read(std::vector<int32_t>(runUp * GetChannels()).data(), runUp);
}

bool LSoundProcessor::Control(LSoundQuery query, int64_t& value) const {
    if (query == LSoundQuery::AddMemory) value += Memory();
    return input_->Control(query, value);
}

LSoundBlockProcessor::LSoundBlockProcessor(LSoundSource input, int64_t blockFrames, int blocksAhead, int blocksBehind)
    : LSoundSourceFilter(std::move(input)),
      blockFrames_(blockFrames),
      blocksBehind_(blocksBehind),
      blocks_(blocksBehind + 1 + blocksAhead, std::vector<int32_t>(blockFrames * GetChannels())) {}

void LSoundBlockProcessor::Read(int32_t* samples, int64_t frames) {
    const int channels = GetChannels();
    while (frames > 0) {
        if (!primed_ || given_ == blockFrames_) NextBlock();
        const int64_t count = std::min(frames, blockFrames_ - given_);
        std::copy_n(&changed_[given_ * channels], count * channels, samples);
        given_ += count;
        samples += count * channels;
        frames -= count;
    }
}

int64_t LSoundBlockProcessor::GetPosition() const {
    int64_t ahead = -ReadAhead();
    input_->Control(LSoundQuery::MapToPosition, ahead);
    return input_->GetPosition() + ahead;
}

int64_t LSoundBlockProcessor::GetLength() const {
    const int64_t length = input_->GetLength();
    // A block can be processed only when the blocks ahead of it are there. With blocks of 100
    // frames and two ahead, the last 300 frames of a growing sound are held back.
    const int64_t ahead = blockFrames_ * (int64_t(blocks_.size()) - blocksBehind_);
    return input_->IsGrowing() ? std::max<int64_t>(length - ahead, 0) : length;
}

void LSoundBlockProcessor::SetPosition(int64_t frame) {
    input_->SetPosition(frame);
    // The blocks are refilled by the next Read(). Until then ReadAhead() is 0, so GetPosition()
    // relies on the input's position alone.
    primed_ = false;
}

bool LSoundBlockProcessor::Control(LSoundQuery query, int64_t& value) const {
    if (query == LSoundQuery::ReadAhead) {
        value = ReadAhead();
        return true;
    }
    if (query == LSoundQuery::AddMemory) value += Memory();
    if (query != LSoundQuery::AddDelay) return input_->Control(query, value);

    int64_t ahead = -ReadAhead();
    input_->Control(LSoundQuery::MapToPosition, ahead);
    // `ahead` is negative or 0 when it is passed to the input, so subtracting the result adds the
    // frames waiting here to the delay. The input then adds its own share.
    value -= ahead;
    input_->Control(query, value);
    return true;
}

int64_t LSoundBlockProcessor::ReadAhead() const {
    // Counts the current block and those ahead, less what was returned: with blocks of 100 frames,
    // two ahead and 30 given, 270.
    return primed_ ? blockFrames_ * (int64_t(blocks_.size()) - blocksBehind_) - given_ : 0;
}

void LSoundBlockProcessor::NextBlock() {
    int64_t runUp = 0, skipped = 0;  // in blocks, and in frames
    if (primed_) {
        // Moves the oldest block to the end, where its memory is reused for the new one.
        std::rotate(blocks_.begin(), blocks_.begin() + 1, blocks_.end());
        ReadBlock(blocks_.back());
    } else {
        Restart();
        const int64_t position = input_->GetPosition();
        if (RunUp() > 0 && position > 0) {  // the blocks have the same places as if the sound was read from its start
            // For example, at position 250 with blocks of 100, a run-up of 200 and none behind,
            // runUp is 2 and skipped is 50. Reading starts at 0, two more blocks are processed,
            // and output begins 50 frames into the block at 200.
            runUp = std::min(RunUp(), position) / blockFrames_;
            skipped = position % blockFrames_;
        }
        const int64_t before = (blocksBehind_ + runUp) * blockFrames_ + skipped;
        if (before > 0) input_->SetPosition(position - before);
        for (auto& block : blocks_) ReadBlock(block);
    }
    // Must precede the nested calls below, so that they move on by one block instead of filling
    // all of them again.
    primed_ = true;
    // A copy, so that Block() still shows unprocessed samples when this block lies behind the
    // current one.
    changed_ = blocks_[blocksBehind_];
    ProcessBlock(changed_.data());
    for (; runUp > 0; runUp--) NextBlock();
    // Comes last, since each nested call sets given_ to 0.
    given_ = skipped;
}

void LSoundBlockProcessor::ReadBlock(std::vector<int32_t>& block) {
    input_->Read(block.data(), blockFrames_);
    BlockArrived(block.data());
}

namespace {

class LDecoderSource : public LSoundSourceBase {
public:
    LDecoderSource(const LDecodedSound& sound, std::unique_ptr<LSoundDecoder> decoder)
        : LSoundSourceBase(sound.sampleRate, sound.channels, sound.peak),
          decoder_(std::move(decoder)),
          length_(std::max<int64_t>(sound.length, 0)) {}

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            // FindBlock() may move the decoder, so it is tried last, and only for positions inside
            // the sound. If decoding ends early, the rest is silent and the length stays the same.
            const bool silent = position_ < 0 || position_ >= length_ || !IsUsable() || !FindBlock();
            const int64_t count = std::min(frames, silent ? SilentFrames() : BlockEnd() - position_);
            if (silent)
                std::fill_n(samples, count * GetChannels(), 0);
            else
                std::copy_n(&block_[(position_ - blockStart_) * GetChannels()], count * GetChannels(), samples);
            position_ += count;
            samples += count * GetChannels();
            frames -= count;
        }
    }

    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return length_; }
    void SetPosition(int64_t frame) override { position_ = frame; }

private:
    int64_t BlockEnd() const { return blockStart_ + int64_t(block_.size()) / GetChannels(); }
    int64_t SilentFrames() const { return position_ < 0 ? -position_ : std::numeric_limits<int64_t>::max(); }

    // Decodes until the block contains the current position. Returns false at the end.
    bool FindBlock() {
        // Gaps of up to a second are decoded and dropped instead of using Seek(). At 48000 Hz,
        // with a block that ends at 100000, position 148000 is reached by decoding and 148001 by
        // seeking.
        const bool isFarAhead = !atEnd_ && position_ > BlockEnd() + GetSampleRate();
        if (position_ < blockStart_ || isFarAhead) {
            block_.clear();
            blockStart_ = decoder_->Seek(position_);
            atEnd_ = blockStart_ < 0 || blockStart_ > position_;
            // After a failed seek, the empty block at this position makes the result false. Only a
            // move further back lets the decoder seek again.
            if (atEnd_) blockStart_ = position_;
        }
        while (!atEnd_ && position_ >= BlockEnd()) {
            // Must be computed before the block is cleared, since BlockEnd() depends on its size.
            blockStart_ = BlockEnd();
            block_.clear();
            // An empty block counts as the end, or this loop might never finish. Samples that
            // arrive together with a false result are still used.
            atEnd_ = !decoder_->DecodeBlock(block_) || block_.empty();
        }
        return position_ < BlockEnd();
    }

    const std::unique_ptr<LSoundDecoder> decoder_;
    const int64_t length_;
    int64_t position_ = 0;
    std::vector<int32_t> block_;
    int64_t blockStart_ = 0;
    bool atEnd_ = false;  // true if the decoder has nothing more to return from its position
};

}  // namespace

LSoundSource MakeDecoderSource(const LDecodedSound& sound, std::unique_ptr<LSoundDecoder> decoder) {
    return MakeCounted<LDecoderSource>(sound, std::move(decoder));
}

// Base classes of effects and decoders. Subclasses work on blocks of samples; seeking, silence and reading ahead are
// done here.
#pragma once

#include <memory>
#include <vector>

#include "audio/core/source.h"

// An effect that changes samples in place, block by block.
//
//   class LSoundEchoSource : public LSoundProcessor {
//       void Process(int32_t* samples, int64_t frames) override;  // all channels, interleaved
//       void Restart() override;                                  // empties the delay line
//   };
class LSoundProcessor : public LSoundSourceFilter {
public:
    using LSoundSourceFilter::LSoundSourceFilter;

    void Read(int32_t* samples, int64_t frames) final;
    void SetPosition(int64_t frame) final;
    bool Control(LSoundQuery query, int64_t& value) const final;

protected:
    // At most kSoundBlock frames. BlockStart() tells the position of the first one.
    virtual void Process(int32_t* samples, int64_t frames) = 0;
    virtual void Restart() {}  // called after a seek: forget earlier samples

    virtual int64_t Memory() const { return 0; }  // see LSoundQuery::AddMemory
    virtual int64_t RunUp() const {
        return 0;
    }  // frames before a new position that the effect processes first, unheard

    int64_t BlockStart() const { return blockStart_; }

private:
    int64_t blockStart_ = 0;
    bool started_ = false;
};

// An effect that looks ahead: it changes one block while it can read the blocks around it.
class LSoundBlockProcessor : public LSoundSourceFilter {
public:
    void Read(int32_t* samples, int64_t frames) final;
    int64_t GetPosition() const final;
    int64_t GetLength() const final;  // of a growing sound: as far as it can be given already
    void SetPosition(int64_t frame) final;
    bool Control(LSoundQuery query, int64_t& value) const final;

protected:
    // With `blocksAhead` of 2 the effect sees the current block and the two after it.
    LSoundBlockProcessor(LSoundSource input, int64_t blockFrames, int blocksAhead, int blocksBehind = 0);

    // Called once for each block, as it is read.
    virtual void BlockArrived(const int32_t* /*samples*/) {}
    // Changes the current block. Block(1) is the next one, Block(-1) the one before, all as they came.
    virtual void ProcessBlock(int32_t* samples) = 0;
    virtual void Restart() {}
    virtual int64_t Memory() const { return 0; }  // see LSoundQuery::AddMemory

    int64_t BlockFrames() const { return blockFrames_; }
    const int32_t* Block(int offset) const { return blocks_[blocksBehind_ + offset].data(); }

private:
    int64_t ReadAhead() const;  // frames read from the input and not given yet
    void NextBlock();
    void ReadBlock(std::vector<int32_t>& block);

    const int64_t blockFrames_;
    const int blocksBehind_;
    std::vector<std::vector<int32_t>> blocks_;  // unchanged, the earliest first
    std::vector<int32_t> changed_;              // the current one
    int64_t given_ = 0;                         // frames of it
    bool primed_ = false;
};

// Decodes a compressed sound block by block.
class LSoundDecoder {
public:
    virtual ~LSoundDecoder() = default;

    // Puts the next samples into `block`: one whole frame or more. False at the end, or when the rest can't be read.
    virtual bool DecodeBlock(std::vector<int32_t>& block) = 0;
    // Goes to that frame or one before it, and returns where the next block starts. Below 0: it can't seek.
    virtual int64_t Seek(int64_t frame) = 0;
};

struct LDecodedSound {
    int32_t sampleRate = 0;
    int channels = 0;
    int64_t length = 0;  // in frames
    int32_t peak = kPeak16Bit;
};

// A source that reads from a decoder, at any position and in any amounts.
LSoundSource MakeDecoderSource(const LDecodedSound& sound, std::unique_ptr<LSoundDecoder> decoder);

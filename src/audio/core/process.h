// Base classes for effects and decoders. Subclasses only process blocks of samples; the base classes handle seeking,
// silence and reading ahead.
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
    // Receives at most kSoundBlock frames. BlockStart() returns the position of the first one.
    virtual void Process(int32_t* samples, int64_t frames) = 0;
    virtual void Restart() {}  // called after a seek; the effect must forget earlier samples

    virtual int64_t Memory() const { return 0; }  // see LSoundQuery::AddMemory
    // After a seek, the effect first processes this many frames before the new position. They aren't returned. Without
    // them, the parts of a clip that was cut would begin with a click. Effects that repeat earlier sound, such as an
    // echo, need none: what was cut off must not be heard again.
    virtual int64_t RunUp() const { return 0; }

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
    int64_t GetLength() const final;  // for a growing sound, the length that can be read already
    void SetPosition(int64_t frame) final;
    bool Control(LSoundQuery query, int64_t& value) const final;

protected:
    // With a `blocksAhead` of 2, the effect sees the current block and the next two.
    LSoundBlockProcessor(LSoundSource input, int64_t blockFrames, int blocksAhead, int blocksBehind = 0);

    // Called once for each block after it has been read.
    virtual void BlockArrived(const int32_t* /*samples*/) {}
    // Changes the current block. Block(1) is the next one and Block(-1) the previous one, both unprocessed.
    virtual void ProcessBlock(int32_t* samples) = 0;
    virtual void Restart() {}
    virtual int64_t Memory() const { return 0; }  // see LSoundQuery::AddMemory
    virtual int64_t RunUp() const { return 0; }   // see LSoundProcessor

    int64_t BlockFrames() const { return blockFrames_; }
    const int32_t* Block(int offset) const { return blocks_[blocksBehind_ + offset].data(); }

private:
    int64_t ReadAhead() const;  // the number of frames that were read from the input but not returned yet
    void NextBlock();
    void ReadBlock(std::vector<int32_t>& block);

    const int64_t blockFrames_;
    const int blocksBehind_;
    std::vector<std::vector<int32_t>> blocks_;  // unprocessed, in order of time
    std::vector<int32_t> changed_;              // the current block after processing
    int64_t given_ = 0;                         // the number of its frames that were returned
    bool primed_ = false;
};

// Decodes a compressed sound block by block.
class LSoundDecoder {
public:
    virtual ~LSoundDecoder() = default;

    // Puts the next samples into `block`: at least one whole frame. Returns false at the end, or if the rest can't be
    // decoded.
    virtual bool DecodeBlock(std::vector<int32_t>& block) = 0;
    // Moves to `frame` or to an earlier one, and returns the frame at which the next block starts. Returns a negative
    // number if seeking isn't possible.
    virtual int64_t Seek(int64_t frame) = 0;
};

struct LDecodedSound {
    int32_t sampleRate = 0;
    int channels = 0;
    int64_t length = 0;  // in frames
    int32_t peak = kPeak16Bit;
};

// Returns a source that reads from a decoder, at any position and in blocks of any size.
LSoundSource MakeDecoderSource(const LDecodedSound& sound, std::unique_ptr<LSoundDecoder> decoder);

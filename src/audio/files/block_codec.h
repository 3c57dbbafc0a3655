// The base class of speech and game codecs. Each block of bytes is decoded into a fixed number of samples.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "audio/core/source.h"
#include "corelib/files/file.h"

class LBlockCodec {  // decodes one channel
public:
    static constexpr int64_t kFromStart = INT64_MAX;

    LBlockCodec(size_t blockBytes, int64_t runUp) : blockBytes_(blockBytes), runUp_(runUp) {}
    virtual ~LBlockCodec() = default;

    size_t BlockBytes() const { return blockBytes_; }
    int64_t RunUp() const { return runUp_; }  // the number of blocks to decode before the block to which a seek leads

    // The number of samples in a block of that size. The last block of a file may be shorter than the others.
    virtual int64_t SamplesIn(size_t bytes) const = 0;
    virtual void Decode(std::span<const uint8_t> bytes, int32_t* samples) = 0;
    virtual void Restart() {}  // called after a seek

private:
    size_t blockBytes_;
    int64_t runUp_;
};

// Reads at most `bytes` from the file's current position.
LSoundSource OpenBlockData(LFile file, uint64_t bytes, int32_t sampleRate, int32_t peak,
                           std::unique_ptr<LBlockCodec> codec);

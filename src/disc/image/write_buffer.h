// Collects bytes until there are as many sectors as a disc takes at once, then writes them. Instead it can compare them
// with what is on the disc.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "disc/image/block_sink.h"
#include "disc/image/compilation.h"

class LDiscWriteBuffer {
public:
    LDiscWriteBuffer(LBlockSink& sink, bool compares);

    LBurnStatus Write(LTaskContext& task, const void* data, uint64_t size);  // null: zeros
    // To read a file right into the buffer: fill the room from its start, then say how much there is.
    std::span<uint8_t> Room() { return std::span(buffer_).subspan(fill_); }
    LBurnStatus Fill(LTaskContext& task, size_t size);

    LBurnStatus Flush(LTaskContext& task);  // fills the last sector up with zeros
    void MoveTo(uint32_t sector);           // after a flush, or to drop what is in the buffer
    uint32_t Sector() const;                // the one that takes the next byte
    uint32_t SectorsPerWrite() const { return static_cast<uint32_t>(buffer_.size() / kDiscSector); }
    bool Compares() const { return !onDisc_.empty(); }

private:
    LBurnStatus Compare(LTaskContext& task, uint32_t sectors);

    LBlockSink& sink_;
    std::vector<uint8_t> buffer_, onDisc_;  // the latter is empty when it doesn't compare
    size_t fill_ = 0;
    uint32_t sector_ = 0;  // of the buffer's first byte
};

// Collects bytes until they fill the number of sectors that a disc accepts at once, and writes them. Can also compare
// them with the content of the disc instead.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "disc/image/block_sink.h"
#include "disc/image/compilation.h"

class LDiscWriteBuffer {
public:
    LDiscWriteBuffer(LBlockSink& sink, bool compares);

    LBurnStatus Write(LTaskContext& task, const void* data, uint64_t size);  // if `data` is null, writes zeros
    // To read a file directly into the buffer, write to the start of Room, and then pass the number of bytes to Fill.
    std::span<uint8_t> Room() { return std::span(buffer_).subspan(fill_); }
    LBurnStatus Fill(LTaskContext& task, size_t size);

    LBurnStatus Flush(LTaskContext& task);  // fills the last sector with zeros
    void MoveTo(uint32_t sector);           // discards the content of the buffer; call Flush before if it is needed
    uint32_t Sector() const;                // the sector of the next byte
    uint32_t SectorsPerWrite() const { return static_cast<uint32_t>(buffer_.size() / kDiscSector); }
    bool Compares() const { return !onDisc_.empty(); }

private:
    LBurnStatus Compare(LTaskContext& task, uint32_t sectors);

    LBlockSink& sink_;
    std::vector<uint8_t> buffer_, onDisc_;  // `onDisc_` is empty when writing
    size_t fill_ = 0;
    uint32_t sector_ = 0;  // the sector at which the buffer begins
};

// How a WAVE file of ours divides its sound into "data" chunks, whose sizes have 32 bits. For reader and writer.
#pragma once

#include "audio/files/raw_reader.h"

constexpr uint64_t kWaveHeaderBytes = 46;
constexpr uint64_t kFirstWaveChunk = 0xFFFFFFD8;    // the most that the first one holds
constexpr uint64_t kFurtherWaveChunk = 0xFFFFFFF0;  // and each of the others, behind headers of 8 bytes

// The sizes in the headers while the file is being written.
constexpr uint32_t kOpenWaveSize = 0xFFFFFFFF, kOpenWaveChunk = 0xFFFFFFD9;

// The place of a byte of the sound, counted from where the sound starts.
constexpr uint64_t PlaceOfWaveByte(uint64_t byte) {
    if (byte < kFirstWaveChunk) return byte;
    return byte + 8 * (1 + (byte - kFirstWaveChunk) / kFurtherWaveChunk);
}

// The pieces of sound between the start of the sound and the end of the file.
inline std::vector<LSoundData::Piece> WavePieces(uint64_t start, uint64_t end) {
    std::vector<LSoundData::Piece> pieces;
    for (uint64_t room = kFirstWaveChunk; start < end; room = kFurtherWaveChunk) {
        pieces.push_back({start, std::min(room, end - start)});
        start += room + 8;
    }
    return pieces;
}

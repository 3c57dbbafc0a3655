// How our WAVE files divide sound into "data" chunks, whose sizes have only 32 bits. The reader and the writer share
// this.
#pragma once

#include "audio/files/raw_reader.h"

constexpr uint64_t kWaveHeaderBytes = 46;
constexpr uint64_t kFirstWaveChunk = 0xFFFFFFD8;  // the most bytes of sound in the first chunk
// The most bytes of sound in each further chunk, which has a header of 8 bytes.
constexpr uint64_t kFurtherWaveChunk = 0xFFFFFFF0;

// The sizes in the headers while a file is being written.
constexpr uint32_t kOpenWaveSize = 0xFFFFFFFF, kOpenWaveChunk = 0xFFFFFFD9;

// Converts a position in the sound to a position in the file, counted from the start of the first chunk's data.
constexpr uint64_t PlaceOfWaveByte(uint64_t byte) {
    if (byte < kFirstWaveChunk) return byte;
    return byte + 8 * (1 + (byte - kFirstWaveChunk) / kFurtherWaveChunk);
}

// Lists the parts of the file that contain sound, from the start of the sound to the end of the file.
inline std::vector<LSoundData::Piece> WavePieces(uint64_t start, uint64_t end) {
    std::vector<LSoundData::Piece> pieces;
    for (uint64_t room = kFirstWaveChunk; start < end; room = kFurtherWaveChunk) {
        pieces.push_back({start, std::min(room, end - start)});
        start += room + 8;
    }
    return pieces;
}

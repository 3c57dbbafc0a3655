// WAVE files: what cameras, recorders and editors exchange, and the form in which the cache keeps every sound.
//
// Files of ours may hold more than 4 GB: what doesn't fit into one "data" chunk continues in others behind it.
#pragma once

#include <optional>
#include <string>

#include "audio/core/source.h"
#include "audio/core/writer.h"

// A file that is still being written can be read, as a growing sound. 8, 16 and 32 bits, the telephone codes, IMA
// ADPCM, GSM and MP3; others give UnknownEncoding.
LSoundSource OpenWaveReader(const std::string& path);

// Deletes the file with the last use of the source. Until then it is locked, so that nobody takes its name.
LSoundSource OpenTempWaveSource(const std::string& path);

// Up to 16 bits for each sample. `framesToKeep` of a file that was written like this stay, and the rest is replaced.
LSoundWriterRef CreatePcmFileWriter(const std::string& path, int32_t sampleRate, int channels, int bits,
                                    int64_t framesToKeep = 0);

struct LWaveFormat {
    enum Tag : uint16_t {
        Pcm = 1,
        Adpcm = 2,
        Float = 3,
        ALaw = 6,
        MuLaw = 7,
        ImaAdpcm = 0x11,
        Gsm = 0x31,
        Mp3 = 0x55,
        Extensible = 0xFFFE,  // the real tag is in the extension
    };

    uint16_t tag = 0;  // the encoding, also if it is in the extension
    uint16_t channels = 0;
    uint32_t sampleRate = 0, byteRate = 0;
    uint16_t blockBytes = 0, bits = 0;
    std::string extra;  // more settings of the encoding
};

std::optional<LWaveFormat> ReadWaveFormat(const std::string& path);

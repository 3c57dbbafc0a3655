// WAVE files. The media cache (project/file_cache.h) also stores sounds in this format.
//
// Our files may contain more than 4 GB: sound that doesn't fit into the first "data" chunk continues in further ones.
#pragma once

#include <optional>
#include <string>

#include "audio/core/source.h"
#include "audio/core/writer.h"

// Supports 8, 16 and 32 bits, A-law, µ-law, IMA ADPCM, GSM and MP3; for other encodings the status is UnknownEncoding.
// A file that is still being written is a growing sound.
LSoundSource OpenWaveReader(const std::string& path);

// Deletes the file when the source is destroyed. Until then the file is locked, so that nobody else uses its name.
LSoundSource OpenTempWaveSource(const std::string& path);

// `bits` per sample can be at most 16. To continue a file that was written by this function, pass the number of frames
// to keep; the rest is replaced.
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
        Extensible = 0xFFFE,  // the actual tag is in the extension
    };

    uint16_t tag = 0;  // the encoding; for Extensible files, the one from the extension
    uint16_t channels = 0;
    uint32_t sampleRate = 0, byteRate = 0;
    uint16_t blockBytes = 0, bits = 0;
    std::string extra;  // further settings of the encoding
};

std::optional<LWaveFormat> ReadWaveFormat(const std::string& path);

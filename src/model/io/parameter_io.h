// Reads and writes parameters, paths and gradients. Writers fill the chunk that the caller has opened. Readers skip
// unknown fields, and leave missing ones unchanged.
#pragma once

#include <algorithm>
#include <functional>

#include "corelib/files/chunk_file.h"
#include "model/io/identities.h"
#include "model/values/vertex_path.h"

struct MVModelWriter {
    LChunkFile& file;
    std::function<std::string(const std::string& path)>
        storePath;        // of media files; null: paths are stored as they are
    bool failed = false;  // something couldn't be written, so the file must not be used
    MVIdentityWriter identities;
    std::string text;  // a buffer for the texts of parameters

    // For files in pieces: called after each object and each large image, and before the first one. A piece always
    // has the same number.
    std::function<void(int64_t piece)> endPiece;
    void EndPiece(int64_t piece) const {
        if (endPiece) endPiece(piece);
    }
};
struct MVModelReader {
    std::function<std::string(const std::string& stored)> readPath;  // of media files; null: paths are absolute
    MVIdentityReader identities;
    int32_t highestSerial = 0;  // of items and objects

    void Append(MVModelReader other) {  // adds the results of another reader
        identities.Append(std::move(other.identities));
        highestSerial = std::max(highestSerial, other.highestSerial);
    }
};

void WriteParameter(MVModelWriter& writer, const MVAnimationBase& parameter);
void WriteParameterChunk(MVModelWriter& writer, uint16_t tag, const MVAnimationBase& parameter);  // with its own chunk
void WriteRichParameter(MVModelWriter& writer, const MVTextParameter& parameter);  // with the text's formatting

// Also reads parameters of old files, which are plain texts.
void ReadParameter(MVModelReader& reader, const LChunk& chunk, MVAnimationBase& parameter);

void WriteGradient(LChunkFile& file, const MVGradient& gradient);
void ReadGradient(const LChunk& chunk, MVGradient& gradient);
void WriteGradientStops(LChunkFile& file, const std::vector<MVGradientStopColor>& stops);
std::vector<MVGradientStopColor> ReadGradientStops(const LChunk& chunk);

void WriteColorTriple(LChunkFile& file, const MVColor& color);
void ReadColorTriple(const LChunk& chunk, MVColor& color);

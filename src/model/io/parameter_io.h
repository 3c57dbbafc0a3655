// Parameters, paths and gradients as records of project files. Each function writes the contents of the chunk that the
// caller has opened, or reads those of the chunk that it is given; readers pass over what they don't know and keep
// what a record lacks.
#pragma once

#include <algorithm>
#include <functional>

#include "corelib/files/chunk_file.h"
#include "model/io/identities.h"
#include "model/values/vertex_path.h"

struct MVModelWriter {
    LChunkFile& file;
    std::string folder;   // media files are stored relative to it; empty: with their whole paths
    bool failed = false;  // something can't be stored: the file isn't good
    MVIdentityWriter identities;
    std::string text;  // memory for the texts of parameters

    // For files in pieces: called behind each object and each large picture, and before the first of them, with a
    // number that is the same whenever this piece is written again.
    std::function<void(int64_t piece)> endPiece;
    void EndPiece(int64_t piece) const {
        if (endPiece) endPiece(piece);
    }
};
struct MVModelReader {
    std::string folder;  // of the file
    MVIdentityReader identities;
    int32_t highestSerial = 0;  // of items and objects

    void Append(MVModelReader other) {  // what another reader has read, behind its own
        identities.Append(std::move(other.identities));
        highestSerial = std::max(highestSerial, other.highestSerial);
    }
};

void WriteParameter(MVModelWriter& writer, const MVAnimationBase& parameter);
void WriteParameterChunk(MVModelWriter& writer, uint16_t tag, const MVAnimationBase& parameter);  // the chunk, too
void WriteRichParameter(MVModelWriter& writer, const MVTextParameter& parameter);  // with the text's formatting

// In old files a parameter may be a plain text instead of a record; this reads both.
void ReadParameter(MVModelReader& reader, const LChunk& chunk, MVAnimationBase& parameter);

void WriteGradient(LChunkFile& file, const MVGradient& gradient);
void ReadGradient(const LChunk& chunk, MVGradient& gradient);
void WriteGradientStops(LChunkFile& file, const std::vector<MVGradientStopColor>& stops);
std::vector<MVGradientStopColor> ReadGradientStops(const LChunk& chunk);

void WriteColorTriple(LChunkFile& file, const MVColor& color);
void ReadColorTriple(const LChunk& chunk, MVColor& color);

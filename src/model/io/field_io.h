// Fields that the records of objects and items share.
#pragma once

#include "model/io/parameter_io.h"

constexpr size_t kStoredNameBytes = 259;  // the limit of other versions of the program

// Small times take 4 bytes, as other versions expect, large ones 8.
void WriteTime(LChunkFile& file, uint16_t tag, int64_t time);
int64_t ReadTime(const LChunk& chunk);      // within kFarthestTime
int64_t ReadDuration(const LChunk& chunk);  // likewise; not below 0

// Reads a value within limits, for divisors and sizes of memory. Others become `usual`.
double ReadWithin(const LChunk& chunk, double lowest, double highest, double usual);

void WritePoint(LChunkFile& file, uint16_t tag, MVPoint point);
MVPoint ReadPoint(const LChunk& chunk);

// Three consecutive tags: whether there is a stroke (old files only), its colour, its width.
void WriteStroke(MVModelWriter& writer, uint16_t firstTag, const MVColorParameter& color,
                 const MVNumberParameter& width);
void ReadStroke(MVModelReader& reader, const LChunk& chunk, uint16_t firstTag, MVColorParameter& color,
                MVNumberParameter& width);

int32_t ReadSerial(const LChunk& chunk);  // 0 if the number is missing or impossible; the node then keeps its new one
// Call it for each item and object that was read, so that later ones get higher numbers. Damaged records lack theirs.
void CountSerial(MVModelReader& reader, const MVModelNode& node);

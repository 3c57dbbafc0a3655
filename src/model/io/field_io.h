// Small values that the records of objects and items have in common.
#pragma once

#include "model/io/parameter_io.h"

constexpr size_t kStoredNameBytes = 259;  // as much as other versions of the program can hold

// Short ones take 4 bytes, as other versions expect; long ones 8.
void WriteTime(LChunkFile& file, uint16_t tag, int64_t time);
int64_t ReadTime(const LChunk& chunk);      // no further away than kFarthestTime
int64_t ReadDuration(const LChunk& chunk);  // likewise; not below 0

// For values that others divide by, or that decide how much memory is taken.
double ReadWithin(const LChunk& chunk, double lowest, double highest, double usual);

void WritePoint(LChunkFile& file, uint16_t tag, MVPoint point);
MVPoint ReadPoint(const LChunk& chunk);

// Their tags follow each other: whether there is a stroke (in old files), its colour, its width.
void WriteStroke(MVModelWriter& writer, uint16_t firstTag, const MVColorParameter& color,
                 const MVNumberParameter& width);
void ReadStroke(MVModelReader& reader, const LChunk& chunk, uint16_t firstTag, MVColorParameter& color,
                MVNumberParameter& width);

void ReadSerial(MVModelReader& reader, const LChunk& chunk, MVModelNode& node);

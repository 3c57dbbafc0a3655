// Converts rows of pixels. Words are 0xAARRGGBB colours, the intermediate form for conversions between two types.
#pragma once

#include <cstdint>

#include "imaging/convert/yuv.h"

// For packed RGB types. Types without alpha are read as opaque. PackRow doesn't change bit 15 of RGB555.
void UnpackRow(LPixelType type, const uint8_t* row, uint32_t* words, int count);
void PackRow(LPixelType type, const uint32_t* words, uint8_t* row, int count);
void ConvertRow(LPixelType toType, uint8_t* to, LPixelType fromType, const uint8_t* from, int count);

// Computes luma for a row, and chroma for blocks of 2 x 2 pixels. For the chroma of a single row, pass the row twice.
void WordsToLuma(const LYuvMatrix& matrix, const uint32_t* words, uint8_t* luma, int count);
void WordsToChroma(const LYuvMatrix& matrix, const uint32_t* words0, const uint32_t* words1, uint8_t* cb, uint8_t* cr,
                   int pairs);

// Each chroma sample belongs to two pixels.
void YuvToPacked(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, LPixelType type,
                 uint8_t* row, int count);
// Each pixel has chroma samples of its own.
void FullYuvToWords(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr,
                    uint32_t* words, int count);

// Converts between packed 4:2:2 and planes. SplitPairs separates the chroma pairs of NV12.
void SplitYuyv(const uint8_t* row, uint8_t* luma, uint8_t* cb, uint8_t* cr, int pairs);
void JoinYuyv(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int pairs);
void SplitPairs(const uint8_t* row, uint8_t* first, uint8_t* second, int pairs);

// Converts between the ranges 16 to 235 (chroma: 240) and 0 to 255.
void ToFullRange(const uint8_t* from, uint8_t* to, int count, bool chroma);
void ToVideoRange(const uint8_t* from, uint8_t* to, int count, bool chroma);

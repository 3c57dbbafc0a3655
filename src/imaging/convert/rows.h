// Rows of pixels from one form to another. Words are 0xAARRGGBB: whatever has to be converted passes through them.
#pragma once

#include <cstdint>

#include "imaging/convert/yuv.h"

// Packed RGB types. Those without alpha give 255; bit 15 of RGB555 stays as it is.
void UnpackRow(LPixelType type, const uint8_t* row, uint32_t* words, int count);
void PackRow(LPixelType type, const uint32_t* words, uint8_t* row, int count);
void ConvertRow(LPixelType toType, uint8_t* to, LPixelType fromType, const uint8_t* from, int count);

// Luma of a row, and chroma of pairs of pixels over two rows; for a single row give it twice.
void WordsToLuma(const LYuvMatrix& matrix, const uint32_t* words, uint8_t* luma, int count);
void WordsToChroma(const LYuvMatrix& matrix, const uint32_t* words0, const uint32_t* words1, uint8_t* cb, uint8_t* cr,
                   int pairs);

// Each chroma sample serves two pixels.
void YuvToPacked(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, LPixelType type,
                 uint8_t* row, int count);

// Packed 4:2:2 and its planes.
void SplitYuyv(const uint8_t* row, uint8_t* luma, uint8_t* cb, uint8_t* cr, int pairs);
void JoinYuyv(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int pairs);
void SplitPairs(const uint8_t* row, uint8_t* first, uint8_t* second, int pairs);

// Between 16 to 235 (chroma: 240) and 0 to 255.
void ToFullRange(const uint8_t* from, uint8_t* to, int count, bool chroma);
void ToVideoRange(const uint8_t* from, uint8_t* to, int count, bool chroma);

// Visits the pixels of an image one by one, in any direction, and converts them to and from 0xAARRGGBB colours. This is
// slow: use it for files and rare types, and process whole rows elsewhere (pixels.h, convert/rows.h).
//
//     for (LPixelIterator pixel(image); pixel.HasMore(); pixel.Next()) pixel.WritePixel(~pixel.ReadPixel());
#pragma once

#include "imaging/core/image_buffer.h"

// The direction to the next pixel, followed by the direction to the next row. Both refer to the visible image, so that
// bottom-up images need no special care.
enum class LOrientation { RightDown, DownLeft, LeftUp, UpRight, DownRight, RightUp, UpLeft, LeftDown };

class LPixelIterator {
public:
    // The iterator is empty if the image has no pixels or the area isn't completely inside it. Pixels of YUV and 4-bit
    // types are read as kNoColor.
    explicit LPixelIterator(LImageBuffer& image, LOrientation orientation = LOrientation::RightDown);
    explicit LPixelIterator(const LImageBuffer& image, LOrientation orientation = LOrientation::RightDown);
    LPixelIterator(LImageBuffer& image, const LRectangle& area, LOrientation orientation = LOrientation::RightDown);
    LPixelIterator(const LImageBuffer& image, const LRectangle& area,
                   LOrientation orientation = LOrientation::RightDown);

    bool HasMore() const { return index_ < count_; }
    void Next() { Advance(1); }
    void MoveTo(int x, int y);  // column and row, counted in the directions of the iterator

    uint32_t ReadPixel() const;
    void WritePixel(uint32_t argb);            // does nothing for const images
    int ReadRun(uint32_t* colors, int count);  // returns the number of pixels read, and moves behind them

private:
    void Advance(int pixels);  // not beyond the end of the row

    using Read = void (*)(const uint8_t* at, ptrdiff_t step, uint32_t* colors, int count);
    using Write = void (*)(uint8_t* at, uint32_t color);

    uint8_t* start_ = nullptr;
    uint8_t* at_ = nullptr;
    ptrdiff_t pixelStep_ = 0, rowStep_ = 0;  // in bytes
    int rowLength_ = 0, column_ = 0;
    int64_t index_ = 0, count_ = 0;
    Read read_ = nullptr;
    Write write_ = nullptr;
};

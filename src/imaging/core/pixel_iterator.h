// Walks over the pixels of an image one by one, in any direction, as 0xAARRGGBB colours whatever the type. For files
// and rare types: busy loops take whole rows (pixels.h, convert/rows.h).
//
//     for (LPixelIterator pixel(image); pixel.HasMore(); pixel.Next()) pixel.WritePixel(~pixel.ReadPixel());
#pragma once

#include "imaging/core/image_buffer.h"

// The way to the next pixel, then to the next row of them, as the image is seen: bottom-up ones need no care.
enum class LOrientation { RightDown, DownLeft, LeftUp, UpRight, DownRight, RightUp, UpLeft, LeftDown };

class LPixelIterator {
public:
    // Empty when the image has no pixels or the area reaches out of it. YUV types read as kNoColor.
    explicit LPixelIterator(LImageBuffer& image, LOrientation orientation = LOrientation::RightDown);
    explicit LPixelIterator(const LImageBuffer& image, LOrientation orientation = LOrientation::RightDown);
    LPixelIterator(LImageBuffer& image, const LRectangle& area, LOrientation orientation = LOrientation::RightDown);
    LPixelIterator(const LImageBuffer& image, const LRectangle& area,
                   LOrientation orientation = LOrientation::RightDown);

    bool HasMore() const { return index_ < count_; }
    void Next() { Advance(1); }
    void MoveTo(int x, int y);  // in the rows of this walk

    uint32_t ReadPixel() const;
    void WritePixel(uint32_t argb);            // nothing on a const image
    int ReadRun(uint32_t* colors, int count);  // moves on; fewer at the end

private:
    void Advance(int pixels);  // within the row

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

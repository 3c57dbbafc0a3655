/*
 * Walks over a rectangle of an image in one of eight orientations and exchanges colours in a
 * single 32-bit form. The constructor chooses the functions for the pixel type once and turns the
 * orientation into two distances in bytes, one to the next pixel and one to the next row. Moving
 * and reading then only add these distances, without regard to orientation or bottom-up storage.
 * An iterator over a const image gets a write function that does nothing.
 */
#include "imaging/core/pixel_iterator.h"

#include <algorithm>

#include "imaging/core/pixels.h"

namespace {

LRectangle WholeOf(const LImageBuffer& image) { return {0, 0, image.GetWidth(), image.GetHeight()}; }

template <class Pixel>
void ReadRow(const uint8_t* at, ptrdiff_t step, uint32_t* colors, int count) {
    for (int i = 0; i < count; ++i, at += step) colors[i] = Pixel::Read(at);
}

void ReadNothing(const uint8_t*, ptrdiff_t, uint32_t* colors, int count) { std::fill_n(colors, count, kNoColor); }
void WriteNothing(uint8_t*, uint32_t) {}

struct Step {
    int x, y;
};
constexpr Step kRight = {1, 0}, kDown = {0, 1}, kLeft = {-1, 0}, kUp = {0, -1};
// Indexed by LOrientation, so the order matters. Each entry tells where the next pixel and the
// next row of the result lie in the image: with kDown and kLeft, the first row is the rightmost
// column, read downwards.
constexpr struct {
    Step pixel, row;
} kSteps[] = {{kRight, kDown}, {kDown, kLeft}, {kLeft, kUp}, {kUp, kRight},
              {kDown, kRight}, {kRight, kUp},  {kUp, kLeft}, {kLeft, kDown}};

}  // namespace

LPixelIterator::LPixelIterator(const LImageBuffer& image, const LRectangle& area, LOrientation orientation) {
    if (!image.HasPixels() || area.IsEmpty() || area.Intersected(WholeOf(image)) != area) return;
    ptrdiff_t pixelBytes = 0;
    // These stay in place for types that WithPixelType doesn't handle.
    read_ = ReadNothing;
    write_ = WriteNothing;
    WithPixelType(image.GetType(), [&](auto pixel) {
        read_ = ReadRow<decltype(pixel)>;
        pixelBytes = pixel.kBytes;
    });

    const auto [pixel, row] = kSteps[static_cast<int>(orientation)];
    const bool bottomUp = image.GetFormat().IsBottomUp();
    // With a negative stride, y counts from the top of the picture in bottom-up images, too.
    const auto stride = static_cast<ptrdiff_t>(image.GetStride()) * (bottomUp ? -1 : 1);
    // One of the two steps is horizontal and the other vertical, so each sum is 1 or -1 and tells
    // the direction on that axis. A walk to the left has to start at the last column.
    const int x = pixel.x + row.x > 0 ? area.left : area.right - 1;
    const int y = pixel.y + row.y > 0 ? area.top : area.bottom - 1;
    pixelStep_ = pixel.x * pixelBytes + pixel.y * stride;
    rowStep_ = row.x * pixelBytes + row.y * stride;
    // If pixels follow each other vertically, an area of 640 x 480 has rows of 480.
    rowLength_ = pixel.x != 0 ? area.Width() : area.Height();
    count_ = int64_t{area.Width()} * area.Height();
    start_ = at_ = const_cast<uint8_t*>(image.Row(bottomUp ? image.GetHeight() - 1 : 0)) + x * pixelBytes + y * stride;
}

LPixelIterator::LPixelIterator(LImageBuffer& image, const LRectangle& area, LOrientation orientation)
    : LPixelIterator(std::as_const(image), area, orientation) {
    // Replaces the function that ignores writes, which the other constructor has set.
    WithPixelType(image.GetType(), [&](auto pixel) { write_ = decltype(pixel)::Write; });
}

LPixelIterator::LPixelIterator(const LImageBuffer& image, LOrientation orientation)
    : LPixelIterator(image, WholeOf(image), orientation) {}

LPixelIterator::LPixelIterator(LImageBuffer& image, LOrientation orientation)
    : LPixelIterator(image, WholeOf(image), orientation) {}

// Here x and y count pixels and rows of the result, not of the image.
void LPixelIterator::MoveTo(int x, int y) {
    column_ = x;
    index_ = int64_t{y} * rowLength_ + x;
    at_ = start_ + x * pixelStep_ + y * rowStep_;
}

void LPixelIterator::Advance(int pixels) {
    index_ += pixels;
    column_ += pixels;
    at_ += pixels * pixelStep_;
    if (column_ < rowLength_) return;
    // Goes back to the start of this row and on to the next, so column_ must still hold the full
    // length. Only one row end is handled: callers may not advance beyond the end of the current
    // row.
    at_ += rowStep_ - column_ * pixelStep_;
    column_ = 0;
}

uint32_t LPixelIterator::ReadPixel() const {
    uint32_t color = kNoColor;
    if (HasMore()) read_(at_, pixelStep_, &color, 1);
    return color;
}

void LPixelIterator::WritePixel(uint32_t argb) {
    if (HasMore()) write_(at_, argb);
}

int LPixelIterator::ReadRun(uint32_t* colors, int count) {
    int done = 0;
    while (done < count && HasMore()) {
        // Stops at the end of a row, since the next one isn't a pixel step away. From column 3 of
        // rows of 4, six pixels are read as 1, 4 and 1.
        const int n = std::min(count - done, rowLength_ - column_);
        read_(at_, pixelStep_, colors + done, n);
        Advance(n);
        done += n;
    }
    return done;
}

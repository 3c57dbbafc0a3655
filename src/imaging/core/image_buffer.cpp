/*
 * Manages the memory of an image, and copies, fills and converts its pixels. The format is set
 * before SetPlanes, which derives the plane addresses from it, and a null first plane marks a
 * buffer without pixels. The capacity is nonzero only for blocks from Create, so attached memory
 * isn't mistaken for a reusable block. Copying and filling respect the strides, because the bytes
 * behind a row can be padding or, in a Part, pixels of the larger image.
 */
#include "imaging/core/image_buffer.h"

#include <algorithm>
#include <cstring>

#include "corelib/os/blocks.h"
#include "corelib/threads/parallel.h"
#include "imaging/convert/yuv.h"
#include "imaging/core/alpha.h"
#include "imaging/core/pixels.h"

namespace {

constexpr size_t kMostBytes = 0xFFFFFFFE;

void CopyRows(LImageBuffer& to, const LImageBuffer& from, int plane) {
    const size_t bytes = from.GetFormat().PlaneRowBytes(plane);
    const int rows = from.GetFormat().PlaneHeight(plane);
    // A single copy is possible only if neither side has bytes between its rows. Otherwise it
    // would misplace rows or overwrite the pixels beside a Part.
    if (from.GetStride(plane) == bytes && to.GetStride(plane) == bytes) {
        std::memcpy(to.Row(0, plane), from.Row(0, plane), bytes * static_cast<size_t>(rows));
        return;
    }
    for (int y = 0; y < rows; ++y) std::memcpy(to.Row(y, plane), from.Row(y, plane), bytes);
}

// ARGB1555 has only one bit of alpha, so its two forms only differ in the colours of transparent pixels.
void ChangeAlpha(LImageBuffer& image, void (*changeRow)(uint32_t*, int)) {
    if (!image.HasPixels()) return;
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            if (image.GetType() != PixelARGB1555) {
                changeRow(image.Row<uint32_t>(y), image.GetWidth());
                continue;
            }
            auto* const row = image.Row<uint16_t>(y);
            for (int x = 0; x < image.GetWidth(); ++x) row[x] = row[x] & 0x8000 ? row[x] : 0;
        }
    });
}

}  // namespace

// Moving and Clear are built on this, so each field has to be exchanged. Otherwise planes, owner
// and capacity would no longer describe the same memory.
void LImageBuffer::Swap(LImageBuffer& other) noexcept {
    std::swap(format_, other.format_);
    std::swap(planes_, other.planes_);
    std::swap(owner_, other.owner_);
    std::swap(capacity_, other.capacity_);
}

bool LImageBuffer::Create(const LImageFormat& format) {
    const size_t size = format.IsValid() ? format.GetByteSize() : 0;
    if (size == 0 || size > kMostBytes) {
        Clear();
        return false;
    }
    // A block is kept if the image fills at least half of it: with a capacity of 1000 bytes, sizes
    // from 500 to 1000 use it again, and 499 gets a new block.
    if (size > capacity_ || size < capacity_ / 2) {
        const LImageFormat wanted = format;  // a copy, since `format` may belong to this buffer, which is cleared now
        Clear();
        // The old block has been given up by now, so the two needn't fit in memory together. If
        // this fails, the buffer stays empty.
        owner_ = NewBlock(size);
        if (!owner_) return false;
        capacity_ = size;
        format_ = wanted;
    } else {
        format_ = format;
    }
    SetPlanes(static_cast<uint8_t*>(owner_.get()));
    if (GetType() == PixelRGB555) Erase();  // conversions don't write its unused bits
    return true;
}

// Needs the final format_. Planes that the type doesn't have become null.
void LImageBuffer::SetPlanes(uint8_t* pixels) {
    for (int plane = 0; plane < 3; ++plane)
        planes_[plane] = plane < format_.PlaneCount() ? pixels + format_.PlaneOffset(plane) : nullptr;
}

void LImageBuffer::AttachStore(const LImageFormat& format, uint8_t* pixels, std::shared_ptr<void> owner) {
    Clear();
    if (!pixels || !format.IsValid()) return;
    format_ = format;
    // The capacity stays 0 after Clear, so a later Create allocates a block of its own instead of
    // writing over this memory.
    owner_ = std::move(owner);
    SetPlanes(pixels);
}

void LImageBuffer::AttachStore(const LImageFormat& format, uint8_t* const (&planes)[3], std::shared_ptr<void> owner) {
    AttachStore(format, planes[0], std::move(owner));
    // The call above placed the other planes behind the first; the given addresses replace those.
    // If it refused the format or a null first plane, the buffer stays empty.
    if (HasPixels()) std::copy_n(planes, format.PlaneCount(), planes_);
}

LImageBuffer LImageBuffer::Part(const LRectangle& area) {
    LImageBuffer part;
    const bool wholeBytes = IsPackedRgb(GetType()) || GetType() == PixelIndex8;
    if (!HasPixels() || !wholeBytes || area.Intersected({0, 0, GetWidth(), GetHeight()}) != area) return part;
    LImageFormat format = format_;
    // Set directly, since SetSize would replace the strides. With the strides of the whole image,
    // Row steps over the pixels beside the area.
    format.width_ = area.Width();
    format.height_ = area.Height();
    // In BGR24, a left edge of 10 gives 10 * 24 / 8 = 30 bytes. An area without width or height
    // fails IsValid in AttachStore, so the part stays empty.
    part.AttachStore(format, Row(area.top) + area.left * BitsPerPixel(GetType()) / 8);
    return part;
}

const LImageBuffer LImageBuffer::Part(const LRectangle& area) const {
    return const_cast<LImageBuffer*>(this)->Part(area);
}

void LImageBuffer::Reformat(const LImageFormat& format) {
    bool same = format.SameType(format_) && format.SameSize(format_);
    for (int plane = 0; plane < 3; ++plane) same = same && format.GetStride(plane) == GetStride(plane);
    format_ = format;
    // The block and its capacity are kept, so that Create can use it again.
    if (!same) std::fill_n(planes_, 3, nullptr);
}

void LImageBuffer::ReleaseStore() {
    std::fill_n(planes_, 3, nullptr);
    owner_ = nullptr;
    // With the old capacity, Create would take the released block for a reusable one.
    capacity_ = 0;
}

void LImageBuffer::Erase() {
    // Black isn't all zero bytes in YUV: in video range, Fill(0) writes luma 16896 >> 10 = 16 and
    // chroma 128.
    if (!IsPackedRgb(GetType())) return Fill(0);
    for (int y = 0; HasPixels() && y < GetHeight(); ++y) std::memset(Row(y), 0, format_.PlaneRowBytes(0));
}

void LImageBuffer::Fill(uint32_t argb) {
    if (!HasPixels()) return;
    const int r = argb >> 16 & 255, g = argb >> 8 & 255, b = argb & 255;
    const LYuvMatrix& matrix = YuvMatrixOf(format_);
    const uint8_t luma = matrix.Luma(r, g, b), cb = matrix.Cb(r, g, b), cr = matrix.Cr(r, g, b);

    // Fills the first row of each plane, and copies it to the other rows.
    const auto repeat = [](uint8_t* row, size_t bytes, std::initializer_list<uint8_t> pattern) {
        for (size_t i = 0; i < bytes; ++i) row[i] = pattern.begin()[i % pattern.size()];
    };
    for (int plane = 0; plane < format_.PlaneCount(); ++plane) {
        const size_t bytes = format_.PlaneRowBytes(plane);
        uint8_t* const first = Row(0, plane);
        if (GetType() == PixelYUYV422)
            repeat(first, bytes, {luma, cb, luma, cr});
        else if (GetType() == PixelNV12 && plane == 1)
            repeat(first, bytes, {cb, cr});
        else if (format_.PlaneCount() > 1)
            std::memset(first, plane == 0 ? luma : plane == 1 ? cb : cr, bytes);
        else if (!WithPixelType(GetType(), [&](auto pixel) {
                     // The stored colour has to match the form of the other pixels: 0x80FF0000
                     // becomes 0x80800000 in a premultiplied image.
                     const uint32_t stored = IsPremultiplied() ? PremultiplyColor(argb) : argb;
                     for (int x = 0; x < GetWidth(); ++x) pixel.Write(first + x * pixel.kBytes, stored);
                 }))
            std::memset(first, static_cast<int>((argb & 15) * 17), bytes);
        for (int y = 1; y < format_.PlaneHeight(plane); ++y) std::memcpy(Row(y, plane), first, bytes);
    }
}

bool LImageBuffer::CopyFrom(const LImageBuffer& other) {
    // Without this test, Create would replace attached memory by a new block, and the pixels would
    // be lost.
    if (this == &other) return HasPixels();
    // Create takes over the strides, too, so a copy of a Part keeps the row distance of the larger
    // image. If the other image has no pixels, this buffer stays unchanged.
    return other.HasPixels() && Create(other.format_) && CopyPixels(other);
}

bool LImageBuffer::CopyPixels(const LImageBuffer& other) {
    if (!HasPixels() || !other.HasPixels() || !format_.SameType(other.format_) || !format_.SameSize(other.format_))
        return false;
    if (planes_[0] == other.planes_[0]) return true;
    for (int plane = 0; plane < format_.PlaneCount(); ++plane) CopyRows(*this, other, plane);
    // The rows were copied as they are, so they now hold the other image's form of alpha.
    if (HasAlpha(GetType())) RestoreAlpha(other.format_.alpha_);
    return true;
}

void LImageBuffer::RestoreAlpha(LAlpha held) {
    // First records what the pixels really hold, so that the call below either converts them or
    // returns at once. For straight pixels in a premultiplied buffer, alpha_ becomes Straight
    // here, and Premultiply sets it back.
    const LAlpha own = std::exchange(format_.alpha_, held);
    own == LAlpha::Premultiplied ? Premultiply() : Unpremultiply();
}

void LImageBuffer::Premultiply() {
    // Multiplying a second time would darken the colours.
    if (!HasAlpha(GetType()) || IsPremultiplied()) return;
    ChangeAlpha(*this, PremultiplyRow);
    format_.alpha_ = LAlpha::Premultiplied;
}

void LImageBuffer::Unpremultiply() {
    if (!IsPremultiplied()) return;
    // This can't restore what rounding has removed: a channel of 100 with alpha 1 is premultiplied
    // to 0 and stays 0.
    ChangeAlpha(*this, UnpremultiplyRow);
    format_.alpha_ = LAlpha::Straight;
}

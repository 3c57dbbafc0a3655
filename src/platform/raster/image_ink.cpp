/*
 * Supplies rows of premultiplied colours taken from an image under an affine transform. imageInk
 * chooses the way: a shift by whole pixels needs no mixing, while other transforms go through
 * ImageInk, which maps the centre of each target pixel back into the image. ImageInk reads only
 * 32-bit premultiplied pixels, so takePart first converts the visible part of other images, and
 * averages blocks of pixels if the image is drawn much smaller. Positions are fixed-point numbers
 * with 32 bits after the point.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "corelib/base/vectorized.h"
#include "platform/raster/blend.h"
#include "platform/raster/fixed.h"
#include "platform/raster/ink.h"
#include "platform/raster/path_impl.h"

namespace platform {

namespace {

int within(int at, int size, bool tiled) {
    if (!tiled) return std::clamp(at, 0, size - 1);
    // The remainder of a negative number is negative or zero in C++: for size 10, -1 gives -1 and
    // then 9.
    const int rest = at % size;
    return rest < 0 ? rest + size : rest;
}

class MovedImageInk : public Ink {
public:
    MovedImageInk(const PixelView& image, int dx, int dy, bool tiled)
        : image_(image), dx_(dx), dy_(dy), tiled_(tiled) {}

    const uint32_t* row(int x, int y, int count) override {
        const int width = image_.width, bytes = pixelBytes(image_.layout);
        const uint8_t* const line = image_.data + within(y + dy_, image_.height, tiled_) * image_.stride;
        const int first = x + dx_;
        if (first >= 0 && first + count <= width) {
            const uint8_t* const from = line + first * bytes;
            // Such a row is returned without a copy, pointing into the image itself. The address
            // is checked since a uint32_t has to be aligned; other rows are converted into the
            // ink's own buffer.
            if (image_.layout == PixelView::BgraPremultiplied && reinterpret_cast<uintptr_t>(from) % 4 == 0) {
                return reinterpret_cast<const uint32_t*>(from);
            }
            loadRow(room(count), from, count, image_.layout);
            return room(count);
        }
        uint32_t* const to = room(count);
        for (int i = 0, length; i < count; i += length) {
            // For a width of 10, first = -2 and count = 14, an image that isn't tiled gives column
            // 0 twice, a run of 10 pixels, then column 9 twice. A tiled one gives runs of 2, 10
            // and 2 pixels, starting at columns 8, 0 and 0.
            const int at = first + i, column = within(at, width, tiled_);
            // Outside of the image, the pixel at its edge repeats.
            length = tiled_ || at == column ? std::min(width - column, count - i) : 1;
            loadRow(to + i, line + column * bytes, length, image_.layout);
        }
        return to;
    }
    bool opaque() const override { return image_.layout == PixelView::Bgrx || image_.layout == PixelView::Bgr; }

private:
    PixelView image_;
    int dx_, dy_;
    bool tiled_;
};

// Returns how many pixels side by side are averaged before an image is drawn at this scale.
int shrinkage(double scale) { return scale < 0.5 ? static_cast<int>(std::min(256.0, 1 / scale + 1e-9)) : 1; }

// Part of an image, premultiplied. Each pixel is the average of `across` x `down` pixels of the image.
struct Part {
    LRectangle area;  // in averaged pixels
    std::vector<uint32_t> pixels;
};

// Blocks are counted from the corner of the image, so the area grows to whole blocks: with across
// = 4, columns 5 to 10 become blocks 1 and 2, which are columns 4 to 11. If the image is only 10
// wide, length is 6 and the last block has just two columns. The area must not be empty and has to
// lie within the image.
Part takePart(const PixelView& from, LRectangle area, int across, int down) {
    Part part{
        {area.left / across, area.top / down, (area.right + across - 1) / across, (area.bottom + down - 1) / down}, {}};
    const int width = part.area.Width(), left = part.area.left * across;
    const int length = std::min(part.area.right * across, from.width) - left;
    part.pixels.resize(static_cast<size_t>(width) * static_cast<size_t>(part.area.Height()));
    std::vector<uint32_t> line(static_cast<size_t>(length));
    // One sum for each channel of each column. shrinkage allows at most 256 rows, and 256 x 255 =
    // 65280 still fits into 16 bits; a higher limit would need wider sums.
    std::vector<uint16_t> sums;
    for (int y = part.area.top; y < part.area.bottom; ++y) {
        uint32_t* const to = part.pixels.data() + static_cast<ptrdiff_t>(y - part.area.top) * width;
        const int first = y * down, last = std::min(first + down, from.height);
        const auto pixelsOf = [&](int row) { return from.data + row * from.stride + left * pixelBytes(from.layout); };
        if (across == 1 && down == 1) {
            loadRow(to, pixelsOf(y), length, from.layout);
            continue;
        }
        sums.assign(line.size() * 4, 0);
        for (int row = first; row < last; ++row) {
            loadRow(line.data(), pixelsOf(row), length, from.layout);
            addRow(sums.data(), line.data(), length);
        }
        // The lowest block can have fewer than `down` rows, so the real number of rows is passed
        // on.
        averageRow(to, sums.data(), length, across, last - first);
    }
    return part;
}

// Computes for each pixel of a row where it lies between two pixels of the image, in 1/256.
L_VECTORIZED void partsOf(uint32_t* parts, uint64_t at, uint64_t pace, int count) {
    // These are the upper 8 bits of the fraction: a position of 5.75 gives 192.
    for (int i = 0; i < count; ++i, at += pace) parts[i] = static_cast<uint32_t>(at >> 24) & 255;
}

// Computes for each pixel of a row which pixel of the image it shows: the offset in bytes from the first one.
L_VECTORIZED void placesOf(int64_t* places, uint64_t u, uint64_t du, uint64_t v, uint64_t dv, int32_t stride,
                           int count) {
    for (int i = 0; i < count; ++i, u += du, v += dv) {
        const auto x = static_cast<int32_t>(u >> 32), y = static_cast<int32_t>(v >> 32);
        places[i] = int64_t{y} * stride + int64_t{x} * 4;
    }
}

class ImageInk : public Ink {
public:
    ImageInk(const PixelView& image, const Affine& toImage, bool tiled, bool smooth)
        : image_(image), toImage_(toImage), tiled_(tiled), smooth_(smooth) {}

    // Keeps the part and paints with its pixels.
    ImageInk(Part part, const Affine& toPart, bool smooth)
        : part_(std::move(part)),
          image_{reinterpret_cast<uint8_t*>(part_.pixels.data()), part_.area.Width(), part_.area.Height(),
                 part_.area.Width() * ptrdiff_t(4)},
          toImage_(toPart),
          tiled_(false),
          smooth_(smooth) {}

    const uint32_t* row(int x, int y, int count) override {
        const Point start = toImage_.map({0.5, y + 0.5});
        // The centre of pixel 3 is at 3.5. Less a half, it becomes 3.0: all of pixel 3 and nothing
        // of its neighbour.
        const double half = smooth_ ? 0.5 : 0;  // colours are mixed between the centres of pixels
        const int64_t du = toFixed(toImage_.a, kMostPace), dv = toFixed(toImage_.b, kMostPace);
        // The start is computed for column 0 and then moved in whole steps of du, so a pixel gets
        // the same position wherever the row begins.
        int64_t u = toFixed(start.x - half, kMostStart) + du * x;
        int64_t v = toFixed(start.y - half, kMostStart) + dv * x;
        uint32_t* const to = room(count);
        for (int i = 0; i < count; i += kChunk) {
            const int length = std::min(kChunk, count - i);
            if (!smooth_) {
                // Without smoothing, each target pixel takes the one image pixel that its centre
                // falls into.
                for (int k = 0; k < length; ++k) to[i + k] = line(whole(v + dv * k))[column(whole(u + du * k))];
            } else if (dv == 0) {
                mixAlong(to + i, u, du, v, length);
            } else {
                mixAcross(to + i, u, du, v, dv, length);
            }
            u += du * length;
            v += dv * length;
        }
        return to;
    }

private:
    static constexpr int kChunk = 64;

    // The shift rounds down for negative positions too: -0.25 gives pixel -1, and part gives 192,
    // three quarters of the way to pixel 0.
    static int whole(int64_t fixed) { return static_cast<int>(fixed >> 32); }
    static uint32_t part(int64_t fixed) { return static_cast<uint32_t>(fixed >> 24) & 255; }

    int column(int x) const { return within(x, image_.width, tiled_); }
    const uint32_t* line(int y) const {
        const auto* const from = image_.data + within(y, image_.height, tiled_) * image_.stride;
        return reinterpret_cast<const uint32_t*>(from);
    }
    // The pixel after `last` is read as well, so for a size of 10, `last` may be at most 8.
    bool holds(int first, int last, int size) const { return first >= 0 && last + 1 < size; }

    // For images that aren't rotated: mixes two lines of the image into one, then mixes neighbouring pixels of that
    // line.
    void mixAlong(uint32_t* to, int64_t u, int64_t du, int64_t v, int count) {
        // du is negative for mirrored images, hence minmax. The length includes the neighbour
        // after the last pixel: 64 target pixels with du = 0.5 from position 0 need pixels 0 to
        // 32, so only 33 are mixed between the lines.
        const auto [first, last] = std::minmax({whole(u), whole(u + du * (count - 1))});
        const int length = last - first + 2;
        const auto size = static_cast<size_t>(length);
        // The four buffers grow together, so the size of one stands for all.
        if (mixed_.size() < size) {
            for (auto* row : {&mixed_, &upper_, &lower_, &parts_}) row->resize(size);
        }
        const uint32_t *upper = line(whole(v)), *lower = line(whole(v) + 1);
        if (holds(first, last, image_.width)) {
            upper += first;
            lower += first;
        } else {
            // At the edge, each column is looked up singly, so that it repeats or wraps before the
            // mixing.
            for (int i = 0; i < length; ++i) {
                upper_[static_cast<size_t>(i)] = upper[column(first + i)];
                lower_[static_cast<size_t>(i)] = lower[column(first + i)];
            }
            upper = upper_.data();
            lower = lower_.data();
        }
        std::fill_n(parts_.begin(), size, part(v));
        mixRows(mixed_.data(), upper, lower, parts_.data(), length);

        uint32_t left[kChunk], right[kChunk], parts[kChunk];
        // From here on u counts from the start of mixed_, whose first pixel is column `first` of
        // the image.
        u -= int64_t(first) << 32;
        for (int i = 0; i < count; ++i, u += du) {
            const uint32_t* const pair = mixed_.data() + whole(u);
            left[i] = pair[0];
            right[i] = pair[1];
            parts[i] = part(u);
        }
        mixRows(to, left, right, parts, count);
    }

    void mixAcross(uint32_t* to, int64_t u, int64_t du, int64_t v, int64_t dv, int count) const {
        uint32_t corners[4][kChunk], across[kChunk], down[kChunk];
        // Positions change evenly along the row, so the two ends of a chunk bound all those
        // between them. One test then decides whether the whole chunk can skip the lookups in line
        // and column.
        const auto [left, right] = std::minmax({whole(u), whole(u + du * (count - 1))});
        const auto [top, bottom] = std::minmax({whole(v), whole(v + dv * (count - 1))});
        const bool inside = holds(left, right, image_.width) && holds(top, bottom, image_.height);
        partsOf(across, u, du, count);
        partsOf(down, v, dv, count);
        if (inside) {
            int64_t places[kChunk];
            placesOf(places, u, du, v, dv, static_cast<int32_t>(image_.stride), count);
            for (int i = 0; i < count; ++i) {
                const uint8_t* const from = image_.data + places[i];
                std::memcpy(&corners[0][i], from, 4);
                std::memcpy(&corners[1][i], from + 4, 4);
                std::memcpy(&corners[2][i], from + image_.stride, 4);
                std::memcpy(&corners[3][i], from + image_.stride + 4, 4);
            }
        } else {
            for (int i = 0; i < count; ++i, u += du, v += dv) {
                const uint32_t *const upper = line(whole(v)), *const lower = line(whole(v) + 1);
                const int x = column(whole(u)), next = column(whole(u) + 1);
                corners[0][i] = upper[x];
                corners[1][i] = upper[next];
                corners[2][i] = lower[x];
                corners[3][i] = lower[next];
            }
        }
        // Each upper and lower pair is mixed sideways first, in place, and the two results are
        // then mixed downwards.
        mixRows(corners[0], corners[0], corners[1], across, count);
        mixRows(corners[2], corners[2], corners[3], across, count);
        mixRows(to, corners[0], corners[2], down, count);
    }

    // Has to stay before image_: members are initialised in this order, and image_ points to the
    // pixels in part_.
    Part part_;
    PixelView image_;
    Affine toImage_;
    bool tiled_, smooth_;
    std::vector<uint32_t> mixed_, upper_, lower_, parts_;
};

}  // namespace

std::unique_ptr<Ink> imageInk(const PixelView& image, const Affine& toPixels, const LRectangle& seen, bool tiled,
                              bool smooth) {
    if (image.width < 1 || image.height < 1 || toPixels.determinant() == 0) return std::make_unique<SolidInk>();
    // The limit keeps the conversions to int below within range.
    const auto isWhole = [](double value) { return value == std::floor(value) && std::abs(value) < 1e9; };
    const Affine& m = toPixels;
    if (m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1 && isWhole(m.tx) && isWhole(m.ty)) {
        return std::make_unique<MovedImageInk>(image, -static_cast<int>(m.tx), -static_cast<int>(m.ty), tiled);
    }
    // The lengths of the mapped unit steps are the scales in each direction, also under rotation.
    // A scale of 0.25 averages 4 columns into one, and 0.3 averages 3, which leaves ImageInk a
    // scale of 0.9.
    const int across = smooth && !tiled ? shrinkage(std::hypot(m.a, m.b)) : 1;
    const int down = smooth && !tiled ? shrinkage(std::hypot(m.c, m.d)) : 1;
    const Affine back = toPixels.inverse();
    if (tiled || (image.layout == PixelView::BgraPremultiplied && across == 1 && down == 1)) {
        return std::make_unique<ImageInk>(image, back, tiled, smooth);
    }

    // Takes only the visible pixels, and the neighbours that are mixed into those at the edge.
    const Rect box = boxOf(back, {double(seen.left), double(seen.top), double(seen.Width()), double(seen.Height())});
    const auto pixel = [](double value, int margin, int size) {
        return static_cast<int>(std::fmin(std::fmax(std::floor(value) + margin, 0), size));  // 0 for NaN
    };
    // The margins are given in blocks, since a neighbour in the part is a whole block away. With
    // across = 4, a left edge at 10.3 becomes 10 - 8 = 2. The right edge gets one more because it
    // is exclusive.
    const LRectangle area = {pixel(box.x, -2 * across, image.width), pixel(box.y, -2 * down, image.height),
                             pixel(box.right(), 2 * across + 1, image.width),
                             pixel(box.bottom(), 2 * down + 1, image.height)};
    if (area.IsEmpty()) return std::make_unique<SolidInk>();
    Part part = takePart(image, area, across, down);
    const Affine toPart =
        back * Affine{1.0 / across, 0, 0, 1.0 / down, -double(part.area.left), -double(part.area.top)};
    // toPart maps to the image, then divides by the block size and subtracts the part's corner:
    // column 50 with across = 4 and a part starting at block 10 becomes 12.5 - 10 = 2.5.
    return std::make_unique<ImageInk>(std::move(part), toPart, smooth);
}

}  // namespace platform

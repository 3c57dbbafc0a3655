/*
 * Fades two images into each other, averages an image in blocks, and puts transparent pixels on
 * black. The first two check their images, settle trivial cases with a plain copy, and otherwise
 * work on premultiplied colours, row by row or by rows of blocks in parallel. With premultiplied
 * colours a simple mean of bytes is already weighted by alpha, so the helpers treat alpha like the
 * other channels. What they write is premultiplied too, hence the AdoptAlpha at the end.
 */
#include "imaging/kernels/mix.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/alpha.h"
#include "imaging/core/plane.h"
#include "imaging/ops/premultiplied.h"

namespace {

L_VECTORIZED void MixRow(const uint8_t* first, const uint8_t* second, uint8_t* to, size_t count, float part) {
    for (size_t i = 0; i < count; ++i) {
        const auto from = static_cast<float>(first[i]);
        // With `part` between 0 and 1 the result lies between the two bytes, so it needs no
        // clamping. The fraction is dropped: halfway from 10 to 15 gives 12.
        to[i] = static_cast<uint8_t>(static_cast<int>(from + (static_cast<float>(second[i]) - from) * part));
    }
}

// Adds to what is in `sums`, so the caller clears them for each row of blocks. 32 bits are enough
// for 2^24 rows: 255 * 2^24 is just below 2^32.
L_VECTORIZED void AddRow(const uint8_t* row, uint32_t* sums, size_t count) {
    for (size_t i = 0; i < count; ++i) sums[i] += row[i];
}

// Where blocks begin along a side, and its end. Sizes that aren't whole make some blocks larger than others.
std::vector<int> ListBlocks(int length, double size, int origin) {
    std::vector<int> edges = {0};
    // Starts with the first block that begins after 0. Length 25, size 10 and origin 3 give the
    // edges 0, 3, 13, 23 and 25.
    for (double block = std::floor(-origin / size) + 1; edges.back() < length; ++block) {
        const double edge = std::min(std::round(origin + block * size), 1.0 * length);
        // An edge just after 0 can round to 0. Keeping it would make an empty block, and
        // FillBlocks would divide by 0.
        if (edge > edges.back()) edges.push_back(static_cast<int>(edge));
    }
    return edges;
}

// A row of blocks, from the sums of their columns.
template <int bytes>
void FillBlocks(const uint32_t* sums, uint8_t* to, const std::vector<int>& edges, int rows) {
    for (size_t i = 1; i < edges.size(); ++i) {
        const int columns = edges[i] - edges[i - 1];
        // A block can be as wide as it is high, so its total may need more than the 32 bits of a
        // column's sum.
        uint64_t block[bytes] = {};
        for (int x = 0; x < columns; ++x)
            for (int k = 0; k < bytes; ++k) block[k] += *sums++;
        for (uint64_t& sum : block) sum /= static_cast<uint64_t>(columns) * static_cast<uint64_t>(rows);
        for (int x = 0; x < columns; ++x)
            for (int k = 0; k < bytes; ++k) *to++ = static_cast<uint8_t>(block[k]);
    }
}

}  // namespace

bool MixImages(LImageBuffer& target, const LImageBuffer& first, const LImageBuffer& second, double part) {
    const LPixelType type = first.GetType();
    const auto fits = [&](const LImageBuffer& image) {
        return image.HasPixels() && image.GetType() == type && image.GetSize() == first.GetSize();
    };
    // Written as a negated range so that NaN is rejected too.
    if (!(part >= 0 && part <= 1) || !fits(first) || !fits(second) || !fits(target)) return false;
    if (part == 0 || part == 1) return target.CopyPixels(part == 0 ? first : second);
    // Channels of 16-bit pixels don't fill whole bytes, so MixRow can't mix them. They take a
    // detour through BGRA32, where the nested call doesn't come here again.
    if (BitsPerPixel(type) == 16 && IsPackedRgb(type)) {
        LImageBuffer wide[2];
        for (LImageBuffer& image : wide)
            if (!image.Create(first.GetFormat().WithType(PixelBGRA32))) return false;
        return wide[0].ConvertFrom(first) && wide[1].ConvertFrom(second) &&
               MixImages(wide[0], wide[0], wide[1], part) && target.ConvertFrom(wide[0]);
    }
    // Numbers of palette entries can't be mixed: halfway between entries 2 and 8 is 5, which may
    // be an unrelated colour.
    if (type == PixelIndex4 || type == PixelIndex8) return false;

    LImageBuffer copies[2];
    const LImageBuffer* const from = WithPremultipliedColors(first, copies[0]);
    const LImageBuffer* const to = WithPremultipliedColors(second, copies[1]);
    if (!from || !to) return false;
    for (int i = 0; i < first.GetFormat().PlaneCount(); ++i) {
        const LPlane result(target, i), a(*from, i), b(*to, i);
        const size_t bytes = first.GetFormat().PlaneRowBytes(i);
        ParallelRows(result.height, [&](int begin, int end) {
            for (int y = begin; y < end; ++y)
                MixRow(a.Row(y), b.Row(y), result.Row(y), bytes, static_cast<float>(part));
        });
    }
    AdoptAlpha(target, LAlpha::Premultiplied);
    return true;
}

bool Pixelate(LImageBuffer& target, const LImageBuffer& source, double blockSize, LPoint origin) {
    const int bytes = IsPackedRgb(source.GetType()) ? BitsPerPixel(source.GetType()) / 8 : 0;
    if (!source.HasPixels() || !target.HasPixels() || bytes < 3 || target.GetType() != source.GetType() ||
        target.GetSize() != source.GetSize())
        return false;
    // Also true for NaN, which then copies the image.
    if (!(blockSize > 1)) return target.CopyPixels(source);
    LImageBuffer copy;
    const LImageBuffer* const colors = WithPremultipliedColors(source, copy);
    if (!colors) return false;
    const LPlane from(*colors), to(target);
    const double size = std::min(blockSize, 1.0 * (1 << 24));  // limited so that the sums can't overflow
    const std::vector<int> columns = ListBlocks(from.width, size, origin.x),
                           rows = ListBlocks(from.height, size, origin.y);
    const size_t rowBytes = source.GetFormat().PlaneRowBytes(0);
    const auto work = [&](int first, int last) {
        std::vector<uint32_t> sums(rowBytes);
        // `block` counts rows of blocks, not of pixels. The rows of a block are summed before the
        // first of them is written, and no other block reads them, so the target may be the
        // source.
        for (int block = first; block < last; ++block) {
            const int top = rows[block], bottom = rows[block + 1];
            std::fill(sums.begin(), sums.end(), 0);
            for (int y = top; y < bottom; ++y) AddRow(from.Row(y), sums.data(), rowBytes);
            (bytes == 4 ? FillBlocks<4> : FillBlocks<3>)(sums.data(), to.Row(top), columns, bottom - top);
            for (int y = top + 1; y < bottom; ++y) std::memcpy(to.Row(y), to.Row(top), rowBytes);
        }
    };
    // Small blocks are grouped so that a thread gets about 16 rows of pixels: at least 4 blocks of
    // size 4, but 1 of size 20.
    ParallelRows(static_cast<int>(rows.size()) - 1, work, std::max(1, static_cast<int>(16 / size)));
    AdoptAlpha(target, LAlpha::Premultiplied);
    return true;
}

void FlattenAlpha(LImageBuffer& image) {
    if (!image.HasPixels() || !HasAlpha(image.GetType())) return;
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            if (image.GetType() == PixelARGB1555) {
                auto* const row = image.Row<uint16_t>(y);
                // The top bit is alpha. Pixels without it become opaque black, whatever their
                // colour bits were.
                for (int x = 0; x < image.GetWidth(); ++x) row[x] = row[x] & 0x8000 ? row[x] : 0x8000;
                continue;
            }
            auto* const row = image.Row<uint32_t>(y);
            // A premultiplied colour is what the pixel looks like on black, so only alpha is left
            // to set. Red 200 with alpha 128 becomes about 100.
            if (!image.IsPremultiplied()) PremultiplyRow(row, image.GetWidth());
            for (int x = 0; x < image.GetWidth(); ++x) row[x] |= 0xFF000000;
        }
    });
}

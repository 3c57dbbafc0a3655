/*
 * Maps each pixel of an image to an entry of a given palette, on request with error diffusion,
 * which passes the difference between wanted and chosen colour on to neighbours not yet visited.
 * Rows are read as 0xAARRGGBB colours, corrected by the errors collected so far, and looked up in
 * a cache that is filled as colours occur. Two rows of errors are enough, as errors go only to the
 * right and to the next row. The result is handed over only when complete.
 */
#include "imaging/files/indexed.h"

#include <algorithm>
#include <array>
#include <climits>
#include <vector>

#include "corelib/threads/failure.h"
#include "imaging/core/pixel_iterator.h"
#include "imaging/ops/argb.h"

namespace {

constexpr size_t kMostEntries = 256;

// Finds the nearest entry. The colour space is divided into small cubes. For each of them it lists once the few entries
// that can be the nearest for any colour inside.
class LPaletteIndexCache {
public:
    // Keeps a reference, so the palette must outlive the cache and stay unchanged. It may have at
    // most 256 entries, which the caller checks.
    explicit LPaletteIndexCache(const LImagePalette& palette) : palette_(palette) {}

    // The first one if several are equally near.
    uint8_t Lookup(int red, int green, int blue) {
        // Channels must be from 0 to 255. The upper 4 bits of each form the index: (200, 100, 50)
        // gives 12, 6, 3 and so cube 12 * 256 + 6 * 16 + 3 = 3171, with its corner at (192, 96,
        // 48).
        std::vector<Candidate>& cube =
            cubes_[static_cast<size_t>(red / kSide << 8 | green / kSide << 4 | blue / kSide)];
        if (cube.empty()) FillCube(cube, {red / kSide * kSide, green / kSide * kSide, blue / kSide * kSide});
        // A single minimum finds the distance and breaks ties: distance 5 gives 1283 for entry 3
        // and 1287 for entry 7, so entry 3 wins. The largest distance, 3 * 255², still fits when
        // shifted.
        int best = INT_MAX;  // the distance in the upper bits, the index in the lower 8
        for (const Candidate& c : cube)
            best =
                std::min(best, (Square(c.red - red) + Square(c.green - green) + Square(c.blue - blue)) << 8 | c.index);
        return static_cast<uint8_t>(best);
    }

private:
    static constexpr int kSide = 16;
    struct Candidate {
        uint8_t red, green, blue, index;
    };

    static int Square(int value) { return value * value; }

    // Leaves out entries for which another one is nearer to every colour of the cube.
    void FillCube(std::vector<Candidate>& cube, const std::array<int, 3>& corner) const {
        std::array<int, kMostEntries> nearest;
        int limit = INT_MAX;
        for (size_t i = 0; i < palette_.entries.size(); ++i) {
            if (static_cast<int>(i) == palette_.transparentIndex) continue;
            const LGuiColor color = palette_.entries[i];
            const int channels[] = {color.red, color.green, color.blue};
            int farthest = nearest[i] = 0;
            for (size_t channel = 0; channel < 3; ++channel) {
                // The range of differences between the cube and the entry. For a corner at 192,
                // channel 100 gives 92 to 107, so it is at least 92 and at most 107 away. Channel
                // 200 gives -8 to 7: it lies inside, at least 0 and at most 8 away.
                const int low = corner[channel] - channels[channel], high = low + kSide - 1;
                nearest[i] += Square(std::max({low, -high, 0}));
                farthest += Square(std::max(-low, high));
            }
            // Some entry is within this distance of every colour in the cube, so an entry whose
            // nearest point is farther away can't win.
            limit = std::min(limit, farthest);
        }
        for (size_t i = 0; i < palette_.entries.size(); ++i) {
            // The transparent entry is tested first because its `nearest` was never set. Entries
            // exactly at the limit stay, as they may tie.
            if (static_cast<int>(i) == palette_.transparentIndex || nearest[i] > limit) continue;
            const LGuiColor color = palette_.entries[i];
            cube.push_back({color.red, color.green, color.blue, static_cast<uint8_t>(i)});
        }
    }

    const LImagePalette& palette_;
    std::vector<std::vector<Candidate>> cubes_{1 << 12};
};

struct Error {
    int red = 0, green = 0, blue = 0;  // in sixteenths

    // `other` is in whole colour steps here; the weight turns it into sixteenths.
    void Add(const Error& other, int weight) {
        red += other.red * weight;
        green += other.green * weight;
        blue += other.blue * weight;
    }
};

int Corrected(uint32_t channel, int sixteenths) {
    // Adding 8 rounds to the nearest step: 120 sixteenths are 8 steps, so 250 becomes 258 and is
    // clamped to 255. Lookup relies on this range.
    return std::clamp(static_cast<int>(channel & 255) + ((sixteenths + 8) >> 4), 0, 255);
}

}  // namespace

LResult ConvertToIndexedImage(LTaskContext& task, const LImageBuffer& image, const LImagePalette& palette,
                              LIndexing method, LImageBuffer& indexed) {
    task.SetStatusLine("Конвертация в цветное индексированное изображение");
    LImageBuffer converted;
    const bool asItIs = IsPackedRgb(image.GetType()) && !image.IsPremultiplied();
    if (!image.HasPixels() || (!asItIs && !ConvertToPacked(image, PixelBGRA32, converted)))
        return Fail(task, "Неверный источник изображения");
    if (palette.entries.empty() || palette.entries.size() > kMostEntries)
        return Fail(task, "Неверная цветовая палитра");
    const int width = image.GetWidth(), height = image.GetHeight();
    LImageBuffer result;
    if (!result.Create(PixelIndex8, width, height)) return Fail(task, "Неверное итоговое изображение");

    LPaletteIndexCache cache(palette);
    LPixelIterator pixels(asItIs ? image : converted);
    std::vector<uint32_t> row(static_cast<size_t>(width));
    // The error of pixel x is at x + 1, so the neighbours of the first and last pixel need no
    // special case.
    std::vector<Error> errors(row.size() + 2), below(row.size() + 2);  // with an extra pixel on both sides
    for (int y = 0; y < height; ++y) {
        if (task.ShouldStop()) return LResult::Cancelled;
        task.SetProgress(static_cast<double>(y) / height);
        pixels.ReadRun(row.data(), width);
        for (size_t x = 0; x < row.size(); ++x) {
            const uint32_t color = row[x];
            uint8_t& index = result.Row(y)[x];
            // Only fully transparent pixels get the transparent entry; other alpha values are
            // ignored. The error that such a pixel received ends here.
            if (palette.transparentIndex >= 0 && color >> 24 == 0) {
                index = static_cast<uint8_t>(palette.transparentIndex);
                continue;
            }
            Error* const right = &errors[x + 2];
            const int red = Corrected(color >> 16, right[-1].red), green = Corrected(color >> 8, right[-1].green);
            const int blue = Corrected(color, right[-1].blue);
            index = cache.Lookup(red, green, blue);
            // No errors are ever stored in this mode, so the corrections above change nothing.
            if (method == LIndexing::Nearest) continue;
            const LGuiColor chosen = palette.entries[index];
            const Error off = {red - chosen.red, green - chosen.green, blue - chosen.blue};
            // One sixteenth is dropped: where the palette has no similar colour, the full error would add up to stains.
            right->Add(off, 7);
            below[x].Add(off, 3);
            below[x + 1].Add(off, 4);
            below[x + 2].Add(off, 1);
        }
        errors.swap(below);
        // After the swap this holds the errors just used, which would otherwise be added again two
        // rows further down.
        std::fill(below.begin(), below.end(), Error());
    }
    indexed = std::move(result);
    return LResult::Done;
}

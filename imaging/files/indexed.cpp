/*
 * Turns an image into 8-bit palette indices, row by row, either by the nearest entry alone or with
 * each pixel's error spread over its neighbours. A colour, corrected by the error it has received,
 * is looked up in LPaletteIndexCache, which remembers its answers during the conversion. The
 * output is replaced only at the end, so failure and cancelling leave it as it was.
 */
#include "imaging/files/indexed.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

#include "corelib/base/vectorized.h"
#include "imaging/core/pixel_iterator.h"
#include "imaging/ops/argb.h"

namespace {

constexpr size_t kMostEntries = 256;

// Finds the nearest entry, for every colour once.
class LPaletteIndexCache {
public:
    // The table has a 16-bit answer for each of 2^24 colours, 32 MB of addresses. The palette may
    // hold at most kMostEntries, which the caller checks first.
    explicit LPaletteIndexCache(const LImagePalette& palette)
        : answers_(static_cast<uint16_t*>(std::calloc(1 << 24, sizeof(uint16_t)))) {
        // Unused entries and the transparent one are farther away than any colour.
        for (auto& channel : channels_) channel.fill(1000);
        for (size_t i = 0; i < palette.entries.size(); ++i) {
            if (static_cast<int>(i) == palette.transparentIndex) continue;
            const LGuiColor color = palette.entries[i];
            channels_[0][i] = color.red;
            channels_[1][i] = color.green;
            channels_[2][i] = color.blue;
        }
    }

    uint8_t Lookup(int red, int green, int blue) {
        // Without memory for the table each lookup searches the palette; only speed is lost.
        if (!answers_) return static_cast<uint8_t>(FindNearest(red, green, blue));
        uint16_t& answer = answers_[static_cast<size_t>(red << 16 | green << 8 | blue)];
        // 0 means not looked up yet. Entry 255 is stored as 256, which wouldn't fit in a byte.
        if (answer == 0) answer = static_cast<uint16_t>(FindNearest(red, green, blue) + 1);
        return static_cast<uint8_t>(answer - 1);
    }

private:
    struct Free {
        void operator()(void* memory) const { std::free(memory); }
    };

    // The first one of equally near ones.
    L_VECTORIZED int FindNearest(int red, int green, int blue) const {
        int best = INT32_MAX;
        for (int i = 0; i < static_cast<int>(kMostEntries); ++i) {
            const int r = channels_[0][i] - red, g = channels_[1][i] - green, b = channels_[2][i] - blue;
            // The distance stands above the index, so one minimum finds both, and a tie goes to
            // the lower index: distance 5 gives 1282 at entry 2 and 1287 at 7. The greatest
            // distance, 3 * 1000 * 1000, still fits an int after the shift.
            best = std::min(best, (r * r + g * g + b * b) << 8 | i);
        }
        return best & 255;
    }

    std::array<std::array<int, kMostEntries>, 3> channels_;
    // By colour, with 1 added. The system gives memory only to those parts that are written.
    const std::unique_ptr<uint16_t[], Free> answers_;
};

struct Error {
    int red = 0, green = 0, blue = 0;  // in sixteenths

    void Add(const Error& other, int weight) {
        red += other.red * weight;
        green += other.green * weight;
        blue += other.blue * weight;
    }
};

// Rounds to whole steps: 24 sixteenths add 2, -24 take away 1. Bits of `channel` above the lowest
// eight are ignored, so callers only shift.
int Corrected(uint32_t channel, int sixteenths) {
    return std::clamp(static_cast<int>(channel & 255) + ((sixteenths + 8) >> 4), 0, 255);
}

LResult Fail(LTaskContext& task, const char* message) {
    task.SetStatus(message);
    return LResult::Failed;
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
    std::vector<Error> errors(row.size() + 2), below(row.size() + 2);  // with a pixel more on either side
    for (int y = 0; y < height; ++y) {
        if (task.ShouldStop()) return LResult::Cancelled;
        task.SetProgress(static_cast<double>(y) / height);
        pixels.ReadRun(row.data(), width);
        for (size_t x = 0; x < row.size(); ++x) {
            const uint32_t color = row[x];
            uint8_t& index = result.Row(y)[x];
            // Only full transparency takes the transparent index; the error that reached such a
            // pixel ends here.
            if (palette.transparentIndex >= 0 && color >> 24 == 0) {
                index = static_cast<uint8_t>(palette.transparentIndex);
                continue;
            }
            // right[-1] is errors[x + 1], the pixel's own error, as both rows are shifted by one.
            // With Nearest it stays 0.
            Error* const right = &errors[x + 2];
            const int red = Corrected(color >> 16, right[-1].red), green = Corrected(color >> 8, right[-1].green);
            const int blue = Corrected(color, right[-1].blue);
            index = cache.Lookup(red, green, blue);
            if (method == LIndexing::Nearest) continue;
            const LGuiColor chosen = palette.entries[index];
            const Error off = {red - chosen.red, green - chosen.green, blue - chosen.blue};
            // Floyd-Steinberg weights, 16 in all: a red error of 10 sends out 70, 30, 50 and 10
            // sixteenths, and the 70 alone raise the next pixel by (70 + 8) >> 4 = 4.
            right->Add(off, 7);
            below[x].Add(off, 3);
            below[x + 1].Add(off, 5);
            below[x + 2].Add(off, 1);
        }
        errors.swap(below);
        // After the swap this buffer holds the errors already used; left there, they would count
        // again two rows further down.
        std::fill(below.begin(), below.end(), Error());
    }
    indexed = std::move(result);
    return LResult::Done;
}

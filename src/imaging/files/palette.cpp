/*
 * Feeds an image into one of the two quantizers, and adds an entry for transparent pixels. Images
 * that aren't packed are first converted to PixelBGRA32. AddAllPixels then passes on the rows as
 * runs of equal colours, and the quantizer fills the palette after the last row. Fully transparent
 * pixels go to the quantizer as well, and are also summed in TransparentPixels, whose mean becomes
 * the last entry.
 */
#include "imaging/files/palette.h"

#include <algorithm>

#include "corelib/threads/failure.h"
#include "imaging/convert/rows.h"
#include "imaging/core/alpha.h"
#include "imaging/files/quantizers.h"
#include "imaging/ops/argb.h"

namespace {

// The sums need 64 bits: with 255 per pixel, 32 bits would overflow after about 16.8 million
// pixels.
struct TransparentPixels {
    uint64_t count = 0, red = 0, green = 0, blue = 0;
};

// Adds runs of equal colours. False if stopped.
template <class Quantizer>
bool AddAllPixels(LTaskContext& task, const LImageBuffer& image, Quantizer& quantizer, TransparentPixels& transparent) {
    std::vector<uint32_t> row(static_cast<size_t>(image.GetWidth()));
    for (int y = 0; y < image.GetHeight(); ++y) {
        if (task.ShouldStop()) return false;
        task.SetProgress(static_cast<double>(y) / image.GetHeight());
        UnpackRow(image.GetType(), image.Row(y), row.data(), image.GetWidth());
        // Premultiplied colours are darker than the ones meant: in half transparent pure red, red
        // is stored as about 128.
        if (image.IsPremultiplied()) UnpremultiplyRow(row.data(), image.GetWidth());
        for (auto run = row.begin(); run != row.end();) {
            const uint32_t color = *run;
            const auto end = std::find_if(run, row.end(), [&](uint32_t other) { return other != color; });
            const auto count = static_cast<int>(end - run);
            // Pixels with an alpha of 1 or more are not counted as transparent.
            if (color >> 24 == 0) {
                transparent.count += count;
                transparent.red += uint64_t{color >> 16 & 255} * count;
                transparent.green += uint64_t{color >> 8 & 255} * count;
                transparent.blue += uint64_t{color & 255} * count;
            }
            quantizer.AddPixels(color, count);
            run = end;
        }
    }
    return true;
}

}  // namespace

LResult GeneratePalette(LTaskContext& task, const LImageBuffer& image, int colors, LImagePalette& palette,
                        LPaletteMethod method, bool ignoreTransparency) {
    task.SetStatusLine("Генерация цветовой палитры", 0);
    LImageBuffer converted;
    const bool isPacked = IsPackedRgb(image.GetType());
    if (!image.HasPixels() || (!isPacked && !ConvertToPacked(image, PixelBGRA32, converted)))
        return Fail(task, "Неверный источник изображения");
    const LImageBuffer& source = isPacked ? image : converted;

    // One entry is left for transparent pixels.
    const int target = std::max(1, !ignoreTransparency && HasAlpha(image.GetType()) ? colors - 1 : colors);
    palette = {};
    TransparentPixels transparent;
    LRangeTaskContext collecting(task, 0, 0.4), choosing(task, 0.4, 0.5);
    if (method == LPaletteMethod::MedianCut) {
        LMedianCutQuantizer quantizer(target);
        // Quantize runs only after all rows were added, because || ends at the first failure.
        if (!AddAllPixels(collecting, source, quantizer, transparent) || !quantizer.Quantize(choosing, palette.entries))
            return LResult::Cancelled;
    } else {
        LOctreeQuantizer quantizer(target);
        if (!AddAllPixels(collecting, source, quantizer, transparent)) return LResult::Cancelled;
        quantizer.BuildPalette(palette.entries);
    }
    if (!ignoreTransparency && transparent.count > 0) {
        // The size before push_back is the index of the new entry: 255 after 255 colours. Without
        // transparent pixels the index stays -1.
        palette.transparentIndex = static_cast<int>(palette.entries.size());
        palette.entries.push_back({static_cast<uint8_t>(transparent.red / transparent.count),
                                   static_cast<uint8_t>(transparent.green / transparent.count),
                                   static_cast<uint8_t>(transparent.blue / transparent.count)});
    }
    task.SetProgress(1);
    return LResult::Done;
}

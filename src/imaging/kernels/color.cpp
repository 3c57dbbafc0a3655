/*
 * Changes the colours or the alpha of pixels one by one, with no regard to their neighbours. The
 * public functions hand a row function or a lambda to `ChangePixels`, which calls it with runs of
 * 32-bit pixels; `ApplyToneTable` uses `FilterApplyLut` instead when channels are mapped
 * separately. `GetMeanLuma` just reads, and sums rows in parallel. It measures brightness with
 * `LumaOf`, as `TwoToneImage` does, so its result can serve there as a threshold.
 */
#include "imaging/kernels/color.h"

#include <algorithm>
#include <atomic>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/alpha.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/rows.h"

namespace {

struct Rgb {
    explicit Rgb(uint32_t pixel)
        : red(static_cast<int>(pixel >> 16 & 255)),
          green(static_cast<int>(pixel >> 8 & 255)),
          blue(static_cast<int>(pixel & 255)) {}

    int red, green, blue;
};

// Keeps the alpha of `pixel`. The channels have to be within 0 to 255 already, since other values
// would spill into the bits of their neighbours.
uint32_t WithColor(uint32_t pixel, int red, int green, int blue) {
    return (pixel & 0xFF000000) | static_cast<uint32_t>(red << 16 | green << 8 | blue);
}

int GreyOf(const Rgb& c) { return (c.red * 76 + c.green * 155 + c.blue * 25) >> 8; }

// A row of the weights belongs to an old channel and a column to a new one, so new red is made of
// rr, gr and br. A column may add up to more than 256: three weights of 255 turn white into 762,
// hence the upper limit. No lower one is needed, as weights are unsigned.
L_VECTORIZED void ApplyMatrix(const LColorMatrix& matrix, uint32_t* pixels, int count) {
    const auto w = matrix.weights;
    const int rr = w[0][0], rg = w[0][1], rb = w[0][2], gr = w[1][0], gg = w[1][1], gb = w[1][2], br = w[2][0],
              bg = w[2][1], bb = w[2][2];
    for (int i = 0; i < count; ++i) {
        const Rgb c(pixels[i]);
        pixels[i] = WithColor(pixels[i], std::min(255, (rr * c.red + gr * c.green + br * c.blue) >> 8),
                              std::min(255, (rg * c.red + gg * c.green + bg * c.blue) >> 8),
                              std::min(255, (rb * c.red + gb * c.green + bb * c.blue) >> 8));
    }
}

// Moves `old` towards `wanted`, by the share `amount` of their distance.
int Toward(float wanted, int old, float amount) {
    // From 200 towards 100 by 0.25 gives 175. With an amount from 0 to 1, the result stays between
    // both values and needs no clamping.
    const auto value = static_cast<float>(old);
    return static_cast<int>((wanted - value) * amount + value);
}

L_VECTORIZED void MixGrey(float amount, uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i) {
        const Rgb c(pixels[i]);
        const auto grey = static_cast<float>(GreyOf(c));
        pixels[i] = WithColor(pixels[i], Toward(grey, c.red, amount), Toward(grey, c.green, amount),
                              Toward(grey, c.blue, amount));
    }
}

L_VECTORIZED void MixSepia(float amount, uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i) {
        const Rgb c(pixels[i]);
        const auto red = static_cast<float>(c.red), green = static_cast<float>(c.green),
                   blue = static_cast<float>(c.blue);
        // The weights for red add up to 1.09, so white would reach 277.95 without the limit. At
        // full amount, white becomes 255, 244, 181.
        const auto mixed = [&](float r, float g, float b) { return std::min(r * red + g * green + b * blue, 255.0f); };
        pixels[i] = WithColor(pixels[i], Toward(mixed(0.311f, 0.623f, 0.156f), c.red, amount),
                              Toward(mixed(0.24f, 0.56f, 0.16f), c.green, amount),
                              Toward(mixed(0.237f, 0.394f, 0.079f), c.blue, amount));
    }
}

L_VECTORIZED void SaturateRow(float factor, uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i) {
        const Rgb c(pixels[i]);
        const int mean = (c.red + c.green + c.blue) / 3;
        const auto moved = [&](int channel) {
            // Channels of 100, 150 and 200 have a mean of 150, and become 50, 150 and 250 with a
            // factor of 2. A factor of 0 leaves grey, and 1 changes nothing.
            const float value = static_cast<float>(channel - mean) * factor + static_cast<float>(mean) + 0.5f;
            return static_cast<int>(std::clamp(value, 0.0f, 255.0f));
        };
        pixels[i] = WithColor(pixels[i], moved(c.red), moved(c.green), moved(c.blue));
    }
}

// The weights add up to 1024, so white stays 255; adding 512 rounds to the nearest value.
int LumaOf(const Rgb& c) { return (c.red * 306 + c.green * 601 + c.blue * 117 + 512) >> 10; }

struct LumaSum {
    // A pixel adds up to 255 * 255 to `luma`, so 32 bits would overflow after some 66,000 white
    // pixels.
    uint64_t luma = 0, alpha = 0;  // luma is multiplied by alpha
};

L_VECTORIZED LumaSum SumLuma(const uint32_t* pixels, int count) {
    LumaSum sum;
    for (int i = 0; i < count; ++i) {
        const uint32_t alpha = pixels[i] >> 24;
        sum.luma += static_cast<uint32_t>(LumaOf(Rgb(pixels[i]))) * alpha;
        sum.alpha += alpha;
    }
    return sum;
}

L_VECTORIZED void Choose(int threshold, uint32_t dark, uint32_t light, uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i) {
        const int alpha = static_cast<int>(pixels[i] >> 24), above = LumaOf(Rgb(pixels[i])) - threshold;
        // An opaque pixel is light as soon as it's 1 above the threshold. At an alpha of 128 it
        // takes 4 (512 > 510), at 10 it takes 52, and fully transparent pixels become dark.
        const int rounded = alpha < 255 ? 2 * 255 : 0;  // the colors of translucent edges aren't exact
        pixels[i] = (pixels[i] & 0xFF000000) | (above * alpha > rounded ? light : dark);
    }
}

}  // namespace

LColorMatrix LColorMatrix::ForHue(int degrees) {
    // Each new channel is made of two neighbours on the circle of red, green and blue.
    LColorMatrix matrix;
    for (int from = 0; from < 3; ++from) {
        // The second remainder brings negative angles into range: -30 becomes 330. `third` is the
        // new channel at or before the angle.
        const int angle = ((degrees + 120 * from) % 360 + 360) % 360, third = angle / 120;
        // For 30 degrees, red keeps 90 * 255 / 120 = 191 and gives 64 to green. The two shares
        // always add up to 255.
        const int share = (120 * (third + 1) - angle) * 255 / 120;
        uint8_t* const row = matrix.weights[from];
        std::fill_n(row, 3, 0);
        row[third] = static_cast<uint8_t>(share);
        row[(third + 1) % 3] = static_cast<uint8_t>(255 - share);
    }
    return matrix;
}

LResult LColorMatrix::Apply(LTaskContext& task, LImageBuffer& image) const {
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int, int) { ApplyMatrix(*this, pixels, count); });
}

LResult FilterGrayscaleMix(LTaskContext& task, LImageBuffer& image, double amount) {
    return ChangePixels(task, image, [part = static_cast<float>(amount)](uint32_t* pixels, int count, int, int) {
        MixGrey(part, pixels, count);
    });
}

LResult SepiaImage(LTaskContext& task, LImageBuffer& image, double amount) {
    return ChangePixels(task, image, [part = static_cast<float>(amount)](uint32_t* pixels, int count, int, int) {
        MixSepia(part, pixels, count);
    });
}

LResult SaturateImage(LTaskContext& task, LImageBuffer& image, double factor) {
    return ChangePixels(task, image, [part = static_cast<float>(factor)](uint32_t* pixels, int count, int, int) {
        SaturateRow(part, pixels, count);
    });
}

int GetMeanLuma(const LImageBuffer& image) {
    // Atomic, because several threads add to them. Rows are summed in plain variables first, which
    // keeps it to two atomic additions per row.
    std::atomic<uint64_t> luma = 0, alpha = 0;
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            const LumaSum row = SumLuma(image.Row<uint32_t>(y), image.GetWidth());
            luma += row.luma;
            alpha += row.alpha;
        }
    });
    // Opaque pixels with lumas of 100 and 101 give 101. An image without any visible pixel has no
    // mean and gives 0.
    return alpha > 0 ? static_cast<int>((luma + alpha - 1) / alpha) : 0;
}

LResult TwoToneImage(LTaskContext& task, LImageBuffer& image, int threshold, LGuiColor dark, LGuiColor light) {
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int, int) {
        // The colours get an alpha of 0, since `Choose` combines them with the alpha of the pixel
        // by OR.
        Choose(threshold, MakeArgb(0, dark.red, dark.green, dark.blue), MakeArgb(0, light.red, light.green, light.blue),
               pixels, count);
    });
}

LResult ApplyToneTable(LTaskContext& task, LImageBuffer& image, const LColorTable& table, bool monochrome) {
    if (!monochrome) return FilterApplyLut(task, image, table);
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int, int) {
        for (int i = 0; i < count; ++i) {
            const int value = table[GreyOf(Rgb(pixels[i]))];
            pixels[i] = WithColor(pixels[i], value, value, value);
        }
    });
}

// `factor` has to be 0 to 255; a larger one could push alpha beyond its 8 bits.
LResult ApplyAlphaFactor(LTaskContext& task, LImageBuffer& image, int factor) {
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int, int) {
        for (int i = 0; i < count; ++i)
            pixels[i] = DivideBy255((pixels[i] >> 24) * static_cast<uint32_t>(factor)) << 24 | (pixels[i] & 0xFFFFFF);
    });
}

/*
 * Turns effects into lookup tables and runs the pixels through them, so a formula is computed for
 * 256 values only. MakeTable samples a formula, and FilterApplyLut applies the tables to packed
 * pixels; ApplyExposure also changes luma bytes in place. AutoLevelsImage needs two passes:
 * ValueCounter first collects histograms, from which Stretch then makes the tables.
 */
#include "imaging/kernels/tables.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "imaging/kernels/rows.h"

namespace {

template <class Function>
LColorTable MakeTable(Function function) {
    LColorTable table;
    for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(std::clamp<double>(function(i), 0, 255));
    return table;
}

// Counts the values of an image. Each copy counts the pixels of a band, and adds them to the sum at its end.
class ValueCounter {
public:
    struct Sum {
        std::mutex lock;
        LHistogram channels[3] = {};  // blue first
    };
    explicit ValueCounter(Sum& sum) : sum_(sum) {}
    // Leaves own_ at zero instead of copying it; counts taken over from the other counter would be
    // added to the sum twice.
    ValueCounter(const ValueCounter& other) : sum_(other.sum_) {}
    ~ValueCounter() {
        const std::lock_guard guard(sum_.lock);
        for (int channel = 0; channel < 3; ++channel)
            for (int i = 0; i < 256; ++i) sum_.channels[channel][i] += own_[channel][i];
    }

    void operator()(const uint32_t* pixels, int count, int, int) {
        for (int i = 0; i < count; ++i)
            for (int channel = 0; channel < 3; ++channel) ++own_[channel][pixels[i] >> 8 * channel & 255];
    }

private:
    Sum& sum_;
    LHistogram own_[3] = {};
};

LColorTable Stretch(const LHistogram& histogram, uint32_t cut) {
    const int low = HistogramLowIndex(histogram, cut), high = HistogramHighIndex(histogram, cut);
    return MakeTable([&](int value) {
        // One value dominates the channel, so there is no range to stretch; it becomes medium
        // grey.
        if (high <= low) return value < low ? 0 : value == low ? 128 : 255;
        // With low 10 and high 20, 15 becomes 5 * 256 / 11 = 116. With 0 and 255 nothing changes.
        return value <= low ? 0 : value >= high ? 255 : (value - low) * 256 / (high - low + 1);
    });
}

}  // namespace

LResult FilterApplyLut(LTaskContext& task, LImageBuffer& image, const LColorTable& red, const LColorTable& green,
                       const LColorTable& blue) {
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int, int) {
        for (int i = 0; i < count; ++i) {
            const uint32_t p = pixels[i];
            pixels[i] = (p & 0xFF000000) | uint32_t{red[p >> 16 & 255]} << 16 | uint32_t{green[p >> 8 & 255]} << 8 |
                        blue[p & 255];
        }
    });
}

LResult FilterApplyLut(LTaskContext& task, LImageBuffer& image, const LColorTable& table) {
    return FilterApplyLut(task, image, table, table, table);
}

// Exponent 1 changes nothing; with 2, 128 becomes 256 * (1 - 0.25) = 192.
LColorTable MakeToneTable(double exponent) {
    return MakeTable([&](int i) { return 256 * (1 - std::pow(1 - i / 256.0, exponent)) + 0.5; });
}

LResult ApplyExposure(LTaskContext& task, LImageBuffer& image, double exponent) {
    LColorTable table = MakeToneTable(exponent);
    const LPixelType type = image.GetType();
    const bool isPaired = type == PixelYUYV422;  // has chroma between the luma values
    if (!image.HasPixels() || !(isPaired || IsPlanarYuv(type) || type == PixelNV12)) {
        return FilterApplyLut(task, image, table);
    }
    if (type == PixelYUVJ420P) {
        for (uint8_t& value : table) value = static_cast<uint8_t>(std::max(16, (value * 903 + 16000) >> 10));
    }
    return ForRows(task, image.GetHeight(), [&](LRowBand& rows) {
        // In paired types luma is every second byte, and the chroma between is skipped.
        const int step = isPaired ? 2 : 1;
        for (int y; rows.Next(y);) {
            uint8_t* const luma = image.Row(y);
            for (int x = 0; x < image.GetWidth(); ++x) luma[x * step] = table[luma[x * step]];
        }
    });
}

LColorTable LColorLevels::MakeTable() const {
    const double slope = std::pow((contrast + 100) / 100.0, 2);
    return ::MakeTable([&](int i) {
        // The inner clamp limits brightness before contrast turns around the middle. The outer one
        // keeps negative numbers from pow, which gives NaN for them with a fractional exponent.
        // Contrast 100 gives slope 4.
        const double bright = std::clamp(i + brightness, 0, 255) / 255.0;
        return std::pow(std::clamp((bright - 0.5) * slope + 0.5, 0.0, 1.0), 1 / gamma) * 255 + 0.5;
    });
}

LResult InvertImage(LTaskContext& task, LImageBuffer& image, double amount) {
    // At 0.5, 0 becomes 128 and 255 becomes 127.
    return FilterApplyLut(task, image, MakeTable([&](int i) { return i + std::round((255 - 2 * i) * amount); }));
}

LResult PosterizeImage(LTaskContext& task, LImageBuffer& image, double amount) {
    constexpr uint8_t kSteps[] = {0, 96, 160, 255};
    // Each quarter of the range moves towards its step: at amount 0.5, 100 becomes 100 + (96 -
    // 100) * 0.5 = 98.
    return FilterApplyLut(task, image, MakeTable([&](int i) { return i + (kSteps[i / 64] - i) * amount; }));
}

LResult AutoLevelsImage(LTaskContext& task, LImageBuffer& image) {
    ValueCounter::Sum sum;
    LRangeTaskContext first(task, 0, 0.5), second(task, 0.5, 0.5);
    // Leaves the values as they are. The temporary counter adds its counts when this statement
    // ends, so the sums must not be read earlier.
    const LResult result = ChangePixels(first, image, ValueCounter(sum));
    if (result != LResult::Done) return result;
    // Below 99 pixels this is 0, which gives the indices 0 and 255 and so leaves the values
    // unchanged.
    const auto cut = static_cast<uint32_t>(int64_t{image.GetWidth()} * image.GetHeight() / 99);
    return FilterApplyLut(second, image, Stretch(sum.channels[2], cut), Stretch(sum.channels[1], cut),
                          Stretch(sum.channels[0], cut));
}

int HistogramLowIndex(const LHistogram& histogram, uint32_t pixels) {
    uint32_t sum = 0;
    // Value 255 needs no test, as it is the result anyway. With 3 pixels at 10 and 5 at 12, a
    // limit of 4 returns 12.
    for (int i = 0; i < 255; ++i)
        if ((sum += histogram[i]) >= pixels) return i;
    return 255;
}

int HistogramHighIndex(const LHistogram& histogram, uint32_t pixels) {
    uint32_t sum = 0;
    for (int i = 255; i > 0; --i)
        if ((sum += histogram[i]) >= pixels) return i;
    return 0;
}

#include "imaging/kernels/denoise.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cassert>
#include <vector>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr int kPatch = 3;                          // radius of the surroundings that are compared
constexpr int kSearch = 10;                        // radius in which similar pixels are searched
constexpr int kTileWidth = 256, kTileHeight = 64;  // the sums of a tile fit the processor's cache

// Squared distances of colours.
L_VECTORIZED void Compare(const uint32_t* a, const uint32_t* b, int32_t* to, int count) {
    for (int i = 0; i < count; ++i) {
        int32_t sum = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const auto difference =
                static_cast<int32_t>(a[i] >> shift & 255) - static_cast<int32_t>(b[i] >> shift & 255);
            sum += difference * difference;
        }
        to[i] = sum;
    }
}

L_VECTORIZED void Add(const int32_t* values, int32_t* sums, int count) {
    for (int i = 0; i < count; ++i) sums[i] += values[i];
}

L_VECTORIZED void Subtract(const int32_t* values, int32_t* sums, int count) {
    for (int i = 0; i < count; ++i) sums[i] -= values[i];
}

// e to the power of x, for x up to 0, within 0.0001.
inline float Exponential(float x) {
    const float power = std::max(x * 1.442695f, -126.0f);
    const auto whole = static_cast<int32_t>(power);
    const float part = (power - static_cast<float>(whole)) * 0.6931472f;
    const float value =
        1 + part * (1 + part * (0.5f + part * (0.16666667f + part * (0.041666667f + part * 0.008333333f))));
    return value * std::bit_cast<float>((whole + 127) << 23);
}

struct Decay {
    float noise;   // distances up to this one are ignored
    float factor;  // applied to larger distances; negative
};

// `columns` are sums over the height of the patches. They begin kPatch columns before the first pixel.
L_VECTORIZED void WeighPatches(const int32_t* columns, Decay decay, float* weights, int count) {
    for (int i = 0; i < count; ++i) {
        int32_t sum = 0;
        for (int j = 0; j <= 2 * kPatch; ++j) sum += columns[i + j];
        weights[i] = Exponential(std::max(static_cast<float>(sum) - decay.noise, 0.0f) * decay.factor);
    }
}

// Weighted sums of colours for a row of pixels.
struct Sums {
    std::array<float, kTileWidth> red, green, blue, weight;
};

L_VECTORIZED void Collect(const uint32_t* pixels, const float* weights, float* red, float* green, float* blue,
                          float* weight, int count) {
    for (int i = 0; i < count; ++i) {
        const auto channel = [&](int shift) {
            return static_cast<float>(static_cast<int32_t>(pixels[i] >> shift & 255));
        };
        red[i] += channel(16) * weights[i];
        green[i] += channel(8) * weights[i];
        blue[i] += channel(0) * weights[i];
        weight[i] += weights[i];
    }
}

L_VECTORIZED void WriteMeans(const Sums& sums, uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i) {
        const float part = 1 / sums.weight[i];
        const auto mean = [&](float sum) { return static_cast<uint32_t>(static_cast<int32_t>(sum * part + 0.5f)); };
        pixels[i] = (pixels[i] & 0xFF000000) | mean(sums.red[i]) << 16 | mean(sums.green[i]) << 8 | mean(sums.blue[i]);
    }
}

class Tile {
public:
    Tile(const LImageBuffer& source, Decay decay)
        : source_(source), width_(source.GetWidth()), height_(source.GetHeight()), decay_(decay), rows_(kTileHeight) {}

    void Make(LImageBuffer& target, int left, int top) {
        left_ = left, top_ = top;
        right_ = std::min(left + kTileWidth, width_), bottom_ = std::min(top + kTileHeight, height_);
        std::fill(rows_.begin(), rows_.end(), Sums());
        weights_.fill(1);
        for (int y = top_; y < bottom_; ++y) CollectRow(y, 0, 0, weights_.data(), left_, right_);
        for (int dy = 0; dy <= kSearch; ++dy)
            for (int dx = 0; dx <= kSearch; ++dx)
                if (dx > 0 || dy > 0) AddPairs(dx, dy);
        for (int y = top_; y < bottom_; ++y)
            WriteMeans(rows_[y - top_], target.Row<uint32_t>(y) + left_, right_ - left_);
    }

private:
    // Adds each pixel to the one dx to the right and dy down, and vice versa, since both have the same weight.
    void AddPairs(int dx, int dy) {
        const int first = std::max(0, left_ - dx), last = std::min(right_, width_ - dx);
        const int above = std::max(0, top_ - dy), below = std::min(bottom_, height_ - dy);
        if (first >= last || above >= below) return;

        // Sums over columns as high as a patch, which move down with the rows. They are 0 outside of the image.
        const int begin = std::max(0, first - kPatch), end = std::min(width_ - dx, last + kPatch), count = end - begin;
        columns_.fill(0);
        int32_t* const columns = columns_.data() + begin - (first - kPatch);
        const auto compared = [&](int y) { return compared_[static_cast<size_t>(y) % compared_.size()].data(); };
        const auto enter = [&](int y) {
            if (y >= height_ - dy) return;
            Compare(source_.Row<uint32_t>(y) + begin, source_.Row<uint32_t>(y + dy) + begin + dx, compared(y), count);
            Add(compared(y), columns, count);
        };
        for (int y = std::max(0, above - kPatch); y < above + kPatch; ++y) enter(y);
        for (int y = above; y < below; ++y) {
            enter(y + kPatch);
            WeighPatches(columns_.data(), decay_, weights_.data(), last - first);
            CollectRow(y, dx, dy, weights_.data(), first, last);
            CollectRow(y + dy, -dx, -dy, weights_.data(), first + dx, last + dx);
            if (y >= kPatch) Subtract(compared(y - kPatch), columns, count);
        }
    }

    // Adds the pixels at an offset of dx, dy to the sums of a row, for pixels inside the tile.
    void CollectRow(int y, int dx, int dy, const float* weights, int first, int last) {
        if (y < top_ || y >= bottom_) return;
        const int begin = std::max(first, left_), end = std::min(last, right_), at = begin - left_;
        Sums& sums = rows_[y - top_];
        Collect(source_.Row<uint32_t>(y + dy) + begin + dx, weights + begin - first, &sums.red[at], &sums.green[at],
                &sums.blue[at], &sums.weight[at], end - begin);
    }

    static constexpr int kMostColumns = kTileWidth + kSearch + 2 * kPatch;

    const LImageBuffer& source_;
    const int width_, height_;
    const Decay decay_;
    int left_ = 0, top_ = 0, right_ = 0, bottom_ = 0;
    std::vector<Sums> rows_;
    std::array<std::array<int32_t, kMostColumns>, 2 * kPatch + 1> compared_;
    std::array<int32_t, kMostColumns> columns_;
    std::array<float, kTileWidth + kSearch> weights_;
};

}  // namespace

LResult DenoiseNonLocalMeans(LTaskContext& task, LImageBuffer& image, const LDenoiseParams& params) {
    constexpr int kLeast = 12;
    if (!ToColors(image)) return LResult::Failed;
    assert(!image.IsPremultiplied());
    if (image.GetWidth() < kLeast || image.GetHeight() < kLeast) return LResult::Done;
    LImageBuffer source;
    if (!source.CopyFrom(image)) return LResult::NoMemory;

    // Distances are sums of squares, of channels from 0 to 255.
    constexpr float kOne = 255 * 255;
    const float strength = params.strength, spread = strength * params.spread;
    const Decay decay = {2 * strength * strength * kOne, -1 / (std::max(0.0001f, spread * spread) * kOne)};
    const int across = (image.GetWidth() + kTileWidth - 1) / kTileWidth;
    const int down = (image.GetHeight() + kTileHeight - 1) / kTileHeight;
    const LResult result = ForRows(
        task, across * down,
        [&](LRowBand& tiles) {
            Tile tile(source, decay);
            for (int i; tiles.Next(i);) tile.Make(image, i % across * kTileWidth, i / across * kTileHeight);
        },
        1);
    if (result != LResult::Done) image = std::move(source);
    return result;
}

/*
 * Reduces the colours of an image to a palette by cutting ranges of them in two. AddPixels gathers
 * weighted colours in cells_ and, while there are few, also in exact_. Quantize turns one of the
 * two into entries and splits them until there are target_ boxes or no error is left. The boxes
 * point into that one vector, so it must not grow once the first box exists. Quantize needs at
 * least one added pixel, since the mean of no entries is 0 / 0.
 */
#include <algorithm>
#include <array>

#include "imaging/files/quantizers.h"

namespace {

struct Entry {
    std::array<uint8_t, 3> color;  // red, green, blue
    uint64_t pixels;
};

// Sums over the pixels of some entries, for one channel.
struct Sums {
    double pixels = 0, values = 0, squares = 0;

    void Add(const Entry& entry, size_t channel) {
        const auto weight = static_cast<double>(entry.pixels), value = static_cast<double>(entry.color[channel]);
        pixels += weight;
        values += weight * value;
        squares += weight * value * value;
    }
    double Mean() const { return values / pixels; }
    // The sum of squared errors if the mean replaces all values.
    double Error() const { return squares - values * Mean(); }
};

// A range of the entries.
struct Box {
    Box(Entry* firstEntry, Entry* lastEntry) : first(firstEntry), last(lastEntry) {
        std::array<Sums, 3> sums;
        for (const Entry* entry = first; entry != last; ++entry) {
            for (size_t i = 0; i < 3; ++i) sums[i].Add(*entry, i);
        }
        for (size_t i = 0; i < 3; ++i) {
            mean[i] = sums[i].Mean();
            // A single entry keeps the error 0, because rounding could give it a tiny positive
            // one, and FindCut can't cut a box of one.
            if (last - first > 1 && sums[i].Error() > error) {
                error = sums[i].Error();
                widest = i;
            }
        }
    }

    Entry *first, *last;
    std::array<double, 3> mean{};
    size_t widest = 0;  // the channel with the largest error
    double error = 0;   // the error of that channel; 0 if all entries have the same colour
};

// Sorts the entries by the widest channel, and returns the cut with the smallest error, which is never at an end.
Entry* FindCut(const Box& box) {
    const size_t channel = box.widest;
    std::stable_sort(box.first, box.last,
                     [&](const Entry& a, const Entry& b) { return a.color[channel] < b.color[channel]; });
    Sums all, before;
    for (const Entry* entry = box.first; entry != box.last; ++entry) all.Add(*entry, channel);
    Entry* cut = box.first + 1;
    double best = -1;
    for (Entry* entry = box.first; entry + 1 != box.last; ++entry) {
        before.Add(*entry, channel);
        const double rest = all.values - before.values;
        // The error after a cut is the sum of squares minus this gain, so the largest gain is
        // best. For one pixel each of 0, 10 and 200, the cut after 0 gains 0 + 210 * 210 / 2 =
        // 22050, and the one after 10 gains 50 + 40000 = 40050 and wins.
        const double gain = before.values * before.Mean() + rest * rest / (all.pixels - before.pixels);
        if (gain <= best) continue;
        best = gain;
        cut = entry + 1;
    }
    return cut;
}

}  // namespace

void LMedianCutQuantizer::AddPixels(uint32_t rgb, int count) {
    const uint32_t r = rgb >> 16 & 255, g = rgb >> 8 & 255, b = rgb & 255;
    const auto pixels = static_cast<uint32_t>(count);
    // Cells are filled even while exact_ is in use, since they have to be complete when it is
    // given up.
    Cell& cell = cells_[(b >> 2) << 12 | (g >> 2) << 6 | r >> 2];
    cell.pixels += pixels;
    cell.red += pixels * (r & 3);
    cell.green += pixels * (g & 3);
    cell.blue += pixels * (b & 3);
    if (hasManyColors_) return;
    exact_[rgb & 0xFFFFFF] += pixels;
    // From then on exact_ is incomplete and no longer read. With a target of 255, the 1021st
    // colour causes this.
    hasManyColors_ = exact_.size() > target_ * 4;
}

bool LMedianCutQuantizer::Quantize(LTaskContext& task, std::vector<LGuiColor>& palette) const {
    std::vector<Entry> entries;
    if (hasManyColors_) {
        for (size_t i = 0; i < cells_.size(); ++i) {
            const Cell& cell = cells_[i];
            if (cell.pixels == 0) continue;
            const auto mean = [&](size_t high, uint32_t low) {
                // Adds the rounded mean of the low bits to the upper 6: three pixels with a sum of
                // 5 give (5 + 1) / 3 = 2. The result is at most 252 + 3 = 255.
                return static_cast<uint8_t>((high & 63) * 4 + (low + cell.pixels / 2) / cell.pixels);
            };
            entries.push_back({{mean(i, cell.red), mean(i >> 6, cell.green), mean(i >> 12, cell.blue)}, cell.pixels});
        }
    } else {
        for (const auto& [rgb, pixels] : exact_) {
            entries.push_back(
                {{static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb)}, pixels});
        }
        // The map's order is unspecified, and FindCut keeps the order of equal values, so sorting
        // makes the palette repeatable.
        std::ranges::sort(entries, {}, &Entry::color);
    }

    // The box with the largest error is always in front.
    const auto isBetter = [](const Box& a, const Box& b) { return a.error < b.error; };
    std::vector<Box> boxes = {Box(entries.data(), entries.data() + entries.size())};
    while (boxes.size() < target_ && boxes.front().error > 0) {
        std::ranges::pop_heap(boxes, isBetter);
        const Box box = boxes.back();
        boxes.pop_back();
        Entry* const cut = FindCut(box);
        for (const Box& half : {Box(box.first, cut), Box(cut, box.last)}) {
            boxes.push_back(half);
            std::ranges::push_heap(boxes, isBetter);
        }
        if (boxes.size() % 10 != 0) continue;
        task.SetProgress(static_cast<double>(boxes.size()) / static_cast<double>(target_));
        if (task.ShouldStop()) return false;
    }

    for (const Box& box : boxes) {
        const auto mean = [&](size_t i) { return static_cast<uint8_t>(box.mean[i] + 0.5); };
        const LGuiColor color = {mean(0), mean(1), mean(2)};
        // Different boxes can round to the same colour, so the palette may stay smaller than
        // target_.
        if (std::ranges::find(palette, color) == palette.end()) palette.push_back(color);
    }
    return true;
}

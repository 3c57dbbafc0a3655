#include <algorithm>
#include <array>
#include <numeric>

#include "imaging/files/quantizers.h"

namespace {

using Channels = std::array<uint8_t, 3>;  // red, green, blue

struct Entry {
    Channels color;
    uint64_t pixels;
};

// Some of the entries, which stand side by side.
struct Box {
    Box(Entry* firstEntry, Entry* lastEntry, int sorted) : first(firstEntry), last(lastEntry), sortedBy(sorted) {
        Channels low = first->color, high = low;
        for (const Entry* entry = first; entry != last; ++entry)
            for (int i = 0; i < 3; ++i) {
                low[i] = std::min(low[i], entry->color[i]);
                high[i] = std::max(high[i], entry->color[i]);
            }
        for (int i = 0; i < 3; ++i)
            if (high[i] - low[i] > length) {
                length = high[i] - low[i];
                longest = i;
            }
    }

    Entry *first, *last;
    int sortedBy;  // a channel; -1: none
    int longest = 0, length = 0;
};

// The longest first; of equal ones the newest.
void Insert(std::vector<Box>& boxes, const Box& box) {
    boxes.insert(std::find_if(boxes.begin(), boxes.end(), [&](const Box& b) { return b.length <= box.length; }), box);
}

// Where half of the pixels are on either side; never at an end.
Entry* Middle(const Box& box) {
    const uint64_t all = std::accumulate(box.first, box.last, uint64_t{0},
                                         [](uint64_t sum, const Entry& entry) { return sum + entry.pixels; });
    Entry* middle = box.first;
    uint64_t before = 0;
    do before += middle++->pixels;
    while (before < all / 2 && middle < box.last - 1);
    return middle;
}

}  // namespace

void LMedianCutQuantizer::AddPixels(uint32_t rgb, int count) {
    const uint32_t r = rgb >> 16 & 255, g = rgb >> 8 & 255, b = rgb & 255;
    cells_[(b >> 2) << 12 | (g >> 2) << 6 | r >> 2] += count;
    if (manyColors_) return;
    exact_[rgb & 0xFFFFFF] += count;
    manyColors_ = exact_.size() > target_ * 64;  // more than that many cells can hold
}

bool LMedianCutQuantizer::Quantize(LTaskContext& task, std::vector<LGuiColor>& palette) const {
    const auto cells =
        static_cast<size_t>(std::count_if(cells_.begin(), cells_.end(), [](uint64_t n) { return n > 0; }));
    const bool exact = !manyColors_ && cells <= target_;
    std::vector<Entry> entries;
    entries.reserve(exact ? exact_.size() : cells);
    if (exact) {
        for (const auto& [rgb, pixels] : exact_)
            entries.push_back(
                {{static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb)}, pixels});
        std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.color < b.color; });
    } else {
        for (size_t i = 0; i < cells_.size(); ++i)
            if (cells_[i] > 0)
                entries.push_back(
                    {{static_cast<uint8_t>(i & 63), static_cast<uint8_t>(i >> 6 & 63), static_cast<uint8_t>(i >> 12)},
                     cells_[i]});
    }

    std::vector<Box> boxes = {Box(entries.data(), entries.data() + entries.size(), -1)};
    while (boxes.size() < target_ && boxes.front().length > 0) {
        Box box = boxes.front();
        boxes.erase(boxes.begin());
        const int channel = box.longest;
        if (box.sortedBy != channel)
            std::stable_sort(box.first, box.last,
                             [&](const Entry& a, const Entry& b) { return a.color[channel] < b.color[channel]; });
        Entry* const middle = Middle(box);
        Insert(boxes, Box(box.first, middle, channel));
        Insert(boxes, Box(middle, box.last, channel));
        if (boxes.size() % 10 != 0) continue;
        task.SetProgress(static_cast<double>(boxes.size()) / static_cast<double>(target_));
        if (task.ShouldStop()) return false;
    }

    for (const Box& box : boxes) {
        uint64_t pixels = 0, sums[3] = {};
        for (const Entry* entry = box.first; entry != box.last; ++entry) {
            pixels += entry->pixels;
            for (int i = 0; i < 3; ++i) sums[i] += entry->color[i] * entry->pixels;
        }
        const auto mean = [&](int i) {
            return static_cast<uint8_t>(exact ? (sums[i] + pixels / 2) / pixels : sums[i] * 4 / pixels);
        };
        const LGuiColor color = {mean(0), mean(1), mean(2)};
        if (std::find(palette.begin(), palette.end(), color) == palette.end()) palette.push_back(color);
    }
    return true;
}

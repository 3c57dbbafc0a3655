#include "gui/layout/layout_axis.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kNoCells = -1;

}  // namespace

void LLayoutAxis::Measure(int count, std::span<const Cell> cells) {
    const auto size = static_cast<size_t>(count);
    edges_.assign(size + 1, 0);
    weights_.assign(size + 1, 0);

    // First the cells with a single column. Those that span several columns then add only the size that is still
    // missing.
    for (const bool spanning : {false, true}) {
        for (const Cell& cell : cells) {
            if (spanning == (cell.span > 1)) Widen(cell.first, cell.span, cell.size);
        }
    }

    // The weight of a column is the smallest one of its cells, but its maximum is the largest one.
    std::vector<int> weights(size, kNoCells);
    std::vector<double> maxima(size, 0);
    for (const Cell& cell : cells) {
        const auto at = static_cast<size_t>(cell.first);
        weights[at] = weights[at] == kNoCells ? cell.weight : std::min(weights[at], cell.weight);
        maxima[at] = std::max(maxima[at], cell.weight > 0 ? cell.maximum : cell.size);
    }
    maximum_ = 0;
    for (size_t i = 0; i < size; ++i) {
        weights_[i + 1] = weights_[i] + std::max(0, weights[i]);
        maximum_ = std::min(kUnlimited, maximum_ + maxima[i]);
    }
    stretched_ = edges_;
}

void LLayoutAxis::Widen(int first, int span, double size) {
    const auto end = static_cast<size_t>(first + span);
    const double missing = size - (edges_[end] - edges_[static_cast<size_t>(first)]);
    if (missing <= 0) return;
    for (size_t i = end; i < edges_.size(); ++i) edges_[i] += missing;
}

void LLayoutAxis::Stretch(double size) {
    stretched_ = edges_;
    const double left = size - Size();
    if (left <= 0 || Weight() == 0) return;
    for (size_t i = 0; i < stretched_.size(); ++i) stretched_[i] += std::floor(left * weights_[i] / Weight());
}

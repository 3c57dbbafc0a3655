// Calculates the positions of a layout table's columns, or of its rows, from the sizes and weights of the items.
#pragma once

#include <span>
#include <vector>

inline constexpr double kUnlimited = 1e9;  // in points; larger than any window

class LLayoutAxis {
public:
    struct Cell {
        int first = 0, span = 1;
        double size = 0;     // the smallest size
        int weight = 0;      // the share of the free room; 0 if the cell doesn't grow
        double maximum = 0;  // the largest size
    };

    void Measure(int count, std::span<const Cell> cells);

    double Size() const { return edges_.back(); }
    double Maximum() const { return maximum_; }
    int Weight() const { return weights_.back(); }

    void Stretch(double size);  // divides the free room between the columns, in whole points
    double Edge(int column) const { return stretched_[static_cast<size_t>(column)]; }

private:
    void Widen(int first, int span, double size);

    std::vector<double> edges_{0}, stretched_{0};  // one more than there are columns
    std::vector<int> weights_{0};                  // the sum of the weights of all columns before
    double maximum_ = 0;
};

// The colours that the user keeps for later, in the settings. Main thread only.
#pragma once

#include <array>
#include <cstddef>

#include "corelib/base/color.h"

class LColorPalette {
public:
    static constexpr int kSize = 12;
    struct Swatch {
        LGuiColorAlpha color{255, 255, 255};
        bool isFilled = false;
    };

    explicit LColorPalette(bool withAlpha = false);  // as it was stored

    const Swatch& operator[](int index) const { return swatches_[static_cast<size_t>(index)]; }
    int Find(LGuiColorAlpha color) const;  // -1: no swatch holds it
    int FindFree() const;                  // -1: all are filled

    void Store(int index, LGuiColorAlpha color);
    void Append(LGuiColorAlpha color);  // all others move up, and the first one goes

private:
    std::array<Swatch, kSize> swatches_;
};

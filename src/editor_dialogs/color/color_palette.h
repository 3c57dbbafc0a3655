// The palette of colours that the user has stored, in the settings. Main thread only.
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

    explicit LColorPalette(bool withAlpha = false);  // reads the stored palette

    const Swatch& operator[](int index) const { return swatches_[static_cast<size_t>(index)]; }
    int FindSwatch(LGuiColorAlpha color) const;  // -1 if the colour isn't in the palette
    int FindFree() const;                        // -1 if all swatches are filled

    void StoreSwatch(int index, LGuiColorAlpha color);
    void Append(LGuiColorAlpha color);  // moves the others up and drops the first one

private:
    std::array<Swatch, kSize> swatches_;
};

/*
 * Reads the palette once when constructed and answers lookups from memory. StoreSwatch changes the
 * memory and writes that swatch to the settings at once, and Append is a series of such calls, so
 * there is no separate step for saving.
 */
#include "editor_dialogs/color/color_palette.h"

#include <algorithm>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"

namespace {

constexpr char kSection[] = "ColorPalette";

std::string KeyOf(int index, char channel) { return FormatString("Swatch%d_%s", index, std::string(1, channel)); }

uint8_t ReadChannel(int index, char channel) {
    // Limits before the cast, or a stored 300 would become 44.
    return static_cast<uint8_t>(std::clamp(ReadSettingInt(kSection, KeyOf(index, channel), 255), 0, 255));
}

}  // namespace

LColorPalette::LColorPalette(bool withAlpha) {
    for (int i = 0; i < kSize; ++i) {
        // The red value alone decides whether a swatch counts as filled.
        if (!SettingExists(kSection, KeyOf(i, 'R'))) continue;
        const LGuiColor color{ReadChannel(i, 'R'), ReadChannel(i, 'G'), ReadChannel(i, 'B')};
        swatches_[static_cast<size_t>(i)] = {{color, withAlpha ? ReadChannel(i, 'A') : uint8_t{255}}, true};
    }
}

// Fully transparent colours are all the same.
int LColorPalette::FindSwatch(LGuiColorAlpha color) const {
    const auto found = std::ranges::find_if(swatches_, [&](const Swatch& swatch) {
        return swatch.isFilled && (swatch.color == color || (swatch.color.alpha == 0 && color.alpha == 0));
    });
    return found == swatches_.end() ? -1 : static_cast<int>(found - swatches_.begin());
}

int LColorPalette::FindFree() const {
    const auto free = std::ranges::find(swatches_, false, &Swatch::isFilled);
    return free == swatches_.end() ? -1 : static_cast<int>(free - swatches_.begin());
}

// The index isn't checked: -1 from a failed search must not get here.
void LColorPalette::StoreSwatch(int index, LGuiColorAlpha color) {
    swatches_[static_cast<size_t>(index)] = {color, true};
    LParamMap values;
    for (const auto& [channel, value] :
         {std::pair{'R', color.red}, {'G', color.green}, {'B', color.blue}, {'A', color.alpha}}) {
        values.Set(KeyOf(index, channel), FormatString("%d", value));
    }
    WriteSettings(kSection, values);
}

void LColorPalette::Append(LGuiColorAlpha color) {
    // Goes upwards so that each swatch is read before it is overwritten. All swatches are marked
    // as filled, so the palette should be full.
    for (int i = 0; i + 1 < kSize; ++i) StoreSwatch(i, (*this)[i + 1].color);
    StoreSwatch(kSize - 1, color);
}

/*
 * Converts colours between channels from 0 to 1 and the 8 bits that the interface uses.
 */
#include "model/values/values.h"

#include <algorithm>

#include "model/time_math.h"

namespace {

uint8_t ToByte(double channel) {
    // Cut before the cast, which would wrap around: 1.2 gives 306 and then 255.
    return static_cast<uint8_t>(std::clamp<int64_t>(RoundToInteger(channel * 255), 0, 255));
}

}  // namespace

LGuiColor MVColor::ToGuiColor() const { return {ToByte(red), ToByte(green), ToByte(blue)}; }

MVColor MVColor::FromGuiColor(LGuiColor color) { return {color.red / 255.0, color.green / 255.0, color.blue / 255.0}; }

LGuiColorAlpha MVGradientStopColor::ToGuiColor() const {
    const float alpha = opacity > 0 ? std::min(opacity, 1.0f) * 255 : 0;
    // The cast cuts off decimals, so adding a half rounds: opacity 0.5 gives 127.5 and then 128,
    // and 1 stays at 255.
    return {color.ToGuiColor(), static_cast<uint8_t>(alpha + 0.5f)};
}

std::vector<MVGradientStopColor> MVGradient::BlackToWhite() { return {{{0, 0, 0}, 0}, {{1, 1, 1}, 1}}; }

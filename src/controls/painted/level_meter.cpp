/*
 * Draws a horizontal bar for each channel below a scale in decibels. SetLevels stores the levels
 * and invalidates the strip where bars can differ; Paint then draws from the stored levels,
 * without the scale if the dirty area doesn't reach it. Scale, bars and strip all take their
 * places from PlaceOf and GetBars, so they have to change together.
 */
#include "controls/painted/level_meter.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr int kMinimum = -48, kMaximum = 12;  // dB
constexpr int kReference = -6;                // louder levels are red
constexpr double kScaleHeight = 20, kTick = 3;
constexpr double kLabelRoom = 20;  // a label and the gap to the next one
constexpr double kFontSize = 10;
constexpr double kRadius = 3;

constexpr LGuiColor kQuiet{7, 150, 60}, kGood{190, 220, 40}, kLoud{245, 150, 20}, kTooLoud{235, 50, 45};

// Levels beyond the scale are clamped: -6 gives 42 / 60 = 0.7, while kSilence and kNoSignal both
// give 0.
constexpr double ShareOf(int decibels) {
    return std::clamp(static_cast<double>(decibels - kMinimum) / (kMaximum - kMinimum), 0.0, 1.0);
}

}  // namespace

Rect LLevelMeterControl::GetBars() const {
    const double top = std::min(kScaleHeight, std::floor(GetHeight() / 2));
    return {0, top, GetWidth(), GetHeight() - top};
}

double LLevelMeterControl::PlaceOf(int decibels) const { return std::round(GetWidth() * ShareOf(decibels)); }

void LLevelMeterControl::SetLevels(std::span<const int8_t> decibels) {
    if (std::ranges::equal(decibels, levels_)) return;
    const std::vector<int8_t> before = std::exchange(levels_, {decibels.begin(), decibels.end()});
    if (levels_.empty() || before.size() != levels_.size()) return Invalidate();
    // Left of the lowest level all bars are filled before and after, and right of the highest none
    // is, so only the strip between can change. At a width of 600, {-10, -12} becoming {-9, -12}
    // repaints 360 to 390.
    const auto [lowBefore, highBefore] = std::ranges::minmax(before);
    const auto [low, high] = std::ranges::minmax(levels_);
    const double from = PlaceOf(std::min(low, lowBefore)), to = PlaceOf(std::max(high, highBefore));
    const Rect bars = GetBars();
    Invalidate({from, bars.y, to - from, bars.h});
}

void LLevelMeterControl::ResetLevels() { SetLevels(std::vector<int8_t>(levels_.size(), kSilence)); }

void LLevelMeterControl::Paint(LPaintContext& context) {
    if (GetDirtyArea().y < GetBars().y) DrawScale(context);
    DrawBars(context);
}

void LLevelMeterControl::DrawScale(LPaintContext& context) const {
    constexpr int range = kMaximum - kMinimum;
    // At a width of 300, 3 dB take 15, too little for a label, so the step becomes 6 dB, which
    // take 30.
    int step = 3;
    while (step < 12 && GetWidth() * step / range < kLabelRoom) step *= 2;
    const double bottom = GetBars().y;
    const platform::Font font = platform::Font::label(kFontSize);
    for (int value = kMaximum; value > kMinimum; value -= step) {
        // The tick of kMaximum would otherwise lie just beyond the right edge.
        const double x = std::min(PlaceOf(value), GetWidth() - 1);
        context.Native().fill({x, bottom - kTick - 1, 1, kTick}, platform::Brush::solid(look::kOutlineHover));
        const platform::TextLayout label(FormatString("%d", value), font, {}, look::kQuietText);
        const double width = std::ceil(label.used().w);
        const double left = std::min(x - std::floor(width / 2), GetWidth() - width);
        context.Native().draw(label, {left, bottom - kTick - 2 - std::ceil(label.used().h)});
    }
}

void LLevelMeterControl::DrawBars(LPaintContext& context) const {
    const Rect bars = GetBars();
    LPathBuilder shape;
    shape.AddRoundRect(bars.x, bars.y, bars.w, bars.h, kRadius);
    context.FillPath(platform::Brush::solid(look::kText), shape);
    if (!IsEnabled() || levels_.empty()) return;

    constexpr double reference = ShareOf(kReference);
    // Spans the whole width rather than one bar, so that a colour stands for a level. The two
    // stops at `reference` make the change to red abrupt.
    const LGuiBrush ramp = LinearGradientBrush(
        {0, 0}, {bars.w, 0},
        {{kQuiet, 0}, {kGood, reference / 2}, {kLoud, reference}, {kTooLoud, reference}, {kTooLoud, 1}});
    const auto count = static_cast<double>(levels_.size());
    const double gap = count <= 2 ? 1 : 0, room = bars.h - 2 - gap * (count - 1);
    context.ClipToPath(shape);
    for (size_t i = 0; i < levels_.size(); ++i) {
        const double number = static_cast<double>(i);
        // Rounding the edges, not the heights, leaves no cracks: a room of 20 for 3 channels gives
        // 6, 7 and 7.
        const double top = std::floor(room * number / count), bottom = std::floor(room * (number + 1) / count);
        context.FillRect(ramp, 0, bars.y + 1 + top + gap * number, PlaceOf(levels_[i]), bottom - top);
    }
    // Has the colour of the background, so it shows only across bars that pass the reference.
    context.FillRect(platform::Brush::solid(look::kText), PlaceOf(kReference), bars.y, 1, bars.h);
    context.ResetClip();
}

void LLevelMeterControl::OnMouseMove(Point at) {
    if (!GetBars().contains(at)) return GetView()->setToolTip({});
    // kNoSignal is the lowest int8_t, so the maximum equals it only if no channel has a signal.
    const int level = levels_.empty() ? kSilence : std::ranges::max(levels_);
    const std::string value = level == kNoSignal ? "--dB" : FormatString("%ddB", level);
    GetView()->setToolTip(FormatString("Текущий уровень: %s", value));
}

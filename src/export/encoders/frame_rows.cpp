// The rows for kinds of files with only a size and a frame rate.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>

#include "corelib/text/format.h"
#include "export/encoders/encoder_rows.h"

namespace {

// Both the limits of the number fields and the clamping in `FollowAspect` use this size.
constexpr LSize kLargest = {3840, 2160};
constexpr double kSlowest = 10, kFastest = 1'000'000;  // frames a second

// The position in this table is the number of the shape in the aspect row and the `shape` argument
// of `FollowAspect`.
constexpr struct {
    const char* name;
    double ratio;  // ratio of width to height
} kShapes[] = {
    {"4:3 (Стандартный телевизор)", 4 / 3.0},
    {"16:9 (Шир.формат. телевизор)", 16 / 9.0},
    {"21:9 (Как в Кинотеатре)", 7 / 3.0},
};

// Finds the shape whose ratio differs by less than 0.01: 1920 x 1080 gives 1.778 and so index 1. A
// size that fits none, such as 720 x 480 with 1.5, gets index 0. A height of 0 counts as 1 to
// avoid a division by zero.
int FindShape(LSize size) {
    const double ratio = static_cast<double>(size.width) / std::max(size.height, 1);
    for (int i = 0; i < static_cast<int>(std::size(kShapes)); ++i) {
        if (std::abs(ratio - kShapes[i].ratio) < 0.01) return i;
    }
    return 0;
}

// Rounds to the nearest whole number and then up if that is odd, for sides that aren't negative.
// 426.67 becomes 427 and then 428; 270 stays 270.
int RoundToEven(double side) {
    const int whole = static_cast<int>(side + 0.5);
    return whole + whole % 2;
}

// Adapts the other side, or reduces the width if the height would become too large.
void FollowAspect(LOutputSettings& s, int shape, bool widthDrives) {
    // Clamping comes first and also applies without a fixed ratio, so the division and the
    // multiplication below start from sides of at least 1.
    s.width = std::clamp(s.width, 1, kLargest.width);
    s.height = std::clamp(s.height, 1, kLargest.height);
    if (!s.keepRatio) return;
    const double ratio = kShapes[shape].ratio;
    const int height = RoundToEven(s.width / ratio);
    // With 16:9, a width of 1920 gives a height of 1080. With 4:3, a width of 3840 would need a
    // height of 2880, above 2160, so the other branch takes over and computes the width from the
    // current height.
    if (widthDrives && height <= kLargest.height) {
        s.height = height;
    } else {
        // The width is capped too: at 21:9 a height of 2160 would give 5040, which becomes 3840,
        // and the ratio is then not met exactly.
        s.width = std::min(RoundToEven(s.height * ratio), kLargest.width);
    }
}

// Sides are checked only if the video is resized, as they have no effect on the choice otherwise.
std::string FindOddSide(const LOutputSettings& s, int side, const char* error) {
    return s.resize && side % 2 != 0 ? error : "";
}

// If the format has a fixed rate, the field shows `formatFrameRate` instead of the editable
// `frameRate`.
LSettingsRow FrameRateRow(LOutputSettings& s, const std::string& toolTip) {
    return {.control = LSettingsRow::Number,
            .caption = "Кадров в секунду:",
            .toolTip = toolTip,
            .decimal = s.frameRateChangeable ? &s.frameRate : &s.formatFrameRate,
            .maximum = static_cast<int>(kFastest),
            .isEnabled = [&s] { return s.changeFrameRate; },
            .findError = [&s]() -> std::string {
                // This tests `frameRate` even when the field shows the fixed rate. That works
                // because `ListFrameRows` clears `changeFrameRate` for such formats, which ends
                // the check here. Otherwise 0 is reported as a wrong rate, 5 as below the minimum
                // of 10, and 10 is accepted.
                if (!s.changeFrameRate || (s.frameRate >= kSlowest && s.frameRate <= kFastest)) return "";
                if (s.frameRate <= 0 || s.frameRate > kFastest) return "Указана неверная частота кадров";
                return FormatString("Частота кадров должна быть как минимум %.0f FPS", kSlowest);
            }};
}

}  // namespace

LSettingsRows ListFrameRows(LOutputSettings& settings, const LSourceSound&) {
    LOutputSettings& s = settings;
    // Must precede the rows: the frame rate check relies on this flag being off when the format
    // doesn't let the rate change.
    if (!s.frameRateChangeable) s.changeFrameRate = false;
    const auto isResized = [&s] { return s.resize; };
    // The chosen shape isn't part of the settings, so it needs a place of its own that outlives
    // this function. The handlers from `follow` share ownership of it, which keeps the number
    // alive that the aspect row edits.
    const auto shape = std::make_shared<int>(FindShape({s.width, s.height}));
    // Makes a handler that adapts the size after a change. The argument tells which side leads:
    // `true` computes the height from the width, `false` the width from the height. The shape is
    // read when the handler runs, so the latest choice counts.
    const auto follow = [&s, shape](bool widthDrives) {
        return [&s, shape, widthDrives](LWindow&) { FollowAspect(s, *shape, widthDrives); };
    };
    const std::string onlyRate =
        s.frameRateChangeable
            ? ""
            : FormatString("Текущий формат поддерживает только частоту %.2lf кадров в секунду", s.formatFrameRate);

    // Choosing another shape keeps the width and adapts the height, as if the width had been
    // edited.
    LSettingsRow aspect = {.caption = "Коэффициент соотношения сторон",
                           .values = {*shape},
                           .flag = &s.keepRatio,
                           .isEnabled = isResized,
                           .changed = follow(true)};
    // The size before each insertion is the number of the new choice, so the choices get 0, 1 and
    // 2, the same as the positions in `kShapes`.
    for (const auto& each : kShapes) aspect.choices.push_back({each.name, {static_cast<int>(aspect.choices.size())}});
    return {
        {.control = LSettingsRow::Check,
         .caption = "Изменить размер видео",
         .values = {s.resize},
         .toolTip = "Отметьте этот пункт, чтобы изменить размер итогового видео (напр. изменить его разрешение)"},
        {.control = LSettingsRow::Number,
         .caption = "Ширина:",
         .toolTip = "Это новая ширина итогового видео.",
         .number = &s.width,
         .minimum = 1,
         .maximum = kLargest.width,
         .isEnabled = isResized,
         .changed = follow(true),
         .findError = [&s] { return FindOddSide(s, s.width, "Ширина должна быть четным числом"); }},
        {.control = LSettingsRow::Number,
         .caption = "Высота:",
         .toolTip = "Это новая высота итогового видео.",
         .number = &s.height,
         .minimum = 1,
         .maximum = kLargest.height,
         .isEnabled = isResized,
         .changed = follow(false),
         .findError = [&s] { return FindOddSide(s, s.height, "Высота должна быть четным числом"); }},
        aspect,
        {.control = LSettingsRow::Check,
         .caption = "Предельная частота кадров",
         .values = {s.changeFrameRate},
         .toolTip = s.frameRateChangeable
                        ? "Отметьте этот пункт, чтоб изменить количество кадров в секунду, с которым играется видео "
                          "(стандартное видео играет в 24 кадра в секунду)"
                        : onlyRate,
         .isEnabled = [&s] { return s.frameRateChangeable; }},
        FrameRateRow(s,
                     s.frameRateChangeable ? "Это новая частота кадров, которая будет иметь итоговое видео" : onlyRate),
    };
}

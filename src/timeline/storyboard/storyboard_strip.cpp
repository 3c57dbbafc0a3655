/*
 * Draws a band of time labels above the page of slides that the shared layout shows, and turns
 * clicks and drags on it into the session's current time. Painting and mouse input both convert
 * between x and time through that layout, so the marker and the pointer agree. A press captures
 * the mouse, and each move then sets the time. While the pointer is held beyond an end, a timer
 * turns the page and sets the time again from the last pointer position.
 */
#include "timeline/storyboard/storyboard_strip.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "gui/paint/pictures.h"
#include "model/time_math.h"

namespace {

constexpr LGuiColor kBackground{255, 255, 255}, kBand{235, 239, 246}, kLine{203, 208, 216};
constexpr LGuiColor kTick{152, 160, 172}, kLabel{99, 107, 120}, kMarker{237, 59, 31};
constexpr double kBandHeight = 14, kTickHeight = 8, kLabelPoints = 8.5;
constexpr int kPageTurn = 300;  // milliseconds

}  // namespace

std::string FormatSlideTime(double milliseconds) {
    // Negative times count as 0. Cutting to whole milliseconds first keeps the seconds from being
    // rounded up to 60: 59999.7 becomes 59999 and gives "0:00:59.999".
    const auto all = static_cast<int64_t>(std::max(milliseconds, 0.0));
    const int64_t inHour = all % 3'600'000;
    return FormatString("%d:%02d:%06.3f", static_cast<int>(all / 3'600'000), static_cast<int>(inHour / 60'000),
                        static_cast<double>(inHour % 60'000) / 1000);
}

void MVStoryBoardStrip::Paint(LPaintContext& context) {
    const double width = GetWidth(), height = GetHeight(), band = height - kBandHeight;
    context.FillRect(kBackground, 0, 0, width, band);
    context.FillRect(kBand, 0, band, width, kBandHeight);
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return;
    context.SetFont(LGuiFont::System(kLabelPoints));
    context.SetTextColor(kLabel);
    const auto label = [&](double x, double time) {
        const std::string text = FormatSlideTime(time);
        const platform::Size size = context.MeasureText(text);
        // Centres the text on x but keeps it 2 units inside the strip. The inner max keeps the
        // upper bound from falling below the lower one in a very narrow strip, which std::clamp
        // doesn't allow.
        const double left = std::clamp(x - size.w / 2, 2.0, std::max(width - size.w - 2, 2.0));
        context.DrawTextFormatted(text, {}, left, band - kTickHeight - size.h, size.w + 1, size.h);
        context.FillRect(kTick, std::floor(x), band - kTickHeight + 2, 1, kTickHeight);
    };
    const int end = std::min(layout_.CountSlides(), layout_.first + layout_.perPage);
    for (int i = layout_.first; i < end; ++i) label(layout_.GetSlideX(i), layout_.slides[static_cast<size_t>(i)].start);
    if (end == 0) label(0, 0);
    // Only the page with the last slide also gets a label for the end, at that slide's right edge,
    // or at the strip's right edge if there are no slides.
    if (end == layout_.CountSlides()) {
        const double x = end > 0 ? layout_.GetSlideX(end - 1) + layout_.GetSlideWidth() : width - 1;
        label(x, static_cast<double>(composition->duration));
    }
    const double x = std::floor(layout_.ToX(static_cast<double>(composition->currentTime)));
    if (layout_.CountSlides() > 0 && x >= 0 && x < width) {
        context.FillRect(kMarker, x, 0, 1, height);
        const platform::Image grip = LoadResourceImage(LPicture::RulerMarker);
        context.DrawImage(grip, x - std::floor(grip.size().w / 2), height - grip.size().h);
    }
    context.FillRect(kLine, 0, height - 1, width, 1);
    context.FillRect(kLine, 0, 0, width, 1);
}

void MVStoryBoardStrip::SetTimeAt(double x) {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition || layout_.slides.empty()) return;
    const double shown = std::clamp(x, 0.0, GetWidth() - 1);
    const MVSlide& slide = layout_.slides[static_cast<size_t>(layout_.FindSlideAt(shown))];
    // Rounding to a frame may leave the slide, so the time is held between its start and the last
    // millisecond before its end: in a slide from 4000 to 8000, 8000 becomes 7999. The max covers
    // a slide without length.
    const auto start = static_cast<int64_t>(slide.start), end = static_cast<int64_t>(slide.end);
    const int64_t time =
        std::clamp(TimeOnFrame(layout_.ToTime(shown), composition->format.frameRate), start, std::max(end - 1, start));
    if (time == composition->currentTime) return;
    // Otherwise the sound of the old time would go on.
    if (session_.GetPlayback().IsPlaying()) session_.GetPlayback().Stop();
    session_.SetCurrentTime(std::clamp<int64_t>(time, 0, composition->duration));
    if (onTimeSet) onTimeSet();
}

void MVStoryBoardStrip::OnLButtonDown(platform::Point at) {
    SetCapture();
    // The capture must come first, as OnMouseMove sets no time without it.
    OnMouseMove(at);
}

void MVStoryBoardStrip::OnMouseMove(platform::Point at) {
    SetCursor(platform::Cursor::Hand);
    if (!HasCapture()) return;
    draggedTo_ = at.x;
    SetTimeAt(at.x);
    const bool isOutside = at.x < 0 || at.x >= GetWidth();
    if (isOutside) SetTimer(0, kPageTurn);
    if (!isOutside) KillAllTimers();
}

void MVStoryBoardStrip::OnLButtonUp(platform::Point) {
    KillAllTimers();
    if (HasCapture()) ReleaseMouseCapture();
}

void MVStoryBoardStrip::OnTimer(int) {
    // The first slide beyond the page: with first 8 and perPage 4, it is 7 on the left and 12 on
    // the right.
    const int next = draggedTo_ < 0 ? layout_.first - 1 : layout_.first + layout_.perPage;
    if (next < 0 || next >= layout_.CountSlides() || !layout_.ScrollTo(next)) return;
    if (onPageChanged) onPageChanged();
    SetTimeAt(draggedTo_);
    SetTimer(0, kPageTurn);
}

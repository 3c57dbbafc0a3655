#include "render/canvas_painter.h"

#include <algorithm>
#include <chrono>

#include "corelib/settings/settings.h"

namespace {

constexpr int kOpenGL = 3;           // a value of "RenderMode"
constexpr int kTrialFrames = 3;      // the first one may take long, since the card gets all photos
constexpr int kLongestPause = 1600;  // in frames
constexpr double kClearly = 0.8;     // the other way has to be that much faster

}  // namespace

double MVCanvasPainter::Now() {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

bool MVCanvasPainter::Paint(const MVDrawing& drawing, LImageBuffer& target) {
    if (trialFrames_ == 0 && --untilTrial_ <= 0) {
        untilTrial_ = pause_;
        const bool isAllowed = ReadSettingInt("Settings", "RenderMode", 0) == kOpenGL;
        if (!isAllowed) used_ = 0;
        if (isAllowed) trialFrames_ = kTrialFrames;
        ways_[1 - used_].milliseconds = 0;
    }
    Way& way = ways_[trialFrames_ > 0 ? 1 - used_ : used_];
    const double begin = clock_();
    const bool isDone = way.painter->Paint(drawing, target);
    const double took = clock_() - begin, known = way.milliseconds > 0 ? way.milliseconds : took;
    if (trialFrames_ == 0) {
        way.milliseconds = (3 * known + took) / 4;
    } else {
        way.milliseconds = std::min(known, took);
        if (--trialFrames_ == 0) EndTrial();
    }
    return isDone;
}

// The longer one way stays the faster one, the less often the other is tried.
void MVCanvasPainter::EndTrial() {
    const bool isFaster = ways_[1 - used_].milliseconds < kClearly * ways_[used_].milliseconds;
    if (isFaster) used_ = 1 - used_;
    pause_ = isFaster ? kFirstPause : std::min(2 * pause_, kLongestPause);
    untilTrial_ = pause_;
}

#include "dialogs/time_left.h"

#include "corelib/text/format.h"

namespace {

constexpr double kFirst = 1, kPause = 0.5;  // seconds before the first estimate, and between two
// Long jobs take minutes for the first percent. They have an estimate, too, but it needs more time to become steady.
constexpr double kFirstOfLongJob = 5, kLeastFraction = 0.001;
constexpr int kRest = 10;  // in seconds; smaller increases of the estimate aren't shown

}  // namespace

std::string LTimeLeft::Update(double fraction, double now) {
    if (fraction <= 0) start_ = now;
    const int percent = static_cast<int>(fraction * 100);
    const double elapsed = now - start_;
    if (fraction < kLeastFraction || elapsed < (percent < 1 ? kFirstOfLongJob : kFirst)) return {};
    if (now - shownAt_ < kPause) return {};
    shownAt_ = now;
    int seconds = static_cast<int>(elapsed * (1 / fraction - 1));
    if (seconds > shownSeconds_ && seconds < shownSeconds_ + kRest) {
        seconds = shownSeconds_;
    } else if (seconds > 0) {
        shownSeconds_ = seconds;
    }
    return FormatString("%d%% Готово, Осталось примерно: %.2d:%.2d:%.2d", percent, seconds / 3600, seconds / 60 % 60,
                        seconds % 60);
}

#include "dialogs/time_left.h"

#include "corelib/text/format.h"

namespace {

constexpr double kFirst = 1, kPause = 0.5;  // seconds before the first estimate, and between two
constexpr int kRest = 10;                   // in seconds; smaller increases of the estimate aren't shown

}  // namespace

std::string LTimeLeft::Update(double fraction, double now) {
    if (fraction <= 0) start_ = now;
    const int percent = static_cast<int>(fraction * 100);
    const double elapsed = now - start_;
    if (percent < 1 || elapsed < kFirst || now - shownAt_ < kPause) return {};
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

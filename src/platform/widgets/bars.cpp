// Controls with a value between two ends.
#include <algorithm>
#include <chrono>
#include <cmath>

#include "corelib/text/format.h"
#include "platform/controls.h"
#include "platform/loop.h"
#include "platform/widgets/press.h"
#include "platform/windows/input.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

// The direction of a control's longer side.
struct Axis {
    // A square control counts as horizontal.
    explicit Axis(const View& view) : upright(view.bounds().h > view.bounds().w) {}

    double at(Point p) const { return upright ? p.y : p.x; }
    double start(Rect r) const { return upright ? r.y : r.x; }
    double length(Rect r) const { return upright ? r.h : r.w; }
    double thickness(Rect r) const { return upright ? r.w : r.h; }
    // `from` is counted from the start of the bar, not from the origin of the view.
    Rect piece(Rect bar, double from, double length) const {
        return upright ? Rect{bar.x, bar.y + from, bar.w, length} : Rect{bar.x + from, bar.y, length, bar.h};
    }
    // Halving both widths separately gives strips of different widths the same middle. In an area
    // 25 thick, the slider's bar of 4 starts at 10 and its knob of 16 at 4, and both have their
    // middle at 12.
    Rect strip(Rect area, double wide) const {  // in the middle, from end to end
        const double side = std::floor(thickness(area) / 2) - std::floor(wide / 2);
        return upright ? Rect{area.x + side, area.y, wide, area.h} : Rect{area.x, area.y + side, area.w, wide};
    }

    bool upright;
};

// Returns 0 for an empty or reversed range, which also avoids a division by zero. Values outside
// the range give 0 or 1.
double shareOf(double value, double min, double max) {
    return max > min ? std::clamp((value - min) / (max - min), 0.0, 1.0) : 0;
}

void fillRound(Painter& painter, Rect bar, Colour colour) {
    painter.fill(look::rounded(bar, std::min(bar.w, bar.h) / 2), true, Brush::solid(colour));
}

// Calls `step` at once, and then repeatedly until it returns false or stop() is called.
class Repeat {
public:
    Repeat(View& control, std::function<bool()> step)
        : control_(control), step_(std::move(step)), timer_([this] { go(kNext); }) {}

    void start() { go(kFirst); }
    void stop() { timer_.stop(); }

private:
    // The first pause is longer, so that a short click makes just one step.
    static constexpr double kFirst = 0.4, kNext = 0.06;  // seconds

    // The timer starts before the step, so that a stop() called from within the step stays in
    // force. Started afterwards, the timer would undo it. The reference must last until the end,
    // because this object is a part of the control's state and the last line still uses the timer.
    void go(double delay) {
        const Ref<View> held(&control_);  // `step` may remove the control
        timer_.start(delay);
        if (!step_()) timer_.stop();
    }

    View& control_;
    const std::function<bool()> step_;
    Timer timer_;
};

}  // namespace

// Slider

namespace {

constexpr double kSliderBar = 4, kSliderKnob = 16;
constexpr double kKeySteps = 50;  // how many steps of the arrow keys lead from end to end
constexpr double kPage = 5;       // in steps of the arrow keys

}  // namespace

struct Slider::State {
    double value = 0, thickness = kSliderKnob;
    double grabbed = 0;  // the pressed point on the knob, from its middle
    Press press;

    static bool moveTo(Slider& slider, double wanted);  // for moves by the user; false if the value stays the same
};

// Rounds to whole steps counted from min, not from 0, and then clamps. With min 1, max 10 and step
// 5, a wanted 9 is rounded to 11 and ends as 10, so max can be reached even if it isn't on a step.
// A step of 0 leaves the value free. The result tells the callers whether to call changed().
bool Slider::State::moveTo(Slider& slider, double wanted) {
    const double before = slider.value();
    if (slider.step > 0) wanted = slider.min + std::round((wanted - slider.min) / slider.step) * slider.step;
    slider.setValue(std::clamp(wanted, slider.min, std::max(slider.min, slider.max)));
    return slider.value() != before;
}

Slider::Slider(Rect frame) : Control(frame), state_(std::make_unique<State>()) {
    impl().text = [this] { return FormatString("%g", value()); };
}
Slider::~Slider() = default;

// The value is stored as it was set and clamped only here, so range and value can be set in either
// order. An 80 reads as 50 while max is 50, and as 80 again once max is 100. The inner std::max
// keeps the limits in order if max is below min.
double Slider::value() const { return std::clamp(state_->value, min, std::max(min, max)); }
void Slider::setValue(double value) {
    state_->value = value;
    update();
}

// This is the size along the slider; across it, the knob keeps kSliderKnob.
void Slider::setKnobThickness(double points) {
    state_->thickness = points;
    update();
}

Rect Slider::bar() const { return Axis(*this).strip(bounds(), kSliderBar); }

// The knob's start moves within the length that the knob leaves free. With a length of 116, a knob
// of 16 and a range from 0 to 100, the value 25 puts it at 25, or at 75 if the slider is upright,
// because the greatest value is at the top there. A slider shorter than its knob leaves no room,
// and the knob stays at 0.
Rect Slider::knob() const {
    const Axis axis(*this);
    const Rect way = axis.strip(bounds(), kSliderKnob);
    const double share = shareOf(value(), min, max), room = std::max(0.0, axis.length(way) - state_->thickness);
    return axis.piece(way, std::round(room * (axis.upright ? 1 - share : share)), state_->thickness);
}

void Slider::draw(Painter& painter, Rect) {
    const Axis axis(*this);
    const look::State look = state_->press.state(*this);
    const Rect whole = bar(), handle = knob();
    const double middle = axis.start(handle) + state_->thickness / 2;
    fillRound(painter, whole, look.enabled ? look::kOutline : look::kLine);
    if (look.enabled) {
        // The coloured part runs from the end with the smallest value to the middle of the knob:
        // from the left, or from the bottom if upright.
        const double from = axis.upright ? middle : 0, to = axis.upright ? whole.h : middle;
        fillRound(painter, axis.piece(whole, from, to - from), look::kAccent);
    }
    look::drawPlate(painter, handle, look::Plate::Button, look, kSliderKnob / 2);
}

bool Slider::mouse(const MouseEvent& event) {
    const Press::Step step = state_->press.follow(*this, event);
    // A disabled slider still consumes the events of a press, but does nothing with them.
    if (step == Press::Nothing || !enabled()) return step != Press::Nothing;
    if (step == Press::Ended) {
        trackingEnded();
        return true;
    }

    const Axis axis(*this);
    const Point p = fromWindow(event.window);
    const Rect handle = knob();
    const double half = state_->thickness / 2;
    if (step == Press::Began) {
        const bool onKnob = handle.contains(p);
        // A press on the knob keeps its distance from the knob's middle, so the knob doesn't jump.
        // A press beside it goes on below with a distance of 0, which brings the middle to the
        // pointer at once.
        state_->grabbed = onKnob ? axis.at(p) - axis.start(handle) - half : 0;
        if (onKnob) return true;
    }
    // This is the reverse of knob(): the middle can move from half a knob after the start to half
    // a knob before the end. With a length of 116 and a knob of 16 that is from 8 to 108, so a
    // pointer at 58 gives 0.5.
    const double share = shareOf(axis.at(p) - state_->grabbed, half, axis.length(bounds()) - half);
    if (State::moveTo(*this, min + (max - min) * (axis.upright ? 1 - share : share))) changed();
    return true;
}

bool Slider::key(const KeyEvent& event) {
    if (event.kind != KeyEvent::Down || event.mods & ~CapsLock) return false;
    // At least one step, because a smaller move could be rounded back to the old value. A range of
    // 100 gives 2 without a step, and 5 with a step of 5.
    const double by = std::max(step, (max - min) / kKeySteps);
    double wanted = value();
    switch (event.code) {
        case input::Left:
        case input::Down: wanted -= by; break;
        case input::Right:
        case input::Up: wanted += by; break;
        case input::PageDown: wanted -= kPage * by; break;
        case input::PageUp: wanted += kPage * by; break;
        case input::Home: wanted = min; break;
        case input::End: wanted = max; break;
        default: return false;
    }
    // The key counts as used even if the value is already at its end, but nothing is reported.
    if (!State::moveTo(*this, wanted)) return true;
    // A key press is a complete move, so the end of tracking is reported along with the change.
    changed();
    trackingEnded();
    return true;
}

bool Slider::acceptsFocus() const { return enabled(); }

// Scroll bar

namespace {

constexpr double kScrollBar = 15;  // the largest thickness
constexpr double kShortestKnob = 32;
constexpr double kNotchesPerPage = 5;  // notches of the mouse wheel

}  // namespace

struct ScrollBar::State {
    explicit State(ScrollBar& bar) : owner(bar), paging(bar, [this] { return page(); }) {}

    Rect knob() const;
    void moveTo(double wanted);
    // A page as a part of the way that value covers. If a quarter of the document is visible,
    // three quarters remain to scroll, so a page is 0.25 / 0.75, a third. If everything is
    // visible, the result is 1 instead of a division by zero.
    double pageSize() const { return share < 1 ? share / (1 - share) : 1; }
    bool page();

    ScrollBar& owner;
    // `value` is the position between both ends, from 0 to 1; `share` is the knob's part of the
    // bar's length.
    double value = 0, share = 1;
    std::optional<double> grabbed;  // the pressed point on the knob, from its start
    // Kept because the timer calls page() without an event.
    Point pointer;
    Press press;
    Repeat paging;
};

Rect ScrollBar::State::knob() const {
    const Axis axis(owner);
    const Rect all = owner.bounds(), way = axis.strip(all, std::min(kScrollBar, axis.thickness(all)));
    const double whole = axis.length(way);
    // A long document would make the knob too small to grab. On a bar of 200, a share of 0.1 gives
    // 32 instead of 20. A bar shorter than that is filled by its knob, and the inner std::min
    // keeps the limits of the clamp in order.
    const double own = std::clamp(std::round(whole * share), std::min(whole, kShortestKnob), whole);
    return axis.piece(way, std::round((whole - own) * value), own);
}

// For moves by the user. Only a real change is reported, while set() reports nothing, so changed()
// may call set() without starting a loop.
void ScrollBar::State::moveTo(double wanted) {
    const double before = std::exchange(value, std::clamp(wanted, 0.0, 1.0));
    if (value == before) return;
    owner.update();
    owner.changed();
}

// Moves the knob by a page towards the pointer. Returns false if the knob is already there.
bool ScrollBar::State::page() {
    // A page moves the knob by its own length, or by less if the knob has its least length, so it
    // can't jump over the pointer. On a bar of 200 with a share of 0.25, the knob is 50 long and a
    // third of the free 150 is 50 as well. With the pointer at 120, it goes from 0 to 50 and 100,
    // and then stops.
    const Axis axis(owner);
    const Rect at = knob();
    const double from = axis.start(at), p = axis.at(pointer);
    if (!press.held || !owner.enabled() || (p >= from && p < from + axis.length(at))) return false;
    moveTo(value + (p < from ? -pageSize() : pageSize()));
    return true;
}

ScrollBar::ScrollBar(Rect frame) : Control(frame), state_(std::make_unique<State>(*this)) {
    impl().text = [this] { return FormatString("%g", value()); };
}
ScrollBar::~ScrollBar() = default;

double ScrollBar::value() const { return state_->value; }
void ScrollBar::set(double value, double knobShare) {
    state_->value = std::clamp(value, 0.0, 1.0);
    state_->share = std::clamp(knobShare, 0.0, 1.0);
    update();
}

void ScrollBar::draw(Painter& painter, Rect) {
    if (state_->share >= 1) return;
    look::State look = state_->press.state(*this);
    // The knob looks pressed only while it is dragged, not while a press beside it moves it by
    // pages.
    look.pressed = state_->grabbed.has_value();
    look::drawScroller(painter, state_->knob(), Axis(*this).upright, look);
}

bool ScrollBar::mouse(const MouseEvent& event) {
    if (state_->share >= 1) return false;
    if (event.kind == MouseEvent::Wheel) {
        // A horizontal bar also follows an ordinary vertical wheel, if there is no sideways
        // movement. Precise devices report points, which are converted to notches.
        const double notches =
            (Axis(*this).upright || event.dx == 0 ? event.dy : event.dx) / (event.precise ? input::kPointsPerNotch : 1);
        state_->moveTo(state_->value - notches * state_->pageSize() / kNotchesPerPage);
        return true;
    }

    const Axis axis(*this);
    const Rect knob = state_->knob();
    // This has to be set before paging starts, since the first page is made at once and compares
    // the knob with this point. follow() also comes first, because page() reads press.held.
    state_->pointer = fromWindow(event.window);
    switch (state_->press.follow(*this, event)) {
        case Press::Nothing: return false;
        case Press::Began:
            if (knob.contains(state_->pointer)) {
                state_->grabbed = axis.at(state_->pointer) - axis.start(knob);
            } else {
                state_->paging.start();
            }
            return true;
        case Press::Moved:
            // Without a grabbed knob, a move only updates the pointer, and the next page heads for
            // the new place.
            if (state_->grabbed && enabled()) {
                const double room = axis.length(bounds()) - axis.length(knob);
                // The pointer less the grabbed distance is the wanted start of the knob. With a
                // free room of 150, a pointer at 85 and a distance of 10, the value becomes 0.5.
                state_->moveTo(shareOf(axis.at(state_->pointer) - *state_->grabbed, 0, room));
            }
            return true;
        case Press::Ended:
            state_->grabbed.reset();
            state_->paging.stop();
            return true;
    }
    return true;
}

// Stepper

namespace {

constexpr Size kStepperSize = {16, 22};

}  // namespace

struct Stepper::State {
    explicit State(Stepper& stepper) : owner(stepper), repeat(stepper, [this] { return step(); }) {}

    bool step();
    bool atEnd(bool up) const { return up ? owner.value() >= owner.max : owner.value() <= owner.min; }

    Stepper& owner;
    double value = 0;
    bool up = false;  // true if the pointer is on the upper half
    Press press;
    Repeat repeat;
};

// The result only tells Repeat whether to go on. While the button is held, it stays true if the
// pointer has left the stepper or the value is at its end, so the steps resume when the pointer
// comes back or moves to the other half.
bool Stepper::State::step() {
    if (!press.held || !owner.enabled()) return false;
    if (!press.over || atEnd(up)) return true;
    owner.setValue(owner.value() + (up ? owner.step : -owner.step));
    owner.stepped();
    return true;
}

Stepper::Stepper(Rect frame) : Control(frame), state_(std::make_unique<State>(*this)) {
    impl().text = [this] { return FormatString("%g", value()); };
}
Stepper::~Stepper() = default;

double Stepper::value() const { return state_->value; }
void Stepper::setValue(double value) {
    // Unlike the slider, this clamps when the value is stored, so min and max have to be set
    // first. A value cut to the old max doesn't come back when max grows.
    state_->value = std::clamp(value, min, std::max(min, max));
    update();
}

Size Stepper::naturalSize() const { return kStepperSize; }

// Draws two halves of one plate.
void Stepper::draw(Painter& painter, Rect) {
    const Rect all = bounds();
    // With an odd height the lower half gets the extra point: 23 is split into 11 and 12. mouse()
    // has to split at the same place.
    const double half = std::floor(all.h / 2);
    for (const bool up : {true, false}) {
        look::State look = state_->press.state(*this);
        look.pressed &= state_->up == up;
        look.focused = false;  // the focus is on the field beside it
        const Rect part{0, up ? 0 : half, all.w, up ? half : all.h - half};
        painter.save();
        painter.clip(part);
        // The whole plate is drawn twice, clipped to one half each time. So one half can look
        // pressed while the outline remains that of a single plate.
        look::drawPlate(painter, all, look::Plate::Button, look);
        painter.restore();
        const bool works = look.enabled && !state_->atEnd(up);
        look::drawChevron(painter, {std::floor(all.w / 2), up ? half - 5 : half + 5},
                          up ? look::Direction::Up : look::Direction::Down, works ? look::kGlyph : look::kDisabledText);
    }
}

bool Stepper::mouse(const MouseEvent& event) {
    const bool up = fromWindow(event.window).y < std::floor(bounds().h / 2);
    // The half is updated before the press is followed, because start() makes the first step at
    // once and reads it. It also changes during a press, which turns the direction.
    if (std::exchange(state_->up, up) != up) update();
    const Press::Step step = state_->press.follow(*this, event);
    if (step == Press::Began) state_->repeat.start();
    if (step == Press::Ended) state_->repeat.stop();
    return step != Press::Nothing;
}

// Progress bar

namespace {

constexpr double kProgressBar = 6;
constexpr double kFrame = 1.0 / 30;  // in seconds
constexpr double kRound = 1.6;       // in seconds, from one end to the other
constexpr double kBusyShare = 0.3;   // the length of the moving part

// A steady clock doesn't jump when the system's time is changed. Since busy bars take their
// position from it, they all move in step.
double secondsNow() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace

struct ProgressBar::State {
    explicit State(ProgressBar& bar) : next([&bar] { bar.update(); }) {}

    double value = 0;
    bool busy = false;
    Timer next;  // repaints a busy bar; each repaint starts it again
};

ProgressBar::ProgressBar(Rect frame) : Control(frame), state_(std::make_unique<State>(*this)) {
    impl().text = [this] { return state_->busy ? "busy" : FormatString("%g%%", value()); };
}
ProgressBar::~ProgressBar() = default;

double ProgressBar::value() const { return state_->value; }
void ProgressBar::setValue(double percent) {
    const double now = std::clamp(percent, 0.0, 100.0);
    if (std::exchange(state_->value, now) != now) update();
}

// The timer needs no stop here: after the end of the busy state it causes at most one more
// repaint, which doesn't start it again.
void ProgressBar::setBusy(bool busy) {
    state_->busy = busy;
    update();
}

void ProgressBar::shownChanged(bool shown) {
    // A hidden bar needs no frames. The next draw() of a busy bar starts the timer again.
    if (!shown) state_->next.stop();
}

void ProgressBar::draw(Painter& painter, Rect) {
    const Rect groove = Axis(*this).strip(bounds(), std::min(kProgressBar, bounds().h));
    fillRound(painter, groove, look::kOutline);
    double from = 0, to = state_->value / 100;
    if (state_->busy) {
        // The front of the moving part runs from 0 to 1.3, so that the part glides in at one end
        // and fully out at the other. After 0.8 seconds the front is at 0.65 and the part covers
        // 0.35 to 0.65.
        const double at = std::fmod(secondsNow(), kRound) / kRound * (1 + kBusyShare);
        from = std::max(0.0, at - kBusyShare);
        to = std::min(1.0, at);
        state_->next.start(kFrame);
    }
    if (to <= from) return;
    // Without this clip, a short part at an end could stick out of the groove's round corners.
    painter.clip(look::rounded(groove, groove.h / 2), true);
    fillRound(painter, {groove.x + groove.w * from, groove.y, groove.w * (to - from), groove.h},
              enabled() ? look::kAccent : look::kDisabledText);
}

}  // namespace platform

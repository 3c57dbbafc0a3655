/*
 * Implements sliders with integer positions, a volume slider that puts one between two icons, and
 * the window functions that reach both kinds by id. An upright slider holds its value mirrored, so
 * the methods here use SetPosition and GetPosition instead of the raw value. A mouse press sends
 * Press, a changed value sends Action, and the end of tracking hides the tip and sends Release. In
 * a volume slider the inner bar sends Press and Release itself, while Action comes from the whole
 * control.
 */
#include "controls/track_bar.h"

#include <cmath>

#include "gui/paint/pictures.h"
#include "gui/windows/window_controls.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr double kTickGap = 7, kTickLength = 3;  // the distance of the ticks from the bar, and their length

}  // namespace

LTrackBar::LTrackBar(bool showsValue, int ticks)
    : LCommandControl(kUnplacedControl), showsValue_(showsValue), ticks_(ticks) {
    step = 1;
    SetRange(0, 100);
}
LTrackBar::~LTrackBar() = default;

void LTrackBar::SetRange(int minimum, int maximum) {
    // The position must be read before the limits change, as an upright bar calculates it from
    // them. At position 30 of 0 to 100 the raw value is 70; with a new maximum of 200 that would
    // be read as 130.
    const int position = GetPosition();
    min = minimum;
    max = maximum;
    SetPosition(position);
}

// platform::Slider has its minimum at the bottom, but vertical track bars have it at the top.
void LTrackBar::SetPosition(int position) { setValue(upright_ ? min + max - position : position); }

// Mirroring twice gives the original number, so this undoes SetPosition: in an upright bar from 10
// to 50, position 20 is stored as 40 and read as 20 again. Fractions are cut off.
int LTrackBar::GetPosition() const { return static_cast<int>(upright_ ? min + max - value() : value()); }

void LTrackBar::frameChanged() {
    // Read with the old direction and written with the new one. Otherwise position 30 of 0 to 100
    // would turn into 70 when the bar becomes upright. A square bar counts as horizontal.
    const int position = GetPosition();
    upright_ = bounds().h > bounds().w;
    SetPosition(position);
}

bool LTrackBar::mouse(const platform::MouseEvent& event) {
    const bool isPress = event.kind == platform::MouseEvent::Down && event.button == 0;
    // Sent before the base class handles the press, so a command bound to it runs first.
    if (isPress && enabled()) SendIfBound(LControlEvent::Press);
    return LCommandControl::mouse(event);
}

void LTrackBar::ShowValue() {
    // Without the button check, the tip would also appear when the value changes while no mouse
    // button is down, and no end of tracking would hide it.
    if (!showsValue_ || !platform::buttonHeld(0)) return;
    const Rect handle = knob();
    tip_.ShowAtPoint(*this, std::to_string(GetPosition()), toScreen({handle.x + handle.w / 2, handle.bottom()}));
}

void LTrackBar::trackingEnded() {
    tip_.Hide();
    Send(LControlEvent::Release);
}

void LTrackBar::draw(platform::Painter& painter, Rect dirty) {
    const Rect along = bar(), handle = knob();
    const double ends = (upright_ ? handle.h : handle.w) / 2;
    // The middle of the knob can't reach the ends of the bar, so the ticks start and end half a
    // knob further in. With a bar of 200, a knob of 20 and 10 ticks, they go from 10 to 190 in
    // steps of 20.
    const double way = (upright_ ? along.h : along.w) - 2 * ends;
    for (int i = 0; i < ticks_; ++i) {
        const double at = std::floor(ends + way * i / (ticks_ - 1));
        const Rect tick = upright_ ? Rect{along.right() + kTickGap, at, kTickLength, 1}
                                   : Rect{at, along.bottom() + kTickGap, 1, kTickLength};
        painter.fill(tick, platform::Brush::solid(platform::look::kOutline));
    }
    LCommandControl::draw(painter, dirty);
}

// The volume

namespace {

constexpr double kIcon = 17, kGap = 5;

platform::Ref<platform::ImageView> MakeImageView(const platform::Image& image) {
    const auto view = platform::makeRef<platform::ImageView>();
    view->setImage(image);
    return view;
}

}  // namespace

class LVolumeSlider::Level : public LTrackBar {
public:
    Level() : LTrackBar(true, 0) {}

protected:
    // Replaces the version that sends Action from the bar, so that the command comes once, and
    // from the volume slider.
    void changed() override {
        ShowValue();
        auto* const whole = static_cast<LVolumeSlider*>(parent());
        if (whole) whole->Send(LControlEvent::Action);  // null if a command has closed the window during the press
    }
};

LVolumeSlider::LVolumeSlider(const platform::Image& quiet, const platform::Image& loud)
    : LCommandControl(kUnplacedControl),
      quiet_(MakeImageView(quiet)),
      loud_(MakeImageView(loud)),
      bar_(platform::makeRef<Level>()) {
    insert(quiet_);
    insert(bar_);
    insert(loud_);
}

LVolumeSlider::~LVolumeSlider() = default;

LTrackBar& LVolumeSlider::Bar() const { return *bar_; }

void LVolumeSlider::SetCommand(LControlEvent event, int command) {
    LCommandControl::SetCommand(event, command);
    // The bar needs the commands too, because it sends Press and Release itself.
    bar_->SetCommand(event, command);
}

void LVolumeSlider::setEnabled(bool enabled) {
    LCommandControl::setEnabled(enabled);
    bar_->setEnabled(enabled);
}

void LVolumeSlider::frameChanged() {
    const double top = std::floor((bounds().h - kIcon) / 2), right = bounds().w - kIcon;
    quiet_->setFrame({0, top, kIcon, kIcon});
    loud_->setFrame({right, top, kIcon, kIcon});
    // In a control 200 wide the bar goes from 22 to 183, where the loud icon begins. Below a width
    // of 39 nothing is left for it, and the limit keeps the width from becoming negative.
    bar_->setFrame({kIcon + kGap, top, std::max(0.0, right - kIcon - kGap), kIcon});
}

// Functions of LWindowControls

namespace {

LTrackBar* FindTrackBar(const LWindowControls& window, int id) {
    // Looks for a volume slider first and takes the bar inside it, so the functions below work
    // with either kind.
    auto* const volume = window.FindControl<LVolumeSlider>(id);
    return volume ? &volume->Bar() : window.FindControl<LTrackBar>(id);
}

}  // namespace

void LWindowControls::CreateTrackBar(int id, bool showsValue, Rect at) {
    AddControl(id, platform::makeRef<LTrackBar>(showsValue), at);
}

void LWindowControls::CreateVolumeSlider(int id, int quietPicture, int loudPicture, Rect at) {
    AddControl(id, platform::makeRef<LVolumeSlider>(LoadResourceImage(quietPicture), LoadResourceImage(loudPicture)),
               at);
}

void LWindowControls::SetTrackBarRange(int id, int minimum, int maximum) {
    if (LTrackBar* bar = FindTrackBar(*this, id)) bar->SetRange(minimum, maximum);
}

void LWindowControls::SetTrackBarPos(int id, int position) {
    if (LTrackBar* bar = FindTrackBar(*this, id)) bar->SetPosition(position);
}

int LWindowControls::GetTrackBarPos(int id) const {
    const LTrackBar* const bar = FindTrackBar(*this, id);
    // An unknown id gives 0, which can also be a real position.
    return bar ? bar->GetPosition() : 0;
}

void LWindowControls::SetTrackBarKnobThickness(int id, double points) {
    if (LTrackBar* bar = FindTrackBar(*this, id)) bar->setKnobThickness(points);
}

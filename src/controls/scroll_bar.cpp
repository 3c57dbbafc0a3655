/*
 * Translates between whole positions in a range and the share from 0 to 1 that the underlying
 * scroll bar stores, and gives windows access to such bars by id. The share refers to the range
 * less the thumb, so changes to either must preserve the position.
 */
#include "controls/scroll_bar.h"

#include <algorithm>
#include <cmath>

#include "gui/windows/window_controls.h"

LScrollBar::LScrollBar() : LCommandControl(kUnplacedControl) { SetPosition(0); }
LScrollBar::~LScrollBar() = default;

void LScrollBar::SetRange(int minimum, int maximum) {
    // Read before the limits change, because value() would mean another position afterwards.
    const int position = GetPosition();
    minimum_ = minimum;
    maximum_ = maximum;
    SetPosition(position);
}

void LScrollBar::SetThumbSize(int size) {
    const int position = GetPosition();
    thumb_ = size;
    SetPosition(position);
}

// If the range is empty or completely visible, it can't be scrolled.
void LScrollBar::SetPosition(int position) {
    // With 0 to 100 and a thumb of 10, the way is 90, so position 45 is stored as 0.5. Doubles
    // keep the subtraction from overflowing.
    const double range = static_cast<double>(maximum_) - minimum_, way = range - thumb_;
    if (way > 0) {
        set((static_cast<double>(position) - minimum_) / way, thumb_ / range);
    } else {
        set(0, 1);
    }
}

int LScrollBar::GetPosition() const {
    // Without any way to scroll, the result is the minimum.
    const double way = std::max(0.0, static_cast<double>(maximum_) - minimum_ - thumb_);
    return minimum_ + static_cast<int>(std::lround(value() * way));
}

// Functions of LWindowControls

void LWindowControls::CreateScrollBar(int id, platform::Rect at) {
    AddControl(id, platform::makeRef<LScrollBar>(), at);
}

void LWindowControls::SetScrollBarRange(int id, int minimum, int maximum) {
    if (auto* bar = FindControl<LScrollBar>(id)) bar->SetRange(minimum, maximum);
}

void LWindowControls::SetScrollBarThumbSize(int id, int size) {
    if (auto* bar = FindControl<LScrollBar>(id)) bar->SetThumbSize(size);
}

void LWindowControls::SetScrollBarPos(int id, int position) {
    if (auto* bar = FindControl<LScrollBar>(id)) bar->SetPosition(position);
}

int LWindowControls::GetScrollBarPos(int id) const {
    const auto* bar = FindControl<LScrollBar>(id);
    return bar ? bar->GetPosition() : 0;
}

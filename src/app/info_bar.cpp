/*
 * Shows a message strip along the bottom edge of a window and turns clicks on it into posted
 * commands. Show stores the text, titles and commands, then ShowStrip makes the control visible
 * and asks the window for a new layout. Paint and HitTest both take their rectangles from
 * GetPlaces, so the drawn and the clickable areas stay the same. titles_ and commands_ run in
 * parallel, and hovered_ and pressed_ hold an index into them or one of the two negative markers.
 */
#include "app/info_bar.h"

#include <algorithm>
#include <cmath>

#include "gui/units.h"
#include "gui/windows/window.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr int kInfoBar = 9599;
constexpr double kBarHeight = UnitY(2.375);
constexpr double kMargin = UnitX(2), kGap = UnitX(1.25);
constexpr double kLeastButton = UnitX(15);
constexpr double kCrossSize = 8;

constexpr platform::Colour kPaper = look::rgb(0xFFF5D1), kEdge = look::rgb(0xEBD9A0);

}  // namespace

void LInfoBar::SetUp(LWindow& window) {
    Attach(window, kInfoBar);
    window.ShowControl(kInfoBar, false);
}

void LInfoBar::Show(const std::string& text, const std::vector<Button>& buttons, int closeCommand) {
    text_ = LTextLine(text);
    titles_.clear();
    commands_.clear();
    closeCommand_ = closeCommand;
    for (const Button& button : buttons) {
        titles_.emplace_back(button.title);
        commands_.push_back(button.command);
    }
    // The tooltip has the whole text, which helps when Paint has to trim it.
    if (LWindow* window = GetWindow()) window->SetToolTip(kInfoBar, text);
    // The old values refer to the previous message's buttons and would highlight the wrong one
    // here.
    hovered_ = pressed_ = kNothing;
    // ShowStrip does nothing if the bar is already visible, so new contents need their own
    // repaint.
    Invalidate();
    ShowStrip(true);
}

void LInfoBar::Hide() { ShowStrip(false); }

bool LInfoBar::Offers(int command) const { return shown_ && std::ranges::find(commands_, command) != commands_.end(); }

void LInfoBar::ShowStrip(bool show) {
    LWindow* const window = GetWindow();
    // Without a window shown_ keeps its value, and with an unchanged state there is no second
    // layout.
    if (!window || std::exchange(shown_, show) == show) return;
    window->ShowControl(kInfoBar, show);
    window->Relayout();
}

void LInfoBar::Layout(Rect& area) {
    if (!shown_ || !GetView()) return;
    // The height shrinks first, so bottom() is then the top of the bar: with a height of 600 and a
    // bar of 40, the bar starts at 560.
    area.h -= kBarHeight;
    GetView()->setFrame({area.x, area.bottom(), area.w, kBarHeight});
}

// The text and the buttons are centred in the space to the left of the close button.
LInfoBar::Places LInfoBar::GetPlaces() const {
    Places places;
    // The clickable area has a margin on both sides of the cross and ends exactly at the right
    // edge.
    places.cross = {GetWidth() - 2 * kMargin - kCrossSize, 0, 2 * kMargin + kCrossSize, kBarHeight};
    std::vector<double> widths;
    // Each button adds its width and a gap, so this start value leaves one margin before the first
    // button and no gap after the last.
    double buttons = titles_.empty() ? 0 : kMargin - kGap;
    for (const LTextLine& title : titles_) {
        widths.push_back(std::max(kLeastButton, title.GetWidth() + 2 * kMargin));
        buttons += widths.back() + kGap;
    }
    const double room = places.cross.x - kMargin - buttons;
    // Only the text gives way when space is short. The inner max keeps the upper limit from
    // falling below 0, where clamp would be undefined.
    const double text = std::clamp(text_.GetWidth(), 0.0, std::max(0.0, room));
    // With the cross at 800, a text of 300 and buttons of 200, the row starts at 150.
    double x = std::max(kMargin, std::floor((places.cross.x - text - buttons) / 2));
    places.text = {x, 0, text, kBarHeight};
    x += text + kMargin;
    for (const double width : widths) {
        places.buttons.push_back({x, std::floor((kBarHeight - kButtonHeight) / 2) + 1, width, kButtonHeight});
        x += width + kGap;
    }
    return places;
}

void LInfoBar::Paint(LPaintContext& context) {
    const Places places = GetPlaces();
    platform::Painter& painter = context.Native();
    painter.fill({0, 0, GetWidth(), GetHeight()}, platform::Brush::solid(kPaper));
    painter.fill({0, 0, GetWidth(), 1}, platform::Brush::solid(kEdge));
    if (text_.GetWidth() <= places.text.w) {
        text_.Draw(context, places.text, look::kText);
    } else {
        const platform::TextBox box{.width = places.text.w,
                                    .height = places.text.h,
                                    .valign = platform::TextBox::Middle,
                                    .wrap = true,
                                    .trim = platform::TextBox::Tail};
        painter.draw(platform::TextLayout(text_.GetText(), {}, box, look::kText), {places.text.x, places.text.y});
    }
    for (int i = 0; i < static_cast<int>(titles_.size()); ++i) {
        // A held button looks released while the mouse is off it, just as OnLButtonUp ignores a
        // release there.
        const look::State state{.hovered = hovered_ == i, .pressed = hovered_ == i && pressed_ == i};
        look::drawPlate(painter, places.buttons[i], look::Plate::Button, state);
        titles_[i].Draw(context, places.buttons[i], look::textOn(look::Plate::Button, state),
                        platform::TextBox::Centre);
    }

    const double x = places.cross.x + kMargin, y = std::floor((kBarHeight - kCrossSize) / 2) + 1;
    platform::Path cross;
    cross.moveTo({x, y});
    cross.lineTo({x + kCrossSize, y + kCrossSize});
    cross.moveTo({x + kCrossSize, y});
    cross.lineTo({x, y + kCrossSize});
    painter.stroke(cross, {.width = 1.5}, platform::Brush::solid(hovered_ == kCross ? look::kText : look::kGlyph));
}

int LInfoBar::HitTest(Point at) const {
    const Places places = GetPlaces();
    const auto hit = std::ranges::find_if(places.buttons, [&](const Rect& button) { return button.contains(at); });
    if (hit != places.buttons.end()) return static_cast<int>(hit - places.buttons.begin());
    return places.cross.contains(at) ? kCross : kNothing;
}

void LInfoBar::SetHovered(int spot) {
    if (std::exchange(hovered_, spot) != spot) Invalidate();
}

void LInfoBar::OnLButtonDown(Point at) {
    pressed_ = hovered_ = HitTest(at);
    SetCapture();
    Invalidate();
}

void LInfoBar::OnLButtonUp(Point at) {
    // The value is taken before the capture is released, because OnCaptureLost clears pressed_.
    const int pressed = std::exchange(pressed_, kNothing);
    ReleaseMouseCapture();
    Invalidate();
    if (pressed == kNothing || HitTest(at) != pressed) return;
    const int command = pressed == kCross ? closeCommand_ : commands_[static_cast<size_t>(pressed)];
    // A command of 0 posts nothing, but the bar still closes.
    if (command) PostCommand(command);
    Hide();
}

void LInfoBar::OnCaptureLost() {
    pressed_ = kNothing;
    Invalidate();
}

/*
 * Draws, measures and operates the various kinds of button in one class, where the shape decides
 * between a plate, a mark with a title beside it, and a round help button. Clicks, keys and the
 * key equivalent all lead to press(), which changes the on state first, then calls clicked() and
 * finally trackingEnded(). The arrow part goes its own way through pressArrow(). The setters store
 * a value and ask for a repaint; draw() passes the same look to the function for the shape. Radio
 * buttons are tied together only by having the same parent and the same group.
 */
#include <algorithm>
#include <cmath>

#include "platform/controls.h"
#include "platform/widgets/press.h"
#include "platform/window.h"
#include "platform/windows/input.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kBesideTitle = 6;   // from a mark or an image to the title
constexpr double kPushPadding = 12;  // push buttons are wider than others
constexpr double kHelpSize = 20;
constexpr double kArrowZone = 20;

Insets insetsOf(Button::Shape shape) {
    switch (shape) {
        case Button::Push: return {6, 1, 6, 2};
        case Button::Toggle:
        case Button::Flat: return {2, 2, 2, 2};
        case Button::CheckBox: return {2, 1, 2, 2};
        default: return {};
    }
}

// These shapes have a plate with title and image on it. The help button is neither boxed nor
// marked, so it is handled separately.
bool isBoxed(Button::Shape shape) { return shape == Button::Push || shape == Button::Toggle || shape == Button::Flat; }

// A press reverses the on state of these shapes. A radio button isn't among them, because a press
// can only turn it on.
bool flips(Button::Shape shape) {
    return shape == Button::Toggle || shape == Button::CheckBox || shape == Button::Disclosure;
}

// Button::Return stands for both the Return and the Enter key. A button without a key equivalent
// answers to nothing.
bool answers(Button::Key key, uint8_t code) {
    return key == Button::Return ? code == input::Return || code == input::Enter
                                 : key == Button::Escape && code == input::Escape;
}

}  // namespace

struct Button::State {
    Shape shape;
    std::string title;
    int align = TextBox::Centre;
    Image image;
    Place place = None;
    bool on = false, arrowDown = false;
    Press press;

    bool showsImage() const { return image && place != None; }
    // The title is left out only if an image really takes its place: with an empty image, a button
    // set to Only still shows its title.
    bool showsTitle() const { return !title.empty() && !(showsImage() && place == Only); }
    Size contentSize(const Font& font) const;
    void drawContent(Painter& painter, Rect area, const Font& font, Colour colour, bool enabled) const;
    void drawBoxed(Painter& painter, const Button& button, const look::State& look) const;
    void drawArrow(Painter& painter, Rect area, const look::State& look) const;
    void drawHelp(Painter& painter, const Button& button, const look::State& look) const;
    void drawMarked(Painter& painter, const Button& button, const look::State& look) const;
};

// The size of title and image, which are side by side or one above the other.
Size Button::State::contentSize(const Font& font) const {
    const Size imageSize = showsImage() ? image.size() : Size();
    if (!showsTitle()) return imageSize;
    const Size text = TextLayout(title, font).used();
    if (!showsImage()) return {std::ceil(text.w), std::ceil(text.h)};
    if (place == Above) return {std::ceil(std::max(text.w, imageSize.w)), std::ceil(text.h) + imageSize.h};
    // A title of 41.2 by 15.6 beside an image of 16 by 16 needs 42 + 6 + 16 = 64 by 16.
    return {std::ceil(text.w) + kBesideTitle + imageSize.w, std::max(std::ceil(text.h), imageSize.h)};
}

// Places image and title as one block. With 100 points of room and a block of 64, centred, the
// block starts at 18: the image covers 18 to 34 and the title 40 to 82. If the room is too small,
// the block starts at the left edge and the title gets narrower, not the image.
void Button::State::drawContent(Painter& painter, Rect area, const Font& font, Colour colour, bool enabled) const {
    if (!showsImage()) return look::drawText(painter, title, area, font, colour, align);
    const Size imageSize = image.size(), whole = contentSize(font);
    const double part = align == TextBox::Left ? 0 : align == TextBox::Right ? 1 : 0.5;
    const double left = area.x + std::max(0.0, std::floor((area.w - whole.w) * part));
    const double width = std::min(area.w, whole.w);
    const auto centred = [](double from, double room, double own) { return from + std::floor((room - own) / 2); };

    Rect at{left, centred(area.y, area.h, imageSize.h), imageSize.w, imageSize.h};
    // With Only, this width is negative, but then the title isn't drawn.
    Rect text{left, area.y, width - imageSize.w - kBesideTitle, area.h};
    if (place == Above) {
        at = {centred(area.x, area.w, imageSize.w), centred(area.y, area.h, whole.h), imageSize.w, imageSize.h};
        text = {area.x, at.bottom(), area.w, whole.h - imageSize.h};
    } else if (place == Right) {
        // The title keeps the left edge of the block, and the image follows it.
        at.x = text.right() + kBesideTitle;
    } else {
        text.x = at.right() + kBesideTitle;
    }
    painter.draw(image, at, {}, enabled ? 1 : look::kFaded);
    if (showsTitle()) look::drawText(painter, title, text, font, colour, place == Above ? TextBox::Centre : align);
}

Button::Button(Rect frame, Shape shape) : Control(frame), state_(std::make_unique<State>()) {
    setShape(shape);
    impl().text = [this] {
        const bool marks = flips(state_->shape) || state_->shape == Radio;
        // The state is part of the text for shapes that have one: a check box "Wrap" that is on
        // gives "Wrap [x]".
        return state_->title + (!marks ? "" : state_->on ? " [x]" : " [ ]");
    };
    // Claims the key only if it is this button's equivalent. A disabled button claims it as well,
    // but press() then does nothing.
    impl().unusedKey = [this](const KeyEvent& event) {
        const bool mine = answers(keyEquivalent, event.code);
        if (mine) press();
        return mine;
    };
}

Button::~Button() = default;

// Appearance

Button::Shape Button::shape() const { return state_->shape; }
void Button::setShape(Shape shape) {
    state_->shape = shape;
    // This replaces insets that were set before, so a caller with its own insets has to set them
    // after the shape.
    insets = insetsOf(shape);
    update();
}

std::string Button::title() const { return state_->title; }
void Button::setTitle(std::string title) {
    state_->title = std::move(title);
    update();
}

void Button::setTitleAlign(int align) {
    state_->align = align;
    update();
}

void Button::setImage(const Image& image, Place place) {
    state_->image = image;
    state_->place = place;
    update();
}

bool Button::on() const { return state_->on; }
// Doesn't call clicked(), so the program can set the state without causing the button's action.
void Button::setOn(bool on) {
    state_->on = on;
    update();
    // Only a radio button that is turned on goes further. The calls below turn others off and
    // return here, so they don't go deeper.
    if (!on || state_->shape != Radio || !parent()) return;
    for (View* sibling : parent()->children()) {
        auto* const other = dynamic_cast<Button*>(sibling);
        if (other && other != this && other->shape() == Radio && other->group == group && other->on())
            other->setOn(false);
    }
}

bool Button::hovered() const { return state_->press.over; }
// A button that is held while the pointer is elsewhere doesn't count as pressed.
bool Button::pressed() const { return state_->press.over && state_->press.held; }

Size Button::naturalSize() const {
    const Shape shape = state_->shape;
    if (shape == Help) return {kHelpSize, kHelpSize};
    const Size content = state_->contentSize(font());
    if (!isBoxed(shape)) {
        // Without a title, the gap beside the mark is dropped too.
        const double beside = state_->title.empty() ? 0 : kBesideTitle + content.w;
        return {look::kMarkSize + beside, std::max(look::kHeight, content.h)};
    }
    // A push button with a title 42 wide and an arrow needs 42 + 2 * 12 + 20 = 86. A button with
    // just an image gets the smallest padding.
    const double padding = shape == Push ? kPushPadding : state_->showsTitle() ? look::kPadding : look::kGrid;
    return {content.w + 2 * padding + (hasArrow ? kArrowZone : 0),
            std::max(look::kHeight, content.h + 2 * look::kGrid)};
}

void Button::State::drawBoxed(Painter& painter, const Button& button, const look::State& look) const {
    // The order matters: the on state wins over the shape, and a flat button stays flat even if it
    // answers to Return.
    const look::Plate plate = on                                    ? look::Plate::Chosen
                              : shape == Flat                       ? look::Plate::Flat
                              : button.keyEquivalent == Key::Return ? look::Plate::Primary
                                                                    : look::Plate::Button;
    const Rect area = drawnArea(button);
    // Without a title there is no padding, so an image may use the whole area in a small button.
    const double side = showsTitle() ? look::kPadding : 0, arrow = button.hasArrow ? kArrowZone : 0;
    look::drawPlate(painter, area, plate, look);
    drawContent(painter, {area.x + side, area.y, area.w - 2 * side - arrow, area.h}, button.font(),
                look::textOn(plate, look), look.enabled);
    if (button.hasArrow) drawArrow(painter, {area.right() - arrow, area.y, arrow, area.h}, look);
}

void Button::State::drawArrow(Painter& painter, Rect area, const look::State& look) const {
    if (arrowDown) look::drawPlate(painter, area, look::Plate::Flat, {.pressed = true});
    // A flat button shows the line before its arrow only under the pointer or while the arrow is
    // pressed; the other shapes always show it.
    const bool apart = shape != Flat || look.hovered || arrowDown;
    if (apart) painter.fill({area.x, area.y + 4, 1, area.h - 8}, Brush::solid(look::kOutline));
    look::drawChevron(painter, {area.x + area.w / 2, area.y + std::floor(area.h / 2)}, look::Direction::Down,
                      look.enabled ? look::kGlyph : look::kDisabledText);
}

void Button::State::drawHelp(Painter& painter, const Button& button, const look::State& look) const {
    const Rect area = drawnArea(button);
    // The smallest of the three keeps the button a circle inside its area, whatever the frame.
    const double size = std::min({area.w, area.h, kHelpSize});
    const Rect round{area.x + std::floor((area.w - size) / 2), area.y + std::floor((area.h - size) / 2), size, size};
    look::drawPlate(painter, round, look::Plate::Button, look, size / 2);
    look::drawText(painter, "?", round, Font::system(button.font().spec().size, true),
                   look::textOn(look::Plate::Button, look), TextBox::Centre);
}

// Draws a check box, a radio button or an arrow, and the title beside it.
void Button::State::drawMarked(Painter& painter, const Button& button, const look::State& look) const {
    const Rect area = drawnArea(button);
    const double half = look::kMarkSize / 2, beside = look::kMarkSize + kBesideTitle;
    // The middle of the mark. It is rounded down vertically, so that the mark doesn't lie between
    // two pixels at an odd height.
    const Point mark{area.x + half, area.y + std::floor(area.h / 2)};
    if (shape == CheckBox) {
        look::drawCheckBox(painter, mark, on, look);
    } else if (shape == Radio) {
        look::drawRadio(painter, mark, on, look);
    } else {
        look::drawPlate(painter, {mark.x - half, mark.y - half, 2 * half, 2 * half}, look::Plate::Flat, look,
                        look::kGrid);
        // The arrow points down when the button is on, otherwise to the right.
        look::drawChevron(painter, mark, on ? look::Direction::Down : look::Direction::Right,
                          look.enabled ? look::kGlyph : look::kDisabledText);
    }
    look::drawText(painter, title, {area.x + beside, area.y, area.w - beside, area.h}, button.font(),
                   look::textOn(look::Plate::Button, look));
}

void Button::draw(Painter& painter, Rect) {
    const look::State look = state_->press.state(*this);
    if (isBoxed(state_->shape)) return state_->drawBoxed(painter, *this, look);
    if (state_->shape == Help) return state_->drawHelp(painter, *this, look);
    state_->drawMarked(painter, *this, look);
}

// Behaviour

void Button::press() {
    if (!enabled()) return;
    // clicked() may remove the button, for example by closing its window, and the lines after it
    // still use the button.
    const Ref<View> held(this);
    // The state changes before clicked(), so the handler reads the new one.
    if (flips(state_->shape)) setOn(!state_->on);
    // Pressing a radio button that is already on leaves it on, but clicked() is still called.
    if (state_->shape == Radio) setOn(true);
    clicked();
    // clicked() may have disabled the button, and then the end of tracking isn't reported.
    if (enabled()) trackingEnded();
}

void Button::pressArrow() {
    const Ref<View> held(this);
    state_->arrowDown = true;
    // An update() would repaint only later, perhaps after arrowPressed() has returned, and the
    // pressed arrow might never be seen.
    displayNow();
    arrowPressed();
    state_->arrowDown = false;
    update();
}

bool Button::mouse(const MouseEvent& event) {
    const bool onArrow = hasArrow && fromWindow(event.window).x >= bounds().w - kArrowZone;
    // The arrow acts when the mouse button goes down, not on release, and this event doesn't reach
    // follow(), so it can't become a click on the button itself.
    if (onArrow && event.kind == MouseEvent::Down && event.button == 0) {
        pressArrow();
        return true;
    }
    const Press::Step step = state_->press.follow(*this, event);
    // A disabled button consumes the events of a press without acting on them.
    if (step != Press::Ended || !enabled()) return step != Press::Nothing;
    // press() reports the end of tracking itself, so the other branch does it only for a press
    // that wasn't a click.
    if (isClick(*this, event)) {
        press();
    } else {
        trackingEnded();
    }
    return true;
}

// Return presses the button if the user has moved the focus there with the keyboard. After a click, the window gets
// Return. It also gets Space after a click on a button of a toolbar.
bool Button::key(const KeyEvent& event) {
    if (event.kind != KeyEvent::Down || event.mods & ~CapsLock) return false;
    // Only push buttons take Return here.
    const bool isReturn = answers(Return, event.code) && state_->shape == Push && showsFocus(*this);
    const bool isOnToolBar = state_->shape == Flat || state_->shape == Toggle;
    if ((event.code == input::Space && (!isOnToolBar || showsFocus(*this))) || isReturn) {
        // A held key presses the button once; its repeats are consumed without effect.
        if (!event.repeat) press();
        return true;
    }
    // This comes before the radio buttons, so that Down opens the arrow part if there is one.
    if (hasArrow && event.code == input::Down) {
        pressArrow();
        return true;
    }
    const bool back = event.code == input::Left || event.code == input::Up;
    if (state_->shape != Radio || !parent() || !(back || event.code == input::Right || event.code == input::Down))
        return false;

    std::vector<Button*> others;
    for (View* sibling : parent()->children()) {
        auto* const button = dynamic_cast<Button*>(sibling);
        if (!button || button->shape() != Radio || button->group != group) continue;
        // This button is added even if it is hidden or disabled, so the search below always finds
        // it and the list is never empty.
        if (button == this || (button->shown() && button->enabled())) others.push_back(button);
    }
    const auto at = static_cast<size_t>(std::find(others.begin(), others.end(), this) - others.begin());
    // Going back adds the count less one, which avoids a negative index. Among three buttons, back
    // from 0 leads to (0 + 2) % 3 = 2, and forward from 2 to 3 % 3 = 0. A button alone in its
    // group leads to itself.
    const Ref<Button> next(others[(at + (back ? others.size() - 1 : 1)) % others.size()]);
    // The next button is turned on only if it really got the focus; the old one may refuse to give
    // it up. The reference keeps the button alive while the handlers run.
    if (next != this && window()->setFocus(next.get())) next->press();
    return true;
}

bool Button::acceptsFocus() const { return enabled(); }

}  // namespace platform

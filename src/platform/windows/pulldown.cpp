/*
 * A control that shows a title, opens a menu beside itself and remembers the chosen item. Mouse
 * and keyboard both lead to open(), which waits in a nested event loop until the menu is closed,
 * then records the choice and runs the item's action. If the control's own title is empty, it
 * shows the title and image of the chosen item instead, and moves the menu's mark to it.
 */
#include <algorithm>
#include <cmath>

#include "platform/controls.h"
#include "platform/widgets/press.h"
#include "platform/windows/input.h"
#include "platform/windows/menu_impl.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kArrowZone = 20;
constexpr double kAfterImage = 6;

}  // namespace

struct PullDown::State {
    std::string title;
    bool bordered = true, open = false;
    Weak<MenuItem> chosen;
    Press press;
};

PullDown::PullDown(Rect frame) : Control(frame), state_(std::make_unique<State>()) {
    insets = {3, 0, 3, 0};
    impl().text = [this] { return !state_->title.empty() || !chosen() ? state_->title : chosen()->title; };
}
PullDown::~PullDown() = default;

void PullDown::setTitle(std::string title) {
    state_->title = std::move(title);
    update();
}

void PullDown::setBordered(bool bordered) {
    state_->bordered = bordered;
    update();
}

MenuItem* PullDown::chosen() const { return state_->chosen.get(); }

// The menu has a mark at the item that the control shows. If the control has its own title, no item has a mark.
void PullDown::choose(MenuItem* item) {
    const bool marks = state_->title.empty();
    // The old mark is removed first, so choosing the same item again leaves it marked.
    if (marks && chosen()) chosen()->on = false;
    state_->chosen = item;
    if (marks && item) item->on = true;
    update();
}

void PullDown::open() {
    // While the nested loop runs, events may reach the control again; the open flag keeps them
    // from opening a second menu.
    if (!enabled() || !menu || state_->open) return;
    const Ref<View> held(this);
    const Ref<Menu> shown = menu;
    state_->open = true;
    update();
    willOpen();
    const Ref<MenuItem> item = chooseBeside(*shown, drawnArea(*this), *this);
    state_->open = false;
    update();
    // Recorded before didClose() and the action run, so both already see the new item. Without a
    // choice, the old one stays.
    if (item) choose(item.get());
    didClose();
    if (!item) return;
    callAction(item);
    picked();
}

Size PullDown::naturalSize() const {
    double width = TextLayout(state_->title, font()).used().w;
    // Measures all items, so the width needn't change with the choice. An image of 16 and a title
    // of 40 need 16 + 6 + 40 = 62.
    for (const Ref<MenuItem>& item : menu && state_->title.empty() ? menu->items : std::vector<Ref<MenuItem>>()) {
        const double image = item->image ? item->image.size().w + kAfterImage : 0;
        width = std::max(width, TextLayout(item->title, font()).used().w + image);
    }
    return {std::ceil(width) + look::kPadding + kArrowZone, look::kHeight};
}

void PullDown::draw(Painter& painter, Rect) {
    look::State look = state_->press.state(*this);
    // mouse() drops the press before the menu opens, so the open flag keeps the plate pressed.
    look.pressed |= state_->open;
    const look::Plate plate = state_->bordered ? look::Plate::Button : look::Plate::Flat;
    const Rect area = drawnArea(*this);
    look::drawPlate(painter, area, plate, look);
    look::drawChevron(painter, {area.right() - 12, area.y + std::floor(area.h / 2)}, look::Direction::Down,
                      look.enabled ? look::kGlyph : look::kDisabledText);

    Rect text{area.x + look::kPadding, area.y, area.w - look::kPadding - kArrowZone, area.h};
    const Image image = state_->title.empty() && chosen() ? chosen()->image : Image();
    if (image) {
        const Size size = image.size();
        painter.draw(image, {text.x, text.y + std::floor((text.h - size.h) / 2), size.w, size.h}, {},
                     look.enabled ? 1 : look::kFaded);
        text.x += size.w + kAfterImage;
        text.w -= size.w + kAfterImage;
    }
    look::drawText(painter, impl().text(), text, font(), look::textOn(plate, look));
}

bool PullDown::mouse(const MouseEvent& event) {
    const Press::Step step = state_->press.follow(*this, event);
    if (step != Press::Began) return step != Press::Nothing;
    state_->press.held = false;  // the menu gets the release
    open();
    return true;
}

bool PullDown::key(const KeyEvent& event) {
    const bool opens = event.code == input::Space || event.code == input::Down || event.code == input::Up;
    // Caps Lock and Option don't matter; with other modifiers the key is left unhandled.
    if (event.kind != KeyEvent::Down || event.mods & ~(CapsLock | Option) || !opens) return false;
    open();
    return true;
}

bool PullDown::acceptsFocus() const { return enabled(); }

}  // namespace platform

/*
 * Implements modal dialogs that place themselves over their owner, a pull-down list that reports
 * the index of the picked text, and push buttons that run a function.
 */
#include "platform/widgets/panel_parts.h"

#include <algorithm>
#include <cmath>

#include "platform/look.h"

namespace platform::panel {

namespace {

constexpr double kNarrowestButton = 88;

struct Push : Button {
    Push(const std::string& title, Key key, std::function<void()> command)
        : Button({}, Button::Push), command(std::move(command)) {
        setTitle(title);
        keyEquivalent = key;
        insets = {};
    }
    void clicked() override { command(); }
    const std::function<void()> command;
};

}  // namespace

Dialog::Dialog(Size content, unsigned style, std::string title) : Window({0, 0, content.w, content.h}, style) {
    setLevel(Level::Modal);
    setTitle(std::move(title));
}

int Dialog::run(Window* owner) {
    // Keeps the dialog alive until `close` has returned, even if the modal loop drops the last
    // other reference.
    const Ref<Window> held(this);
    const bool over = owner && owner->isVisible();
    if (over) owner->addChild(*this);
    const std::vector<Screen> all = screens();
    const Rect screen = over ? all[static_cast<size_t>(owner->screenId())].visible : mainScreen().visible;
    const Rect around = over ? owner->frame() : screen;
    const Size size{std::min(frame().w, screen.w), std::min(frame().h, screen.h)};
    // Centres along one axis, then keeps the window on the screen: 300 wide over an owner at 700
    // that is 400 wide gives 750, which a screen from 0 to 1000 limits to 700.
    const auto place = [](double from, double length, double own, double low, double room) {
        return std::round(std::max(low, std::min(from + (length - own) / 2, low + room - own)));
    };
    setFrame({place(around.x, around.w, size.w, screen.x, screen.w),
              place(around.y, around.h, size.h, screen.y, screen.h), size.w, size.h});
    const int result = runModal(*this);
    close();
    return result;
}

void Choice::set(const std::vector<Item>& items, int chosen) {
    menu = makeRef<Menu>();
    for (const Item& item : items) {
        const auto made = makeRef<MenuItem>();
        made->title = item.title;
        made->image = item.image;
        // The tag is the item's index, which `picked` passes on. `chosen` must be a valid index,
        // so `items` can't be empty.
        made->tag = static_cast<int64_t>(menu->items.size());
        menu->items.push_back(made);
    }
    choose(menu->items[static_cast<size_t>(chosen)].get());
}

Ref<Button> button(const std::string& title, Button::Key key, std::function<void()> clicked) {
    return makeRef<Push>(title, key, std::move(clicked));
}

// Rounds up to whole grid steps, so that buttons with similar titles get equal widths.
double widthOf(const Button& button) {
    const double own = button.naturalSize().w + 2 * look::kGrid;
    return std::max(kNarrowestButton, std::ceil(own / look::kGrid) * look::kGrid);
}

}  // namespace platform::panel

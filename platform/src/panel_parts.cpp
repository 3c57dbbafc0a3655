/*
 * Builds the common parts of modal panels: a dialog that places itself and blocks until it has a
 * result, and push buttons that also answer to a key. The result given to end comes back from run.
 */
#include "platform/src/panel_parts.h"

#include <QPushButton>
#include <algorithm>
#include <cmath>

#include "platform/src/look.h"
#include "platform/src/qt_types.h"

namespace platform::panel {

namespace {

constexpr double kNarrowestButton = 88;
constexpr uint8_t kReturnKey = 36, kEnterKey = 76, kEscapeKey = 53;

bool isKey(Answers answers, uint8_t code) {
    return answers == Answers::Return ? code == kReturnKey || code == kEnterKey
                                      : answers == Answers::Escape && code == kEscapeKey;
}

}  // namespace

Dialog::Dialog(Size content, unsigned style, std::string title) : Window({0, 0, content.w, content.h}, style) {
    setLevel(Level::Modal);
    setTitle(std::move(title));
}

int Dialog::run(Window* owner) {
    // Holds a reference so that the dialog outlives its own close.
    const Ref<Window> held(this);
    const bool over = owner && owner->isVisible();
    if (over) owner->addChild(*this);
    const std::vector<Screen> all = screens();
    const Rect screen = over ? all[static_cast<size_t>(owner->screenId())].visible : mainScreen().visible;
    const Rect around = over ? owner->frame() : screen, size = frame();
    // Centres, then pushes back onto the screen: 300 wide over an owner at 900 that is 200 wide
    // gives 850, which a screen of 1000 limits to 700. The max comes last, so a dialog larger than
    // the screen keeps its top left corner in view.
    const auto place = [](double from, double length, double own, double low, double room) {
        return std::round(std::max(low, std::min(from + (length - own) / 2, low + room - own)));
    };
    setFrame({place(around.x, around.w, size.w, screen.x, screen.w),
              place(around.y, around.h, size.h, screen.y, screen.h), size.w, size.h});
    const int result = runModal(*this);
    close();
    return result;
}

Ref<Native<QPushButton>> button(const std::string& title, Answers key, std::function<void()> clicked) {
    // Qt reads a single ampersand as the mark of a shortcut letter, so each is doubled.
    auto* const native = new QPushButton(toQt(title).replace("&", "&&"));
    native->setDefault(key == Answers::Return);
    QObject::connect(native, &QPushButton::clicked, [clicked = std::move(clicked)] { clicked(); });
    const auto view = makeRef<Native<QPushButton>>(native);
    view->impl().text = [title] { return title; };
    // A disabled button leaves the key unused; otherwise click() takes the same path as the mouse.
    view->impl().unusedKey = [native, key](const KeyEvent& event) {
        if (!native->isEnabled() || !isKey(key, event.code)) return false;
        native->click();
        return true;
    };
    return view;
}

double widthOf(const Native<QPushButton>& button) {
    const double text = button.widget->fontMetrics().horizontalAdvance(button.widget->text());
    // Rounds the text up to whole grid steps before adding the margins, so small differences in
    // text give equal widths.
    return std::max(kNarrowestButton, std::ceil(text / look::kGrid) * look::kGrid + 8 * look::kGrid);
}

}  // namespace platform::panel

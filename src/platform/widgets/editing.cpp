/*
 * Turns keys and menu choices into editing commands, and provides the ranges, fonts and drawing
 * that text controls share. commandOf() and openMenu() both end in a Command, which the control
 * carries out itself. The menu shows its shortcuts as plain text from a table, so a change in
 * commandOf() needs the same change there.
 */
#include "platform/widgets/editing.h"

#include <QGuiApplication>
#include <QScreen>
#include <algorithm>
#include <cmath>

#include "platform/look.h"
#include "platform/loop.h"
#include "platform/menu.h"
#include "platform/raster/text_impl.h"
#include "platform/view.h"
#include "platform/window.h"

namespace platform::editing {

namespace {

constexpr uint8_t kInsertKey = 114, kDeleteKey = 117;
constexpr double kPointsPerInch = 72;

constexpr struct {
    Command command;  // None for a separator
    const char* title;
    const char* keys;
} kMenu[] = {
    {Command::Undo, "Отменить", "Ctrl+Z"},
    {Command::Redo, "Повторить", "Ctrl+Shift+Z"},
    {Command::None, "", ""},
    {Command::Cut, "Вырезать", "Ctrl+X"},
    {Command::Copy, "Копировать", "Ctrl+C"},
    {Command::Paste, "Вставить", "Ctrl+V"},
    {Command::None, "", ""},
    {Command::SelectAll, "Выделить всё", "Ctrl+A"},
};

}  // namespace

Command commandOf(const KeyEvent& event) {
    if (event.kind != KeyEvent::Down) return Command::None;
    // Caps Lock is ignored, but the other modifiers have to match exactly: one more key held down
    // gives None.
    switch (event.mods & ~CapsLock) {
        // Qualified, since plain Command is the enum of this namespace, and this is the modifier
        // key.
        case platform::Command:
            switch (event.ch) {
                case 'Z': return Command::Undo;
                case 'X': return Command::Cut;
                case 'C': return Command::Copy;
                case 'V': return Command::Paste;
                case 'A': return Command::SelectAll;
                default: return event.code == kInsertKey ? Command::Copy : Command::None;
            }
        case platform::Command | Shift: return event.ch == 'Z' ? Command::Redo : Command::None;
        case Shift:
            return event.code == kInsertKey ? Command::Paste : event.code == kDeleteKey ? Command::Cut : Command::None;
        default: return Command::None;
    }
}

void openMenu(View& view, const std::function<bool(Command)>& can, std::function<void(Command)> run) {
    const auto menu = makeRef<Menu>();
    for (const auto& [command, title, keys] : kMenu) {
        const auto item = command == Command::None ? Menu::separator() : makeRef<MenuItem>();
        item->title = title;
        item->keyText = keys;
        // Separators take the same path, so `can` is also called with Command::None and has to
        // accept it.
        item->enabled = can(command);
        // Each item gets its own copy of `run`, since the menu is used after this function has
        // returned.
        item->action = [run, command = command](MenuItem&) { run(command); };
        menu->items.push_back(item);
    }
    menu->changed();
    // The position is taken now, but the view may be gone or hidden when the menu opens. The weak
    // link allows that, and the Ref then keeps the view alive during popUp().
    post([menu, link = Weak<View>(&view), at = pointer()] {
        const Ref<View> alive(link.get());
        if (alive && alive->shown()) menu->popUp(at, *alive);
    });
}

Range within(int length, const std::function<QChar(int)>& characterAt, Range range) {
    const auto isInside = [&](int at) {  // true between the two units of a character beyond U+FFFF
        return at > 0 && at < length && characterAt(at).isLowSurrogate() && characterAt(at - 1).isHighSurrogate();
    };
    int start = std::clamp(range.start, 0, length);
    // Limiting the length before adding it avoids an overflow for "select all", which passes the
    // largest int: {3, max} in a text of 5 becomes 3 to 5.
    int end = start + std::clamp(range.length, 0, length - start);
    if (isInside(start)) --start;
    // With a pair at 2 and 3, the range {2, 1} grows to {2, 2}. An empty range at 3 moves to 2 and
    // stays empty, so a caret doesn't turn into a selection.
    if (isInside(end)) range.length > 0 ? ++end : --end;
    return {start, end - start};
}

QFont widgetFont(const Font& font) {
    const FontSpec& spec = font.spec();
    const Face& face = *font.impl().face;
    QFont native(face.families());
    if (spec.size == std::round(spec.size)) {
        native.setPixelSize(std::max(1, static_cast<int>(spec.size)));
    } else {  // Qt takes fractions only for sizes in inches
        // For example, 13.5 at 96 dots per inch is 13.5 * 72 / 96 = 10.125 points.
        native.setPointSizeF(spec.size * kPointsPerInch / QGuiApplication::primaryScreen()->logicalDotsPerInchY());
    }
    native.setWeight(static_cast<QFont::Weight>(face.weight));
    native.setItalic(face.italic);
    native.setUnderline(spec.underline);
    native.setStrikeOut(spec.strike);
    return native;
}

void drawBody(Painter& painter, const View& view, Rect body, std::optional<Colour> background, bool refused) {
    const Window* const window = view.window();
    const bool focused = window && window->isKey() && window->focus() == &view;
    look::drawPlate(painter, body, look::Plate::Field, {.enabled = view.enabled(), .focused = focused});
    const double rim = focused || refused ? 2 : 1;
    if (background) {
        // The background leaves the outline free. Its radius shrinks by the same width, so that
        // the corners stay parallel.
        const Rect inner{body.x + rim, body.y + rim, body.w - 2 * rim, body.h - 2 * rim};
        painter.fill(look::rounded(inner, look::kRadius - rim), true, Brush::solid(*background));
    }
    if (refused) look::drawOutline(painter, body, look::kError, rim);
}

}  // namespace platform::editing

// What text fields and rich texts have in common.
#pragma once

#include <QFont>
#include <QString>
#include <functional>
#include <limits>
#include <optional>

#include "platform/events.h"
#include "platform/geometry.h"
#include "platform/text.h"

namespace platform {
class Painter;
class View;
}  // namespace platform

namespace platform::editing {

// The commands that every text has, by the keys that people know from everywhere.
enum class Command { None, Undo, Redo, Cut, Copy, Paste, SelectAll };
Command commandOf(const KeyEvent& event);

// Calls the control's own operation of that name; false: there is none for this key.
template <class Text>
bool run(Text& text, Command command) {
    switch (command) {
        case Command::None: return false;
        case Command::Undo: text.undo(); break;
        case Command::Redo: text.redo(); break;
        case Command::Cut: text.cut(); break;
        case Command::Copy: text.copy(); break;
        case Command::Paste: text.paste(); break;
        case Command::SelectAll: text.select({0, std::numeric_limits<int>::max()}); break;
    }
    return true;
}

// The menu of the right button, in a later pass. `can`: what is there to be done now.
void openMenu(View& view, const std::function<bool(Command)>& can, std::function<void(Command)> run);

// Of whole characters; what lies outside the text is cut off.
Range within(int length, const std::function<QChar(int)>& characterAt, Range range);
inline Range within(const QString& text, Range range) {
    return within(
        static_cast<int>(text.size()), [&](int i) { return text.at(i); }, range);
}

// Typing is taken back word by word.
inline bool startsWord(QChar before, QChar typed) { return before.isSpace() && !typed.isSpace(); }

QFont widgetFont(const Font& font);  // for Qt's widgets

// The white body with its outline, or with the ring of the control that has the keyboard.
void drawBody(Painter& painter, const View& view, Rect body, std::optional<Colour> background, bool refused = false);

}  // namespace platform::editing

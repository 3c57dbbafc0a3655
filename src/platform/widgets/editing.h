// Editing functions that text fields and text views share.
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

// The editing commands and their usual keys.
enum class Command { None, Undo, Redo, Cut, Copy, Paste, SelectAll };
Command commandOf(const KeyEvent& event);

// Calls the control's function for the command. Returns false for Command::None.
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

// Opens the context menu, in a later pass of the loop. `can` returns true if a command is available now.
void openMenu(View& view, const std::function<bool(Command)>& can, std::function<void(Command)> run);

// Limits the range to the text. If it ends within a character of two units, the range is changed to whole characters.
Range within(int length, const std::function<QChar(int)>& characterAt, Range range);
inline Range within(const QString& text, Range range) {
    return within(
        static_cast<int>(text.size()), [&](int i) { return text.at(i); }, range);
}

// Undo removes typed text word by word. This is true if `typed` begins a new word.
inline bool startsWord(QChar before, QChar typed) { return before.isSpace() && !typed.isSpace(); }

QFont widgetFont(const Font& font);  // for Qt's widgets

// Draws the background and the outline of a text control. The outline shows the focus, and is red if `refused`.
void drawBody(Painter& painter, const View& view, Rect body, std::optional<Colour> background, bool refused = false);

}  // namespace platform::editing

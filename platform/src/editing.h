// What text fields and rich texts have in common.
#pragma once

#include <QFont>
#include <QString>
#include <limits>

#include "platform/events.h"
#include "platform/geometry.h"
#include "platform/text.h"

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

Range within(const QString& text, Range range);  // of whole characters; what lies outside the text is cut off

QFont widgetFont(const Font& font);  // for Qt's widgets

}  // namespace platform::editing

/*
 * Three independent helpers: one maps keys to commands, one fits ranges to whole characters, one
 * builds Qt fonts.
 */
#include "platform/src/editing.h"

#include <QGuiApplication>
#include <QScreen>
#include <algorithm>
#include <cmath>

#include "platform/src/text_impl.h"

namespace platform::editing {

namespace {

constexpr uint8_t kInsertKey = 114, kDeleteKey = 117;
constexpr double kPointsPerInch = 72;

// Between the two halves of a character beyond U+FFFF.
bool isInside(const QString& text, int at) {
    return at > 0 && at < text.size() && text.at(at).isLowSurrogate() && text.at(at - 1).isHighSurrogate();
}

}  // namespace

Command commandOf(const KeyEvent& event) {
    if (event.kind != KeyEvent::Down) return Command::None;
    // Caps Lock is ignored, but the other modifiers must match exactly: V with Command and Shift
    // gives None.
    switch (event.mods & ~CapsLock) {
        // Qualified, because a plain Command is the enum of this namespace.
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

Range within(const QString& text, Range range) {
    const int length = static_cast<int>(text.size());
    int start = std::clamp(range.start, 0, length);
    // Clamping the length before adding keeps a huge one, such as that of SelectAll, from
    // overflowing.
    int end = start + std::clamp(range.length, 0, length - start);
    if (isInside(text, start)) --start;
    // In a single two-unit character, {0, 1} grows to {0, 2}, while the empty {1, 0} moves to {0,
    // 0} and stays empty.
    if (isInside(text, end)) range.length > 0 ? ++end : --end;
    return {start, end - start};
}

QFont widgetFont(const Font& font) {
    const FontSpec& spec = font.spec();
    const Face& face = *font.impl().face;
    QFont native(face.family);
    if (spec.size == std::round(spec.size)) {
        native.setPixelSize(std::max(1, static_cast<int>(spec.size)));
    } else {  // Qt takes fractions only in inches
        // Qt turns points back into pixels by the same resolution: 13.5 pixels at 96 dots an inch
        // are 10.125 points. This needs a running application with a screen.
        native.setPointSizeF(spec.size * kPointsPerInch / QGuiApplication::primaryScreen()->logicalDotsPerInchY());
    }
    native.setWeight(static_cast<QFont::Weight>(face.weight));
    native.setItalic(face.italic);
    native.setUnderline(spec.underline);
    native.setStrikeOut(spec.strike);
    return native;
}

}  // namespace platform::editing

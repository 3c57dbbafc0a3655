/*
 * Changes the text, styles and selection of a QTextDocument for a TextView that can refuse or
 * alter what the user does. A key goes to changedBy(), which picks a range and a text;
 * insertLikeUser() asks the owner, type() makes the change so that it can be undone, and then the
 * owner hears of the new selection and the changed text. Styles enter the document through
 * format() and are read back by style(). The steps share `told` and `typing`: after the caret
 * moves, show() or tellSelected() has to bring both up to date.
 */
#include <QKeyEvent>
#include <QScreen>
#include <QScrollBar>
#include <QTextBlock>
#include <algorithm>

#include "platform/clipboard.h"
#include "platform/raster/text_impl.h"
#include "platform/widgets/textview_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kPointsPerInch = 72;

// The original values of a style. Qt stores only the family that replaced a missing one, and sizes in inches.
enum Property { FamilyName = QTextFormat::UserProperty, SizeInPoints };

// Turns a size of ours into the one that Qt gets. At 96 dots per inch the factor is 72 / 96 =
// 0.75, so size 16 becomes 12, which Qt draws 16 pixels high.
double inchScale(const QWidget& widget) { return kPointsPerInch / widget.screen()->logicalDotsPerInchY(); }

}  // namespace

// Places in the text

QTextCursor TextView::State::cursor(Range range) const {
    QTextCursor cursor(&document());
    cursor.setPosition(range.start);
    // The anchor stays at the start, so the caret is at the end of the range. An empty range gives
    // a plain caret.
    cursor.setPosition(range.end(), QTextCursor::KeepAnchor);
    return cursor;
}

Range TextView::State::within(Range range) const {
    return editing::within(
        length(), [this](int i) { return document().characterAt(i); }, range);
}

Range TextView::State::selection() const {
    const QTextCursor cursor = widget->textCursor();
    // The start is the smaller position even if the user selected backwards; the direction is lost
    // here.
    return {cursor.selectionStart(), cursor.selectionEnd() - cursor.selectionStart()};
}

void TextView::State::show(Range wanted) {
    // A format chosen for the next character belongs to the old caret, so it survives only if the
    // selection stays the same.
    if (wanted != selection()) typing.reset();
    widget->setTextCursor(cursor(wanted));
    // With this, the next tellSelected() finds no difference and stays silent.
    told = wanted;
}

void TextView::State::paintScrollers(Colour ground) {
    for (QScrollBar* bar : {widget->horizontalScrollBar(), widget->verticalScrollBar()}) {
        QPalette palette = bar->palette();
        palette.setColor(QPalette::Window, toQt(ground));
        bar->setPalette(palette);
    }
}

// Styles

TextView::State::Piece TextView::State::pieceAt(int position) const {
    const QTextBlock block = document().findBlock(position);
    for (auto it = block.begin(); !it.atEnd(); ++it) {
        const QTextFragment part = it.fragment();
        if (part.contains(position)) return {part.charFormat(), part.position(), part.position() + part.length()};
    }
    // No fragment holds the position, so it is the end of the paragraph, which counts in the
    // length of the block: "ab" at 0 has length 3, and its end is the piece from 2 to 3.
    const int end = block.position() + block.length();
    // Qt keeps the character format of a block in the break before it, so the format of this break
    // is found at the next block. The last block has no next one and gives its own.
    return {(block.next().isValid() ? block.next() : block).charFormat(), end - 1, end};
}

// Sets just the requested parts, so merging the result into other text leaves its remaining
// properties alone.
QTextCharFormat TextView::State::format(unsigned parts, const TextStyle& style) const {
    QTextCharFormat format;
    if (parts & Family) {
        format.setFontFamilies({Font::make({.family = style.family}).impl().face->family});
        format.setProperty(FamilyName, toQt(style.family));
    }
    if (parts & FontSize) {
        // Qt rejects sizes of 0 or less. The size as given is kept beside it: for 0, Qt gets the
        // size for 1, and style() still returns 0.
        format.setFontPointSize(std::max(1.0, style.size) * inchScale(*widget));
        format.setProperty(SizeInPoints, style.size);
    }
    if (parts & Bold) format.setFontWeight(style.bold ? QFont::Bold : QFont::Normal);
    if (parts & Italic) format.setFontItalic(style.italic);
    if (parts & Underline) format.setFontUnderline(style.underline);
    if (parts & Strike) format.setFontStrikeOut(style.strike);
    if (parts & Fore) format.setForeground(toQt(style.colour));
    // The empty brush is set explicitly: if the property were missing, a merge would keep the old
    // background. style() reads it as no background.
    if (parts & Back) format.setBackground(style.back ? QBrush(toQt(*style.back)) : QBrush());
    return format;
}

// The reverse of format(). Family, size, weight and slant fall back to the view's own font where
// the text has none set.
TextStyle TextView::State::style(const QTextCharFormat& format) const {
    const FontSpec& own = owner.font().spec();
    const auto has = [&](int property) { return format.hasProperty(property); };
    const QBrush fore = format.foreground(), back = format.background();
    return {
        .family = has(FamilyName) ? fromQt(format.stringProperty(FamilyName)) : own.family,
        .size = has(SizeInPoints) ? format.doubleProperty(SizeInPoints) : own.size,
        .bold = (has(QTextFormat::FontWeight) ? format.fontWeight() : own.weight) > QFont::Medium,
        .italic = has(QTextFormat::FontItalic) ? format.fontItalic() : own.italic,
        .underline = format.fontUnderline(),
        .strike = format.fontStrikeOut(),
        .colour = fromQt(fore.style() == Qt::NoBrush ? widget->palette().color(QPalette::Active, QPalette::Text)
                                                     : fore.color()),
        .back = back.style() == Qt::NoBrush ? std::optional<Colour>() : fromQt(back.color()),
    };
}

// The format for text that replaces other text, or is typed at the caret.
QTextCharFormat TextView::State::formatTyped(Range replaced) const {
    if (typing) return *typing;
    // An empty first line has the style of its line break: undo doesn't change its own.
    const bool isFirstLineEmpty = !replaced.start && document().characterAt(0) == QChar::ParagraphSeparator;
    // Replaced text passes on the style of its first character. A wholly empty text also has a
    // separator at 0, but no line break of its own, hence the check of length().
    if (replaced.length || (isFirstLineEmpty && length())) return pieceAt(replaced.start).format;
    // At a plain caret, Qt gives the format of the character before it.
    return cursor(replaced).charFormat();
}

// Changes

QTextCursor TextView::State::insert(Range replaced, const QString& text) {
    const QTextCharFormat format = formatTyped(replaced);
    QString lines = text;
    // One character replaces one, so positions in the text stay the same. Qt starts a new
    // paragraph at each '\n'.
    for (const char16_t softBreak : {u'\v', u'\f', u'\u2028'}) lines.replace(softBreak, '\n');
    QTextCursor place = cursor(replaced);
    place.insertText(lines, format);
    return place;
}

// `styled` is the same text with its styles, or null.
void TextView::State::type(Range replaced, const QString& text, const QTextDocumentFragment* styled) {
    // Taken before the change, because afterwards the replaced characters and their format are
    // gone. The empty lines below need it too.
    const QTextCharFormat format = formatTyped(replaced);
    if (!length() && !document().isUndoAvailable()) {  // after undo, the empty text still has the chosen style
        // The style of the empty text shouldn't become an undo step of its own. Switching undo off
        // clears the list, so this happens only while there is nothing to undo.
        document().setUndoRedoEnabled(false);
        cursor({}).setBlockCharFormat(format);
        document().setUndoRedoEnabled(true);
    }
    // Has to come after the switch above, which resets the list it counts. Its destructor runs
    // after setTextCursor() at the end, and so records the final caret for redo.
    const Change change(*this);

    // Qt joins typed letters to one undo step; an edit block starts a new step.
    QTextCursor step = cursor(replaced);
    // At position 0 there is no character before, and front() needs a text that isn't empty.
    const bool newWord = replaced.start && !text.isEmpty() &&
                         editing::startsWord(document().characterAt(replaced.start - 1), text.front());
    if (newWord) step.beginEditBlock();
    QTextCursor caret;
    if (styled) {
        QTextCursor place = cursor({replaced.start, 0});
        // Read before the insertion, then given to all paragraphs that the fragment touches, so
        // pasted text takes the shape of the paragraph it lands in.
        const QTextBlockFormat shape = place.blockFormat();
        step.beginEditBlock();
        caret = cursor(replaced);
        caret.insertFragment(*styled);
        cursor({replaced.start, caret.position() - replaced.start}).setBlockFormat(shape);  // the fragment has its own
        step.endEditBlock();
    } else {
        caret = insert(replaced, text);
    }
    if (newWord) step.endEditBlock();
    // Otherwise, empty lines would lose the style of their letters.
    for (const int place : {replaced.start, caret.position()}) {
        QTextCursor line = cursor({place, 0});
        // A block of length 1 has nothing but its end. After "\n" is typed behind "ab", the caret
        // is at 3 in such a block, and it gets the format.
        if (line.block().length() > 1 || line.blockCharFormat() == format) continue;
        // Joins the styling to the insertion, so that one undo takes back both.
        step.joinPreviousEditBlock();
        line.setBlockCharFormat(format);
        step.endEditBlock();
        document().markContentsDirty(place, 1);  // Qt forgets that the height of the line changes
    }
    widget->setTextCursor(caret);
}

void TextView::State::insertLikeUser(Range replaced, const QString& text, const QTextDocumentFragment* styled) {
    // The owner's functions called below run code that may drop the last other reference to the
    // view.
    const Ref<TextView> held(&owner);
    std::string replacement = fromQt(text);
    if (!editable || !owner.enabled() || !owner.accepts(within(replaced), replacement)) return;
    // Computed again, since accepts() may have changed the text, and also the replacement.
    replaced = within(replaced);
    if (!replaced.length && replacement.empty()) return;
    const QString accepted = toQt(replacement);
    // If the owner altered the text, the styles no longer fit its characters and are dropped.
    type(replaced, accepted, accepted == text ? styled : nullptr);
    tellSelected();
    owner.changed();
}

std::optional<Range> TextView::State::deletedBy(const QKeyEvent& event) const {
    const auto way = [&]() -> std::optional<QTextCursor::MoveOperation> {
        // Keys of the number pad carry this modifier, and should delete like the others.
        const auto mods = event.modifiers() & ~Qt::KeypadModifier;
        if (event.key() == Qt::Key_Backspace && !(mods & ~Qt::ShiftModifier)) return QTextCursor::PreviousCharacter;
        if (event.key() == Qt::Key_Delete && !mods) return QTextCursor::NextCharacter;
        if (event.matches(QKeySequence::DeleteStartOfWord)) return QTextCursor::PreviousWord;
        if (event.matches(QKeySequence::DeleteEndOfWord)) return QTextCursor::NextWord;
        if (event.matches(QKeySequence::DeleteEndOfLine)) return QTextCursor::EndOfBlock;
        return {};
    }();
    if (!way) return {};
    QTextCursor cursor = widget->textCursor();
    // An existing selection is deleted as it is, whatever the key. Otherwise the caret moves:
    // Backspace at 5 gives start 4 and length 1, at 0 an empty range.
    if (!cursor.hasSelection()) cursor.movePosition(*way, QTextCursor::KeepAnchor);
    return Range{cursor.selectionStart(), cursor.selectionEnd() - cursor.selectionStart()};
}

bool TextView::State::changedBy(const QKeyEvent& event) {
    if (!editable) return false;
    if (const auto deleted = deletedBy(event)) {
        insertLikeUser(*deleted, {});
        // True even if the owner refused or there was nothing to delete, so that nobody else
        // handles the key.
        return true;
    }
    const bool shortcut = event.modifiers() & (Qt::ControlModifier | Qt::MetaModifier);
    switch (event.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            if (shortcut) return false;
            if (!owner.command(NewLine)) insertLikeUser(selection(), "\n");
            return true;
        case Qt::Key_Tab:
        case Qt::Key_Backtab:
            if (shortcut) return false;
            // Shift+Tab types nothing; the owner's answer decides whether the key counts as
            // handled.
            if (event.modifiers() & Qt::ShiftModifier) return owner.command(BackTab);
            if (!owner.command(Tab)) insertLikeUser(selection(), "\t");
            return true;
        default: break;
    }
    const QString text = event.text();
    const auto isTyped = [](QChar c) {  // emoji consist of two surrogates
        return c.isPrint() || c.isSurrogate() || c.category() == QChar::Other_Format;
    };
    // Keys such as Escape come with a control character as their text, which must not get into the
    // document.
    if (text.isEmpty() || shortcut || !isTyped(text[0])) return false;
    insertLikeUser(selection(), text);
    return true;
}

bool TextView::State::can(editing::Command command) const {
    const bool changes = editable && owner.enabled(), selected = widget->textCursor().hasSelection();
    switch (command) {
        case editing::Command::Undo: return changes && document().isUndoAvailable();
        case editing::Command::Redo: return changes && document().isRedoAvailable();
        case editing::Command::Cut: return changes && selected;
        case editing::Command::Copy: return selected;
        case editing::Command::Paste: return changes && clipboardText();
        // False for an empty text. It works in a text that can't be edited, as does Copy.
        case editing::Command::SelectAll: return length();
        case editing::Command::None: break;
    }
    return false;
}

bool TextView::State::goBack(editing::Command command) {
    if (!can(command)) return false;
    const Ref<TextView> held(&owner);
    const bool isUndo = command == editing::Command::Undo;
    isUndo ? widget->undo() : widget->redo();
    const std::map<int, int>& carets = isUndo ? undone : redone;
    // The length of the list after the step is the key. A change from 2 to 3 steps stored
    // undone[2] and redone[3]: undo arrives at 2, redo at 3. Without an entry, Qt's caret stays.
    const auto caret = carets.find(document().availableUndoSteps());
    if (caret != carets.end()) widget->setTextCursor(cursor({caret->second, 0}));
    tellSelected();
    owner.changed();
    return true;
}

void TextView::State::tellSelected() {
    const Range now = selection();
    if (now == told) return;
    const Ref<TextView> held(&owner);
    // The owner may choose another selection than the user's; it is cut to the text before use.
    const Range before = told, wanted = within(owner.selecting(before, now));
    if (wanted != now) show(wanted);
    // Set before selected() is called, so a nested call with the same selection ends at once.
    told = wanted;
    // Typing a character moves the caret and so ends the chosen format, but the next character
    // takes it over from the one before it.
    typing.reset();
    // If the owner put the old selection back, nothing has changed for it.
    if (wanted != before) owner.selected();
}

}  // namespace platform

#include <QAbstractTextDocumentLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QScreen>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <algorithm>

#include "platform/clipboard.h"
#include "platform/look.h"
#include "platform/paint.h"
#include "platform/raster/text_impl.h"
#include "platform/textcontrols.h"
#include "platform/widgets/editing.h"
#include "platform/window.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"

namespace platform {

struct TextView::State {
    State(TextView& view, QTextEdit* widget) : owner(view), widget(widget) {}

    QTextDocument& document() const { return *widget->document(); }
    int length() const { return document().characterCount() - 1; }  // Qt ends the last paragraph, too
    QTextCursor cursor(Range range) const;
    Range within(Range range) const;
    Range selection() const;
    void show(Range wanted);  // tells nobody

    void paintScrollers(Colour ground);

    QTextCharFormat format(unsigned parts, const TextStyle& style) const;
    TextStyle style(const QTextCharFormat& format) const;
    QTextCharFormat formatTyped(Range replaced) const;

    QTextCursor insert(Range replaced, const QString& text);  // the caret behind it
    void insertLikeUser(Range replaced, const QString& text, const QTextDocumentFragment* styled = nullptr);
    bool changedBy(const QKeyEvent& event);  // whether the key was one that changes the text
    std::optional<Range> deletedBy(const QKeyEvent& event) const;
    bool can(editing::Command command) const;
    void goBack(editing::Command command);  // or forth: Undo, Redo
    void tellSelected();

    TextView& owner;
    QTextEdit* const widget;
    std::optional<QTextCharFormat> typing;  // chosen for the next character
    Range told;                             // the selection that the owner knows of
    std::optional<Colour> background;
    bool editable = true, bordered = true;
};

namespace {

constexpr double kBorder = 3;  // the focus ring and its round corners
constexpr int kMargin = 4;     // around the text
constexpr double kPointsPerInch = 72;

// As they were given: Qt knows only the font that took the family's place, and sizes in inches.
enum Property { FamilyName = QTextFormat::UserProperty, SizeInPoints };

std::string plain(QString text) { return fromQt(text.replace(QChar::ParagraphSeparator, '\n')); }

// The clipboard gives this object back as long as nobody else has copied anything. Other programs see its text.
struct CopiedText : QMimeData {
    explicit CopiedText(const QTextCursor& selected) : styled(selected.selection()) {
        setText(toQt(plain(selected.selectedText())));
    }
    const QTextDocumentFragment styled;
};

// Qt shows the text and moves the caret. All changes go through the view's state, where they can be refused.
class TextWidget : public QTextEdit {
public:
    TextView::State* view = nullptr;  // null once it is gone: Qt may need the widget a little longer
    using QTextEdit::setViewportMargins;

protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool isHistory = event->matches(QKeySequence::Undo) || event->matches(QKeySequence::Redo);
        if (!view || isHistory) return event->ignore();  // keyEquivalent() had nothing to undo
        const Ref<TextView> held(&view->owner);
        if (view->changedBy(*event)) return;
        QTextEdit::keyPressEvent(event);
        view->tellSelected();
    }

    void inputMethodEvent(QInputMethodEvent* event) override {
        if (!view || !view->editable) return event->ignore();
        const Ref<TextView> held(&view->owner);
        QInputMethodEvent none;
        QTextEdit::inputMethodEvent(&none);  // takes out what was being composed
        const Range selection = view->selection();
        if (event->replacementLength()) {
            view->insertLikeUser({selection.start + event->replacementStart(), event->replacementLength()},
                                 event->commitString());
        } else if (!event->commitString().isEmpty() || (selection.length && !event->preeditString().isEmpty())) {
            view->insertLikeUser(selection, event->commitString());
        }
        QInputMethodEvent composed(event->preeditString(), event->attributes());
        QTextEdit::inputMethodEvent(&composed);
    }

    void mousePressEvent(QMouseEvent* event) override {
        QTextEdit::mousePressEvent(event);
        if (!view) return;
        const Ref<TextView> held(&view->owner);
        view->tellSelected();
        if (event->button() != Qt::RightButton) return;
        editing::openMenu(
            *held, [this](editing::Command command) { return view->can(command); },
            [text = held.get()](editing::Command command) { editing::run(*text, command); });
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        QTextEdit::mouseDoubleClickEvent(event);
        if (view) view->tellSelected();
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        dragging_ = true;
        QTextEdit::mouseMoveEvent(event);
        dragging_ = false;
        if (view) view->tellSelected();
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        QTextEdit::mouseReleaseEvent(event);
        if (view) view->tellSelected();
    }

    // A drag of Qt's would take the text out behind the view's back. Without data there is none.
    QMimeData* createMimeDataFromSelection() const override {
        return dragging_ ? nullptr : QTextEdit::createMimeDataFromSelection();
    }
    void insertFromMimeData(const QMimeData* data) override {  // by the middle button
        if (view && data->hasText()) view->insertLikeUser(view->selection(), data->text());
    }

private:
    bool dragging_ = false;
};

// A stretch of one format: part of a paragraph, or its end.
struct Piece {
    QTextCharFormat format;
    int start, end;
};

Piece pieceAt(const QTextDocument& document, int position) {
    const QTextBlock block = document.findBlock(position);
    for (auto it = block.begin(); !it.atEnd(); ++it) {
        const QTextFragment part = it.fragment();
        if (part.contains(position)) return {part.charFormat(), part.position(), part.position() + part.length()};
    }
    const int end = block.position() + block.length();
    return {(block.next().isValid() ? block.next() : block).charFormat(), end - 1, end};
}

Qt::Alignment toQtAlign(int align) {
    constexpr Qt::Alignment kAligns[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight, Qt::AlignJustify};
    return kAligns[std::clamp(align, 0, 3)];
}

int fromQtAlign(Qt::Alignment align) {
    return align & Qt::AlignHCenter   ? TextBox::Centre
           : align & Qt::AlignRight   ? TextBox::Right
           : align & Qt::AlignJustify ? TextBox::Justify
                                      : TextBox::Left;
}

double inchScale(const QWidget& widget) { return kPointsPerInch / widget.screen()->logicalDotsPerInchY(); }

}  // namespace

// Places in the text

QTextCursor TextView::State::cursor(Range range) const {
    QTextCursor cursor(&document());
    cursor.setPosition(range.start);
    cursor.setPosition(range.end(), QTextCursor::KeepAnchor);
    return cursor;
}

Range TextView::State::within(Range range) const {
    return editing::within(
        length(), [this](int i) { return document().characterAt(i); }, range);
}

Range TextView::State::selection() const {
    const QTextCursor cursor = widget->textCursor();
    return {cursor.selectionStart(), cursor.selectionEnd() - cursor.selectionStart()};
}

void TextView::State::show(Range wanted) {
    if (wanted != selection()) typing.reset();
    widget->setTextCursor(cursor(wanted));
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

QTextCharFormat TextView::State::format(unsigned parts, const TextStyle& style) const {
    QTextCharFormat format;
    if (parts & Family) {
        format.setFontFamilies({Font::make({.family = style.family}).impl().face->family});
        format.setProperty(FamilyName, toQt(style.family));
    }
    if (parts & FontSize) {
        format.setFontPointSize(std::max(1.0, style.size) * inchScale(*widget));
        format.setProperty(SizeInPoints, style.size);
    }
    if (parts & Bold) format.setFontWeight(style.bold ? QFont::Bold : QFont::Normal);
    if (parts & Italic) format.setFontItalic(style.italic);
    if (parts & Underline) format.setFontUnderline(style.underline);
    if (parts & Strike) format.setFontStrikeOut(style.strike);
    if (parts & Fore) format.setForeground(toQt(style.colour));
    if (parts & Back) format.setBackground(style.back ? QBrush(toQt(*style.back)) : QBrush());
    return format;
}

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

// Of text that takes the place of other text, or is typed at a caret.
QTextCharFormat TextView::State::formatTyped(Range replaced) const {
    if (typing) return *typing;
    if (replaced.length) return pieceAt(document(), replaced.start).format;
    return cursor(replaced).charFormat();
}

// Changes

QTextCursor TextView::State::insert(Range replaced, const QString& text) {
    const QTextCharFormat format = formatTyped(replaced);
    QTextCursor place = cursor(replaced);
    place.insertText(text, format);
    return place;
}

void TextView::State::insertLikeUser(Range replaced, const QString& text, const QTextDocumentFragment* styled) {
    const Ref<TextView> held(&owner);
    std::string replacement = fromQt(text);
    if (!editable || !owner.enabled() || !owner.accepts(within(replaced), replacement)) return;
    replaced = within(replaced);
    if (!replaced.length && replacement.empty()) return;
    const QTextCharFormat format = formatTyped(replaced);

    QTextCursor step(&document());  // Qt joins what is typed to one, but not with a block of its own
    const bool newWord = replaced.start && !text.isEmpty() &&
                         editing::startsWord(document().characterAt(replaced.start - 1), text.front());
    if (newWord) step.beginEditBlock();
    QTextCursor caret;
    if (styled && toQt(replacement) == text) {  // the owner takes it as it is
        QTextCursor place = cursor({replaced.start, 0});
        const QTextBlockFormat shape = place.blockFormat();
        step.beginEditBlock();
        caret = cursor(replaced);
        caret.insertFragment(*styled);
        place.setPosition(replaced.start);
        place.setBlockFormat(shape);  // which the fragment may have changed
        step.endEditBlock();
    } else {
        caret = insert(replaced, toQt(replacement));
    }
    if (newWord) step.endEditBlock();
    if (replacement.empty() && caret.block().length() == 1) {  // a line without letters would forget their style
        step.joinPreviousEditBlock();
        caret.setBlockCharFormat(format);
        step.endEditBlock();
    }
    widget->setTextCursor(caret);
    tellSelected();
    owner.changed();
}

std::optional<Range> TextView::State::deletedBy(const QKeyEvent& event) const {
    const auto way = [&]() -> std::optional<QTextCursor::MoveOperation> {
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
    if (!cursor.hasSelection()) cursor.movePosition(*way, QTextCursor::KeepAnchor);
    return Range{cursor.selectionStart(), cursor.selectionEnd() - cursor.selectionStart()};
}

bool TextView::State::changedBy(const QKeyEvent& event) {
    if (!editable) return false;
    if (const auto deleted = deletedBy(event)) {
        insertLikeUser(*deleted, {});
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
            if (event.modifiers() & Qt::ShiftModifier) return owner.command(BackTab);
            if (!owner.command(Tab)) insertLikeUser(selection(), "\t");
            return true;
        default: break;
    }
    const QString text = event.text();
    if (text.isEmpty() || shortcut || !(text[0].isPrint() || text[0].category() == QChar::Other_Format)) return false;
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
        case editing::Command::SelectAll: return length();
        case editing::Command::None: break;
    }
    return false;
}

void TextView::State::goBack(editing::Command command) {
    if (!can(command)) return;
    const Ref<TextView> held(&owner);
    command == editing::Command::Undo ? widget->undo() : widget->redo();
    tellSelected();
    owner.changed();
}

void TextView::State::tellSelected() {
    const Range now = selection();
    if (now == told) return;
    const Ref<TextView> held(&owner);
    const Range before = told, wanted = within(owner.selecting(before, now));
    if (wanted != now) show(wanted);
    told = wanted;
    typing.reset();
    if (wanted != before) owner.selected();
}

// The view

TextView::TextView(Rect frame) : Control(frame) {
    auto* const widget = new TextWidget;
    state_ = std::make_unique<State>(*this, widget);
    widget->view = state_.get();
    widget->setFrameShape(QFrame::NoFrame);
    widget->viewport()->setAutoFillBackground(false);  // the view draws the body
    widget->document()->setDocumentMargin(kMargin);
    QPalette palette = widget->palette();
    palette.setColor(QPalette::Inactive, QPalette::Highlight, toQt(look::kRowSelection));
    widget->setPalette(palette);
    state_->paintScrollers(look::kControl);
    impl().scrollArea = widget;
    impl().text = [this] { return text(); };
    impl().nativeInsets = {kBorder, kBorder, kBorder, kBorder};
    impl().embed(widget);
}

TextView::~TextView() { static_cast<TextWidget*>(state_->widget)->view = nullptr; }

std::string TextView::text() const { return plain(state_->document().toRawText()); }
int TextView::length() const { return state_->length(); }

void TextView::setText(std::string text) {
    QTextDocument& document = state_->document();
    document.setUndoRedoEnabled(false);
    state_->insert({0, length()}, toQt(text));
    document.setUndoRedoEnabled(true);
    state_->show({});
}

void TextView::replace(Range range, std::string text) {
    state_->insert(state_->within(range), toQt(text));
    state_->told = selection();
}

void TextView::asOne(const std::function<void()>& changes) {
    QTextCursor step(&state_->document());
    step.beginEditBlock();
    changes();
    step.endEditBlock();
}

TextStyle TextView::styleAt(int position, Range* run) const {
    const QTextDocument& document = state_->document();
    const int length = state_->length();
    if (run) *run = {};
    if (!length) return typing();

    const Piece here = pieceAt(document, std::clamp(position, 0, length - 1));
    const TextStyle style = state_->style(here.format);
    if (!run) return style;
    const auto isSame = [&](const Piece& piece) {
        return piece.format == here.format || state_->style(piece.format) == style;
    };
    int start = here.start, end = here.end;
    while (start > 0) {
        const Piece before = pieceAt(document, start - 1);
        if (!isSame(before)) break;
        start = before.start;
    }
    while (end < length) {
        const Piece after = pieceAt(document, end);
        if (!isSame(after)) break;
        end = after.end;
    }
    *run = {start, std::min(end, length) - start};
    return style;
}

void TextView::setStyle(Range range, unsigned parts, const TextStyle& style) {
    const Range part = state_->within(range);
    if (part.length) state_->cursor(part).mergeCharFormat(state_->format(parts, style));
}

TextStyle TextView::typing() const { return state_->style(state_->formatTyped(selection())); }

void TextView::setTyping(unsigned parts, const TextStyle& style) {
    QTextCharFormat next = state_->formatTyped(selection());
    next.merge(state_->format(parts, style));
    state_->typing = next;
}

ParaStyle TextView::paraAt(int position, Range* paragraph) const {
    const QTextBlock block = state_->document().findBlock(std::clamp(position, 0, length()));
    if (paragraph) *paragraph = {block.position(), std::min(block.length(), length() - block.position())};
    const QTextBlockFormat format = block.blockFormat();
    return {fromQtAlign(format.alignment()), format.textIndent(), format.topMargin(), format.bottomMargin()};
}

void TextView::setPara(Range range, const ParaStyle& style) {
    const Range part = state_->within(range);
    QTextBlockFormat format;
    format.setAlignment(toQtAlign(style.align));
    format.setTextIndent(style.firstIndent);
    format.setTopMargin(style.before);
    format.setBottomMargin(style.after);
    // Without the last character: it may be the end of the paragraph, behind which the next one begins.
    state_->cursor({part.start, std::max(0, part.length - 1)}).mergeBlockFormat(format);
}

Range TextView::selection() const { return state_->selection(); }
void TextView::select(Range range) { state_->show(state_->within(range)); }

int TextView::lineCount(bool laidOut) const {
    const QTextDocument& document = state_->document();
    const bool openEnd = document.lastBlock().length() == 1;
    if (!laidOut) return document.blockCount() - openEnd;
    if (!state_->widget->isVisible()) state_->widget->grab({0, 0, 1, 1});  // only this tells it of its size
    document.documentLayout()->blockBoundingRect(document.lastBlock());    // lays out what wasn't shown yet
    int lines = 0;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        lines += block.layout()->lineCount();
    return lines - openEnd;
}

int TextView::lineStart(int line) const {
    const QTextBlock block = state_->document().findBlockByNumber(line);
    return block.isValid() && block.position() < length() ? block.position() : 0;
}

int TextView::lineOf(int position) const {
    return state_->document().findBlock(std::clamp(position, 0, length())).blockNumber();
}

// The looks

void TextView::setMargins(double left, double right) {
    static_cast<TextWidget*>(state_->widget)->setViewportMargins(qRound(left), 0, qRound(right), 0);
}

void TextView::setWrap(bool wrap) {
    state_->widget->setLineWrapMode(wrap ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
}

void TextView::setEditable(bool editable) {
    state_->editable = editable;
    state_->widget->setReadOnly(!editable);
}

void TextView::setPrompt(std::string prompt) { state_->widget->setPlaceholderText(toQt(prompt)); }

void TextView::setBordered(bool bordered) {
    const double border = bordered ? kBorder : 0;
    state_->bordered = bordered;
    impl().nativeInsets = {border, border, border, border};
    impl().place();
    update();
}

void TextView::setColours(Colour background, Colour caret) {
    QPalette palette = state_->widget->palette();
    for (const auto group : {QPalette::Active, QPalette::Inactive})
        palette.setColor(group, QPalette::Text, toQt(caret));
    state_->widget->setPalette(palette);
    state_->background = background;
    state_->paintScrollers(background);
    update();
}

void TextView::setSelectionColours(Colour text, Colour background) {
    QPalette palette = state_->widget->palette();
    palette.setColor(QPalette::HighlightedText, toQt(text));
    palette.setColor(QPalette::Highlight, toQt(background));
    state_->widget->setPalette(palette);
}

void TextView::setFont(const Font& font) {
    Control::setFont(font);
    state_->widget->setFont(editing::widgetFont(font));
}

void TextView::setEnabled(bool enabled) {
    if (!enabled && window() && window()->focus() == this) window()->setFocus(nullptr);
    Control::setEnabled(enabled);
    state_->widget->setEnabled(enabled);
}

void TextView::draw(Painter& painter, Rect) {
    if (state_->bordered) {
        editing::drawBody(painter, *this, bounds(), state_->background);
    } else {
        painter.fill(bounds(), Brush::solid(state_->background.value_or(look::kControl)));
    }
}

// Commands

void TextView::undo() { state_->goBack(editing::Command::Undo); }
void TextView::redo() { state_->goBack(editing::Command::Redo); }
void TextView::forgetUndo() { state_->document().clearUndoRedoStacks(); }

void TextView::copy() {
    if (state_->can(editing::Command::Copy)) {
        QGuiApplication::clipboard()->setMimeData(new CopiedText(state_->widget->textCursor()));
    }
}

void TextView::cut() {
    if (!state_->can(editing::Command::Cut)) return;
    copy();
    state_->insertLikeUser(selection(), {});
}

void TextView::paste() {
    if (!state_->can(editing::Command::Paste)) return;
    const auto* const copied = dynamic_cast<const CopiedText*>(QGuiApplication::clipboard()->mimeData());
    const QTextDocumentFragment styled = isRich && copied ? copied->styled : QTextDocumentFragment();
    state_->insertLikeUser(selection(), toQt(clipboardText().value_or("")), styled.isEmpty() ? nullptr : &styled);
}

bool TextView::acceptsFocus() const { return enabled(); }

bool TextView::keyEquivalent(const KeyEvent& event) {
    const editing::Command command = editing::commandOf(event);
    if (window()->focus() != this) return false;
    const bool isHistory = command == editing::Command::Undo || command == editing::Command::Redo;
    if (isHistory && !state_->can(command)) return false;  // the window may have something to undo
    if (command != editing::Command::SelectAll) return editing::run(*this, command);
    state_->widget->selectAll();  // by the user, who is to be heard of
    state_->tellSelected();
    return true;
}

}  // namespace platform

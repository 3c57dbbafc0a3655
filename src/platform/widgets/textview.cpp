#include <QAbstractTextDocumentLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QScreen>
#include <QScrollBar>
#include <QSyntaxHighlighter>
#include <QTextBlock>
#include <QTextDocument>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <algorithm>

#include "platform/clipboard.h"
#include "platform/look.h"
#include "platform/paint.h"
#include "platform/raster/text_impl.h"
#include "platform/widgets/textview_impl.h"
#include "platform/window.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kBorder = 3;  // for the focus ring and its round corners
constexpr int kMargin = 4;     // around the text

std::string plain(QString text) { return fromQt(text.replace(QChar::ParagraphSeparator, '\n')); }

// Copied text with its styles. The clipboard returns this object until something else is copied. Other programs get the
// plain text.
struct CopiedText : QMimeData {
    explicit CopiedText(const QTextCursor& selected) : styled(selected.selection()) {
        setText(toQt(plain(selected.selectedText())));
    }
    const QTextDocumentFragment styled;
};

// Shows emoji, and letters that italics lack, as the canvas does.
struct LetterFormatter : QSyntaxHighlighter {
    using QSyntaxHighlighter::QSyntaxHighlighter;
    void highlightBlock(const QString& text) override {
        for (auto part = currentBlock().begin(); !part.atEnd(); ++part) {
            const QTextFragment same = part.fragment();  // has one font
            const int from = same.position() - currentBlock().position();
            for (const auto& [start, length, format] : uprightOf(same.text(), same.charFormat().font()))
                setFormat(from + start, length, format);
        }
        for (const auto& [start, length, format] : emojiOf(text, *Font().impl().face)) setFormat(start, length, format);
    }
};

// Qt shows the text and moves the caret. All changes go through TextView::State, where they can be refused.
class TextWidget : public QTextEdit {
public:
    TextView::State* view = nullptr;  // null after the view was deleted; Qt may need the widget a little longer
    using QTextEdit::setViewportMargins;

protected:
    void focusInEvent(QFocusEvent* event) override {
        if (view) view->resized = {};
        QTextEdit::focusInEvent(event);
    }

    void keyPressEvent(QKeyEvent* event) override {
        const bool isHistory = event->matches(QKeySequence::Undo) || event->matches(QKeySequence::Redo);
        if (!view || isHistory) return event->ignore();  // there was nothing to undo here, so the window gets the key
        const Ref<TextView> held(&view->owner);
        if (view->changedBy(*event)) return;
        // This copy has no text: Qt would insert the letters of shortcuts in other alphabets than the Latin one.
        QKeyEvent key(event->type(), event->key(), event->modifiers());
        QTextEdit::keyPressEvent(&key);
        event->setAccepted(key.isAccepted());
        view->tellSelected();
    }

    void inputMethodEvent(QInputMethodEvent* event) override {
        if (!view || !view->editable) return event->ignore();
        const Ref<TextView> held(&view->owner);
        QInputMethodEvent none;
        QTextEdit::inputMethodEvent(&none);  // removes text that is still being composed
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
        // Within a selection, Qt would begin a drag, which moves text without calling TextView::State.
        if (event->button() == Qt::LeftButton && !(event->modifiers() & Qt::ShiftModifier)) {
            QTextCursor caret = textCursor();
            caret.clearSelection();
            setTextCursor(caret);
        }
        QTextEdit::mousePressEvent(event);
        if (!view) return;
        const Ref<TextView> held(&view->owner);
        view->tellSelected();
        if (event->button() != Qt::RightButton) return;
        event->accept();  // otherwise, the window behind would get the press, too, and take the focus away
        editing::openMenu(
            *held, [this](editing::Command command) { return view->can(command); },
            [text = held.get()](editing::Command command) { editing::run(*text, command); });
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        QTextEdit::mouseDoubleClickEvent(event);
        if (view) view->tellSelected();
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        QTextEdit::mouseMoveEvent(event);
        if (view) view->tellSelected();
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        QTextEdit::mouseReleaseEvent(event);
        if (view) view->tellSelected();
    }

    void insertFromMimeData(const QMimeData* data) override {  // called for the middle mouse button
        if (view && data->hasText()) view->insertLikeUser(view->selection(), data->text());
    }
};

// Left means left for Arabic and Hebrew, too.
Qt::Alignment toQtAlign(int align) {
    constexpr Qt::Alignment kAligns[] = {Qt::AlignLeft | Qt::AlignAbsolute, Qt::AlignHCenter,
                                         Qt::AlignRight | Qt::AlignAbsolute, Qt::AlignJustify};
    return kAligns[std::clamp(align, 0, 3)];
}

int fromQtAlign(Qt::Alignment align) {
    return align & Qt::AlignHCenter   ? TextBox::Centre
           : align & Qt::AlignRight   ? TextBox::Right
           : align & Qt::AlignJustify ? TextBox::Justify
                                      : TextBox::Left;
}

}  // namespace

// The view

TextView::TextView(Rect frame) : Control(frame) {
    auto* const widget = new TextWidget;
    state_ = std::make_unique<State>(*this, widget);
    widget->view = state_.get();
    widget->setFrameShape(QFrame::NoFrame);
    widget->viewport()->setAutoFillBackground(false);  // the view draws the body
    widget->document()->setDocumentMargin(kMargin);
    new LetterFormatter(widget->document());  // belongs to the document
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
    const State::Change change(*state_);
    state_->insert(state_->within(range), toQt(text));
    state_->told = selection();
}

void TextView::asOne(const std::function<void()>& changes) {
    QTextCursor step = state_->cursor({});
    step.beginEditBlock();
    changes();
    step.endEditBlock();
}

TextStyle TextView::styleAt(int position, Range* run) const {
    const int length = state_->length();
    if (run) *run = {};
    if (!length) return typing();

    const State::Piece here = state_->pieceAt(std::clamp(position, 0, length - 1));
    const TextStyle style = state_->style(here.format);
    if (!run) return style;
    const auto isSame = [&](const State::Piece& piece) {
        return piece.format == here.format || state_->style(piece.format) == style;
    };
    int start = here.start, end = here.end;
    while (start > 0) {
        const State::Piece before = state_->pieceAt(start - 1);
        if (!isSame(before)) break;
        start = before.start;
    }
    while (end < length) {
        const State::Piece after = state_->pieceAt(end);
        if (!isSame(after)) break;
        end = after.end;
    }
    *run = {start, std::min(end, length) - start};
    return style;
}

void TextView::setStyle(Range range, unsigned parts, const TextStyle& style) {
    const Range part = state_->within(range);
    if (!part.length) return;
    const State::Change change(*state_);
    // A size is typed digit by digit. Undo takes it back at once.
    if (parts == FontSize && state_->resized == State::Resized{part, state_->document().revision()}) {
        state_->document().undo();
    }
    const QTextCharFormat format = state_->format(parts, style);
    QTextCursor changed = state_->cursor(part);
    changed.beginEditBlock();
    // Empty lines have the style of the line break before them. The first one needs its own.
    if (!part.start) state_->cursor({}).mergeBlockCharFormat(format);
    changed.mergeCharFormat(format);
    changed.endEditBlock();
    if (parts == FontSize) state_->resized = {part, state_->document().revision()};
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
    const State::Change change(*state_);
    const Range part = state_->within(range);
    QTextBlockFormat format;
    format.setAlignment(toQtAlign(style.align));
    format.setTextIndent(style.firstIndent);
    format.setTopMargin(style.before);
    format.setBottomMargin(style.after);
    // The last character may be the end of a paragraph. Then the next one begins right after it, and isn't meant unless
    // it is an empty line at the end of the text.
    const int last = part.end() == length() ? part.end() : std::max(part.start, part.end() - 1);
    state_->cursor({part.start, last - part.start}).mergeBlockFormat(format);
}

Range TextView::selection() const { return state_->selection(); }
void TextView::select(Range range) { state_->show(state_->within(range)); }

int TextView::lineCount(bool laidOut) const {
    const QTextDocument& document = state_->document();
    const bool openEnd = document.lastBlock().length() == 1;
    if (!laidOut) return document.blockCount() - openEnd;
    // Otherwise, a hidden widget doesn't know its size.
    if (!state_->widget->isVisible()) state_->widget->grab({0, 0, 1, 1});
    document.documentLayout()->blockBoundingRect(document.lastBlock());  // also lays out text that wasn't shown yet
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

// Appearance

void TextView::setMargins(double left, double right) {
    static_cast<TextWidget*>(state_->widget)->setViewportMargins(qRound(left), 0, qRound(right), 0);
}

void TextView::setWrap(bool wrap) {
    state_->widget->setLineWrapMode(wrap ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
}

void TextView::setScrollable(bool scrollable) {
    const Qt::ScrollBarPolicy policy = scrollable ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
    state_->widget->setHorizontalScrollBarPolicy(policy);
    state_->widget->setVerticalScrollBarPolicy(policy);
}

void TextView::showSelection(bool show, bool withFocus) {
    QPalette palette = state_->widget->palette();
    const QColor back = toQt(withFocus ? look::kTextSelection : look::kRowSelection);
    for (const auto group : {QPalette::Active, QPalette::Inactive})
        palette.setColor(group, QPalette::Highlight, show ? back : Qt::transparent);
    state_->widget->setPalette(palette);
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

void TextView::setFont(const Font& font) {
    Control::setFont(font);
    QFont native = editing::widgetFont(font);
    native.setFamily(font.impl().face->family);  // without emoji, which LetterFormatter shows
    state_->widget->setFont(native);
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

bool TextView::undo() { return state_->goBack(editing::Command::Undo); }
bool TextView::redo() { return state_->goBack(editing::Command::Redo); }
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
    state_->widget->selectAll();  // doesn't call selected()
    state_->tellSelected();
    return true;
}

}  // namespace platform

#include <QClipboard>
#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <algorithm>
#include <limits>

#include "platform/clipboard.h"
#include "platform/look.h"
#include "platform/loop.h"
#include "platform/paint.h"
#include "platform/widgets/editing.h"
#include "platform/widgets/textfield_impl.h"
#include "platform/window.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr int kMargin = 6;  // beside the text; Qt adds 2
constexpr double kHeight = 24, kAroundText = 8;
constexpr size_t kMostSteps = 200;
constexpr uint8_t kTabKey = 48;

// Qt's text field without its frame, since the view draws the outline.
class FieldWidget : public QLineEdit {
public:
    explicit FieldWidget(TextField::State& field) : field_(&field) {}
    void forget() { field_ = nullptr; }  // called when the field is deleted; Qt may need this widget a little longer

protected:
    bool event(QEvent* event) override {
        if (field_ && (event->type() == QEvent::KeyPress || event->type() == QEvent::InputMethod))
            field_->before = field_->content();
        return QLineEdit::event(event);
    }

    void keyPressEvent(QKeyEvent* event) override {
        if (field_ && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)) {
            event->ignore();  // the window's default button gets the key next
            field_->end(EditEnd::Return);
            return;
        }
        QLineEdit::keyPressEvent(event);
    }

    void mousePressEvent(QMouseEvent* event) override {
        QLineEdit::mousePressEvent(event);
        if (!field_ || event->button() != Qt::RightButton) return;
        editing::openMenu(
            field_->owner, [this](editing::Command command) { return field_->can(command); },
            [field = &field_->owner](editing::Command command) { editing::run(*field, command); });
    }

    // Selects whole numbers, since "-18.50" is several words for Qt.
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        QLineEdit::mouseDoubleClickEvent(event);
        bool isNumber = false;
        text().replace(',', '.').toDouble(&isNumber);
        if (isNumber && event->button() == Qt::LeftButton) selectAll();
    }

    void mouseReleaseEvent(QMouseEvent* event) override {
        if (event->button() != Qt::MiddleButton) return QLineEdit::mouseReleaseEvent(event);
        if (field_ && hasFocus()) field_->paste(fromQt(QGuiApplication::clipboard()->text(QClipboard::Selection)));
    }

private:
    TextField::State* field_;
};

// Joins all lines to one. A line break at the end is dropped.
std::string oneLine(std::string_view text) {
    while (!text.empty() && (text.back() == '\n' || text.back() == '\r')) text.remove_suffix(1);
    std::string line;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\r' && text[i + 1] == '\n') continue;
        line += text[i] == '\n' || text[i] == '\r' ? ' ' : text[i];
    }
    return line;
}

FieldContent withInserted(const FieldContent& content, const QString& text) {
    const Range at = content.selection;
    return {content.text.left(at.start) + text + content.text.mid(at.end()),
            {at.start + static_cast<int>(text.size()), 0}};
}

EditEnd endByKey() {
    const KeyEvent* const key = currentKey();
    if (!key || key->kind != KeyEvent::Down || key->code != kTabKey) return EditEnd::FocusLost;
    return key->mods & Shift ? EditEnd::BackTab : EditEnd::Tab;
}

}  // namespace

// The undo list

void FieldHistory::reset(FieldContent now) {
    steps_ = {std::move(now)};
    at_ = 0;
    last_ = Other;
}

void FieldHistory::add(const FieldContent& before, const FieldContent& after, Kind kind) {
    const int at = before.selection.start;
    const bool newWord = kind == Typing && at > 0 && at < after.text.size() &&
                         editing::startsWord(before.text.at(at - 1), after.text.at(at));
    const bool goesOn = kind != Other && kind == last_ && before == steps_[at_] && !newWord;
    steps_.resize(at_ + 1);
    if (goesOn) {
        steps_[at_] = after;
        return;
    }
    steps_[at_] = before;
    steps_.push_back(after);
    if (steps_.size() > kMostSteps) steps_.erase(steps_.begin());
    at_ = steps_.size() - 1;
    last_ = kind;
}

bool FieldHistory::canGoBack() const { return at_ > 0; }
bool FieldHistory::canGoForward() const { return at_ + 1 < steps_.size(); }

const FieldContent* FieldHistory::back() {
    last_ = Other;
    return canGoBack() ? &steps_[--at_] : nullptr;
}

const FieldContent* FieldHistory::forward() {
    last_ = Other;
    return canGoForward() ? &steps_[++at_] : nullptr;
}

// The Qt side

TextField::State::State(TextField& field, bool password) : owner(field), line(new FieldWidget(*this)) {
    if (password) line->setEchoMode(QLineEdit::Password);
    line->setFrame(false);
    line->setTextMargins(kMargin, 0, kMargin, 0);
    line->setMaxLength(std::numeric_limits<int>::max());
    line->setDragEnabled(false);  // Qt's drags don't work on all desktops
    QPalette palette = line->palette();
    palette.setColor(QPalette::Base, Qt::transparent);
    line->setPalette(palette);
    QObject::connect(line, &QLineEdit::textEdited, [this] {
        const FieldContent now = content();
        const bool inserted = now.text.size() > before.text.size() - before.selection.length;
        change(before, now, inserted ? FieldHistory::Typing : FieldHistory::Deleting);
    });
}

FieldContent TextField::State::content() const {
    if (!line->hasSelectedText()) return {line->text(), {line->cursorPosition(), 0}};
    return {line->text(), {line->selectionStart(), line->selectionLength()}};
}

void TextField::State::show(const FieldContent& wanted) {
    if (line->text() != wanted.text) line->setText(wanted.text);
    const Range selection = editing::within(wanted.text, wanted.selection);
    if (selection.length) {
        line->setSelection(selection.start, selection.length);
    } else {
        line->setCursorPosition(selection.start);
    }
}

void TextField::State::change(const FieldContent& before, FieldContent after, FieldHistory::Kind kind) {
    const Ref<TextField> held(&owner);
    Change change{fromQt(before.text), fromQt(after.text), before.selection, after.selection, {}};
    const std::string typed = change.after;
    if (!owner.accepts(change)) {
        show(before);
        refused = !change.error.empty();
        owner.update();
        post([field = Weak<TextField>(&owner), error = change.error] {
            if (const Ref<TextField> alive{field.get()}) alive->refused(error);
        });
        return;
    }

    if (change.after != typed) {
        const auto behind = static_cast<int>(after.text.size()) - after.selection.end();
        after.text = toQt(change.after);
        if (change.selectionAfter == after.selection)  // accepts() hasn't moved the caret
            change.selectionAfter = {static_cast<int>(after.text.size()) - behind, 0};
    }
    after.selection = editing::within(after.text, change.selectionAfter);
    if (complete && kind == FieldHistory::Typing) complete(after);
    show(after);
    if (after.text == before.text) return;
    history.add(before, after, kind);
    tellChanged();
}

bool TextField::State::can(editing::Command command) const {
    const bool changes = editable && owner.enabled();
    const bool copies = line->hasSelectedText() && line->echoMode() == QLineEdit::Normal;
    switch (command) {
        case editing::Command::Undo: return changes && history.canGoBack();
        case editing::Command::Redo: return changes && history.canGoForward();
        case editing::Command::Cut: return changes && copies;
        case editing::Command::Copy: return copies;
        case editing::Command::Paste: return changes && clipboardText();
        case editing::Command::SelectAll: return !line->text().isEmpty();
        case editing::Command::None: break;
    }
    return false;
}

void TextField::State::insert(const std::string& text) {
    const FieldContent now = content();
    change(now, withInserted(now, toQt(text)), FieldHistory::Other);
}

void TextField::State::paste(const std::string& text) {
    const Ref<TextField> held(&owner);
    if (!editable || !owner.enabled() || !owner.mayPaste()) return;
    const std::string line = oneLine(text);
    if (!line.empty()) insert(line);
}

void TextField::State::tellChanged() {
    const Ref<TextField> held(&owner);
    refused = false;
    owner.update();
    if (!std::exchange(began, true)) owner.editBegan();
    owner.changed();
}

void TextField::State::end(EditEnd how) {
    if (std::exchange(ending, true)) return;
    const Ref<TextField> held(&owner);
    began = refused = false;
    owner.editEnded(how);
    ending = false;
    const bool staysHere = owner.window() && owner.window()->focus() == &owner;
    if (how == EditEnd::Return && staysHere) line->selectAll();
}

// The field

TextField::TextField(Rect frame, bool password) : Control(frame), state_(std::make_unique<State>(*this, password)) {
    impl().embed(state_->line);
    impl().text = [this] { return fromQt(state_->line->displayText()); };
}

TextField::~TextField() { static_cast<FieldWidget*>(state_->line)->forget(); }

std::string TextField::text() const { return fromQt(state_->line->text()); }

void TextField::setText(std::string text) {
    const FieldContent before = state_->content();
    FieldContent now{toQt(text), {}};
    if (now.text == before.text) return;
    const bool focused = window() && window()->focus() == this;
    const bool whole = !before.text.isEmpty() && before.selection.length == before.text.size();
    if (focused) now.selection = whole ? Range{0, static_cast<int>(now.text.size())} : before.selection;
    state_->show(now);
    state_->history.reset(state_->content());
    state_->refused = false;
    update();
}

void TextField::setEditable(bool editable) {
    state_->editable = editable;
    state_->line->setReadOnly(!editable);
}

void TextField::setAlign(int align) {
    const Qt::Alignment across = align == TextBox::Centre  ? Qt::AlignHCenter
                                 : align == TextBox::Right ? Qt::AlignRight
                                                           : Qt::AlignLeft;
    state_->line->setAlignment(across | Qt::AlignVCenter);
}

void TextField::setPrompt(std::string prompt) { state_->line->setPlaceholderText(toQt(prompt)); }

void TextField::setColours(std::optional<Colour> text, std::optional<Colour> background) {
    QPalette palette = state_->line->palette();
    for (const auto group : {QPalette::Active, QPalette::Inactive})
        palette.setColor(group, QPalette::Text, toQt(text.value_or(look::kText)));
    state_->line->setPalette(palette);
    state_->background = background;
    update();
}

void TextField::setFont(const Font& font) {
    Control::setFont(font);
    state_->line->setFont(editing::widgetFont(font));
}

void TextField::setEnabled(bool enabled) {
    if (!enabled && window() && window()->focus() == this) window()->setFocus(nullptr);
    Control::setEnabled(enabled);
    state_->line->setEnabled(enabled);
}

Size TextField::naturalSize() const {
    const Font own = font();
    return {frame().w, std::max(kHeight, std::ceil(own.ascent() + own.descent()) + kAroundText)};
}

// Editing

Range TextField::selection() const { return state_->content().selection; }
void TextField::select(Range range) { state_->show({state_->line->text(), range}); }

void TextField::replaceSelection(std::string text) {
    const FieldContent before = state_->content();
    state_->show(withInserted(before, toQt(text)));
    state_->history.add(before, state_->content(), FieldHistory::Other);
}

bool TextField::editing() const { return state_->began; }

void TextField::undo() {
    if (!state_->can(editing::Command::Undo)) return;
    state_->show(*state_->history.back());
    state_->tellChanged();
}

void TextField::redo() {
    if (!state_->can(editing::Command::Redo)) return;
    state_->show(*state_->history.forward());
    state_->tellChanged();
}

void TextField::copy() {
    if (state_->can(editing::Command::Copy)) setClipboardText(fromQt(state_->line->selectedText()));
}

void TextField::cut() {
    if (!state_->can(editing::Command::Cut)) return;
    copy();
    state_->insert({});
}

void TextField::paste() { state_->paste(clipboardText().value_or("")); }

// Focus

bool TextField::acceptsFocus() const { return enabled(); }

void TextField::focusGained() { state_->line->selectAll(); }  // a press sets the caret afterwards

void TextField::focusLost() {
    QGuiApplication::inputMethod()->commit();  // finishes letters that are still being composed
    state_->line->setCursorPosition(0);
    state_->end(endByKey());
}

bool TextField::keyEquivalent(const KeyEvent& event) {
    return window()->focus() == this && editing::run(*this, editing::commandOf(event));
}

// Layout and drawing

void TextField::frameChanged() {
    const Insets& now = impl().nativeInsets;
    if (now.l == insets.l && now.t == insets.t && now.r == insets.r && now.b == insets.b) return;
    impl().nativeInsets = insets;
    impl().place();
}

void TextField::draw(Painter& painter, Rect) {
    const Rect body{insets.l, insets.t, bounds().w - insets.l - insets.r, bounds().h - insets.t - insets.b};
    editing::drawBody(painter, *this, body, state_->background, state_->refused);
}

}  // namespace platform

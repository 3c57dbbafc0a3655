// The implementation of TextView: the text with its styles, and changes by the user.
#pragma once

#include <QTextCursor>
#include <QTextDocument>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <map>
#include <optional>

#include "platform/textcontrols.h"
#include "platform/widgets/editing.h"

namespace platform {

struct TextView::State {
    State(TextView& view, QTextEdit* widget) : owner(view), widget(widget) {}

    QTextDocument& document() const { return *widget->document(); }
    int length() const { return document().characterCount() - 1; }  // Qt also counts the end of the last paragraph
    QTextCursor cursor(Range range) const;
    Range within(Range range) const;
    Range selection() const;
    void show(Range wanted);  // doesn't call selected()

    void paintScrollers(Colour ground);

    // A part of a paragraph that has one format, or the end of the paragraph.
    struct Piece {
        QTextCharFormat format;
        int start, end;
    };
    Piece pieceAt(int position) const;

    QTextCharFormat format(unsigned parts, const TextStyle& style) const;
    TextStyle style(const QTextCharFormat& format) const;
    QTextCharFormat formatTyped(Range replaced) const;

    // Lives during a change, and keeps the caret before and after it for undo and redo. Qt would bring the caret to the
    // last thing that was changed, which may be the style of another line.
    class Change {
    public:
        explicit Change(State& state)
            : state_(state), before_(state.document().availableUndoSteps()), caret_(state.selection().end()) {}
        ~Change() {
            const int now = state_.document().availableUndoSteps();
            if (now != before_) state_.undone[before_] = caret_;  // otherwise, it belongs to the change before it
            state_.redone[now] = state_.selection().end();
        }

    private:
        State& state_;
        const int before_, caret_;
    };

    QTextCursor insert(Range replaced, const QString& text);  // returns the caret behind the new text
    void type(Range replaced, const QString& text, const QTextDocumentFragment* styled);
    void insertLikeUser(Range replaced, const QString& text, const QTextDocumentFragment* styled = nullptr);
    bool changedBy(const QKeyEvent& event);  // handles keys that change the text; false for other keys
    std::optional<Range> deletedBy(const QKeyEvent& event) const;
    bool can(editing::Command command) const;
    bool goBack(editing::Command command);  // undo or redo; false if it is disabled
    void tellSelected();

    TextView& owner;
    QTextEdit* const widget;
    std::optional<QTextCharFormat> typing;  // the format that was chosen for the next typed character
    Range told;                             // the last selection that the owner knows
    std::map<int, int> undone, redone;      // the caret after undo and redo, for each length of the undo list
    struct Resized {
        Range range;
        int revision = -1;  // of the document, after the change
        bool operator==(const Resized&) const = default;
    };
    Resized resized;  // the last change of a font size, until the text gets the keyboard back
    std::optional<Colour> background;
    bool editable = true, bordered = true;
};

}  // namespace platform

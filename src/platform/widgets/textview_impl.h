// A text view's native side: the text with its styles, and what the user does to it.
#pragma once

#include <QTextCursor>
#include <QTextDocument>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <optional>

#include "platform/textcontrols.h"
#include "platform/widgets/editing.h"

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

    // A stretch of one format: part of a paragraph, or its end.
    struct Piece {
        QTextCharFormat format;
        int start, end;
    };
    Piece pieceAt(int position) const;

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

}  // namespace platform

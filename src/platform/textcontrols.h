// Controls for typed text: a single line, a line with a list, and rich text. Positions count UTF-16 units. The control
// that has the focus gets the keys for cut, copy, paste and undo before the menu does. Each control has its own undo
// list. Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/controls.h"

namespace platform {

enum class EditEnd { FocusLost, Return, Tab, BackTab };

// A single line of text. While the user types, `accepts` is called for each keystroke, `editBegan` at the first change,
// and `changed` after each change. `editEnded` is called once when the focus leaves, even if nothing has changed.
// Return also ends the edit, and then presses the window's default button.
class TextField : public Control {
public:
    explicit TextField(Rect frame = {}, bool password = false);

    std::string text() const;
    void setText(std::string text);
    void setEditable(bool editable);
    void setAlign(int align);            // a value of TextBox::Align
    void setPrompt(std::string prompt);  // shown in grey while the field is empty
    void setColours(std::optional<Colour> text, std::optional<Colour> background);

    Range selection() const;
    void select(Range range);
    void replaceSelection(std::string text);
    bool editing() const;  // true if the user has changed the text since the field got the focus
    void undo();
    void redo();
    void cut();
    void copy();
    void paste();

    void setFont(const Font& font) override;
    void setEnabled(bool enabled) override;
    Size naturalSize() const override;

    struct Change {
        std::string before, after;
        Range selectionBefore, selectionAfter;
        std::string error;  // for a refused text: the reason, which `refused` gets
    };

    struct State;
    State& state() const { return *state_; }

protected:
    ~TextField() override;
    virtual bool accepts(Change&) { return true; }  // may change `after`; false keeps the old text
    virtual void editBegan() {}
    virtual void changed() {}
    virtual void refused(const std::string& /*error*/) {}  // called in a later pass of the loop
    virtual void editEnded(EditEnd) {}
    virtual bool mayPaste() { return true; }

    bool acceptsFocus() const override;
    void focusGained() override;
    void focusLost() override;
    void frameChanged() override;
    bool keyEquivalent(const KeyEvent& event) override;
    void draw(Painter& painter, Rect dirty) override;

private:
    std::unique_ptr<State> state_;
};

// A text field with a list. Typed text is completed from the rows of the list. A press on the rightmost 20 points opens
// the list.
class ComboBox : public TextField {
public:
    explicit ComboBox(Rect frame = {});

    static constexpr const char* kSeparator = "------------------------------";  // shown as a separator line
    void setRows(std::vector<std::string> rows);
    // `image` is also used for the chosen row if there is no other; setRows removes all images.
    void setRowImage(int row, const Image& image, const Image& whileChosen = {});
    int row() const;       // -1 if the text isn't a row of the list
    void setRow(int row);  // -1 clears the text
    bool listOpen() const;

protected:
    ~ComboBox() override;
    virtual void willOpen() {}
    virtual void willClose() {}
    virtual void rowPicked() {}  // text() and row() already return the new values

    void focusLost() override;
    void draw(Painter& painter, Rect dirty) override;
    void frameChanged() override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;

private:
    struct List;
    std::unique_ptr<List> list_;
};

struct TextStyle {
    std::string family;
    double size = 13;
    bool bold = false, italic = false, underline = false, strike = false;
    Colour colour;
    std::optional<Colour> back;
    bool operator==(const TextStyle&) const = default;
};

struct ParaStyle {
    int align = TextBox::Left;
    double firstIndent = 0, before = 0, after = 0;
    bool operator==(const ParaStyle&) const = default;
};

class TextView : public Control {
public:
    // The members of a TextStyle that a call changes.
    enum Part : unsigned {
        Family = 1,
        FontSize = 2,
        Bold = 4,
        Italic = 8,
        Underline = 16,
        Strike = 32,
        Fore = 64,
        Back = 128
    };

    explicit TextView(Rect frame = {});

    std::string text() const;
    void setText(std::string text);  // keeps the style of the first letter; clears the undo list
    int length() const;
    void replace(Range range, std::string text);
    void asOne(const std::function<void()>& changes);  // makes one undo step of all changes, and shows them together

    // Changes of style can be undone, too.
    TextStyle styleAt(int position, Range* run = nullptr) const;
    void setStyle(Range range, unsigned parts, const TextStyle& style);
    TextStyle typing() const;  // the style of the next typed character
    void setTyping(unsigned parts, const TextStyle& style);
    ParaStyle paraAt(int position, Range* paragraph = nullptr) const;
    void setPara(Range range, const ParaStyle& style);

    Range selection() const;
    void select(Range range);
    // If `laidOut`, lines as they are shown, otherwise paragraphs; an empty last one doesn't count.
    int lineCount(bool laidOut) const;
    int lineStart(int line) const;   // the start of a paragraph; 0 if there is no such paragraph
    int lineOf(int position) const;  // the paragraph that contains the position

    void setMargins(double left, double right);
    void setWrap(bool wrap);
    void setScrollable(bool scrollable);  // if false, there are no scroll bars, and the text only follows the caret
    void showSelection(bool show, bool withFocus);  // in the colours of a view that has the keyboard, or hasn't
    void setEditable(bool editable);
    bool isRich = false;  // if true, text that was copied from another text view keeps its styles when it is pasted
    void setPrompt(std::string prompt);
    void setBordered(bool bordered);                   // draws the border of a text field; initially on
    void setColours(Colour background, Colour caret);  // text without its own colour gets the colour of the caret

    bool undo();  // these return false if there is nothing to do
    bool redo();
    void forgetUndo();
    void cut();
    void copy();
    void paste();

    void setFont(const Font& font) override;
    void setEnabled(bool enabled) override;

    struct State;

protected:
    ~TextView() override;
    // May change the replacement; false refuses the change.
    virtual bool accepts(Range, std::string& /*replacement*/) { return true; }
    virtual void changed() {}
    virtual Range selecting(Range /*from*/, Range to) { return to; }
    virtual void selected() {}
    enum CommandKey { NewLine, Tab, BackTab };
    virtual bool command(CommandKey) { return false; }  // true if the key was handled; nothing is inserted then

    bool acceptsFocus() const override;
    bool keyEquivalent(const KeyEvent& event) override;
    void draw(Painter& painter, Rect dirty) override;

private:
    std::unique_ptr<State> state_;
};

}  // namespace platform

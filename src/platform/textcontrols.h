// Text that people type: one line, one line with a list, and rich text. Positions count UTF-16 units. Cut, copy, paste
// and undo reach a focused control before the menu does; each has its own undo list. Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/controls.h"

namespace platform {

enum class EditEnd { FocusLost, Return, Tab, BackTab };

// Focus gained; accepts for every keystroke; editBegan at the first change; changed; editEnded once when the focus
// leaves, changed or not. Return ends the edit, too, and then presses the window's Return button.
class TextField : public Control {
public:
    explicit TextField(Rect frame = {}, bool password = false);

    std::string text() const;
    void setText(std::string text);
    void setEditable(bool editable);
    void setAlign(int align);            // TextBox::Align
    void setPrompt(std::string prompt);  // grey, while empty
    void setColours(std::optional<Colour> text, std::optional<Colour> background);

    Range selection() const;
    void select(Range range);
    void replaceSelection(std::string text);
    bool editing() const;  // changed by the user since they came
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
        std::string error;  // why it is refused; handed to `refused`
    };

    struct State;
    State& state() const { return *state_; }

protected:
    ~TextField() override;
    virtual bool accepts(Change&) { return true; }  // may edit `after`; false keeps the old text
    virtual void editBegan() {}
    virtual void changed() {}
    virtual void refused(const std::string& /*error*/) {}  // in a later pass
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

// Typed text is completed from the rows. The last 20 points open the list.
class ComboBox : public TextField {
public:
    explicit ComboBox(Rect frame = {});

    static constexpr const char* kSeparator = "------------------------------";  // a row that is only a line
    void setRows(std::vector<std::string> rows);
    void setRowImage(int row, const Image& image, const Image& whileChosen = {});  // none: the same; until setRows
    int row() const;                                                               // -1: the text is none of them
    void setRow(int row);                                                          // -1: empties the text
    bool listOpen() const;

protected:
    ~ComboBox() override;
    virtual void willOpen() {}
    virtual void willClose() {}
    virtual void rowPicked() {}  // text and row are set already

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
    // Which members of a TextStyle a call means.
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
    void setText(std::string text);  // in the style of the first letter; forgets the undo list
    int length() const;
    void replace(Range range, std::string text);
    void asOne(const std::function<void()>& changes);  // they show together, and one undo takes them back

    // Changes of style go on the undo list like typing.
    TextStyle styleAt(int position, Range* run = nullptr) const;
    void setStyle(Range range, unsigned parts, const TextStyle& style);
    TextStyle typing() const;  // of the next character typed
    void setTyping(unsigned parts, const TextStyle& style);
    ParaStyle paraAt(int position, Range* paragraph = nullptr) const;
    void setPara(Range range, const ParaStyle& style);

    Range selection() const;
    void select(Range range);
    int lineCount(bool laidOut) const;  // false: paragraphs; an empty last one doesn't count
    int lineStart(int line) const;      // of a paragraph; 0 past the end
    int lineOf(int position) const;     // the paragraph that it lies in

    void setMargins(double left, double right);
    void setWrap(bool wrap);
    void setEditable(bool editable);
    bool isRich = false;  // what is copied from another text keeps its styles here
    void setPrompt(std::string prompt);
    void setBordered(bool bordered);                   // looks like a field; on at first
    void setColours(Colour background, Colour caret);  // text without a colour of its own takes the caret's

    void undo();
    void redo();
    void forgetUndo();
    void cut();
    void copy();
    void paste();

    void setFont(const Font& font) override;
    void setEnabled(bool enabled) override;

    struct State;

protected:
    ~TextView() override;
    virtual bool accepts(Range, std::string& /*replacement*/) { return true; }  // may edit it
    virtual void changed() {}
    virtual Range selecting(Range /*from*/, Range to) { return to; }
    virtual void selected() {}
    enum CommandKey { NewLine, Tab, BackTab };
    virtual bool command(CommandKey) { return false; }  // true: handled, nothing is inserted

    bool acceptsFocus() const override;
    bool keyEquivalent(const KeyEvent& event) override;
    void draw(Painter& painter, Rect dirty) override;

private:
    std::unique_ptr<State> state_;
};

}  // namespace platform

// All controls except text fields and lists. Their virtual functions, such as clicked(), are called only when the user
// does something, not when the program calls a setter. Main thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "platform/menu.h"
#include "platform/text.h"
#include "platform/view.h"

namespace platform {

class Control : public View {
public:
    explicit Control(Rect frame = {});

    bool enabled() const override;
    void setEnabled(bool enabled) override;
    Font font() const;
    virtual void setFont(const Font& font);
    virtual Size naturalSize() const;  // the size that the content needs, without the insets

    // The distance from the frame to what the control draws. Each kind of control sets its own, so that controls on the
    // layout grid have even gaps between them.
    Insets insets;

protected:
    ~Control() override;

private:
    bool enabled_ = true;
    Font font_;
};

// Push buttons, check boxes, radio buttons and all others that are pressed. Space presses the button that has the
// focus. Return does the same for a push button, if the user has moved the focus there with the keyboard.
class Button : public Control {
public:
    enum Shape { Push, Toggle, CheckBox, Radio, Flat, Help, Disclosure };
    enum Place { None, Only, Left, Right, Above };  // of the image, relative to the title
    enum Key { NoKey, Return, Escape };

    Button(Rect frame, Shape shape);

    Shape shape() const;
    void setShape(Shape shape);
    std::string title() const;
    void setTitle(std::string title);
    void setTitleAlign(int align);  // a value of TextBox::Align
    void setImage(const Image& image, Place place);
    bool on() const;
    void setOn(bool on);
    Key keyEquivalent = NoKey;
    int group = 0;          // of the parent's radio buttons with the same group, only one can be on
    bool hasArrow = false;  // adds an arrow at the right end, 20 points wide, that is pressed separately

    bool hovered() const;
    bool pressed() const;
    void press();  // does the same as a click

    Size naturalSize() const override;

protected:
    ~Button() override;
    virtual void clicked() {}        // called when the button was pressed and released; on() is already the new state
    virtual void trackingEnded() {}  // called after every press, even if the mouse was released outside
    virtual void arrowPressed() {}   // the arrow looks pressed until this returns

    void draw(Painter& painter, Rect dirty) override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;
    bool acceptsFocus() const override;

private:
    void pressArrow();

    struct State;
    std::unique_ptr<State> state_;
};

// A button that shows the chosen item of a menu. A press opens the menu.
class PullDown : public Control {
public:
    explicit PullDown(Rect frame = {});

    Ref<Menu> menu;
    void setTitle(std::string title);  // shown instead of the title of the chosen item
    void setBordered(bool bordered);
    void open();
    MenuItem* chosen() const;
    void choose(MenuItem* item);

    Size naturalSize() const override;

protected:
    ~PullDown() override;
    virtual void willOpen() {}
    virtual void didClose() {}  // `chosen` already returns the new item
    virtual void picked() {}

    void draw(Painter& painter, Rect dirty) override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;
    bool acceptsFocus() const override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

class Slider : public Control {  // vertical if taller than wide
public:
    explicit Slider(Rect frame = {});

    double min = 0, max = 1;
    double step = 0;  // the distance between values that users can choose; 0 if they can choose any value
    double value() const;
    void setValue(double value);
    Rect knob() const;
    Rect bar() const;
    void setKnobThickness(double points);

protected:
    ~Slider() override;
    virtual void changed() {}        // called after each change by the user
    virtual void trackingEnded() {}  // called when the mouse is released, and after each change by a key

    void draw(Painter& painter, Rect dirty) override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;
    bool acceptsFocus() const override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

class ScrollBar : public Control {
public:
    explicit ScrollBar(Rect frame = {});

    double value() const;
    // Both from 0 to 1; `knobShare` is the length of the knob as a part of the bar.
    void set(double value, double knobShare);

protected:
    ~ScrollBar() override;
    virtual void changed() {}

    void draw(Painter& painter, Rect dirty) override;
    bool mouse(const MouseEvent& event) override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

class Stepper : public Control {
public:
    explicit Stepper(Rect frame = {});

    double min = 0, max = 100, step = 1;
    double value() const;
    void setValue(double value);

    Size naturalSize() const override;

protected:
    ~Stepper() override;
    virtual void stepped() {}  // called repeatedly while the mouse button is held

    void draw(Painter& painter, Rect dirty) override;
    bool mouse(const MouseEvent& event) override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

class ProgressBar : public Control {
public:
    explicit ProgressBar(Rect frame = {});

    double value() const;
    void setValue(double percent);
    void setBusy(bool busy);  // shows movement instead of a value

protected:
    ~ProgressBar() override;
    void draw(Painter& painter, Rect dirty) override;
    void shownChanged(bool shown) override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

// A row of tabs, each with a page. The page that is inserted first becomes the selected one. The virtual functions are
// also called when the program calls `select`.
class TabView : public Control {
public:
    enum Look { Tabs, NoTabs };
    explicit TabView(Look look, Rect frame = {});

    void insert(int index, std::string label, Ref<View> page);
    void removeAt(int index);
    int count() const;
    int selected() const;  // -1 if there are no pages
    void select(int index);
    std::string label(int index) const;
    void setLabel(int index, std::string label);
    View* page(int index) const;
    Rect contentRect() const;
    double labelWidth(int index) const;

protected:
    ~TabView() override;
    virtual bool shouldSelect(int) { return true; }
    virtual void willSelect(int) {}
    virtual void didSelect(int) {}

    void draw(Painter& painter, Rect dirty) override;
    void frameChanged() override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;
    bool acceptsFocus() const override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

class DateField : public Control {  // a date and a time of day, in the local time zone
public:
    explicit DateField(Rect frame = {});

    int64_t value() const;  // initially the time at which the field was created
    void setValue(int64_t unixSeconds);

    void setFont(const Font& font) override;
    void setEnabled(bool enabled) override;
    Size naturalSize() const override;

protected:
    ~DateField() override;
    virtual void changed() {}
    bool acceptsFocus() const override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

class Label : public Control {
public:
    explicit Label(Rect frame = {}, std::string text = {});

    std::string text() const { return text_; }
    void setText(std::string text);

    // Call update() after changing these.
    TextBox box;
    std::optional<Colour> colour, background;  // if empty: the usual text colour, and no background
    bool bezel = false, underline = false;

    Size naturalSize() const override;

protected:
    ~Label() override;
    void draw(Painter& painter, Rect dirty) override;

private:
    std::string text_;
};

class ImageView : public Control {  // scales the image to fit, and keeps its proportions
public:
    explicit ImageView(Rect frame = {});
    void setImage(const Image& image);  // if the view has no width or no height, it gets the size of the image
    Size naturalSize() const override { return image_.size(); }

protected:
    ~ImageView() override;
    void draw(Painter& painter, Rect dirty) override;

private:
    Image image_;
};

class Box : public Control {  // a titled frame around its children
public:
    explicit Box(Rect frame = {}, std::string title = {});
    std::string title;

protected:
    ~Box() override;
    void draw(Painter& painter, Rect dirty) override;
};

class Line : public Control {  // a separator; vertical if taller than wide
public:
    explicit Line(Rect frame = {});

protected:
    ~Line() override;
    void draw(Painter& painter, Rect dirty) override;
};

}  // namespace platform

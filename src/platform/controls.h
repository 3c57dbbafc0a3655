// The native controls except text fields and lists. Callbacks tell what the user does: setters run none, and neither
// does a disabled control. Main thread only.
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
    virtual Size naturalSize() const;  // of what it draws, without the insets

    // How far inside its frame the control draws, so that neighbours on the layout's grid keep even gaps. Each kind
    // brings its own.
    Insets insets;

protected:
    ~Control() override;

private:
    bool enabled_ = true;
    Font font_;
};

// Push buttons and everything that is pressed. Space presses the one that has the focus; so does Return when it is a
// push button that the user has gone to with the keyboard.
class Button : public Control {
public:
    enum Shape { Push, Toggle, CheckBox, Radio, Flat, Help, Disclosure };
    enum Place { None, Only, Left, Right, Above };  // of the image, beside the title
    enum Key { NoKey, Return, Escape };

    Button(Rect frame, Shape shape);

    Shape shape() const;
    void setShape(Shape shape);
    std::string title() const;
    void setTitle(std::string title);
    void setTitleAlign(int align);  // TextBox::Align
    void setImage(const Image& image, Place place);
    bool on() const;
    void setOn(bool on);
    Key keyEquivalent = NoKey;
    int group = 0;          // of siblings that are radio buttons, one in each group can be on
    bool hasArrow = false;  // at the right end of a button with a frame: 20 points that are pressed on their own

    bool hovered() const;
    bool pressed() const;
    void press();  // as a click does

    Size naturalSize() const override;

protected:
    ~Button() override;
    virtual void clicked() {}        // released inside; the state has flipped already
    virtual void trackingEnded() {}  // after every press, released inside or not
    virtual void arrowPressed() {}   // looks pressed until this returns

    void draw(Painter& painter, Rect dirty) override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;
    bool acceptsFocus() const override;

private:
    void pressArrow();

    struct State;
    std::unique_ptr<State> state_;
};

// Shows the chosen item of a menu and opens it.
class PullDown : public Control {
public:
    explicit PullDown(Rect frame = {});

    Ref<Menu> menu;
    void setTitle(std::string title);  // shown in place of the chosen item's
    void setBordered(bool bordered);
    void open();
    MenuItem* chosen() const;
    void choose(MenuItem* item);

    Size naturalSize() const override;

protected:
    ~PullDown() override;
    virtual void willOpen() {}
    virtual void didClose() {}  // `chosen` is the new one already
    virtual void picked() {}

    void draw(Painter& painter, Rect dirty) override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;
    bool acceptsFocus() const override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

class Slider : public Control {  // vertical when taller than wide
public:
    explicit Slider(Rect frame = {});

    double min = 0, max = 1;
    double step = 0;  // between the values that the user can choose; 0: they can choose any
    double value() const;
    void setValue(double value);
    Rect knob() const;
    Rect bar() const;
    void setKnobThickness(double points);

protected:
    ~Slider() override;
    virtual void changed() {}        // at every move
    virtual void trackingEnded() {}  // once a press, of the mouse or a key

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
    void set(double value, double knobShare);  // both 0 to 1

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
    virtual void stepped() {}  // repeats while pressed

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
    void setBusy(bool busy);  // moves without telling how far it is

protected:
    ~ProgressBar() override;
    void draw(Painter& painter, Rect dirty) override;
    void shownChanged(bool shown) override;

private:
    struct State;
    std::unique_ptr<State> state_;
};

// The first page inserted is the selected one. The callbacks come for the program's `select`, too.
class TabView : public Control {
public:
    enum Look { Tabs, NoTabs };
    explicit TabView(Look look, Rect frame = {});

    void insert(int index, std::string label, Ref<View> page);
    void removeAt(int index);
    int count() const;
    int selected() const;  // -1: no pages
    void select(int index);
    std::string label(int index) const;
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

class DateField : public Control {  // day and minute, in local time
public:
    explicit DateField(Rect frame = {});

    int64_t value() const;  // now, until it is set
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
    std::optional<Colour> colour, background;  // none: the usual text, no background
    bool bezel = false, underline = false;

    Size naturalSize() const override;

protected:
    ~Label() override;
    void draw(Painter& painter, Rect dirty) override;

private:
    std::string text_;
};

class ImageView : public Control {  // scales the image to fit, keeping its shape
public:
    explicit ImageView(Rect frame = {});
    void setImage(const Image& image);  // a view without a width or a height gets the image's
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

class Line : public Control {  // separates; vertical when taller than wide
public:
    explicit Line(Rect frame = {});

protected:
    ~Line() override;
    void draw(Painter& painter, Rect dirty) override;
};

}  // namespace platform

// What the panels are built from: a modal window, and widgets of Qt's as views of ours.
#pragma once

#include <functional>
#include <string>

#include "platform/controls.h"
#include "platform/look.h"
#include "platform/loop.h"
#include "platform/window.h"
#include "platform/windows/view_impl.h"

namespace platform::panel {

class Dialog : public Window {
public:
    Dialog(Size content, unsigned style, std::string title);

    // Over the middle of its owner, or of the screen, until `end` names the result. 0: the program quits.
    int run(Window* owner);
    void end(int result) { stopModal(*this, result); }

protected:
    bool shouldClose() override {  // some window managers offer it, whatever the style says
        escape();
        return false;
    }
};

// One widget that fills its view and takes the keyboard.
template <class Widget>
class Native : public View {
public:
    explicit Native(Widget* native, Rect frame = {}) : View(frame), widget(native) { impl().embed(native); }
    Widget* const widget;

protected:
    bool acceptsFocus() const override { return widget->isEnabled(); }
};

// A pull-down list of texts.
class Choice : public PullDown {
public:
    struct Item {
        std::string title;
        Image image;
    };
    Choice() { insets = {}; }
    void set(const std::vector<Item>& items, int chosen);
    std::function<void(int)> chose;

protected:
    void picked() override { chose(static_cast<int>(chosen()->tag)); }
};

inline constexpr double kButtonHeight = look::kHeight;
Ref<Button> button(const std::string& title, Button::Key key, std::function<void()> clicked);
double widthOf(const Button& button);

}  // namespace platform::panel

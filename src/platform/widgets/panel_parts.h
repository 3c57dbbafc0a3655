// The parts of which panels are built: a modal window, and views with a Qt widget inside.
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

    // Shows the window in the middle of its owner, or of the screen, until `end` is called. Returns the result, or 0 if
    // the program quits.
    int run(Window* owner);
    void end(int result) { stopModal(*this, result); }

protected:
    bool shouldClose() override {  // some window managers always offer a close button
        escape();
        return false;
    }
};

// A view that is filled by a Qt widget, and that can get the focus.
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

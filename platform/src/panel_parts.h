// What the panels are built from: a modal window, and widgets of Qt's as views of ours.
#pragma once

#include <functional>
#include <string>

#include "platform/events.h"
#include "platform/loop.h"
#include "platform/src/view_impl.h"
#include "platform/window.h"

class QPushButton;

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

inline constexpr double kButtonHeight = 28;

enum class Answers { Nothing, Return, Escape };  // the key that presses the button from everywhere
Ref<Native<QPushButton>> button(const std::string& title, Answers key, std::function<void()> clicked);
double widthOf(const Native<QPushButton>& button);

}  // namespace platform::panel

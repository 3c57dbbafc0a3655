// Where Qt's mouse and key events turn into ours. Every event passes `filter` on its way to a native window and again
// on its way to a widget. The first time is only watched: Qt has to see a release there, else it believes that the
// button is down for ever. The second time it is ours.
#pragma once

#include "platform/events.h"

class QEvent;
class QKeyEvent;
class QObject;

namespace platform::input {

// Codes of keys, as KeyEvent has them.
enum Key : uint8_t {
    Return = 36,
    Tab = 48,
    Space = 49,
    Backspace = 51,
    Escape = 53,
    Enter = 76,
    Home = 115,
    PageUp = 116,
    End = 119,
    F2 = 120,
    PageDown = 121,
    Left = 123,
    Right = 124,
    Down = 125,
    Up = 126,
};

constexpr double kPointsPerNotch = 48;  // of the wheel: three lines of text

bool filter(QObject* receiver, QEvent* event);  // true: done, Qt gets nothing of it
void separateRepeatsFromPresses();              // of keys, under X; once, when Qt is there

void forget(View& view);  // and those in it: focus, presses, capture and hover end, since it leaves or hides
void releaseCapture();    // not by its holder, who is told
void endPresses();        // a drag takes over: their views hear of neither moves nor the release

// While it lives, no mouse event is being handled, as far as anybody can tell.
class WithoutMouse {
public:
    WithoutMouse();
    ~WithoutMouse();
    WithoutMouse(const WithoutMouse&) = delete;
    WithoutMouse& operator=(const WithoutMouse&) = delete;

private:
    const MouseEvent* const before_;
};

KeyEvent keyEvent(const QKeyEvent& event);
unsigned modifiers(int qtModifiers);

}  // namespace platform::input

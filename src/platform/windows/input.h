// Converts Qt's mouse and key events to ours. Qt delivers each event twice: first to the native window, then to the
// widget under the pointer. Both pass `filter`. The first time, we only watch the event, since Qt has to see it, too:
// if it missed a release, it would believe that the button is still down. The second time, we handle the event.
#pragma once

#include <QtGlobal>
#include <bitset>

#include "platform/events.h"

class QEvent;
class QKeyEvent;
class QObject;

namespace platform::input {

// Key codes, as in KeyEvent::code.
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

constexpr double kPointsPerNotch = 48;  // for one notch of the mouse wheel: three lines of text

bool filter(QObject* receiver, QEvent* event);  // true if Qt mustn't get the event
// Prepares X11 to tell repeats of a held key from new presses; called once, after Qt has started.
void separateRepeatsFromPresses();
quint64 lastRelease(quint32 scanCode);  // X11's time of it, in milliseconds; 0 on other desktops
std::bitset<256> heldKeys();            // by scan code, as X11 sees them now; all on other desktops
quint32 lastDragSource();               // X11's window from which another program drags

// Called before a view is hidden or removed: ends focus, presses, capture and hover for it and its children.
void forget(View& view);
void releaseCapture();  // ends the capture and calls captureLost() of its holder
void endPresses();      // called when a drag starts: the pressed views get neither moves nor the release

// While an object of this class exists, currentMouse() returns null, although a mouse event is being handled.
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

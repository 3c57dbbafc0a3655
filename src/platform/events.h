// Mouse and keyboard. Main thread only.
//
// Event filters get each mouse event first. Then the view that holds the capture gets it. Without a capture, it goes to
// the view under the pointer, and on to its parents until one returns true from mouse(). A press also gives the view
// the focus, if it accepts it. Drags and the release go to the view that was pressed.
//
// A key event goes to these in turn, until one of them returns true:
//   event filters
//   keyEquivalent() of the window, of the view that has the focus, and of its parents
//   the menu bar, if Ctrl, Alt or Super is held
//   key() of the view that has the focus, and of its parents
//   the menu bar, if none of them is held: so a text field gets letters that are shortcuts elsewhere
//   key() of the window
// If nothing has handled the key, Return and Escape press the default and the cancel button, and Tab moves the focus.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/geometry.h"

namespace platform {

class Image;
class View;
class Window;

// On a PC keyboard, the first four are Ctrl, Shift, Alt and Super.
enum Mods : unsigned { Command = 1, Shift = 2, Option = 4, ControlKey = 8, CapsLock = 16 };

struct MouseEvent {
    enum Kind { Down, Up, Drag, Move, Enter, Exit, Wheel } kind = Move;
    int button = 0;  // 0: left, 1: right, 2: any other
    int clicks = 0;  // 1, 2, 3 ...: a double click is two Down events, with 1 and 2
    Point window, screen;
    double dx = 0, dy = 0;  // for Wheel: positive for up and left; one notch of the wheel is 1
    bool precise = false;   // true if dx and dy are in points, as from a touch pad
    unsigned mods = 0;
    unsigned held = 0;  // the buttons that are down: bit 0 for button 0, and so on
    Window* target = nullptr;
};

struct KeyEvent {
    enum Kind { Down, Up, Modifiers } kind = Down;
    uint8_t code = 0xFF;  // the place of the key on the keyboard, as from keyCodeFor; 0xFF if unknown
    char16_t ch = 0;      // the Latin letter or sign on the key, in upper case, under every layout; 0 for special keys
    std::string text;     // the typed text, in the letters of the layout
    bool repeat = false;
    unsigned mods = 0;
    Window* target = nullptr;
};

// The event that is being handled, or null. Within a nested loop, it is the event of that loop.
const MouseEvent* currentMouse();
const KeyEvent* currentKey();

// Gets every event before the windows do. If a function returns true, nobody else gets the event.
class EventFilter {
public:
    EventFilter(std::function<bool(const MouseEvent&)> mouse, std::function<bool(const KeyEvent&)> key);
    ~EventFilter();
    EventFilter(const EventFilter&) = delete;
    EventFilter& operator=(const EventFilter&) = delete;

    struct Impl;

private:
    std::shared_ptr<Impl> impl_;
};

// The view that holds the capture gets all presses, releases, drags and moves of the mouse. The capture ends when the
// view leaves its window, when a window loses the keyboard, or when a drag starts; View::captureLost is called then.
// Presses in other programs can't be detected.
namespace capture {
void take(View& view);
View* holder();
void release();
}  // namespace capture

unsigned modifiersNow();
bool buttonHeld(int button);  // according to the latest event
uint8_t keyHeld();            // the code of the last pressed key that isn't a modifier; 0xFF after its release
Point pointer();              // on the screen
double doubleClickTime();     // in seconds

char16_t translateKey(uint8_t code, bool shift, bool capsLock);  // the character on a US keyboard; 0 if there is none
uint8_t keyCodeFor(char16_t character);                          // 0xFF if there is no such key

class Cursor {
public:
    enum Shape { Arrow, Cross, IBeam, Hand, OpenHand, ClosedHand, Left, Right, LeftRight, Up, Down, UpDown };
    explicit(false) Cursor(Shape shape);
    Cursor(const Image& image, Point hotSpot);

    static void set(const Cursor& cursor);  // stays until the pointer enters another view
    static void hide();
    static void unhide();

private:
    friend class View;
    struct Impl;
    std::shared_ptr<const Impl> impl_;
};

}  // namespace platform

// Mouse and keyboard. Main thread only.
//
// A press goes to the filters, then to the view that holds the capture, else to the view under the pointer: that gets
// the focus if it accepts it, then its mouse(); false hands the event on to the parent. Drags and the release go to
// the view of the press. A key goes to the filters, to keyEquivalent of the window, of the focus view and its parents,
// to the main menu, then to key() of the same views and of the window. Whoever answers true keeps it. Return and Escape
// that nobody takes press the default and the cancel button, Tab moves the focus. Without Ctrl, Alt or Super the menu
// comes after the views: a field takes the letter that is a shortcut elsewhere.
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

// Ctrl, Shift, Alt and Super on a PC keyboard, in this order.
enum Mods : unsigned { Command = 1, Shift = 2, Option = 4, ControlKey = 8, CapsLock = 16 };

struct MouseEvent {
    enum Kind { Down, Up, Drag, Move, Enter, Exit, Wheel } kind = Move;
    int button = 0;  // 0 left, 1 right, 2 another
    int clicks = 0;  // 1, 2, 3 ...: the second press of a double click is a Down with 2
    Point window, screen;
    double dx = 0, dy = 0;  // wheel: up and left are positive; a notch is 1
    bool precise = false;   // dx and dy are points, from a touch pad
    unsigned mods = 0;
    unsigned held = 0;  // a bit per button
    Window* target = nullptr;
};

struct KeyEvent {
    enum Kind { Down, Up, Modifiers } kind = Down;
    uint8_t code = 0xFF;  // the key's place on the keyboard, as in keyCodeFor; 0xFF unknown
    char16_t ch = 0;      // upper case and Latin under every layout, without modifiers; 0 for special keys
    std::string text;     // what is typed, in the layout's own letters
    bool repeat = false;
    unsigned mods = 0;
    Window* target = nullptr;
};

// The innermost event that is being handled, or null.
const MouseEvent* currentMouse();
const KeyEvent* currentKey();

// Sees every event before the windows do; true swallows it.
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

// One view gets all presses, releases, drags and moves. Ends by itself, with View::captureLost, when the view leaves
// its window, a window loses key state or a drag starts. A press in another program can't be seen.
namespace capture {
void take(View& view);
View* holder();
void release();
}  // namespace capture

unsigned modifiersNow();
bool buttonHeld(int button);  // as of the event that is being handled
uint8_t keyHeld();            // the last one pressed that isn't a modifier; 0xFF: it's up again
Point pointer();              // on the screen
double doubleClickTime();     // seconds

char16_t translateKey(uint8_t code, bool shift, bool capsLock);  // US layout
uint8_t keyCodeFor(char16_t character);                          // 0xFF: no such key

class Cursor {
public:
    enum Shape { Arrow, Cross, IBeam, Hand, OpenHand, ClosedHand, Left, Right, LeftRight, Up, Down, UpDown };
    explicit(false) Cursor(Shape shape);
    Cursor(const Image& image, Point hotSpot);

    static void set(const Cursor& cursor);  // until the pointer enters another view
    static void hide();
    static void unhide();

private:
    friend class View;
    struct Impl;
    std::shared_ptr<const Impl> impl_;
};

}  // namespace platform

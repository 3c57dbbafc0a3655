// The event loop: the application object, calls posted to the main thread, timers, waiting and modal runs. Main thread
// only, except where a comment allows any thread.
#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/object.h"

namespace platform {

class Image;
class Window;

enum class QuitCause { User, SessionEnds };

// The application. Create one at the start of main(). Numbers are formatted and read with a decimal point, whatever the
// user's locale. If there is no display, the constructor prints a message and ends the program with exit code 1.
class App {
public:
    explicit App(const char* program);
    ~App();

    int run();    // returns after quit()
    void quit();  // also ends all modal runs

    // Called before quitting; false keeps the program running, for example to save something first.
    std::function<bool(QuitCause)> mayQuit;
    // True if the program quits after its last window was closed; so does null.
    std::function<bool()> quitAfterLastWindow;

    void setIcon(const Image& icon);  // the icon of the windows, for the desktop's list of windows

    bool active() const;  // true if one of our windows is in front
    void activate();

    Signal<> activated, deactivated;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
App* app();  // null if there is none

// Saves data before the program has to end at once. While an object of this class exists, `save` is called on the main
// thread after SIGTERM, SIGHUP or SIGINT, and if the connection to the display is lost.
class LastChance {
public:
    explicit LastChance(std::function<void()> save);
    ~LastChance();
    LastChance(const LastChance&) = delete;
    LastChance& operator=(const LastChance&) = delete;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

bool isMainThread();  // callable from any thread

// Runs `call` on the main thread in a later pass of the loop. Posted calls run in order, and in every kind of loop:
// also in nested and modal ones, while a menu is open, and during a drag. If a call starts a nested loop, that loop
// runs the calls behind it. Callable from any thread.
void post(std::function<void()> call);

// Runs `call` on the main thread and waits until it returns. On the main thread, `call` runs at once. Returns false if
// the loop has ended. If the main thread itself waits for the calling thread, without running its loop, both wait
// forever. Callable from any thread.
bool postWait(std::function<void()> call);

// Calls `fired` on the main thread, once after each start; also in nested loops. start, stop and armed are callable
// from any thread.
class Timer {
public:
    explicit Timer(std::function<void()> fired);
    ~Timer();  // stops the timer; on the main thread, `fired` isn't called after this, even if it was due
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

    void start(double seconds);  // if the timer was already started, only the new time counts
    void stop();
    bool armed() const;

    struct Impl;

private:
    std::shared_ptr<Impl> impl_;
};

// Runs the loop until an event, a posted call, a timer or a ready file descriptor was handled, or the time is over.
// With 0, handles what is pending and returns without waiting.
enum class Pass { TimedOut, Handled };
Pass runOnce(double maxSeconds);

void discardInput();  // runs the loop once, without mouse, wheel and key events: those that wait are lost

// While an object of this class exists, runOnce also returns when one of these file descriptors is ready. It doesn't
// tell which one: the caller has to call poll().
class FdWait {
public:
    struct Item {
        int fd = -1;
        bool write = false;
    };
    explicit FdWait(std::span<const Item> items);
    ~FdWait();
    FdWait(const FdWait&) = delete;
    FdWait& operator=(const FdWait&) = delete;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

// A modal run: a nested loop in which only this window and its children take input. Returns the code that was passed to
// stopModal for this window, or 0 if the window was closed. If another modal run was started meanwhile, that one has to
// end first. If stopModal was called before the run, the run ends at once.
int runModal(Window& window);
void stopModal(Window& window, int code);
Window* modalWindow();  // the window of the innermost modal run or session; null if there is none

// Blocks other windows as runModal does, but without a loop: the caller does its own work, and calls pass() now and
// then.
class ModalSession {
public:
    explicit ModalSession(Window& window);
    ~ModalSession();
    ModalSession(const ModalSession&) = delete;
    ModalSession& operator=(const ModalSession&) = delete;

    void pass();  // handles pending events; only the first call waits, until the window is visible

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform

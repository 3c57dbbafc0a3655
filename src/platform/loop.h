// The event loop: the application object, calls posted to the main thread, timers, waits and modal runs.
// Main thread only, unless marked [any].
#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/object.h"

namespace platform {

class Image;
class Window;

enum class QuitCause { User, SessionEnds };

// One a process, made first in main. Numbers keep their decimal point whatever the user's locale. Without a display it
// says so and ends the program with exit code 1.
class App {
public:
    explicit App(const char* program);
    ~App();

    int run();    // returns after quit()
    void quit();  // ends all modal runs, too

    std::function<bool(QuitCause)> mayQuit;     // false: something isn't saved and the user changed their mind
    std::function<bool()> quitAfterLastWindow;  // null: yes

    void setIcon(const Image& icon);  // of its windows, where the desktop lists them

    bool active() const;  // one of our windows is in front
    void activate();

    Signal<> activated, deactivated;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
App* app();  // null before there is one

// While it lives, `save` runs on the main thread before the program ends all at once: told to by SIGTERM, SIGHUP or
// SIGINT, or without its display.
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

bool isMainThread();  // [any]

// [any] Runs `call` in a later pass of the loop, first in, first out, in every kind of loop: nested, modal, under an
// open menu or a drag. A call that starts a nested loop doesn't hold up those behind it.
void post(std::function<void()> call);

// [any] A worker blocks until the main thread has run `call`; on the main thread it runs at once. False: the loop has
// ended. Deadlocks when the main thread waits for that worker without turning the loop.
bool postWait(std::function<void()> call);

// Fires once after each start, in nested loops, too. start, stop and armed: [any].
class Timer {
public:
    explicit Timer(std::function<void()> fired);
    ~Timer();  // like stop: on the main thread, nothing fires after it, even if it was due
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

    void start(double seconds);  // moves the pending fire when armed
    void stop();
    bool armed() const;

    struct Impl;

private:
    std::shared_ptr<Impl> impl_;
};

// Turns the loop until one event, posted call, timer or ready descriptor was handled. 0: handles what is pending and
// never blocks.
enum class Pass { TimedOut, Handled };
Pass runOnce(double maxSeconds);

void discardInput();  // one pass that drops mouse, key and wheel events

// While one lives, these descriptors wake runOnce. It never reads them: the caller polls.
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

// A modal run: a nested loop in which only this window, and those it owns, take input. Returns the code that
// stopModal gave for this window; a run that lies under another one returns once that has ended. A stop before the
// run counts.
int runModal(Window& window);
void stopModal(Window& window, int code);
Window* modalWindow();  // of the innermost run or session, or null

// Blocks other windows in the same way while the caller does its own work, with a pass() now and then.
class ModalSession {
public:
    explicit ModalSession(Window& window);
    ~ModalSession();
    ModalSession(const ModalSession&) = delete;
    ModalSession& operator=(const ModalSession&) = delete;

    void pass();  // handles what is pending, never blocks

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform

// Operates the program as a user does, for tests. Exists only in builds with PLATFORM_DRIVER. Its input is handled like
// real input, so event filters, focus, capture, modal windows and menus work as usual.
//
//   int code = runDriven([](Driver& user) {
//       user.click({.tag = kOpenButton});
//       user.type("Привет");
//       user.key("Return");
//       user.grab({}, "window.png");
//   });
//
// The script runs on its own thread. So a click may open a modal dialog, which blocks the main thread, and the script
// continues inside the dialog.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/geometry.h"

namespace platform {

struct Target {
    // The title; if empty: the innermost modal window or, without one, the window that has the keyboard.
    std::string window;
    int64_t tag = 0;          // the tag of the view; 0 for the window's content
    std::optional<Point> at;  // a point in the view; its centre if empty
};

// A text that users can read on the screen.
struct Caption {
    std::string text;
    Rect place;  // in the window's content
    bool enabled = true;
};

// Each action ends with settle(). If its target doesn't exist, the action is reported and the run fails.
class Driver {
public:
    void click(const Target& target, int button = 0, unsigned mods = 0, int count = 1);
    void press(const Target& target, int button = 0);
    void moveTo(const Target& target);
    void releaseButton();
    void drag(const Target& from, const Target& to, int steps = 5);
    void wheel(const Target& target, double dx, double dy, bool precise = false);
    void key(const std::string& chord);  // "Ctrl+Shift+Z", "Return", "F2"
    void type(const std::string& text);
    void pick(const std::string& menuPath);  // "Файл/Открыть..."
    void dropFiles(const Target& target, const std::vector<std::string>& paths);

    void settle();  // waits until all posted calls, due timers and input are handled
    bool waitFor(const std::function<bool()>& condition, int ms = 30000);  // `condition` is called on the main thread
    void onMain(const std::function<void()>& call);

    std::string tree(const Target& target);           // id, class, frame, state and text of every view
    std::vector<Caption> read(const Target& target);  // all texts in the view, and the tool tips of its controls
    bool grab(const Target& target, const std::string& pngPath);
    void fail(const std::string& why);
    std::string takeFailures();  // one line for each failure

private:
    std::string failures_;
};

// Runs the event loop on this thread, and the script on another one. At the end, closes the windows that the script has
// opened. Returns 0 if nothing failed and no window, view or timer is left.
int runDriven(std::function<void(Driver&)> script);

// Lets a shell operate the program, if the environment variable PLATFORM_DRIVE contains the path of a FIFO. Write one
// command a line into the FIFO, such as: click "" 12, type Привет, key Return, shot window.png, tree. "help" lists all
// commands. The answers, "ok" or "failed: ...", come from a second FIFO with ".out" added to the path.
void startShellDriver();

}  // namespace platform

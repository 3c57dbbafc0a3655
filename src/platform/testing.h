// Drives the program as a user does, in builds with PLATFORM_DRIVER. Input takes the road of real input, so filters,
// focus, capture, modality and menus act as they do for a person.
//
//   int code = runDriven([](Driver& user) {
//       user.click({.tag = kOpenButton});
//       user.type("Привет");
//       user.key("Return");
//       user.grab({}, "window.png");
//   });
//
// The script runs on a thread of its own: a click that opens a modal dialog blocks the main thread, and the script
// goes on inside the dialog.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/geometry.h"

namespace platform {

struct Target {
    std::string window;       // its title; "": the topmost modal window, else the key one
    int64_t tag = 0;          // of the view; 0: the content
    std::optional<Point> at;  // in the view; none: its middle
};

// Something that a user reads on the screen.
struct Caption {
    std::string text;
    Rect place;  // in the window's content
    bool enabled = true;
};

// Each action ends with settle(). An action on a target that isn't there is reported and fails the run.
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

    void settle();                                                         // until no call, due timer or input is left
    bool waitFor(const std::function<bool()>& condition, int ms = 30000);  // asked on the main thread
    void onMain(const std::function<void()>& call);

    std::string tree(const Target& target);           // id, class, frame, state and text of every view
    std::vector<Caption> read(const Target& target);  // whatever is written in a view, and the tips of its buttons
    bool grab(const Target& target, const std::string& pngPath);
    void fail(const std::string& why);
    std::string takeFailures();  // a line each

private:
    std::string failures_;
};

// Runs the loop on this thread and the script beside it. At the end it closes what is open. 0: all went well and no
// window, view or timer is left.
int runDriven(std::function<void(Driver&)> script);

// PLATFORM_DRIVE=/path/to/fifo drives the whole program from a shell: one command a line (click "" 12, type Привет,
// key Return, shot /tmp/a.png, tree), answered on fifo.out with "ok" or "failed: ..."; "help" lists them all.
void startShellDriver();

}  // namespace platform

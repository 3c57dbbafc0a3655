// The panels that every program has: files, folders, colours, alerts. All are modal. Main thread only.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/geometry.h"

namespace platform {

class Window;

struct FileFilter {
    std::string name;
    std::vector<std::string> extensions;  // without dots; none: any file
};

struct FilePanel {
    enum Mode { Open, OpenMany, Save, Folder };

    Mode mode = Open;
    std::string title, prompt;  // prompt: on the button
    std::string folder, name;
    std::vector<FileFilter> filters;
    int filter = 0;  // chosen; also afterwards
    bool foldersToo = false, mayCreateFolder = true;
    std::vector<std::string> paths;  // the answer

    // The desktop's own panel where it has one. False: cancelled, and nothing above has changed. Save adds the filter's
    // extension, then asks before it lets an existing file go.
    bool run(Window* owner);
};

struct Alert {
    enum Style { Plain, Warning, Error };

    std::string message, detail;
    std::string buttons[3];  // the first answers Return; empty ones don't show
    std::string checkText;   // a check box under the text
    bool checked = false;
    Style style = Plain;
    int escapeButton = 2;  // what Escape presses; a single button always answers it

    int run(Window* owner);  // the number of the button: 1, 2 or 3
};

std::optional<Colour> runColourPanel(Colour start, Window* owner);  // nothing: closed without a choice

// For desktops where no program may see the screen. False: we may, or the desktop has no eyedropper.
bool runDesktopEyedropper(Window* owner, std::optional<Colour>& picked);

enum class SystemColour {
    Window,
    Control,
    Text,
    ControlText,
    DisabledText,
    SelectedText,
    SelectedTextBack,
    Shadow,
    DarkShadow,
    Frame,
    FocusRing,
    LightGrey,
    Accent
};
Colour systemColour(SystemColour which);

}  // namespace platform

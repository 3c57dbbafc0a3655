// Common dialogs: for files, folders and colours, and alerts. All are modal. Main thread only.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/geometry.h"

namespace platform {

class Window;

struct FileFilter {
    std::string name;
    std::vector<std::string> extensions;  // without dots; any file matches if there are none
};

struct FilePanel {
    enum Mode { Open, OpenMany, Save, Folder };

    Mode mode = Open;
    std::string title, prompt;  // `prompt` is the title of the button
    std::string folder, name;
    std::vector<FileFilter> filters;
    int filter = 0;  // the chosen filter, also after run()
    bool foldersToo = false, mayCreateFolder = true;
    std::vector<std::string> paths;  // the chosen files, after run()

    // Shows the desktop's own panel or, if it has none, ours. Returns false if the user cancels; the members above
    // don't change then. In mode Save, adds the filter's extension, and asks the user before a file is replaced.
    bool run(Window* owner);
};

struct Alert {
    enum Style { Plain, Warning, Error };

    std::string message, detail;
    std::string buttons[3];  // Return presses the first one; empty ones aren't shown
    std::string checkText;   // the title of a check box below the text; empty for none
    bool checked = false;
    Style style = Plain;
    int escapeButton = 2;  // the number of the button that Escape presses; a single button always reacts to it

    int run(Window* owner);  // returns the number of the pressed button: 1, 2 or 3
};

// Returns nothing if the user cancels. The panel has an eyedropper if there is a function that picks from the screen.
std::optional<Colour> runColourPanel(Colour start, Window* owner,
                                     std::function<std::optional<Colour>(Window* panel)> pickFromScreen = {});

// Lets the user pick a colour from the screen with the desktop's own tool. It is needed under Wayland, where programs
// can't read the screen. Returns false if we can read the screen, or if the desktop has no such tool.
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

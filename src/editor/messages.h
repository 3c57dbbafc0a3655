// The requests that are sent through MVEditorSession::requests. They refer to objects by serial number, since an object
// may no longer exist when its request is answered.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "corelib/threads/task_context.h"
#include "model/node.h"
#include "model/values/values.h"

namespace editor {

// Messages to the user

struct ShowInfo {  // in the bar below the toolbar
    std::string text;
};
struct HideInfo {  // if the bar still shows this text
    std::string text;
};
struct ShowFailure {  // in a message box
    std::string text, headline;
};
struct AskUser {  // in a message box with two buttons
    std::string text, headline, yes, no;
    bool* answer;
};
struct ShowCommandHint {  // beside the command's button on the toolbar
    int command = 0;
    std::string text;
};
struct ShowToolNeedsProject {  // shown when a tool is chosen and no project is open
    std::string tool;
};

struct DoLongTask {  // shows a progress dialog
    std::string title;
    std::function<void(LTaskContext& task)> run;
};

// Files

struct AddFiles {
    std::vector<std::string> paths;
    std::optional<size_t> slide = {};  // in front of which new slides come; else they come to the end
    bool areRecorded = false;          // just now, so that they aren't music
    bool isOnSlide = false;            // they were dropped on the current one
};

struct ReplaceObjectSource {  // lets the user choose the new file
    MVSerial object = 0;
};

// The timeline

struct UnfoldObjectRows {
    MVSerial object = 0;  // 0 for all objects
    bool unfold = true;
};
struct AskWhetherUnfolded {
    MVSerial object = 0;
    bool* answer = nullptr;
};
struct ShowPartValues {  // unfolds an effect or a mask, with the rows above it
    MVSerial object = 0, part = 0;
};

struct ShowAnimationHint {};  // explains at the current time how a first key leads to animation
struct AskForTime {};         // asks in a dialog, then goes to that time

// The canvas

struct AddAnimatedText {  // lets the user choose the animation first
    MVPoint place;
};

struct EditTypedText {  // while a text is edited: applies an editing command to what is typed
    int command = 0;    // kCmdUndo to kCmdDelete
};

struct FreezeCanvas {  // keeps the current image on the canvas while the project changes
    bool on = false;
};

}  // namespace editor

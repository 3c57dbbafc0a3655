// What is asked for through MVEditorSession::requests. Objects travel as serial numbers: one may be gone when the
// request arrives.
#pragma once

#include <functional>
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
struct ShowFailure {  // in a box that has to be closed
    std::string text, headline;
};
struct AskUser {  // in a box with two buttons
    std::string text, headline, yes, no;
    bool* answer;
};
struct ShowCommandHint {  // at the command's button on the toolbar
    int command = 0;
    std::string text;
};
struct OfferProject {  // in place of a tool that can't work without one
    std::string tool;
};

struct DoLongTask {  // with a dialog that shows how far it is
    std::string title;
    std::function<void(LTaskContext& task)> run;
};

// Files

struct AddFiles {
    std::vector<std::string> paths;
};

struct ReplaceObjectSource {  // by another file, which the user chooses
    MVSerial object = 0;
};

// The timeline

struct UnfoldObjectRows {
    MVSerial object = 0;  // 0: all
    bool unfold = true;
};
struct AskWhetherUnfolded {
    MVSerial object = 0;
    bool* answer = nullptr;
};
struct ShowPartValues {  // unfolds an effect or a mask, and what it stands below
    MVSerial object = 0;
    int index = 0;  // of the part in its object
    bool isMask = false;
};

struct ShowAnimationHint {};  // at the current time: how the first key becomes movement
struct AskForTime {};         // in a dialog, and goes there

// The canvas

struct AddAnimatedText {  // asks how it moves first
    MVPoint place;
};

struct FreezeCanvas {  // it stays as it looks, whatever happens to the project
    bool on = false;
};

}  // namespace editor

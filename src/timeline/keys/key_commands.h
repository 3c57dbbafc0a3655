// What the rows of the timeline do to the keys of a property: the three buttons beside its name, and the menus of keys
// and lines. `line` is that of the property.
#pragma once

#include <optional>

#include "editor/session.h"
#include "timeline/rows/lines.h"

// Keys count for the frame that they lie in. Times are those of the composition.
struct MVKeysAround {
    bool isOnKey = false;  // in the current frame
    std::optional<int64_t> previous, next;
};
MVKeysAround FindKeysAround(const MVSourceComposition& composition, const MVObject& object,
                            const MVAnimationBase& parameter);

void GoToKey(MVEditorSession& session, const MVTimelineLine& line, bool forward);
void ToggleKey(MVEditorSession& session, const MVTimelineLine& line);  // in the current frame
// Adds a key at that time of the composition, or selects the one in that frame. The current time goes there.
void AddKeyAt(MVEditorSession& session, MVObject& object, MVAnimationBase& parameter, int64_t time);

// Menus. The chosen item comes back as a command, with the line and the time where the menu was opened.
struct MVKeyCommand {
    enum Id { DeleteSelected = 3005, Clear = 3006, Ease = 3007, Linear = 3018, Bezier = 3019, Add = 30021 };
};
class LMenu;
LMenu MakeKeyMenu();
LMenu MakePropertyMenu(const MVEditorSession& session, const MVTimelineLine& line);
void RunKeyMenuCommand(MVEditorSession& session, const MVTimelineLine& line, int64_t time, int command);

// What users do to the keys of a property in the rows of the timeline: with the three buttons beside its name, and with
// the context menus of keys and lines. `line` is the line of the property.
#pragma once

#include <optional>

#include "editor/session.h"
#include "timeline/rows/lines.h"

// Times are in composition time. A key belongs to the frame in which it lies.
struct MVKeysAround {
    bool isOnKey = false;  // true if the current frame has a key
    std::optional<int64_t> previous, next;
};
MVKeysAround FindKeysAround(const MVSourceComposition& composition, const MVObject& object,
                            const MVAnimationBase& parameter);

void GoToKey(MVEditorSession& session, const MVTimelineLine& line, bool forward);
void ToggleKey(MVEditorSession& session, const MVTimelineLine& line);  // adds or removes the key of the current frame
// Adds a key at `time` (composition time), or selects the key in that frame. Moves the current time there.
void AddKeyAt(MVEditorSession& session, MVObject& object, MVAnimationBase& parameter, int64_t time);

// The context menus of a selected key, and of a property at `time` (composition time).
class LMenu;
LMenu MakeKeyMenu(MVEditorSession& session, const MVTimelineLine& line);
LMenu MakePropertyMenu(MVEditorSession& session, const MVTimelineLine& line, int64_t time);

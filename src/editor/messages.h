// What the panes, dialogs and tools of the editor tell each other: all go up to the main window
// (gui/windows/window_message.h), which decides what to record for undo and which panes to refresh. Issues speak of
// them by the numbers.
//
// Objects travel as serial numbers: one may be gone when the message arrives.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "corelib/base/color.h"
#include "model/node.h"

namespace editor {

// Around an edit: first RecordUndoStep, then the change, then what changed.

// 5001
struct RecordUndoStep {
    std::string name;  // as the Undo menu shows it
};
// 5002: its cached pictures are old
struct ObjectDataChanged {
    MVSerial object = 0;
};
// 5003: those of its frames, too; the canvas and its row refresh
struct ObjectChanged {
    MVSerial object = 0;
    bool rebuildRows = false;
};
// 5004: the same, and the timeline's rows stay
struct ObjectChangedInPlace {
    MVSerial object = 0;
};
// 5005: a step of a drag; only the canvas redraws at once
struct EditStepDone {
    bool keepFrames = false;   // only the view changed
    bool refreshPanes = true;  // the time views
};
// 5006: every pane refreshes
struct ProjectChanged {
    bool keepFrames = false;   // only the selection changed
    MVSerial lastChanged = 0;  // the parameter that the user changed last; 0: the same as before
};
// 5007, 5050
struct ObjectsAdded {
    MVSerial first = 0;
    int count = 1;
    bool closeToolPopups = true;  // 5050: they stay
};

// Texts, selection and tools of the canvas

// 1
struct TextTyped {
    MVSerial object = 0;
    std::string text;
};
// 2
struct ObjectPicked {
    MVSerial object = 0;
};
// 3
struct RemoveObject {
    MVSerial object = 0;
};
// 4
struct ShowCompositionProperties {
    int page = 0;
};
// 5: its buttons come up again
struct DrawingToolEnded {};
// 5010
struct HoveredObjectChanged {};
// 5011
struct ReplaceObjectSource {
    MVSerial object = 0;
};
// 5014
struct UnfoldObjectRows {
    MVSerial object = 0;
};
// 5023
struct FoldObjectRows {
    MVSerial object = 0;
};
// 5017
struct ShowAnimationHint {};
// 5019 up, 5020 down
struct MoveObjectInStack {
    MVSerial object = 0;
    bool up = true;
    bool withinSiblings = false;
};
// 5021
struct ShowPathHint {};
// 5022
struct ShowGrid {
    bool on = false;
};
// 5030
struct ShowOnionSkin {
    bool on = false;
};
// 5031
struct TogglePreviousKeyOverlay {};
// 5032
struct FillNotSupported {
    std::string kindOfObject;
};
// 5053: back to selecting
struct EndTool {};
// 5054: in the bar below the toolbar
struct ShowInfo {
    std::string text;
};
// 5056: it stays as it looks, whatever happens to the project
struct FreezeCanvas {
    bool on = false;
};
// 5057
struct RenameSelectedObject {};
// 5040
struct CutObjects {};
// 5041
struct CopyObjects {};
// 5042
struct PasteObjects {};

// Settings of the drawing tools, from their pop-ups

// 5025
struct EraserChanged {
    double size = 0;
};
// 5026, 5029
struct LineChanged {
    double width = 0;                // 0: as it was
    std::optional<LGuiColor> color;  // none: as it was
};
// 5027: the pop-up has the values
struct PencilChanged {};
// 5028: the pop-up has the values
struct FillChanged {};
// 5052: snapping, grid and overlay, for their buttons
struct CanvasTogglesChanged {
    bool on = false;
};

// Time and compositions

// 1000, 5065
struct CurrentTimeChanged {
    int64_t milliseconds = 0;
};
// 1001
struct PlaybackStarted {
    int mode = 0;
};
// 1002
struct PlaybackStopped {};
// 5008
struct SetCompositionDuration {
    MVSerial composition = 0;
    int64_t milliseconds = 0;
};
// 5009: another one, or what shows behind and through it
struct ActiveCompositionChanged {};
// 5012
struct TimelineRefreshed {};
// 5013
struct AskForTime {};
// 5064
struct AskForDuration {};
// 5033: for the first time
struct StoryboardOpened {};
// 5034
struct StoryboardShown {
    bool on = false;
};

// Files, and the windows around the editor

// 5024, 5036
struct AddFile {
    std::string path;
    bool createComposition = false;  // 5036: when there is none
};
// 5043
struct ChooseMediaFiles {};
// 5059
struct RemoveUnusedCacheFiles {};
// 5035
struct CloseHelpOverlay {};
// 5058
struct StartScreenAction {
    int action = 0;
    std::string path;
};

}  // namespace editor

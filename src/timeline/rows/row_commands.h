// What clicks on the rows of the timeline do. Each function that changes the project adds one undo step.
#pragma once

#include <span>

#include "editor/gesture.h"
#include "editor/session.h"
#include "timeline/rows/row_layout.h"
#include "timeline/time_scale.h"

// Selects the object, effect or mask whose caption was clicked. With Shift, selects all rows up to the one clicked
// before; with Command, adds the row to the selection or removes it.
// `opensText`: on the line of a text, the text can be edited afterwards.
void ClickLine(MVEditorSession& session, const MVTimelineLine& line, const MVPointer& pointer, bool opensText = true);
// True if a click on the row of the object deselects it: it is the only selected one, or Ctrl is held.
bool IsDeselectedByClick(const MVSourceComposition& composition, const MVObject& object, const MVPointer& pointer);

// For a value that is about to be edited. Unlike a click on the property's name, this doesn't choose it for Copy.
void SelectForEdit(MVEditorSession& session, const MVTimelineLine& line);

// A click beside the name of a property: deselects all keys and properties.
void ClickBesideName(MVEditorSession& session);

// Deselects keys, properties and effects that the user can't see: their rows are folded, or the curve editor or the
// storyboard covers their keys. Delete and Copy would take them instead of the object.
void DeselectHiddenParts(MVEditorSession& session, std::span<const MVTimelineLine> lines, bool areTracksCovered);

void RenameRow(MVEditorSession& session, const MVRowId& row, const std::string& name);  // for objects and masks

// Removes one effect, or all effects if `row` is the row above them.
void RemoveEffects(MVEditorSession& session, const MVRowId& row);

// A click on one of the small buttons. If the object is selected, buttons that show or hide it apply to all selected
// objects.
void PressLineButton(MVEditorSession& session, const MVTimelineLine& line, MVLineSpot button);

// Called before a bar is dragged. Selects the object; returns false if it was already selected: then the selection
// stays as it is.
bool SelectOnBarPress(MVEditorSession& session, MVObject& object, const MVPointer& pointer);

// Keys

// Selects the key alone or, with Shift or Ctrl, in addition to others. If it was already selected, the selection stays
// as it is, since a press may begin a drag of all selected keys; after a click without a drag, only this one is left.
void SelectKey(MVEditorSession& session, MVObject& object, const MVAnimationBase& parameter, MVKey& key,
               const MVPointer& pointer, bool isClicked = false);
// `x` counts from the start of the track.
bool SelectKeyAt(MVEditorSession& session, const MVTimelineLine& line, const MVTimeScale& scale, double x,
                 const MVPointer& pointer, bool isClicked = false);  // false if there is no key
// The mark of a key at the start of the track also covers the end of the captions: `x` may be negative.
bool IsOnKey(const MVEditorSession& session, const MVTimelineLine& line, const MVTimeScale& scale, double x);
// Selects exactly the keys in `area`, which is in points of the panel. If all of them belong to one property, that
// property is edited. `tops` are the tops of the lines.
void SelectKeysIn(MVEditorSession& session, std::span<const MVTimelineLine> lines, std::span<const double> tops,
                  const MVTimeScale& scale, platform::Rect area);

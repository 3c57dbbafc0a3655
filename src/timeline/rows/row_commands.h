// What clicks on the rows of the timeline do to the project. Each that changes something is a step of undo.
#pragma once

#include <span>

#include "editor/gesture.h"
#include "editor/session.h"
#include "timeline/rows/row_layout.h"
#include "timeline/time_scale.h"

// On the caption: selects the object, or the part of it that the line stands for. Shift takes all up to the last
// clicked one, Command adds or removes one.
void ClickLine(MVEditorSession& session, const MVTimelineLine& line, const MVPointer& pointer);

void ClickBesideName(MVEditorSession& session);  // of a property: no key and no property stays selected

void RenameRow(MVEditorSession& session, const MVRowId& row, const std::string& name);  // an object or a mask

void RemoveEffects(MVEditorSession& session, const MVRowId& row);  // that one, or all that the row stands above

// One of the small buttons. What shows or hides an object does so for all selected ones when it is one of them.
void PressLineButton(MVEditorSession& session, const MVTimelineLine& line, MVLineSpot button);

// Before a bar is dragged: the object is selected, and the others stay when it was already.
void SelectForDrag(MVEditorSession& session, MVObject& object, const MVPointer& pointer);

// Keys

// Before a key is dragged: it is selected alone, or with Shift beside the others. A selected one stays as it is.
void SelectKey(MVEditorSession& session, MVObject& object, const MVAnimationBase& parameter, MVKey& key,
               const MVPointer& pointer);
// x counts from the start of the track.
bool SelectKeyAt(MVEditorSession& session, const MVTimelineLine& line, const MVTimeScale& scale, double x,
                 const MVPointer& pointer);  // false: there is none
// Those in the area of the panel, and no others. When all are of one property, that is edited. `tops`: of the lines.
void SelectKeysIn(MVEditorSession& session, std::span<const MVTimelineLine> lines, std::span<const double> tops,
                  const MVTimeScale& scale, platform::Rect area);

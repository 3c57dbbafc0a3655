// Commands that add objects, masks and effects, and that set the blend mode or the rotation of selected objects.
#pragma once

#include <memory>

#include "editor/session.h"

class MVEdit;

std::vector<MVCommand> ListObjectCommands();

// Adds the object in front of all others and selects it. Unless its source has a duration, it lasts as long as the
// composition, or as the current slide. Parents are there on all slides, as their children may be.
MVObject& AddObject(MVEditorSession& session, MVEdit& edit, std::unique_ptr<MVObject> object);

// Attaches the object to the parent, or to nothing if that is null. It stays in its place, while slides are shown also
// on the earlier ones: a ball that is put into a hand lay on the ground before. A parent that is only on the current
// slide gets only what is there.
void AttachObject(const MVEditorSession& session, MVEdit& edit, MVObject& object, MVTransform* parent);

// The selected objects that a drag or a command moves. Locked ones stay, and those below a selected one follow it.
std::vector<MVObject*> ListMovedObjects(const MVSourceComposition& composition);
bool HasSelectedParent(const MVSourceComposition& composition,
                       const MVObject& object);  // also checks all further ancestors

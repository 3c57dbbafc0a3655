// When commands make sense: conditions that many of them share, for MVCommand::isEnabled.
#pragma once

#include "editor/session.h"

bool HasComposition(const MVEditorSession& session);  // a project is open
bool HasObjects(const MVEditorSession& session);
bool HasSelection(const MVEditorSession& session);

// The target is the first selected object, or the one of which a part is being edited. It must not be locked.
bool HasTarget(const MVEditorSession& session);
bool HasVisibleTarget(const MVEditorSession& session);  // any object but a sound
bool HasSoundTarget(const MVEditorSession& session);
bool HasMasks(const MVEditorSession& session);
bool HasVideoEffects(const MVEditorSession& session);  // or another selected object has some
bool HasSoundEffects(const MVEditorSession& session);

// The selected objects that accept such an effect: those that can be seen, or those that can be heard.
std::vector<MVObject*> ListObjectsForEffect(const MVEditorSession& session, bool forSound);
bool CanAddVideoEffect(const MVEditorSession& session);
bool CanAddSoundEffect(const MVEditorSession& session);

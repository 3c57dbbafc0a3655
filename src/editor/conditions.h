// Conditions that many commands share, for MVCommand::isEnabled.
#pragma once

#include "editor/session.h"

bool HasComposition(const MVEditorSession& session);  // true if a project is open
bool HasObjects(const MVEditorSession& session);
bool HasSelection(const MVEditorSession& session);

// The target is the first selected object, or the object whose mask, effect or path is being edited. It must not be
// locked.
bool HasTarget(const MVEditorSession& session);
bool HasVisibleTarget(const MVEditorSession& session);  // false for sounds
bool HasSoundTarget(const MVEditorSession& session);
bool HasMasks(const MVEditorSession& session);
bool HasVideoEffects(const MVEditorSession& session);  // also true if another selected object has some
bool HasSoundEffects(const MVEditorSession& session);

std::vector<MVObject*> ListObjectsWithMasks(const MVEditorSession& session);  // selected or edited ones

// The selected objects that can have such an effect: visible objects or, with `forSound`, objects with sound.
std::vector<MVObject*> ListObjectsForEffect(const MVEditorSession& session, bool forSound);
bool CanAddVideoEffect(const MVEditorSession& session);
bool CanAddSoundEffect(const MVEditorSession& session);

// Creates animatable objects for a character.
#pragma once

#include "canvas/character/character.h"
#include "editor/session.h"

// Each part becomes a shape that rotates around its joint, and whose parent is the part that carries it. The parent of
// the outermost parts is a null object, which is returned.
MVObject& CreateCharacterObjects(MVSourceComposition& composition, const LCharacter& character);

// Adds the character as one undo step and selects it. If the composition already has a character, the new one gets its
// own composition. If no project is open, creates one.
void AddCharacter(MVEditorSession& session, const LCharacter& character);

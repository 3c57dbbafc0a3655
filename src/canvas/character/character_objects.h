// Turns the figure of the character wizard into objects that can be animated.
#pragma once

#include "canvas/character/character.h"
#include "editor/session.h"

// Every part becomes a shape that turns about its joint and takes along what hangs from it. All of them hang from the
// figure's own object, which is returned.
MVObject& CreateCharacterObjects(MVSourceComposition& composition, const LCharacter& character);

// One step of undo, which selects the figure. Where there is a character already, the new one gets a composition of its
// own; without a project, a new one.
void AddCharacter(MVEditorSession& session, const LCharacter& character);

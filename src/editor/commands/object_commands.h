// New objects, and what the selected ones are given: masks, effects, blending, another angle.
#pragma once

#include <memory>

#include "editor/session.h"

class MVEdit;

std::vector<MVCommand> ListObjectCommands();

// In front of the others, and selected. It lasts as long as the composition unless it has a duration of its own.
MVObject& AddObject(MVEdit& edit, std::unique_ptr<MVObject> object);

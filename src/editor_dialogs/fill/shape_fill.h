#pragma once

#include <functional>

#include "editor/edit.h"
#include "model/values/parameter.h"

class LWindow;

// Asks for the fill of a shape at the current time, and makes the change a step of undo. `onWritten` may add to this
// step: it gets the parameter that has a new value, and a copy from before. It isn't called for a new kind of fill,
// whose former value wasn't seen.
void AskForShapeFill(MVEditorSession& session, MVSerial shape, LWindow* owner, const char* undoName,
                     const std::function<void(MVEdit& edit, const MVAnimationBase& parameter,
                                              const MVModelNode& before)>& onWritten = {});

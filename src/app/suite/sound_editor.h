// Sonvelt, our sound editor: a running one is asked over its socket, else it is started.
#pragma once

#include <string>

class LWindow;

// A file to edit, or an option: "-restore" brings its window to the front. With `wait` it returns when the user has
// closed the editor. False: called off, or failed, which the user has been told.
bool SendToSoundEditor(LWindow* owner, const std::string& request, bool wait = false);

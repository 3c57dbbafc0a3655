// Starts Sonvelt, our sound editor, or sends the request to the running one over its socket.
#pragma once

#include <string>

class LWindow;

// `request` is a file to edit, or an option: "-restore" brings the window to the front. With `wait`, returns after the
// user has closed the editor. False if the user has cancelled, or after a failure that was shown to the user.
bool SendToSoundEditor(LWindow* owner, const std::string& request, bool wait = false);

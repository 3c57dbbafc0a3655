// The dialog with the options of the program. They are stored in the settings.
#pragma once

#include <functional>

class LWindow;

// Returns true if the user has accepted the options; settings that are kept in memory must then be read again.
// `clearCache` deletes unused files from the media cache, and returns their number.
bool ShowOptionsDialog(LWindow& owner, const std::function<int()>& clearCache);

// Media files that may vanish: those on phones, and those that archive managers, mail programs or browsers have
// unpacked.
#pragma once

#include <string>
#include <vector>

#include "editor/session.h"

class LWindow;

// Copies them into the project's folder, and changes their paths. Leaves no paths if the user cancels.
void CopyPassingFiles(const MVEditorSession& session, LWindow& window, std::vector<std::string>& paths);
// The same for those of the project, before it is saved in the folder. False if the user cancels.
bool KeepPassingFiles(MVEditorSession& session, LWindow& window, const std::string& folder);

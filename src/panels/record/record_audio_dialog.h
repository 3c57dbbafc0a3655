// Records a narration from a microphone or another sound device into a WAVE file, and adds it to the project.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListRecordingCommands(LWindow& window);

// If the program was killed during a recording, this offers to add what was recorded. Call it at the start. Returns
// true if it was added.
bool OfferInterruptedRecording(MVEditorSession& session, LWindow& window);

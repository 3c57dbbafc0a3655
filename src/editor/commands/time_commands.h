// Commands that move the current time of the active composition, and that play it.
#pragma once

#include "editor/session.h"

std::vector<MVCommand> ListTimeCommands();

// Stops playback; the time is limited to the end of the last object.
void GoToTime(MVEditorSession& session, int64_t time);
void PlayRange(MVEditorSession& session, MVPlaybackRange range);  // in the chosen playback mode
void StepFrames(MVEditorSession& session, int frames);            // a negative number steps backwards
int GetWindingStep(int64_t heldMilliseconds);  // frames to move at once, which increase while the key is held
void ShowNextComposition(MVEditorSession& session);

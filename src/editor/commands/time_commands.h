// Going through the time of the active composition, and playing it.
#pragma once

#include "editor/session.h"

std::vector<MVCommand> ListTimeCommands();

int64_t GetLastEnd(const MVSourceComposition& composition);       // when its last object ends; 0: it has none
void GoToTime(MVEditorSession& session, int64_t time);            // limited to the last end; stops playback
void PlayRange(MVEditorSession& session, MVPlaybackRange range);  // in the chosen mode
void StepFrames(MVEditorSession& session, int frames);            // backwards below 0
int GetWindingStep(int64_t heldMilliseconds);                     // frames: the longer the key is held, the faster
void ShowNextComposition(MVEditorSession& session);

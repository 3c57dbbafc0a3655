// Asks the user whether to animate an object that was changed at another time than its start and has no keys yet. Asks
// only once while the program runs.
#pragma once

class MVEditorSession;

bool AskEnableAnimation(MVEditorSession& session);  // true if the user wants to animate it

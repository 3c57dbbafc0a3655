// A change at another moment than the first tells of a user who may want movement, but has no keys yet. He is asked
// once in a run of the program.
#pragma once

class MVEditorSession;

bool OfferAnimation(MVEditorSession& session);  // true: wanted

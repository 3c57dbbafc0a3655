// Offers animation to a user who changes an object at another time than the first, although it has no keys yet. Asks
// once in a run of the program.
#pragma once

class MVEditorSession;

bool OfferAnimation(MVEditorSession& session);  // true: the user wants it

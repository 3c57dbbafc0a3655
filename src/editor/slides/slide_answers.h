// What appears with recorded words, or when they have ended, such as a question about them. It still does so where both
// are pasted onto another slide.
#pragma once

#include "editor/slides/slide_arrangement.h"

struct MVAnswer {
    MVSerial object, words;
    int64_t wait, length;  // in milliseconds, from the start of the words
};

// Of pasted objects. None if all begin together with the words: they are there for the slide.
std::vector<MVAnswer> ListAnswers(const MVSourceComposition& pasted);

// Call it when the words have their place. The slide lasts longer if that is needed, but a clip has its own length.
// False if nothing waits for them.
bool LetAnswersWait(MVProject& project, MVSourceComposition& composition, const std::vector<MVAnswer>& answers);

// How ArrangeObjects moves each object to its places in the new row, with a copy for each further one.
#pragma once

#include <vector>

#include "editor/slides/slide_borders.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_row.h"

// Where an object, and what it showed during `span`, comes to in the new row
struct MVSlideMove {
    MVObject* object;
    MVTimeSpan span;
    std::vector<MVPlacement> places;  // empty if its pages are deleted
    bool changes = false;             // within its only page, as each copy of that then does
    bool follows = false;             // other words on its page
};

// Finds the new places of all objects, which also remember what they are if nothing else will tell it there.
std::vector<MVSlideMove> PlanMoves(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                   const MVSlideRow& row, const std::vector<MVMusic>& allMusic);

// Deletes objects without a place. What is attached to a parent that was divided follows the part on the same page.
MVDividedObjects MakeMoves(MVSourceComposition& composition, const MVSlideArrangement& show,
                           const std::vector<MVSlideMove>& moves, MVSlideBorders& borders);

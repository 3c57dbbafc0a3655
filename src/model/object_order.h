// The order of the objects in a composition: each covers those behind it.
#pragma once

#include <vector>

class MVObject;
class MVSourceComposition;

// Moves the objects before or behind another one. What is below them in the list comes along, so that a character stays
// whole and no speech bubble covers its own text.
void MoveInOrder(MVSourceComposition& composition, const std::vector<const MVObject*>& objects, const MVObject& target,
                 bool behind);

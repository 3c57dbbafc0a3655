// For outlines that turn into others with more vertices.
#pragma once

#include "model/values/keyed.h"

// For each vertex of `few`, finds the one of `many` that it becomes: the order stays, and all ways together are as
// short as possible. Outlines of other sizes or at other places are compared as if they covered each other. Their
// first vertices belong together, and in open outlines also the last ones.
std::vector<size_t> MatchVertices(const MVVertices& few, const MVVertices& many, bool areOpen);

// The same for a copy that has only lost some vertices, also the first one: the others are where they were. Empty if
// they aren't.
std::vector<size_t> FindSameVertices(const MVVertices& few, const MVVertices& many);

// How far the vertices move when one outline turns into the other: the mean square, in parts of their size.
double MeasureWays(const MVVertices& from, const MVVertices& to, bool areOpen);

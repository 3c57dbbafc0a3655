// The objects of a composition as a tree: children below their parent, and siblings from front to back. The list is
// built again after each change, and holds no pointers.
#pragma once

#include <cstddef>
#include <vector>

#include "model/composition.h"

struct MVObjectRow {
    static constexpr size_t kNone = static_cast<size_t>(-1);

    MVSerial object = 0;
    int level = 0;          // 0 for objects without a parent
    size_t parent = kNone;  // index of the parent's row
    bool isLast = false;    // the last one of its siblings
    bool hasChildren = false;
    bool isFolded = false;  // true if its children are hidden
};

enum class MVRowsOf { UnfoldedObjects, AllObjects };
std::vector<MVObjectRow> ListObjectRows(const MVSourceComposition& composition,
                                        MVRowsOf which = MVRowsOf::UnfoldedObjects);

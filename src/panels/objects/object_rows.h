// The objects of a composition as a tree: each below its parent, siblings from the front to the back. The list is made
// anew after each change and holds no pointers.
#pragma once

#include <cstddef>
#include <vector>

#include "model/composition.h"

struct MVObjectRow {
    static constexpr size_t kNone = static_cast<size_t>(-1);

    MVSerial object = 0;
    int level = 0;          // 0: it has no parent
    size_t parent = kNone;  // the row that it lies below
    bool isLast = false;    // of its siblings
    bool hasChildren = false;
    bool isFolded = false;  // its children have no rows
};

enum class MVRowsOf { UnfoldedObjects, AllObjects };
std::vector<MVObjectRow> ListObjectRows(const MVSourceComposition& composition,
                                        MVRowsOf which = MVRowsOf::UnfoldedObjects);

/*
 * Turns the flat list of objects into rows, each parent directly before its descendants. The
 * objects are first grouped by parent, then the groups are walked with an explicit stack, which
 * also yields the level and the parent's row.
 */
#include "panels/objects/object_rows.h"

#include <ranges>
#include <unordered_map>

std::vector<MVObjectRow> ListObjectRows(const MVSourceComposition& composition, MVRowsOf which) {
    // The key is null for objects without a parent.
    std::unordered_map<const MVTransform*, std::vector<const MVObject*>> children;
    // Every object gets an entry first, so that a parent outside this composition is recognized
    // below and its child goes to the top level.
    for (const MVObject& object : composition.Objects()) children[&object.GetTransform()];
    for (const MVObject& object : composition.Objects()) {
        const MVTransform* const parent = object.GetTransform().GetParentTransform();
        children[children.contains(parent) ? parent : nullptr].push_back(&object);
    }

    struct Pending {
        const MVObject* object;
        MVObjectRow row;
    };
    std::vector<Pending> pending;  // a stack; the next object is the last one
    const auto add = [&](const MVTransform* parent, int level, size_t parentRow) {
        const size_t first = pending.size();
        // For A, B, C this pushes C, B, A, so A is popped first. C finds the stack at its initial
        // size and is marked as the last sibling.
        for (const MVObject* child : children[parent] | std::views::reverse) {
            pending.push_back({child, {child->Serial(), level, parentRow, pending.size() == first}});
        }
    };
    std::vector<MVObjectRow> rows;
    rows.reserve(composition.GetChildren().size());
    add(nullptr, 0, MVObjectRow::kNone);
    while (!pending.empty()) {
        // A copy, since the entry is removed next.
        auto [object, row] = pending.back();
        pending.pop_back();
        const MVTransform* const transform = &object->GetTransform();
        row.hasChildren = !children[transform].empty();
        row.isFolded = row.hasChildren && object->Has(MVObject::Collapsed);
        rows.push_back(row);
        if (!row.isFolded || which == MVRowsOf::AllObjects) add(transform, row.level + 1, rows.size() - 1);
    }
    return rows;
}

// Drag and drop of rows within the timeline. Each drop adds one undo step.
#pragma once

#include <optional>
#include <span>

#include "editor/session.h"
#include "platform/image.h"
#include "timeline/rows/lines.h"

// Objects that are dragged to another place in their order, or effects or masks within their object.
struct MVDraggedRows {
    MVRowId::Kind kind = MVRowId::Object;
    MVSerial object = 0;  // the owner of dragged effects or masks
    std::vector<MVSerial> nodes;
};

struct MVDraggedLink {  // dragged from an object to its new parent
    MVSerial object = 0;
};

// Returns what is dragged with this row: the row and all rows that are selected with it. Empty if it can't be dragged.
std::optional<MVDraggedRows> DragRow(MVEditorSession& session, const MVRowId& row);
platform::Image MakeDragPicture(const std::string& text, double scale);
std::string GetDraggedNames(const MVEditorSession& session, const MVDraggedRows& drag,
                            std::span<const MVTimelineLine> lines);

struct MVRowDrop {
    MVSerial node = 0;  // the neighbour of the place where the rows are dropped
    bool isBehind = false;
    double y = 0;  // of the line that marks this place

    bool operator==(const MVRowDrop&) const = default;
};
// `tops` are the tops of the lines, and the bottom of the last one.
std::optional<MVRowDrop> FindRowDrop(const MVEditorSession& session, const MVDraggedRows& drag,
                                     std::span<const MVTimelineLine> lines, std::span<const double> tops, double y);
void DropRows(MVEditorSession& session, const MVDraggedRows& drag, const MVRowDrop& drop);

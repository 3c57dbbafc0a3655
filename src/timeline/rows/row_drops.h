// What is dragged on the rows of the timeline, and what its drop does to the project. Each that changes something is a
// step of undo.
#pragma once

#include <optional>
#include <span>

#include "editor/session.h"
#include "platform/image.h"
#include "timeline/rows/lines.h"

// Objects, to another place in their order; or effects or masks within their object.
struct MVDraggedRows {
    MVRowId::Kind kind = MVRowId::Object;
    MVSerial object = 0;  // that effects and masks belong to
    std::vector<MVSerial> nodes;
};

struct MVDraggedLink {  // from an object to the one that becomes its parent
    MVSerial object = 0;
};

// What a drag of this row takes along: it and all that are selected with it. Nothing for rows that stay where they are.
std::optional<MVDraggedRows> DragRow(MVEditorSession& session, const MVRowId& row);
platform::Image MakeDragPicture(const std::string& text, double scale);
std::string GetDraggedNames(const MVEditorSession& session, const MVDraggedRows& drag,
                            std::span<const MVTimelineLine> lines);

struct MVRowDrop {
    MVSerial node = 0;  // beside which the drag would land
    bool isBehind = false;
    double y = 0;  // of the line between the rows

    bool operator==(const MVRowDrop&) const = default;
};
// `tops`: of the lines, and the end of the last one.
std::optional<MVRowDrop> FindRowDrop(const MVEditorSession& session, const MVDraggedRows& drag,
                                     std::span<const MVTimelineLine> lines, std::span<const double> tops, double y);
void DropRows(MVEditorSession& session, const MVDraggedRows& drag, const MVRowDrop& drop);

/*
 * Carries the rows of objects, effects or masks to a new place among their siblings. DragRow
 * settles the selection and records the serial numbers of the dragged nodes, FindRowDrop turns the
 * height of the pointer into a neighbour and a side, and DropRows rebuilds the order of the
 * children from both. Between these steps only serial numbers are kept, so each step looks its
 * nodes up again and gives up if they are gone. The project itself changes only in DropRows,
 * though DragRow may change the selection.
 */
#include "timeline/rows/row_drops.h"

#include <algorithm>

#include "editor/edit.h"
#include "paint/image_painter.h"
#include "timeline/rows/row_commands.h"

namespace {

constexpr double kPoints = 10;  // font size of the dragged names

// Returns the parent of the dragged nodes, whose order the drag changes. Null if it no longer exists.
MVModelNode* FindList(MVSourceComposition* composition, const MVDraggedRows& drag) {
    // Objects are direct children of the composition, so it is their list itself. A null
    // composition is returned as null for every kind.
    if (!composition || drag.kind == MVRowId::Object) return composition;
    return FindRowNode(*composition, {drag.object, drag.kind == MVRowId::Effect ? MVRowId::Effects : MVRowId::Masks});
}

// The casts are unchecked: `kind` must be the kind of the list from which the node was taken.
bool IsSelected(const MVModelNode& node, MVRowId::Kind kind) {
    return kind == MVRowId::Object   ? static_cast<const MVObject&>(node).selected
           : kind == MVRowId::Effect ? static_cast<const MVEffect&>(node).selected
                                     : static_cast<const MVMask&>(node).selected;
}

// Compares serial numbers, not addresses, since a drag outlasts the pointers to its nodes.
bool IsDragged(const MVDraggedRows& drag, MVSerial node) {
    return std::ranges::find(drag.nodes, node) != drag.nodes.end();
}

// Empty if the neighbour no longer exists.
std::vector<const MVModelNode*> ListInNewOrder(const MVModelNode& list, const MVDraggedRows& drag,
                                               const MVRowDrop& drop) {
    // The neighbour is looked up only among the nodes that stay, so a dragged one also gives an
    // empty result. Dragged nodes keep their relative order even if they were apart: with A B C D,
    // dropping A and C behind D leaves B D, then gives B D A C.
    std::vector<const MVModelNode*> moved, order;
    for (const auto& node : list.GetChildren()) (IsDragged(drag, node->Serial()) ? moved : order).push_back(node.get());
    const auto neighbour = std::ranges::find(order, drop.node, &MVModelNode::Serial);
    if (neighbour == order.end()) return {};
    order.insert(neighbour + drop.isBehind, moved.begin(), moved.end());
    return order;
}

}  // namespace

// Drags

std::optional<MVDraggedRows> DragRow(MVEditorSession& session, const MVRowId& row) {
    // Other kinds of rows have no order that a drag could change.
    if (row.kind != MVRowId::Object && row.kind != MVRowId::Effect && row.kind != MVRowId::Mask) return {};
    MVSourceComposition& composition = *session.GetComposition();
    MVObject* const object = composition.FindObject(row.object);
    const MVModelNode* const pressed = FindRowNode(composition, row);
    // A locked object blocks the drag of its effects and masks too, not only its own.
    if (!pressed || object->Has(MVObject::Locked)) return {};
    // An effect or mask stays marked after its object, or something else, was selected.
    const auto mode = row.kind == MVRowId::Object   ? MVSelectionMode::Object
                      : row.kind == MVRowId::Effect ? MVSelectionMode::Effects
                                                    : MVSelectionMode::Masks;
    // A mark on an effect or mask counts only while the composition is in that selection mode and
    // edits this very object.
    const bool isInUse = mode == MVSelectionMode::Object ||
                         (composition.GetSelectionMode() == mode && composition.GetEditedObject() == object);
    // A row that is already part of the selection isn't clicked, since a plain click would reduce
    // the selection to it and the others would not be dragged along.
    if (!isInUse || !IsSelected(*pressed, row.kind)) ClickLine(session, {row}, {});
    if (mode == MVSelectionMode::Object) composition.SelectObjects(&MVObject::selected);  // and no keys or parts

    MVDraggedRows drag{row.kind, row.object, {}};
    const MVModelNode::Children& all = FindList(&composition, drag)->GetChildren();
    for (const auto& node : all) {
        // Collected in the order of the children, whatever the order in which the rows were
        // selected.
        if (IsSelected(*node, row.kind)) drag.nodes.push_back(node->Serial());
    }
    if (drag.nodes.size() == all.size()) drag.nodes = {pressed->Serial()};  // all together would stay in their order
    return drag;
}

// Names follow the order of the lines, each with a space after it. A dragged row that has no line
// at the moment is moved all the same, but its name is missing here.
std::string GetDraggedNames(const MVEditorSession& session, const MVDraggedRows& drag,
                            std::span<const MVTimelineLine> lines) {
    std::string names;
    for (const MVTimelineLine& line : lines) {
        if (!line.IsRow() || line.row.kind != drag.kind) continue;
        const MVModelNode* const node = FindRowNode(*session.GetComposition(), line.row);
        if (node && IsDragged(drag, node->Serial())) names += line.caption + " ";
    }
    return names;
}

platform::Image MakeDragPicture(const std::string& text, double scale) {
    constexpr double kMargin = 8, kMostWidth = kTimelineCaptionWidth, kHeight = kTimelineLineHeight;
    // In points, like all coordinates below; only the buffer is sized in pixels. A text 84 points
    // wide gives 84 + 2 * 8 = 100 points, or 200 pixels at scale 2, unless the caption width is
    // less. Longer texts end in an ellipsis.
    const double width = std::min(LGuiFont::System(kPoints).MeasureString(text).width + 2 * kMargin, kMostWidth);
    LImageBuffer picture(PixelBGRA32, static_cast<int>(width * scale), static_cast<int>(kHeight * scale),
                         LAlpha::Premultiplied);
    if (!picture.HasPixels()) return {};
    // The background is translucent and blends with what the buffer holds, so the buffer has to be
    // cleared first.
    picture.Erase();
    LImagePainter painter(picture);
    painter->Scale(scale, scale);
    painter->FillRect(LGuiColorAlpha({43, 107, 227}, 192), 0, 0, width, kHeight);
    painter->SetFont(LGuiFont::System(kPoints));
    painter->SetTextColor(LGuiColor{255, 255, 255});
    painter->DrawTextFormatted(
        text, {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Middle, .trim = LDrawTextFormat::Ellipsis},
        0, 0, width, kHeight);
    painter.Flush();
    return MakeImage(picture, scale);
}

// Drops

std::optional<MVRowDrop> FindRowDrop(const MVEditorSession& session, const MVDraggedRows& drag,
                                     std::span<const MVTimelineLine> lines, std::span<const double> tops, double y) {
    MVSourceComposition* const composition = session.GetComposition();
    if (!FindList(composition, drag) || lines.empty()) return {};
    // Below all rows, the drag targets the last one.
    if (drag.kind == MVRowId::Object) y = std::clamp(y, 0.0, tops.back() - 1);
    // `tops` needs one entry more than `lines`, as tops[end] is read even when the last row is the
    // target. With tops 0, 20, 40 and a row whose one unfolded line lies below it, the middle is
    // 20: y = 25 drops behind the row, with the mark at 40, and y = 10 before it, with the mark at
    // 0.
    for (size_t first = 0; first < lines.size(); ++first) {
        const MVTimelineLine& line = lines[first];
        const bool isTarget = line.IsRow() && line.row.kind == drag.kind &&
                              (drag.kind == MVRowId::Object || line.row.object == drag.object);
        if (!isTarget) continue;
        size_t end = first + 1;  // a row includes the unfolded rows below it
        while (end < lines.size() && lines[end].level > line.level) ++end;
        if (y < tops[first] || y >= tops[end]) continue;
        const MVModelNode* const node = FindRowNode(*composition, line.row);
        const bool isBehind = y >= (tops[first] + tops[end]) / 2;
        // Dragged rows are no target, because they can't be their own neighbour in the new order.
        if (!node || IsDragged(drag, node->Serial())) return {};
        return MVRowDrop{node->Serial(), isBehind, isBehind ? tops[end] : tops[first]};
    }
    // Effects and masks get here when the pointer is outside the rows of their own object, as
    // their `y` isn't clamped.
    return {};
}

void DropRows(MVEditorSession& session, const MVDraggedRows& drag, const MVRowDrop& drop) {
    MVModelNode* const list = FindList(session.GetComposition(), drag);
    if (!list || IsDragged(drag, drop.node)) return;
    std::vector<const MVModelNode*> order = ListInNewOrder(*list, drag, drop);
    const auto getNode = [](const auto& node) -> const MVModelNode* { return node.get(); };
    // Dropping B behind A in A B C changes nothing, so this returns before the edit begins and no
    // undo step is added.
    if (order.empty() || std::ranges::equal(order, list->GetChildren(), {}, {}, getNode)) return;

    MVEdit edit(session, drag.kind == MVRowId::Object   ? "Изменить порядок объектов"
                         : drag.kind == MVRowId::Effect ? "Изменить порядок эффектов"
                                                        : "Изменить порядок масок");
    MVSourceComposition& composition = edit.ChangeComposition();
    if (drag.kind == MVRowId::Object) {
        // KeepOnSlide can add objects to the list, so the order found above may lack some children
        // and is computed anew before it is applied.
        std::vector<MVObject*> dragged = composition.ListObjects();
        std::erase_if(dragged, [&](const MVObject* each) { return !IsDragged(drag, each->Serial()); });
        edit.KeepOnSlide(dragged);
        order = ListInNewOrder(*list, drag, drop);  // with the copies on other slides
    } else {
        edit.Change(*composition.FindObject(drag.object));
    }
    // After step i, the first i + 1 children are final, and the nodes still to be moved lie behind
    // them, so taking one out never shifts a finished place. From A B C to B C A: B A C, then B C
    // A, then A stays.
    for (size_t i = 0; i < order.size(); ++i) list->InsertChild(i, list->TakeChild(*order[i]));
}

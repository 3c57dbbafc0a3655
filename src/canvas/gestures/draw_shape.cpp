/*
 * Adds a shape at the press, gives it a new outline at each move, and completes it at the end. One
 * edit spans the whole gesture. The shape is kept as a serial and looked up in each step, so the
 * gesture does nothing more once the shape is gone. Cancel keeps the shape and completes it, which
 * is why Finish goes through it too.
 */
#include "canvas/gestures/draw_shape.h"

#include <algorithm>
#include <cmath>

#include "canvas/snapping.h"
#include "canvas/tools/tools.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor/commands/object_commands.h"
#include "model/shape_object.h"

namespace {

constexpr double kUsualSize = 0.25;  // size of a shape after a click without dragging, in composition units

// A line is named after its tool in both variants.
const char* GetShapeName(MVTool tool) {
    return tool == MVTool::Line || IsVariantOn("Namingbasedontool") ? FindTool(tool).name : "Форма";
}

}  // namespace

// Gaps are filled: beside "Форма 1" and "Форма 3", the new shape becomes "Форма 2".
std::string MakeShapeName(const MVSourceComposition& composition, MVTool tool) {
    for (int number = 1;; ++number) {
        std::string name = FormatString("%s %d", GetShapeName(tool), number);
        if (std::ranges::none_of(composition.Objects(), [&](const MVObject& o) { return o.GetName() == name; }))
            return name;
    }
}

MVDrawShape::MVDrawShape(const MVCanvasView& view, const MVPointer& pressed)
    : view_(view),
      start_(SnapToGrid(view, pressed.at)),
      drag_(pressed.at),
      tool_(FindTool(view.session.GetTool())),
      edit_(view.session, tool_.addCaption) {
    auto shape = std::make_unique<MVObjectShape>(MakeShapeName(*view.session.GetComposition(), tool_.tool));
    // The pressed corner becomes the origin of the shape, so Move passes only the signed distance
    // from it to setOutline.
    shape->GetTransform().GetPosition().constant = start_;
    shape_ = AddObject(view.session, edit_, std::move(shape)).Serial();
    edit_.Step();
}

MVObjectShape* MVDrawShape::FindShape() const { return As<MVObjectShape>(view_.session.FindObject(shape_)); }

void MVDrawShape::Move(const MVPointer& pointer) {
    MVObjectShape* const shape = FindShape();
    if (!shape || !drag_.HasBegun(pointer.at)) return;
    MVPoint size = SnapToGrid(view_, pointer.at) - start_;
    if (pointer.Has(LKey::Shift)) {
        // The longer side wins and each direction is kept: (-30, 20) becomes (-30, 30).
        const double side = std::max(std::abs(size.x), std::abs(size.y));
        size = {std::copysign(side, size.x), std::copysign(side, size.y)};
    }
    tool_.setOutline(edit_.Change(*shape).GetVertexPath(), size.x, size.y);
    edit_.Step();
}

void MVDrawShape::Finish(const MVPointer&) {
    Cancel();
    view_.session.SetTool(MVTool::Select);  // the tool draws only one shape
}

void MVDrawShape::Cancel() {
    MVObjectShape* const shape = FindShape();
    if (!shape) return;
    edit_.Change(*shape);
    // After a click without dragging the path is still empty.
    if (shape->HasEmptyPath()) {
        const double width = kUsualSize * view_.session.GetComposition()->GetAspect();
        tool_.setOutline(shape->GetVertexPath(), width, kUsualSize);
    }
    // Comes last because the centre depends on the final outline.
    shape->CentreAnchor(0);
}

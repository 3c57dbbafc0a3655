#include "canvas/gestures/draw_shape.h"

#include <algorithm>

#include "canvas/snapping.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor/commands/object_commands.h"
#include "model/shape_object.h"

namespace {

constexpr double kUsualSize = 0.25;  // size of a shape after a click without dragging, in composition units

const char* GetShapeName(MVTool tool) {
    if (tool == MVTool::Line) return "Линия";
    if (!IsVariantOn("Namingbasedontool")) return "Форма";
    switch (tool) {
        case MVTool::Rectangle: return "Прямоугольник";
        case MVTool::Ellipse: return "Эллипс";
        case MVTool::Freeform: return "Произвольная форма";
        case MVTool::Pencil: return "Карандаш";
        case MVTool::Polyline: return "Полилиния";
        case MVTool::Bezier: return "Кривая Безье";
        default: return "Форма";
    }
}

}  // namespace

std::string MakeShapeName(const MVSourceComposition& composition, MVTool tool) {
    for (int number = 1;; ++number) {
        std::string name = FormatString("%s %d", GetShapeName(tool), number);
        if (std::ranges::none_of(composition.Objects(), [&](const MVObject& o) { return o.GetName() == name; }))
            return name;
    }
}

MVDrawShape::MVDrawShape(const MVCanvasView& view, const MVPointer& pressed, bool isEllipse)
    : view_(view),
      start_(SnapToGrid(view, pressed.at)),
      edit_(view.session, isEllipse ? "Добавить эллипс" : "Добавить прямоугольник") {
    const std::string name =
        MakeShapeName(*view.session.GetComposition(), isEllipse ? MVTool::Ellipse : MVTool::Rectangle);
    std::unique_ptr<MVObjectShape> shape;
    if (isEllipse) {
        shape = std::make_unique<MVObjectEllipse>(name);
    } else {
        shape = std::make_unique<MVObjectRectangle>(name);
    }
    shape->GetTransform().GetPosition().constant = start_;
    shape_ = AddObject(edit_, std::move(shape)).Serial();
    edit_.Step();
}

MVObjectShape* MVDrawShape::FindShape() const { return As<MVObjectShape>(view_.session.FindObject(shape_)); }

void MVDrawShape::Move(const MVPointer& pointer) {
    MVObjectShape* const shape = FindShape();
    if (!shape) return;
    MVPoint size = SnapToGrid(view_, pointer.at) - start_;
    if (pointer.Has(LKey::Shift)) size.x = size.y = std::max(size.x, size.y);
    edit_.Change(*shape).SetShapeSize(size.x, size.y);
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
    if (shape->HasEmptyPath())
        shape->SetShapeSize(kUsualSize * view_.session.GetComposition()->GetAspect(), kUsualSize);
    shape->CentreAnchor(0);
}

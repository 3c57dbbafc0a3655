// Drawing new shapes: from one corner to the other.
#include <algorithm>

#include "canvas/canvas_display.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor/messages.h"
#include "model/shape_object.h"

using platform::Point;

namespace {

constexpr double kUsualSize = 0.25;  // of a shape that was only clicked; composition units

// Takes the lowest free number, so gaps are filled: with 1 and 3 in use, the next name gets 2. The
// loop ends because the scene holds a finite number of names.
std::string MakeShapeName(const MVSourceComposition& scene, bool isEllipse) {
    const bool namesKind = IsSplitVariantOn("MORVANENamingbasedontoolon", "MORVANENamingbasedontooloff");
    const char* const base = !namesKind ? "Форма" : isEllipse ? "Эллипс" : "Прямоугольник";
    for (int number = 1;; ++number) {
        std::string name = FormatString("%s %d", base, number);
        if (std::ranges::none_of(scene.Objects(), [&](const MVObject& o) { return o.GetName() == name; })) return name;
    }
}

}  // namespace

void MVCanvasDisplay::SetTool(MVCanvasTool tool) {
    // This has to come first: finishing a shape sets tool_ to Select, which would overwrite the
    // new choice.
    FinishShape();
    tool_ = tool;
    ShowCursor();
}

void MVCanvasDisplay::StartShape(Point at) {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return;
    const bool isEllipse = tool_ == MVCanvasTool::Ellipse;
    NotifyParent(editor::RecordUndoStep{isEllipse ? "Добавить эллипс" : "Добавить прямоугольник"});
    const std::string name = MakeShapeName(*scene, isEllipse);
    std::unique_ptr<MVObjectShape> shape;
    if (isEllipse) {
        shape = std::make_unique<MVObjectEllipse>(name);
    } else {
        shape = std::make_unique<MVObjectRectangle>(name);
    }
    shape->duration = scene->duration;
    shape->GetTransform().GetPosition().constant = ViewToComposition(at);
    // Read before the move below, which leaves shape null.
    drawn_ = shape->Serial();
    scene->SelectObject(scene->InsertChild(0, std::move(shape)));
    pressedAt_ = at;
    SetCapture();
    NotifyParent(editor::EditStepDone{});
}

MVObjectShape* MVCanvasDisplay::GetDrawnShape() const {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    // Looks the shape up by its serial each time, so no pointer is kept that could go stale. The
    // cast relies on drawn_ holding nothing but the serial of a shape from StartShape.
    return scene && drawn_ ? static_cast<MVObjectShape*>(scene->FindObject(drawn_)) : nullptr;
}

void MVCanvasDisplay::DragShape(Point at) {
    MVObjectShape* const shape = GetDrawnShape();
    if (!shape) return;
    MVPoint size = ViewToComposition(at) - ViewToComposition(pressedAt_);
    // Shift makes both sides equal to the larger value: 0.3 by 0.2 becomes 0.3 by 0.3.
    if (IsModifierKeyDown(LKey::Shift)) size.x = size.y = std::max(size.x, size.y);
    shape->SetShapeSize(size.x, size.y);
    NotifyParent(editor::ObjectChangedInPlace{drawn_});
}

void MVCanvasDisplay::FinishShape() {
    MVObjectShape* const shape = GetDrawnShape();
    // Clears drawn_ at once, so a second call finds no shape and changes nothing.
    const MVSerial serial = std::exchange(drawn_, 0);
    if (!shape) return;
    if (shape->HasEmptyPath()) {
        // A click without a drag still gives a visible shape: with an aspect of 1.6 it becomes 0.4
        // by 0.25.
        shape->SetShapeSize(kUsualSize * project_.GetActiveComposition()->GetAspect(), kUsualSize);
    }
    shape->CentreAnchor(0);
    tool_ = MVCanvasTool::Select;
    NotifyParent(editor::ObjectsAdded{.first = serial});
}

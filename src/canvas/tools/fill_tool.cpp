/*
 * Handles a click with the fill tool: it finds the object that is meant, selects it, and then
 * fills it if it is a shape or tells the user why it can't be filled. If no object is found, the
 * selection tool takes over. Nothing is dragged, so all the work is done during the press and no
 * gesture is returned.
 */
#include "canvas/tools/fill_tool.h"

#include <algorithm>

#include "canvas/nearest.h"
#include "corelib/text/format.h"
#include "editor/messages.h"
#include "editor/write_value.h"
#include "model/shape_object.h"

namespace {

// Only for the failure message. Shapes, images and videos don't get here, as PressWithFillTool
// deals with them first.
const char* GetKindName(const MVObject& object) {
    switch (object.Type()) {
        case MVNodeType::CompositionObject: return "Композиция";
        case MVNodeType::SoundObject: return "Звук";
        case MVNodeType::TextObject: return "Текст";
        case MVNodeType::NullObject: return "Пустышка";
        default: return "Недопустимый";
    }
}

// Writes only the value that belongs to the chosen kind, so a shape that becomes solid keeps its
// gradient values. The kind is set in the same edit as the value.
void Fill(MVEditorSession& session, MVObjectShape& shape) {
    const MVToolSettings& settings = session.toolSettings;
    MVEdit edit(session, "Изменить цвет заливки объекта");
    if (settings.fillKind == MVObjectShape::Gradient) {
        WriteValue(edit, *session.GetComposition(), shape, shape.GetGradient(), settings.fillGradient);
    } else if (settings.fillKind == MVObjectShape::Solid) {
        WriteValue(edit, *session.GetComposition(), shape, shape.GetFillColor(), settings.fillColor);
    } else {
        edit.KeepOnSlide(shape);
    }
    edit.Change(shape).fillKind = settings.fillKind;
    session.GetComposition()->KeepObjects();
}

// The ends of a pencil stroke seldom meet.
bool IsClosed(const MVVertexPath& path, double time) {
    // A path with a box of 200 by 80 counts as closed if its ends are less than 20 apart, because
    // the longer side decides.
    constexpr double kGap = 0.1;  // of its size
    const MVVertices vertices = path.GetValueAtTime(time);
    const MVRectangle box = path.GetBoxAtTime(time);
    return !path.openPath ||
           Distance(vertices.front().point, vertices.back().point) < kGap * std::max(box.width(), box.height());
}

// True for a closed outline that is smaller than the object behind it.
bool IsRingOn(const MVObject& outline, const MVObject& behind, int64_t compositionTime) {
    const auto* const shape = As<MVObjectShape>(&outline);
    // Compares diagonals, which stay the same when an object is turned. Each object has its own
    // local time, so the composition's time is converted separately for both.
    const auto getSize = [=](const MVObject& object) {
        const MVQuad frame = object.GetQuadAtTime(object.GetLocalTime(compositionTime));
        return Distance(frame.corners[0], frame.corners[2]);
    };
    return shape && getSize(outline) < getSize(behind) &&
           IsClosed(shape->GetVertexPath(), outline.GetLocalTime(compositionTime));
}

}  // namespace

std::unique_ptr<MVGesture> PressWithFillTool(const MVCanvasView& view, const MVPointer& pointer) {
    MVEditorSession& session = view.session;
    // Two candidates: the second search also finds outlines without a fill. If a small closed ring
    // lies on a large filled rectangle, the ring is filled; if a large outline surrounds a small
    // filled shape, IsRingOn is false and the small shape is filled. Over an object that isn't a
    // shape, the second candidate is taken whatever its size.
    MVObject* object = view.FindFrontObject(pointer.at, false);
    MVObject* const inside = view.FindFrontObject(pointer.at, false, true);
    // Inside an outline without a fill, that is meant, but for a frame around what is clicked.
    if (object && (!As<MVObjectShape>(object) || IsRingOn(*inside, *object, session.GetComposition()->currentTime)))
        object = inside;
    if (!object) {
        session.SetTool(MVTool::Select);
        return nullptr;
    }
    // Selected before its type is examined, so an object that can't be filled is selected as well.
    session.GetComposition()->SelectObject(*object);
    session.Notify({MVChange::Selection, object->Serial()});
    if (auto* const shape = As<MVObjectShape>(object)) {
        Fill(session, *shape);
    } else if (object->Type() == MVNodeType::ImageObject || object->Type() == MVNodeType::VideoObject) {
        session.requests.Send(
            editor::ShowInfo{"Заливку нельзя использовать для видео или изображений, но можно "
                             "использовать на фигурах и других нарисованных объектах."});
    } else {
        session.requests.Send(
            editor::ShowFailure{FormatString("Заливка не поддерживается для объекта %s", GetKindName(*object)),
                                "Неподдерживаемая заливка"});
    }
    return nullptr;
}

#include "canvas/tools/drawn_shape.h"

#include "canvas/tools/tools.h"
#include "model/shape_object.h"

MVDrawnShape::MVDrawnShape(MVEditorSession& session) : session_(session) {
    listening_ = session.changed.Connect([this](const MVChange& change) {
        if (change.kind >= MVChange::Selection) OnChange(change.kind == MVChange::Replaced);
    });
}

void MVDrawnShape::OnChange(bool isReplaced) {
    MVSourceComposition* const composition = session_.GetComposition();
    const MVObjectShape* const edited = composition ? composition->GetEditedShape() : nullptr;
    const MVObjectShape* const last = isReplaced ? nullptr : As<MVObjectShape>(session_.FindObject(shape_));
    if (last && last == edited) return;
    const bool isEmpty = last && last->GetVertexPath().GetVertexCount() < 2;
    if (isEmpty && (last->selected || last == composition->GetEditedObject())) return;  // it is still in use
    shape_ = edited ? edited->Serial() : 0;
    if (last && !edited && DrawsPaths(session_.GetTool())) session_.SetTool(MVTool::Select);
    if (!isEmpty) return;
    composition->DeleteObject(*last);
    session_.Notify({MVChange::Structure});
}

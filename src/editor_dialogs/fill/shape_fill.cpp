/*
 * Lets the user change the fill of a shape in a dialog, and writes the answer as one step of undo.
 * The fill from before is compared with the answer to tell which parameter has a new value.
 * Gradient and colour then go through the same `write`, which also sets the kind of fill and
 * selects the edited property.
 */
#include "editor_dialogs/fill/shape_fill.h"

#include "editor/write_value.h"
#include "editor_dialogs/fill/fill_dialog.h"
#include "model/shape_object.h"

void AskForShapeFill(
    MVEditorSession& session, MVSerial serial, LWindow* owner, const char* undoName,
    const std::function<void(MVEdit& edit, const MVAnimationBase& parameter, const MVModelNode& before)>& onWritten) {
    const auto* const shape = As<MVObjectShape>(session.FindObject(serial));
    if (!shape) return;
    // Colour and gradient may be animated, so the dialog starts with their values at this moment
    // of the shape's own time.
    const double time = shape->GetLocalTime(session.GetComposition()->currentTime);
    const MVFill before{shape->fillKind, shape->GetFillColor().GetValueAtTime(time),
                        shape->GetGradient().GetValueAtTime(time)};
    const auto fill = RunFillDialog(owner, before);
    // Looked up again, because the shape may be gone once the dialog has closed; `shape` must not
    // be used from here on.
    auto* const changed = As<MVObjectShape>(session.FindObject(serial));
    if (!fill || *fill == before || !changed) return;

    MVEdit edit(session, undoName);
    const auto write = [&](auto& parameter, const auto& value, bool isNew) {
        MVSourceComposition& composition = *session.GetComposition();
        const bool tells = isNew && onWritten && fill->kind == before.kind;
        if (tells) edit.GoToStartOfSlide(*changed);  // where nobody is asked whether to animate it
        // Without a new value, only the kind of fill changes, and the parameter isn't written.
        isNew ? StartWriting(edit, composition, *changed, parameter) : edit.KeepOnSlide(*changed);
        edit.Change(*changed).fillKind = fill->kind;
        composition.SetEditedProperty(&parameter);
        composition.SelectObject(*changed, MVSelectionMode::Fill);
        if (!isNew) return;
        if (!onWritten) return WriteValueOfListed(edit, composition, *changed, parameter, value);
        // Copied before the value is written, because `onWritten` compares the parameter with its
        // former state.
        const auto copy = parameter.Clone();
        WriteValue(edit, composition, *changed, parameter, value);
        if (tells) onWritten(edit, parameter, *copy);
    };
    if (fill->kind == MVFill::Gradient) {
        write(changed->GetGradient(), fill->gradient, fill->gradient != before.gradient);
    } else {
        // A kind that is neither gradient nor solid never counts as a new colour, so only the kind
        // is stored.
        write(changed->GetFillColor(), fill->color, fill->kind == MVFill::Solid && fill->color != before.color);
    }
}

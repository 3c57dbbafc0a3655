/*
 * Connects the edited property with the curves on screen and with the mouse. ReadKeys copies the
 * property into `curves_` and fits `values_` to it; painting and hit testing both use that copy
 * through a plane from GetPlane. Edits go the other way, to the live parameter that FindShown
 * looks up, so `curves_` has to be current before a press is handled. A press on a mark starts an
 * MVCurveDrag, and one beside the marks adds a key.
 */
#include "timeline/curves/curve_editor.h"

#include <cmath>

#include "gui/input/menu.h"
#include "model/time_math.h"
#include "timeline/curves/curve_drag.h"
#include "timeline/curves/curve_painter.h"
#include "timeline/keys/key_commands.h"
#include "timeline/rows/row_commands.h"

using platform::Point;

namespace {

constexpr LGuiColor kBackground{255, 255, 255}, kBorder{203, 208, 216}, kHint{128, 136, 148}, kCursor{237, 59, 31};

}  // namespace

MVCurveEditor::MVCurveEditor(MVEditorSession& session, MVTimeScale& scale)
    : MVGestureControl(session), scale_(scale), refresh_(session, [this](const MVChange& change) {
          // The curves don't depend on the current time, so a change of it only moves the cursor
          // line and needs no new reading.
          if (change.kind != MVChange::Time) ReadKeys();
          Invalidate();
      }) {
    ReadKeys();
}

// Outside of the object selection mode only the edited object is searched, if there is one;
// otherwise the first selected object that contains the edited property wins. Object and parameter
// are set together, so callers need to test only one of them.
MVCurveEditor::Shown MVCurveEditor::FindShown() const {
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) return {};
    MVObject* const edited =
        composition->GetSelectionMode() == MVSelectionMode::Object ? nullptr : composition->GetEditedObject();
    auto* const parameter = As<MVAnimationBase>(composition->GetEditedProperty());
    if (!parameter) return {};
    for (MVObject* object : edited ? std::vector{edited} : composition->GetSelectedObjects()) {
        if (object->FindBySerial(parameter->Serial())) return {object, parameter};
    }
    return {};
}

bool MVCurveEditor::CanEdit(const Shown& shown) const {
    return shown.parameter && shown.parameter->allowsKeys && !shown.object->Has(MVObject::Locked) &&
           VisitParameter(*shown.parameter, [](auto& typed) { return kHasHandles<decltype(typed.constant)>; });
}

// Besides the keys, the start and end of the object are included.
std::vector<int64_t> MVCurveEditor::CollectSnapTimes() const {
    const Shown shown = FindShown();
    if (!shown.parameter) return {};
    std::vector<int64_t> times = shown.parameter->CollectKeyMilliseconds(shown.object->origin);
    times.insert(times.end(), {shown.object->GetStart(), shown.object->GetEnd()});
    return times;
}

void MVCurveEditor::ReadKeys() {
    const Shown shown = FindShown();
    curves_ = shown.parameter ? ReadCurves(*shown.parameter) : MVCurves();
    // During a gesture the visible range stays as it is, so the curve doesn't rescale under the
    // pointer.
    if (!gesture_) values_ = FitValues(curves_);
}

MVCurvePlane MVCurveEditor::GetPlane(const MVObject& object) const {
    return {scale_, object.origin, std::max(GetHeight(), 1.0), values_};
}

// Painting

void MVCurveEditor::Paint(LPaintContext& context) {
    const double width = GetWidth(), height = GetHeight();
    context.FillRect(kBackground, 0, 0, width, height);
    const Shown shown = FindShown();
    // Properties without numeric channels leave `curves_` without channels too, and get a hint
    // that names the reason.
    if (curves_.channels > 0 && shown.parameter) {
        const MVCurvePlane plane = GetPlane(*shown.object);
        PaintValueAxis(context, plane, width, shown.parameter->range.displayScale);
        PaintCurves(context, curves_, plane, width);
    } else {
        PaintHint(context, shown.parameter);
    }
    context.FillRect(kBorder, 0, 0, 1, height);
    if (const MVSourceComposition* composition = session_.GetComposition()) {
        const double x = MVCurvePlane::kLeft + std::floor(scale_.ToX(static_cast<double>(composition->currentTime)));
        // The line is left out when the current time is scrolled off to the left of the track.
        if (x >= MVCurvePlane::kLeft) context.FillRect(kCursor, x, 0, 1, height);
    }
}

void MVCurveEditor::PaintHint(LPaintContext& context, const MVAnimationBase* parameter) const {
    std::string hint = "Выбрать свойство для отображения.";
    // A missing parameter counts as a number, which adds no reason to the first sentence.
    switch (parameter ? parameter->Type() : MVNodeType::Number) {
        case MVNodeType::Text: hint += "\nНевозможно редактировать кривую для свойства строки."; break;
        case MVNodeType::VertexPath: hint += "\nНевозможно редактировать кривую для свойства пути."; break;
        case MVNodeType::Gradient: hint += "\nНевозможно редактировать кривую для свойства градиента."; break;
        default: break;
    }
    context.SetTextColor(kHint);
    context.DrawTextFormatted(hint, {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Middle, .wrap = true},
                              0, 0, GetWidth(), GetHeight());
}

// Mouse

void MVCurveEditor::OnLButtonDown(Point at) {
    // Marks come from `curves_`, but their keys are looked up in the live parameter, so both have
    // to agree.
    refresh_.RefreshNow();
    const Shown shown = FindShown();
    if (!CanEdit(shown)) return;
    const MVCurvePlane plane = GetPlane(*shown.object);
    const std::vector<MVCurveMark> marks = ListCurveMarks(curves_, plane);
    const MVCurveMark* const pressed = FindMark(marks, at);
    if (!pressed) {
        const MVSourceComposition& composition = *session_.GetComposition();
        // Only the time of the click matters for a new key, not its height. The track begins at
        // kLeft, which is subtracted first.
        const auto time = static_cast<double>(scale_.ToTime(at.x - MVCurvePlane::kLeft));
        return AddKeyAt(session_, *shown.object, *shown.parameter, TimeOnFrame(time, composition.format.frameRate));
    }
    // Runs again when the mouse is released, after `marks` is gone and perhaps the key as well. It
    // therefore holds the key's id instead of `pressed`, and searches anew.
    const auto select = [this, key = pressed->key, pointer = MVPointer::Now(at)](bool isClicked) {
        const Shown now = FindShown();
        MVKey* const found = now.parameter ? now.parameter->FindKey(key) : nullptr;
        if (found) SelectKey(session_, *now.object, *now.parameter, *found, pointer, isClicked);
    };
    // Has to come before the drag is made: the drag copies the parameter, and moves the values of
    // those keys that are selected in the copy.
    if (pressed->part == MVCurveMark::Key) select(false);
    auto drag = std::make_unique<MVCurveDrag>(session_, *shown.object, *shown.parameter, plane, *pressed, at);
    if (pressed->part == MVCurveMark::Key) drag->onClick = [select] { select(true); };
    StartGesture(std::move(drag));
}

void MVCurveEditor::OnLButtonUp(Point at) {
    MVGestureControl::OnLButtonUp(at);
    SetCursor(platform::Cursor::Arrow);
    // Follows the base class, which ends the gesture: ReadKeys fits the range of values again only
    // when there is none.
    ReadKeys();
    Invalidate();
}

void MVCurveEditor::OnRButtonDown(Point at) {
    refresh_.RefreshNow();
    const Shown shown = FindShown();
    if (!CanEdit(shown)) return;
    std::vector<MVCurveMark> marks = ListCurveMarks(curves_, GetPlane(*shown.object));
    // Handles are dropped before the search, so that one lying closer to the pointer can't hide a
    // key.
    std::erase_if(marks, [](const MVCurveMark& mark) { return mark.part != MVCurveMark::Key; });
    const MVCurveMark* const pressed = FindMark(marks, at);
    if (!pressed) return;
    SelectKey(session_, *shown.object, *shown.parameter, *shown.parameter->FindKey(pressed->key), {});
    const MVTimelineLine line{.row = {shown.object->Serial()}, .parameter = shown.parameter->Serial()};
    MakeKeyMenu(session_, line).ShowPopupMenuAtMouse(*this);
}

bool MVCurveEditor::OnMouseWheel(Point at, int delta) {
    // The scale is changed even if nobody listens, since the callback is tested last. The wheel
    // counts as handled in either case.
    if (scale_.ZoomByWheel(at.x - MVCurvePlane::kLeft, delta) && onScaleChanged) onScaleChanged();
    return true;
}

bool MVCurveEditor::OnMouseHWheel(Point, int delta) {
    if (scale_.ScrollByWheel(delta) && onScaleChanged) onScaleChanged();
    return true;
}

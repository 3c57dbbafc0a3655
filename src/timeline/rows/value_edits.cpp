/*
 * Writes typed, dragged and chosen values into the property of a line. Such an edit looks the
 * property up, clones the parameter, calls StartWriting, writes, and passes the clone to OfferKeys
 * as the old value. The clone has to come before the first write. Pointers to objects aren't kept
 * across dialogs or mouse events; the line is kept instead and looked up anew. An object that is
 * locked or no longer found gives an empty Property, and nothing is changed then.
 */
#include "timeline/rows/value_edits.h"

#include <cmath>

#include "corelib/text/numbers.h"
#include "dialogs/file_panels.h"
#include "editor/enable_animation.h"
#include "editor/write_value.h"
#include "editor_dialogs/fill/fill_dialog.h"
#include "editor_dialogs/fill/shape_fill.h"
#include "model/shape_object.h"
#include "model/time_math.h"
#include "timeline/rows/property_numbers.h"

namespace {

constexpr double kLeastDrag = 3;  // in points; the hand may tremble during a click
constexpr const char* kUndoName = "Изменить параметр объекта";

// The property of a line. Use it only until the event loop runs again.
struct Property {
    MVSourceComposition* composition = nullptr;
    MVObject* object = nullptr;
    MVAnimationBase* parameter = nullptr;
    double time = 0;  // the current time, in object time

    // A missing and a locked object both leave `parameter` null, so one test of the property
    // covers both. For a locked object, `object` is set all the same, so testing that pointer
    // isn't enough.
    Property(const MVEditorSession& session, const MVTimelineLine& line) : composition(session.GetComposition()) {
        object = session.FindObject(line.row.object);
        if (!object || object->Has(MVObject::Locked)) return;
        parameter = FindParameter(object, line);
        time = object->GetLocalTime(composition->currentTime);
    }
    explicit operator bool() const { return parameter != nullptr; }
};

// Call it before reading the old value.
void StartWriting(MVEdit& edit, Property& property) {
    if (!property.parameter->HasKeys()) edit.GoToStartOfSlide(*property.object);  // otherwise, OfferKeys would ask
    StartWriting(edit, *property.composition, *property.object, *property.parameter);
    // Read again, so that the caller works with the current time as the steps above have left it.
    property.time = property.object->GetLocalTime(property.composition->currentTime);
}

// If the value has changed and the property has no keys, asks the user whether to animate it. If so, adds a key with
// the old value and one with the new value.
void OfferKeys(MVEditorSession& session, MVEdit& edit, const MVTimelineLine& line, const MVModelNode& before) {
    const Property changed(session, line);
    // A property that had keys from the start has already got its value through WriteValue, and
    // there is nothing to ask.
    if (!changed || changed.parameter->HasKeys() || !changed.parameter->allowsKeys ||
        !CanAnimateChange(*changed.object, changed.time))
        return;
    edit.Step();
    if (!AskEnableAnimation(session)) return;
    const Property property(session, line);  // objects may have been replaced while the dialog was open
    // If the object is gone or locked by now, or the property has got keys meanwhile, the new
    // value simply stays as it was written.
    if (!property || property.parameter->HasKeys()) return;
    edit.Change(*property.object);
    // `before` must be a clone of this same parameter, since the cast relies on equal types. Its
    // constant serves as the old value.
    VisitParameter(*property.parameter, [&](auto& parameter) {
        using Parameter = const std::remove_reference_t<decltype(parameter)>;
        AddKeysForChange(*property.object, parameter, static_cast<Parameter&>(before).constant, property.time);
    });
}

void WriteNumbers(MVEdit& edit, const Property& property, MVPoint value) {
    // A point takes both coordinates. A single number travels in x and is cast to the parameter's
    // type, so 12.7 becomes 12 for an integer, and y is ignored. Parameters of other types match
    // neither branch and stay unchanged.
    VisitParameter(*property.parameter, [&](auto& parameter) {
        using T = decltype(parameter.constant);
        if constexpr (std::is_same_v<T, MVPoint>) {
            WriteValue(edit, *property.composition, *property.object, parameter, value);
        } else if constexpr (std::is_arithmetic_v<T>) {
            WriteValue(edit, *property.composition, *property.object, parameter, static_cast<T>(value.x));
        }
    });
}

// A number that reads like the one of another key is meant to be that: only between equal keys, an object rests. Of
// several such keys, the nearest one counts.
double FindMeantNumber(const Property& property, MVPropertyEditor editor, int index, double number) {
    // If a key holds 33.3333 and its text reads 33.33, typing 33.33 at another time yields
    // 33.3333, and the two keys are really equal. Without such a key, the number is returned as
    // typed.
    double meant = number, nearest = HUGE_VAL;
    for (const double time : property.parameter->CopyKeyTimes()) {
        const MVPropertyNumber shown = ListPropertyNumbers(editor, *property.parameter, time)[index];
        const double distance = std::abs(time - property.time);
        // The key at the current time is left out, as it is the one being changed. Of two keys at
        // the same distance, the first in the list wins.
        if (IsSame(time, property.time) || distance >= nearest || ParseNumber(shown.typed) != number) continue;
        nearest = distance;
        meant = shown.value;
    }
    return meant;
}

template <class T>
void ChangeValue(MVEditorSession& session, MVEdit& edit, const MVTimelineLine& line, const T& value) {
    Property property(session, line);
    if (!property) return;
    // The caller has to choose T to fit the line's editor; the cast doesn't check it.
    auto& parameter = static_cast<MVAnimatedValue<T>&>(*property.parameter);
    // An equal value ends here, before anything is written and before the user could be asked
    // about keys.
    if (parameter.GetValueAtTime(property.time) == value) return;
    const auto before = parameter.Clone();
    StartWriting(edit, property);
    WriteValue(edit, *property.composition, *property.object, parameter, value);
    OfferKeys(session, edit, line, *before);
}

// The fill of a shape

void ChooseFill(MVEditorSession& session, const MVTimelineLine& line, LWindow* owner) {
    // Tested before the dialog opens, so that nobody chooses a fill for a locked object in vain.
    if (!Property(session, line)) return;
    AskForShapeFill(session, line.row.object, owner, kUndoName,
                    [&](MVEdit& edit, const MVAnimationBase& parameter, const MVModelNode& before) {
                        MVTimelineLine changed = line;
                        // The choice may have changed another parameter than the one the line
                        // names, and OfferKeys finds the property through this serial.
                        changed.parameter = parameter.Serial();
                        OfferKeys(session, edit, changed, before);
                    });
}

void ChooseLineColor(MVEditorSession& session, const MVTimelineLine& line, LWindow* owner) {
    // ChooseSwatch has already made sure that the property exists. It is read only before the
    // dialog; afterwards, ChangeValue looks it up again.
    const Property property(session, line);
    const LGuiColor before =
        static_cast<MVColorParameter&>(*property.parameter).GetValueAtTime(property.time).ToGuiColor();
    LGuiColor color = before;
    // Compares the colours in the form the dialog uses, so confirming an untouched colour writes
    // nothing, even if the conversion back would differ slightly from the stored value.
    if (!ChooseColor(owner, color) || color == before) return;
    MVEdit edit(session, line.editor == MVPropertyEditor::Outline ? "Изменить цвет" : kUndoName);
    ChangeValue(session, edit, line, MVColor::FromGuiColor(color));
}

void ChooseEffectGradient(MVEditorSession& session, const MVTimelineLine& line, LWindow* owner) {
    const Property property(session, line);
    const auto& gradient = static_cast<MVGradientParameter&>(*property.parameter);
    const auto fill =
        RunFillDialog(owner, {.kind = MVFill::Gradient, .gradient = gradient.GetValueAtTime(property.time)});
    if (!fill || fill->kind == MVFill::None) return;
    MVGradient chosen = fill->gradient;
    // The parameter can hold only a gradient, so a solid colour becomes one with the same colour
    // at both ends, 0 and 1.
    if (fill->kind == MVFill::Solid) chosen.stops = {{fill->color, 0}, {fill->color, 1}};
    MVEdit edit(session, kUndoName);
    ChangeValue(session, edit, line, chosen);
}

}  // namespace

// Numbers

void TypeNumber(MVEditorSession& session, const MVTimelineLine& line, int index, double number) {
    Property property(session, line);
    if (!property) return;
    // Comes before the range and the proportions are applied, so these work on the exact number of
    // the other key.
    number = FindMeantNumber(property, line.editor, index, number);
    // Used twice: first to find out whether anything would change, then on the value that holds
    // after StartWriting. With locked proportions, the other number can change too.
    const auto change = [&](const MVPoint& value) {
        return ChangePropertyNumber(line.editor, property.parameter->range, value, index, number,
                                    property.object->GetTransform().keepsProportions);
    };
    const MVPoint value = GetNumbersAtTime(*property.parameter, property.time), typed = change(value);
    // Returns before the edit is made, so typing the same number again changes nothing.
    if (IsSame(typed.x, value.x) && IsSame(typed.y, value.y)) return;
    const auto before = property.parameter->Clone();
    MVEdit edit(session, kUndoName);
    StartWriting(edit, property);
    // Starts from the value read anew, since StartWriting can change the time and with it the
    // number that wasn't typed.
    WriteNumbers(edit, property, change(GetNumbersAtTime(*property.parameter, property.time)));
    OfferKeys(session, edit, line, *before);
}

void ToggleProportionLock(MVEditorSession& session, const MVTimelineLine& line) {
    const Property property(session, line);
    if (!property) return;
    MVEdit edit(session, "Переключить ограничение пропорций");
    bool& keepsProportions = edit.Change(*property.object).GetTransform().keepsProportions;
    keepsProportions = !keepsProportions;
}

MVDragNumber::MVDragNumber(MVEditorSession& session, const MVTimelineLine& line, int index, double x,
                           std::function<void()> onClick)
    : session_(session),
      line_(line),
      index_(index),
      pressedX_(x),
      onClick_(std::move(onClick)),
      edit_(session, "Изменить параметр объекта") {
    // Without a property, before_ stays null and Move does nothing, but a click still reaches
    // onClick_.
    const Property property(session, line);
    if (property) before_ = property.parameter->Clone();
}

void MVDragNumber::Move(const MVPointer& pointer) {
    const double way = std::round(pointer.at.x - pressedX_);
    // Moving by 2 points is still a click, by 3 a drag. Once it is a drag it remains one, so the
    // number can be brought back to its start without turning into a click.
    isDrag_ = isDrag_ || std::abs(way) >= kLeastDrag;
    Property property(session_, line_);
    if (!isDrag_ || !before_ || !property) return;
    const auto& before = static_cast<const MVAnimationBase&>(*before_);
    // Counts from the value at the press, not from the last one written, so rounding and range
    // limits don't add up over many moves. With a pressed value of 50, a step of 0.5 and a way of
    // 20 points, it gives 50 + 20 * 0.5 = 60.
    const auto getDragged = [&] {
        const auto numbers = ListPropertyNumbers(line_.editor, before, property.time);
        const MVPropertyNumber& pressed = numbers[static_cast<size_t>(index_)];
        return ChangePropertyNumber(line_.editor, before.range, GetNumbersAtTime(before, property.time), index_,
                                    pressed.value + way * pressed.dragStep,
                                    property.object->GetTransform().keepsProportions);
    };
    if (GetNumbersAtTime(*property.parameter, property.time) == getDragged()) return;  // at the end of its range
    StartWriting(edit_, property);
    // Computed again because StartWriting can change property.time, which the lambda reads by
    // reference.
    const MVPoint value = getDragged();
    WriteNumbers(edit_, property, value);
    edit_.Step();
}

void MVDragNumber::Finish(const MVPointer&) {
    if (!isDrag_) {
        onClick_();
    } else if (edit_.HasChanged()) {
        // The question comes once, after the button is released, not with each move. before_ is
        // set here, since Move writes nothing without it.
        OfferKeys(session_, edit_, line_, *before_);
    }
}

// Colours

void ChooseSwatch(MVEditorSession& session, const MVTimelineLine& line, LWindow* owner) {
    // The functions called below rely on this test and read the property without one of their own.
    if (!Property(session, line)) return;
    session.GetPlayback().Stop();  // the colour belongs to the time at which the dialog was opened
    const bool isGradient = line.editor == MVPropertyEditor::Gradient;
    // Gradient is the editor both of a shape's fill and of an effect's parameter, and only the row
    // kind tells them apart.
    if (line.editor == MVPropertyEditor::Fill || (isGradient && line.row.kind == MVRowId::Object)) {
        ChooseFill(session, line, owner);
    } else if (isGradient) {
        ChooseEffectGradient(session, line, owner);
    } else {
        ChooseLineColor(session, line, owner);
    }
}

void RemoveFill(MVEditorSession& session, const MVTimelineLine& line) {
    const Property property(session, line);
    auto* const shape = As<MVObjectShape>(property.object);
    // The property is tested besides the shape because a locked object would pass as a shape. A
    // shape that has no fill returns before an edit is made.
    if (!property || !shape || shape->fillKind == MVObjectShape::None) return;
    MVEdit edit(session, kUndoName);
    edit.KeepOnSlide(*shape);
    // Sets only the kind; the colour and the gradient of the shape aren't touched here.
    edit.Change(*shape).fillKind = MVObjectShape::None;
    property.composition->SelectObject(*shape, MVSelectionMode::Fill);
}

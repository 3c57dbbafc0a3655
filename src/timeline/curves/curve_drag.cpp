/*
 * Turns the pointer's distance from the pressed point into new times, values or handles of an
 * animated parameter. The constructor records that point and a copy of the parameter. Move then
 * works out the whole distance since the press and changes either the selected keys or one handle,
 * with PullHandle doing the handle arithmetic for both.
 */
#include "timeline/curves/curve_drag.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"

namespace {

constexpr double kSnapReach = 10;  // points

double Limit(double value, const MVAnimationBase::Range& range) {
    return std::clamp(value, range.minimum, range.maximum);
}

}  // namespace

MVCurveDrag::MVCurveDrag(MVEditorSession& session, MVObject& object, const MVAnimationBase& parameter,
                         const MVCurvePlane& plane, const MVCurveMark& pressed, platform::Point at)
    : session_(session),
      object_(object.Serial()),
      parameter_(parameter.Serial()),
      plane_(plane),
      pressed_(pressed),
      pressedTime_(plane.ToTime(at.x)),
      pressedValue_(plane.ToValue(at.y)),
      start_(at),
      before_(parameter.Clone()),
      keys_(session, object, parameter),
      edit_(session, pressed.part == MVCurveMark::Key ? "Переместить выбранные ключи анимации"
                                                      : "Переместить контрольную точку") {}

// Object and parameter are looked up by serial on each call, and nothing happens once either is
// gone.
void MVCurveDrag::Move(const MVPointer& pointer) {
    MVObject* const object = session_.FindObject(object_);
    auto* const parameter = object ? As<MVAnimationBase>(object->FindBySerial(parameter_)) : nullptr;
    if (!parameter || !start_.HasBegun(pointer.at)) return;
    MVTransform& transform = object->GetTransform();
    const Step step{.time = plane_.ToTime(pointer.at.x) - pressedTime_,
                    .value = plane_.ToValue(pointer.at.y) - pressedValue_,
                    .snaps = pointer.Has(LKey::Shift),
                    .keepsProportions = parameter == &transform.GetScale() && transform.keepsProportions};
    // Pressing or releasing Shift makes a different step even if the pointer stays put.
    if (step == step_) return;
    step_ = step;
    keys_.To(edit_, pressed_.part == MVCurveMark::Key ? step.time : 0);
    VisitParameter(*parameter, [&](auto& typed) {
        using Typed = std::remove_reference_t<decltype(typed)>;
        if constexpr (kHasHandles<decltype(typed.constant)>) {
            const auto& before = static_cast<const Typed&>(*before_);
            pressed_.part == MVCurveMark::Key ? MoveValues(typed, before, step) : MoveHandle(typed, step);
        }
    });
    edit_.Step();
}

void MVCurveDrag::Finish(const MVPointer& pointer) {
    if (!start_.HasBegun(pointer.at) && onClick) onClick();
}

// Starts from the copy made at the press, so repeated moves don't add up.
template <class T>
void MVCurveDrag::MoveValues(MVAnimatedValue<T>& parameter, const MVAnimatedValue<T>& before, const Step& step) const {
    const int channel = pressed_.channel;
    for (const MVAnimationKey<T>& was : before.Keys()) {
        if (!was.Has(MVKey::Selected)) continue;
        MVAnimationKey<T>& key = *parameter.FindKey(was.id);
        if (!IsNearZero(step.value)) {
            const double old = GetChannel(was.value, channel);
            const double value = Limit(old + step.value, parameter.range);
            GetChannel(key.value, channel) = value;
            if (step.keepsProportions) {
                const double other = GetChannel(was.value, 1 - channel);
                // Where proportions are kept, 50 and 100 become 75 and 150 after a step of 25. If
                // either was 0 there is no ratio to keep, and both get the new value.
                const bool isFlat = IsNearZero(old) || IsNearZero(other);
                GetChannel(key.value, 1 - channel) = isFlat ? value : other * value / old;
            }
        }
        // Without a distance the handle keeps its offset, but its end is still limited around the
        // key's new value.
        const Step still{.snaps = step.snaps};
        key.previous = PullHandle(was.previous, key.value, parameter.range, still);
        key.next = PullHandle(was.next, key.value, parameter.range, still);
    }
    // A second pass, so that every selected key already has its new value when handles are
    // updated.
    for (const MVAnimationKey<T>& was : before.Keys()) {
        if (was.Has(MVKey::Selected)) parameter.UpdateKeyHandles(*parameter.FindKey(was.id));
    }
}

// `step` is the whole distance since the press and is added to the handle found in the parameter,
// which must therefore be back at its starting state on each call.
template <class T>
void MVCurveDrag::MoveHandle(MVAnimatedValue<T>& parameter, const Step& step) const {
    MVAnimationKey<T>* const key = parameter.FindKey(pressed_.key);
    if (!key) return;
    MVControlPoint<T>& handle = pressed_.part == MVCurveMark::PreviousHandle ? key->previous : key->next;
    handle = PullHandle(handle, key->value, parameter.range, step);
    key->Set(MVKey::Automatic, false);
    parameter.ClampKeyHandles(*key);
}

// Keeps the end of the handle within the range of the parameter.
template <class T>
MVControlPoint<T> MVCurveDrag::PullHandle(MVControlPoint<T> handle, const T& key, const MVAnimationBase::Range& range,
                                          const Step& step) const {
    const double level = GetChannel(key, pressed_.channel);
    const auto pull = [&](double offset) { return Limit(level + offset + step.value, range); };
    handle.time += step.time;
    // `end` is an absolute value, while handles store offsets from their key. With a level of 40,
    // an offset of 20, a step of 50 and a maximum of 100, the end stops at 100 and the stored
    // offset is 60.
    double end = pull(GetChannel(handle.value, pressed_.channel)), from = level;
    if (step.snaps) {
        // Compared in points on the screen, so the reach doesn't depend on the zoom. An equal
        // `from` and `end` give an offset of 0.
        if (std::abs(plane_.ToY(end) - plane_.ToY(level)) <= kSnapReach) from = end;
        if (std::abs(plane_.ToX(handle.time) - plane_.ToX(0)) <= kSnapReach) handle.time = 0;
    }
    if (step.keepsProportions) {
        double& other = GetChannel(handle.value, 1 - pressed_.channel);
        other = pull(other) - from;
    }
    GetChannel(handle.value, pressed_.channel) = end - from;
    return handle;
}

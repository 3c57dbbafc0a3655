// One value of an effect, which may change over time.
#pragma once

#include <string>

#include "effects/records/effect_types.h"
#include "model/values/keyed.h"

class MVEffectParamNumber : public MVKeyedValue<double> {
public:
    explicit MVEffectParamNumber(const MVEffectField& type) : MVKeyedValue(type.range.initial), type_(&type) {}
    using MVKeyedValue::operator=;
    const MVEffectField& Type() const { return *type_; }

    double GetValueAtTime(double time) const;         // toggles change at once, at each key
    double GetLimitedValueAtTime(double time) const;  // curves may leave the range between two keys
    bool GetToggleAtTime(double time) const { return GetValueAtTime(time) != 0; }
    // Of an angle in degrees: which way it turns between two keys.
    enum Path { AsTheyAre = 0, Shorter = 1, Longer = 2 };
    double GetAngleAtTime(double time, int path) const;
    bool IsActive() const;  // it differs from the neutral value, now or at some key

    void WriteText(std::string& text) const;
    void ParseText(std::string_view text);  // an empty one changes nothing; values are kept within their range

    struct KeyRange {
        double first = 0, last = 0;
    };
    std::optional<KeyRange> GetKeyRange() const;  // none with fewer than two keys

    void FlattenKeys();  // the constant becomes the value at 0
    void ShiftKeys(double offset) { MapKeyTimes(-offset, 1); }
    void ScaleKeys(double factor);  // with their handles

    // The following work on a span of time from 0 to 1. What stays of a curve keeps its shape.
    void ReverseKeys();
    void TrimKeys(bool keepBefore, double time);
    // Between 0 and 1: this keeps what is before, the other gets what is after, each stretched to the whole span. The
    // keys of toggles stay at their times.
    void SplitKeys(MVEffectParamNumber& after, double time);

private:
    bool IsToggle() const { return type_->kind == MVEffectField::Toggle; }
    ptrdiff_t AddKeyOnCurve(double time);  // unless there is one; gives its number

    const MVEffectField* type_;
};

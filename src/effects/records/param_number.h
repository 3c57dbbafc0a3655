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

    double GetValueAtTime(double time) const;         // toggles jump at each key
    double GetLimitedValueAtTime(double time) const;  // within the range, which curves may leave between two keys
    bool GetToggleAtTime(double time) const { return GetValueAtTime(time) != 0; }
    // The way that an angle, in degrees, turns between two keys.
    enum Path { AsTheyAre = 0, Shorter = 1, Longer = 2 };
    double GetAngleAtTime(double time, int path) const;
    bool IsActive() const;  // true if the constant, or the value of any key, differs from the neutral one

    void WriteText(std::string& text) const;
    void ParseText(std::string_view text);  // an empty text changes nothing; values are limited to the range

    struct KeyRange {
        double first = 0, last = 0;
    };
    std::optional<KeyRange> GetKeyRange() const;  // nothing if there are fewer than two keys

    void FlattenKeys();  // removes the keys; the constant becomes the value at time 0
    void ShiftKeys(double offset) { MapKeyTimes(-offset, 1); }
    void ScaleKeys(double factor);  // the times of keys and handles

    // These work on a time span from 0 to 1. The remaining part of a curve keeps its shape.
    void ReverseKeys();
    void TrimKeys(bool keepBefore, double time);
    // This value keeps the part before `time`, which is between 0 and 1, and `after` gets the rest. Both parts are
    // stretched to the whole span, but the keys of toggles keep their times.
    void SplitKeys(MVEffectParamNumber& after, double time);

private:
    bool IsToggle() const { return type_->kind == MVEffectField::Toggle; }
    ptrdiff_t AddKeyOnCurve(double time);  // unless there is a key at that time; returns its index

    const MVEffectField* type_;
};

// The settings of one effect: the fields that its entry in the table of effect_types.cpp lists. Nodes and sound effects
// keep a copy, and ask it for the values at a time. Older projects store effects as texts, which are read here.
//
//   auto params = CreateEffectParams(6);
//   params->ParseText("gamma=value%3D2");
//   params->GetField("gamma").GetValueAtTime(500)   is 2
#pragma once

#include <vector>

#include "corelib/base/geometry.h"
#include "effects/records/param_number.h"

class MVEffectParams {
public:
    explicit MVEffectParams(const MVEffectType& type);
    virtual ~MVEffectParams() = default;
    virtual std::unique_ptr<MVEffectParams> Clone() const { return std::make_unique<MVEffectParams>(*this); }

    MVEffectId EffectId() const { return type_->id; }

    std::vector<MVEffectParamNumber> fields;  // in the order of the table
    MVEffectParamNumber& GetField(std::string_view key);
    const MVEffectParamNumber& GetField(std::string_view key) const {
        return const_cast<MVEffectParams*>(this)->GetField(key);
    }

    bool IsActive() const;     // true if the effect changes anything, at any time
    bool IsKeyframed() const;  // true if its result changes over time
    std::optional<MVEffectParamNumber::KeyRange> GetKeyRange() const;  // around the keys of all active fields

    // The same as in MVEffectParamNumber, for all fields. The first two return false if no field has the key.
    bool RemoveKey(const MVKey& key);
    bool RetimeKey(const MVKey& key, double time);
    void FlattenKeys();
    void ShiftKeys(double offset);
    void ScaleKeys(double factor);
    void ReverseKeys();
    void TrimKeys(bool keepBefore, double time);

    // Cut the effect in two; `after`, an effect of the same kind, becomes the later part. The first function cuts the
    // keys, the second one copies the values that can't have keys.
    void SplitKeys(MVEffectParams& after, double time);
    virtual void CopySettingsToPart(MVEffectParams& after) const;

    // The size of the effect's images for source images of that size. 0 x 0: the renderer applies the effect itself.
    LSize AdjustFrameSize(LSize size) const;

    // Pairs of names and texts: "brightness=value%3D20...&contrast=...".
    virtual void WriteText(std::string& text) const;
    virtual void ParseText(std::string_view text);  // fields missing there keep their value, or get their `ifAbsent`

private:
    template <class Change>
    void ChangeKeys(Change change);

    const MVEffectType* type_;
};

// With initial values. Null for effects without fields.
std::unique_ptr<MVEffectParams> CreateEffectParams(int effectId);

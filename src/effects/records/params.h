// The settings of one effect: its values under the names that its entry in the table gives them. Nodes and sound
// effects take a copy and ask it for the values of their time; texts of older projects hold them.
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

    std::vector<MVEffectParamNumber> fields;  // as in the table
    MVEffectParamNumber& GetField(std::string_view key);
    const MVEffectParamNumber& GetField(std::string_view key) const {
        return const_cast<MVEffectParams*>(this)->GetField(key);
    }

    bool IsActive() const;                                             // it changes something, at least at some time
    bool IsKeyframed() const;                                          // what it does changes over time
    std::optional<MVEffectParamNumber::KeyRange> GetKeyRange() const;  // of all its active fields

    // The keys of all fields together, in the terms of MVEffectParamNumber. False: it is the key of none of them.
    bool RemoveKey(const MVKey& key);
    bool RetimeKey(const MVKey& key, double time);
    void FlattenKeys();
    void ShiftKeys(double offset);
    void ScaleKeys(double factor);
    void ReverseKeys();
    void TrimKeys(bool keepBefore, double time);

    // Cuts an effect in two, of which the other, of the same kind, becomes the later part: first its keys, then all
    // that can't have any.
    void SplitKeys(MVEffectParams& after, double time);
    virtual void CopySettingsToPart(MVEffectParams& after) const;

    // The size of the images that the effect makes of such ones. 0 x 0: the renderer places them itself.
    LSize AdjustFrameSize(LSize size) const;

    // Pairs of names and texts: "brightness=value%3D20...&contrast=...".
    virtual void WriteText(std::string& text) const;
    virtual void ParseText(std::string_view text);  // what isn't in the text stays, or becomes as usual

private:
    template <class Change>
    void ChangeKeys(Change change);

    const MVEffectType* type_;
};

std::unique_ptr<MVEffectParams> CreateEffectParams(int effectId);  // as usual; null when there are none

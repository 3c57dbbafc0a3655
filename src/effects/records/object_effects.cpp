/*
 * Translates between parameter records, which hold an effect's values as fields, and the MVEffect
 * nodes of objects, which hold them as animated parameters. Both directions group the fields with
 * GroupByParameter, so a node and its fields are matched by the same parameter id and type. Clip
 * texts take the path through ReadClipEffects, where sizes are converted before the record becomes
 * a node. For playback, BuildAudioChain turns the enabled audio effects back into records.
 */
#include "effects/records/object_effects.h"

#include <algorithm>

#include "effects/records/clip_properties.h"
#include "effects/records/equalizer.h"
#include "model/effect_catalogue.h"

namespace {

// The fields that belong to one parameter: a single one, or the three channels of a colour.
using Channels = std::span<MVEffectParamNumber>;

MVNodeType TypeOf(Channels channels) {
    if (channels.size() == 3) return MVNodeType::Color;
    return channels[0].Type().kind == MVEffectField::Integer ? MVNodeType::Integer : MVNodeType::Number;
}

// Returns the groups in the order of the timeline: integers first, then other values, each sorted by id. Old files
// depend on this order, too.
std::vector<Channels> GroupByParameter(MVEffectParams& params) {
    std::vector<Channels> groups;
    const auto property = [](const MVEffectParamNumber& field) { return field.Type().parameter.property; };
    for (auto first = params.fields.begin(), last = first; first != params.fields.end(); first = last) {
        // Only neighbouring fields are joined, so each group is one unbroken run that a span can
        // cover. The spans point into params.fields, which must not grow or shrink while they are
        // used.
        last = std::find_if(first, params.fields.end(),
                            [&](const auto& field) { return property(field) != property(*first); });
        // Fields with id 0 have no parameter on the timeline and are dropped.
        if (property(*first)) groups.emplace_back(first, last);
    }
    std::ranges::sort(groups, {}, [](Channels channels) {
        // False sorts before true, which puts integers first.
        return std::pair(TypeOf(channels) != MVNodeType::Integer, channels[0].Type().parameter.property);
    });
    return groups;
}

std::unique_ptr<MVAnimationBase> MakeParameter(Channels channels) {
    const MVEffectField& field = channels[0].Type();
    const MVEffectField::Range range = field.parameter.own.value_or(field.range);
    const auto make = [&]<class Parameter>(std::type_identity<Parameter>) {
        return std::make_unique<Parameter>(MVPropertyId{field.parameter.property},
                                           MVAnimationBase::Range{range.minimum, range.maximum});
    };
    switch (TypeOf(channels)) {
        case MVNodeType::Integer: {
            auto number = make(std::type_identity<MVIntegerParameter>());
            number->constant = static_cast<int32_t>(channels[0].constant);
            number->allowsKeys = false;
            return number;
        }
        case MVNodeType::Color: {
            auto color = make(std::type_identity<MVColorParameter>());
            JoinColorChannels(channels[0], channels[1], channels[2], *color);
            return color;
        }
        default: {
            auto number = make(std::type_identity<MVNumberParameter>());
            // Assigns just the constant and the keys. The parameter keeps the id and range that it
            // was made with.
            static_cast<MVKeyedValue<double>&>(*number) = channels[0];
            return number;
        }
    }
}

// The casts rely on the parameter having the type that TypeOf gives for these channels;
// CreateEffectParameterSet checks this first.
void ReadParameter(const MVAnimationBase& parameter, Channels channels) {
    switch (parameter.Type()) {
        case MVNodeType::Integer:
            channels[0].constant = static_cast<const MVIntegerParameter&>(parameter).constant;
            break;
        case MVNodeType::Color:
            SplitColorChannels(static_cast<const MVColorParameter&>(parameter), channels[0], channels[1], channels[2]);
            break;
        default: channels[0] = static_cast<const MVNumberParameter&>(parameter);
    }
}

// Older projects hold the number of tiles in the height of an image, and radii in pixels. An object's parameters are
// relative to its size. Both look the same on an object that fills a frame in Full HD.
void MakeSizesRelative(MVEffectParams& params) {
    // The scale is 3000 / 20000 = 0.15, so kTile is 15 and kSigma 3.072. Then 20 tiles become 1080
    // / 20 / 15 = 3.6, and a radius of 12.5 becomes 12.5 / 3.072 / 3, about 1.36. A count below 1
    // is treated as 1, which avoids a division by zero.
    constexpr double kHeight = 1080, kPixelScale = (1920 + kHeight) / 20000;   // see MVEffectView
    constexpr double kTile = 100 * kPixelScale, kSigma = 20.48 * kPixelScale;  // pixels for a value of 1
    if (params.EffectId() == EffectTiles) {
        params.GetField("c").MapValues([](double count) { return kHeight / std::max(count, 1.0) / kTile; },
                                       [](double) { return 0.0; });
    } else if (params.EffectId() == EffectBlurSharpen) {
        // A radius to blur with is three times its sigma.
        const auto toValue = [](double radius) { return radius / kSigma / (radius > 0 ? 3 : 1); };
        params.GetField("").MapValues(toValue, toValue);
    }
}

class Catalogue : public MVEffectCatalogue {
public:
    std::unique_ptr<MVEffect> CreateEffect(int32_t effectId) const override { return CloneEffectParams(effectId); }
    std::vector<std::unique_ptr<MVEffect>> ReadClipEffects(std::string_view text) const override {
        std::vector<std::unique_ptr<MVEffect>> effects;
        for (const auto& params : ReadClipProperties(text).effects) {
            // Must come before the cloning, which copies the values into the node. Effects that
            // objects can't have give null and are left out; the others keep their order.
            MakeSizesRelative(*params);
            if (auto effect = CloneEffectParams(params->EffectId(), params.get())) effects.push_back(std::move(effect));
        }
        return effects;
    }
};

}  // namespace

std::unique_ptr<MVEffect> CloneEffectParams(int effectId, const MVEffectParams* source) {
    if (!IsKnownEffectId(effectId)) return nullptr;
    std::unique_ptr<MVEffectParams> params;
    if (source && source->EffectId() == effectId) {
        // The curve is moved in a copy, as the source is const and still needs its points.
        params = source->Clone();
        if (effectId == EffectEqualizer) static_cast<MVEffectParamsEqualizer&>(*params).MoveCurveToGains();
    } else {
        params = CreateEffectParams(effectId);
        for (MVEffectParamNumber& field : params->fields) {
            // Only for new effects; values copied from a source stay. A new blur starts with 10,
            // not with the field's 12.5.
            if (const auto& own = field.Type().parameter.own) field.constant = own->initial;
        }
    }
    auto effect = std::make_unique<MVEffect>(effectId, MVPropertyId{FindEffectType(effectId)->property});
    const bool ignoresKeys = FindEffectType(effectId)->traits & MVEffectType::IgnoresKeys;
    for (const Channels channels : GroupByParameter(*params)) {
        auto& parameter = effect->AppendChild(MakeParameter(channels));
        // Keys that came from the source are kept, and their parameter stays open to them.
        if (ignoresKeys && !parameter.HasKeys()) parameter.allowsKeys = false;
    }
    return effect;
}

std::unique_ptr<MVEffectParams> CreateEffectParameterSet(const MVEffect& effect) {
    if (!IsKnownEffectId(effect.effectId) || effect.GetChildren().empty()) return nullptr;
    auto params = CreateEffectParams(effect.effectId);
    for (const Channels channels : GroupByParameter(*params)) {
        const MVModelNode* const node = effect.FindById(MVPropertyId{channels[0].Type().parameter.property});
        // One missing or mismatched parameter rejects the whole effect, so callers never get a
        // half-filled record.
        if (!node || node->Type() != TypeOf(channels)) return nullptr;
        ReadParameter(static_cast<const MVAnimationBase&>(*node), channels);
    }
    // This field has no parameter, so no node can supply it, and its initial 100 would count as a
    // measured gain.
    if (effect.effectId == EffectNormalize) params->GetField("iGainPercent").constant = kGainByPeak;
    return params;
}

std::vector<std::unique_ptr<MVEffectParams>> BuildAudioChain(const MVEffectList& effects) {
    std::vector<std::unique_ptr<MVEffectParams>> chain;
    for (const MVEffect& effect : effects.Effects()) {
        if (!effect.enabled || !IsAudioEffectId(effect.effectId)) continue;
        // Effects without a complete parameter set are skipped, and the rest keep the order of the
        // list.
        if (auto params = CreateEffectParameterSet(effect)) chain.push_back(std::move(params));
    }
    return chain;
}

void RegisterEffects() {
    // Static, so that the address passed on stays valid after this function returns; repeated
    // calls pass the same object.
    static const Catalogue catalogue;
    SetEffectCatalogue(&catalogue);
}

/*
 * Turns the effects of older file formats into entries of an effect list. ReadOlderEffects empties
 * the list, then picks one of two readers by the chunk's tag. One takes whole texts, from which
 * the catalogue makes effects. The other has the catalogue create an effect by its number, then
 * fills the parameters by position alone.
 */
#include "model/io/older_effects_io.h"

#include <algorithm>

#include "model/effect_catalogue.h"

namespace {

enum Tag : uint16_t {
    kElement = 4,

    kClipText = 62,
    kSelectedIndex = 63,

    kEffectId = 134,
    kSelected = 135,
    kValues = 136,
    kEnabled = 151,
    kScalar = 139,
};

void ReadClipTexts(const LChunk& chunk, MVEffectList& effects, const MVEffectCatalogue& catalogue) {
    int64_t selected = -1;
    for (const LChunk& field : chunk) {
        if (field.tag == kSelectedIndex) selected = field.Integer();
        if (field.tag != kClipText) continue;
        for (auto& effect : catalogue.ReadClipEffects(field.Text())) effects.AppendChild(std::move(effect));
    }
    // The index counts effects, not texts, and is applied last, so its field may stand anywhere.
    // It counts down to 0 at the selected effect: with 2, the checks see 2, 1 and 0, and the third
    // effect is selected. The initial -1 selects none.
    for (MVEffect& effect : effects.Effects()) effect.selected = selected-- == 0;
}

void ReadScalar(MVModelReader& reader, const LChunk& chunk, MVNumberParameter& number) {
    ReadParameter(reader, chunk, number);
    for (const LChunk& field : chunk) {
        // Read after the chunk's own fields, so a nested scalar replaces a value found there.
        if (field.tag == kScalar) ReadParameter(reader, field, number);
    }
}

// Reads one value for each number, and three for each colour.
void ReadValues(MVModelReader& reader, const LChunk& chunk, MVEffect& effect) {
    auto at = chunk.begin();
    // Moves one cursor through the elements for all parameters, so a number, a colour and a number
    // take 1 + 3 + 1 = 5 elements. Once they run out, the remaining parameters keep their values.
    const auto readNext = [&](MVNumberParameter& number) {
        while (at != chunk.end() && at->tag != kElement) ++at;
        if (at == chunk.end()) return;
        ReadScalar(reader, *at, number);
        ++at;
    };
    for (const auto& parameter : effect.GetChildren()) {
        MVNumberParameter channels[3];
        if (parameter->Type() == MVNodeType::Color) {
            auto& color = static_cast<MVColorParameter&>(*parameter);
            SplitColorChannels(color, channels[0], channels[1], channels[2]);
            for (MVNumberParameter& channel : channels) readNext(channel);
            JoinColorChannels(channels[0], channels[1], channels[2], color);
        } else if (parameter->Type() == MVNodeType::Number) {
            readNext(static_cast<MVNumberParameter&>(*parameter));
        } else if (parameter->Type() == MVNodeType::Integer) {
            auto& integer = static_cast<MVIntegerParameter&>(*parameter);
            // Starts from the current constant, so a missing value changes nothing. The clamp must
            // come before the cast, which is undefined for numbers that don't fit; 2.9 becomes 2.
            MVNumberParameter number(MVPropertyId::None, {}, integer.constant);
            readNext(number);
            integer.constant = static_cast<int32_t>(std::clamp<double>(number.constant, INT32_MIN, INT32_MAX));
        }
    }
}

void ReadEffects(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects,
                 const MVEffectCatalogue& catalogue) {
    for (const LChunk& element : chunk) {
        if (element.tag != kElement) continue;
        std::unique_ptr<MVEffect> effect;
        for (const LChunk& field : element) {
            if (field.tag == kEffectId) effect = catalogue.CreateEffect(static_cast<int32_t>(field.Integer()));
            if (!effect) continue;  // the number comes before the other fields
            if (field.tag == kSelected) effect->selected = field.Integer();
            if (field.tag == kEnabled) effect->enabled = field.Integer();
            if (field.tag == kValues) ReadValues(reader, field, *effect);
        }
        if (effect) effects.AppendChild(std::move(effect));
    }
}

}  // namespace

void ReadOlderEffects(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects) {
    effects.RemoveChildren();
    const MVEffectCatalogue* catalogue = GetEffectCatalogue();
    // The list is already empty here, so without a catalogue no effects remain.
    if (!catalogue) return;
    if (chunk.tag == kOlderClipTexts) {
        ReadClipTexts(chunk, effects, *catalogue);
    } else {
        ReadEffects(reader, chunk, effects, *catalogue);
    }
}

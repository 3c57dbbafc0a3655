/*
 * Keeps the settings of effects that are described by a table, and stores them as chunks. values_
 * has one number for each parameter row, in the units shown to the user; presets, defaults and
 * stored fields all refer to it by index. Fields translate to the units of the file with toFile
 * and back with toShown. The current form finds values by their tags, the older one by position
 * alone.
 */
#include "audio/core/effect.h"

#include <algorithm>
#include <cmath>

#include "audio/core/samples.h"

namespace {

// Only in the common chunk; elsewhere the tag belongs to a setting of the effect.
constexpr uint16_t kBypassedTag = 8192;

double InRange(double value) { return std::isfinite(value) ? value : 0; }

// Casting a double outside the range of int64_t is undefined, so the value is kept just inside the
// limit of about 9.22e18. NaN and infinity become 0.
int64_t ToInteger(double value) { return int64_t(std::clamp(InRange(value), -9e18, 9e18)); }

void WriteField(LChunkFile& file, const LSoundEffectField& field, double value) {
    if (field.toFile) value = field.toFile(value);
    if (field.kind == LChunkKind::Float)
        file.WriteFloat(field.tag, float(value));
    else if (field.kind == LChunkKind::Int64)
        file.WriteInt64(field.tag, ToInteger(value));
    else
        file.WriteInt32(field.tag, SaturateSample(ToInteger(value)));
}

double ReadField(const LSoundEffectField& field, const LChunk& chunk) {
    const double value = field.kind == LChunkKind::Float ? chunk.Number() : double(chunk.Integer());
    return field.toShown ? field.toShown(value) : value;
}

}  // namespace

void LSoundEffect::WriteChunks(LChunkFile& file) const { file.WriteByte(kBypassedTag, bypassed_); }

void LSoundEffect::ReadChunks(const LChunk& effect) {
    for (const LChunk& chunk : effect)
        if (chunk.tag == kBypassedTag && !chunk.data.empty()) bypassed_ = chunk.Integer() != 0;
}

double DecibelsToStoredGain(double decibels) { return DecibelsToGain(RoundDecibels(decibels)); }
double StoredGainToDecibels(double gain) { return GainToDecibels(SaturateSample(ToInteger(gain))); }

// A list that isn't empty must have a value for each parameter, because the other methods index
// values_ by parameter number.
LSoundTableEffect::LSoundTableEffect(const LSoundEffectTable& table, std::initializer_list<double> values)
    : table_(table), values_(values) {
    if (values_.empty()) LSoundTableEffect::ResetToDefaults();
}

void LSoundTableEffect::SetParameter(int number, double value) {
    // A NaN would pass the comparison in GetCurrentPreset whatever the preset says, so it is
    // stored as 0.
    if (number >= 0 && number < GetParameterCount()) values_[number] = InRange(value);
}

LSoundEffectParamInfo LSoundTableEffect::GetParameterInfo(int number) const {
    if (number < 0 || number >= GetParameterCount()) return {};
    const LSoundEffectParam& param = table_.params.begin()[number];
    return {param.kind, param.name, param.unit, param.minimum, param.maximum, values_[number]};
}

std::string LSoundTableEffect::GetPresetName(int number) const {
    return number >= 0 && number < GetPresetCount() ? table_.presets.begin()[number].name : "";
}

void LSoundTableEffect::ApplyPreset(int number) {
    if (number < 0 || number >= GetPresetCount()) return;
    const auto& preset = table_.presets.begin()[number].values;
    for (int i = 0; i < GetParameterCount(); i++)
        if (!std::isnan(preset.begin()[i])) values_[i] = preset.begin()[i];
}

// Returns the first preset with all values within their tolerances. With a tolerance of 0.5, a
// setting of 50.4 matches a preset of 50, but 50.6 doesn't.
int LSoundTableEffect::GetCurrentPreset() const {
    const auto isCurrent = [this](const LSoundEffectPreset& preset) {
        for (int i = 0; i < GetParameterCount(); i++) {
            const double difference = std::abs(values_[i] - preset.values.begin()[i]);
            if (difference > table_.params.begin()[i].presetTolerance)
                return false;  // never reached for kKeepSetting: it is a NaN, which makes the comparison false
        }
        return true;
    };
    const auto preset = std::find_if(table_.presets.begin(), table_.presets.end(), isCurrent);
    return preset == table_.presets.end() ? -1 : int(preset - table_.presets.begin());
}

void LSoundTableEffect::ResetToDefaults() {
    values_.clear();
    for (const LSoundEffectParam& param : table_.params) values_.push_back(param.initial);
}

void LSoundTableEffect::WriteChunks(LChunkFile& file) const {
    // The common values get a container of their own, so that their tags can't be confused with
    // equal tags among the table's fields.
    file.WriteContainer(kSoundEffectCommonTag, [&] { LSoundEffect::WriteChunks(file); });
    for (const LSoundEffectField& field : table_.fields) WriteField(file, field, values_[field.param]);
}

void LSoundTableEffect::ReadChunks(const LChunk& effect) {
    for (const LChunk& chunk : effect) {
        if (chunk.tag == kSoundEffectCommonTag) LSoundEffect::ReadChunks(chunk);
        // Int64 needs 8 bytes, the other kinds 4; shorter chunks are passed over. If a tag occurs
        // twice, the later chunk wins.
        for (const LSoundEffectField& field : table_.fields)
            if (field.tag == chunk.tag && chunk.data.size() >= (field.kind == LChunkKind::Int64 ? 8u : 4u))
                values_[field.param] = ReadField(field, chunk);
    }
}

void LSoundTableEffect::ReadLegacyChunks(const LChunk& effect) {
    auto chunk = effect.begin();
    for (const LSoundEffectField& field : table_.fields) {
        // The older form has no chunk for a younger field, so none is used up here; otherwise all
        // later values would shift by one. A chunk that is too short is still stepped over, which
        // keeps the following ones aligned.
        if (field.isYounger) continue;
        if (chunk == effect.end()) return;
        if (chunk->data.size() >= 4) values_[field.param] = ReadField(field, *chunk);
        ++chunk;
    }
}

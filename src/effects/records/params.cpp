/*
 * Holds the fields of one effect and passes work on to them, while flags of the effect type and of
 * each field decide which ones take part. Key edits other than removing, retiming and flattening
 * go through ChangeKeys, which leaves out fields marked `holdsKeys`. A split takes two calls,
 * SplitKeys for fields that can have keys and CopySettingsToPart for the others. Texts consist of
 * named entries, except that a field with an empty key takes the whole text.
 */
#include "effects/records/params.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/param_map.h"

namespace {

// Keeps one side, and changes the other one so that the image has the shape of the part that is visible at time 0.
LSize ComputeZoomOutputSize(const MVEffectParams& zoom, LSize size) {
    // The visible part of one side, in pixels. With 25 and 75 percent of 1920 pixels it is 960.
    // The order of the two edges doesn't matter, and parts beyond the whole side count as the
    // whole.
    const auto side = [&](const char* from, const char* to, int whole) {
        const double part = std::abs(zoom.GetField(to).GetValueAtTime(0) - zoom.GetField(from).GetValueAtTime(0)) / 100;
        return part > 0 ? static_cast<int64_t>(whole * std::min(part, 1.0) + 0.5) : 0;
    };
    const int64_t width = side("x1", "x2", size.width), height = side("y1", "y2", size.height);
    // An empty part has no shape, and would lead to a division by zero below.
    if (width == 0 || height == 0) return size;
    const auto scaled = [](int64_t whole, int64_t part, int64_t of) {
        return static_cast<int>((whole * part + of - 1) / of);
    };
    // Compares the two shapes by cross multiplication, without rounding. For 1920 x 1080 and a
    // visible part of 960 x 270, the part is flatter: the width stays 1920 and the height becomes
    // 1920 * 270 / 960 = 540. Fractions are rounded up, so no side becomes 0.
    if (height * size.width < width * size.height) return {size.width, scaled(size.width, height, width)};
    return {scaled(size.height, width, height), size.height};
}

}  // namespace

// The type and its fields are kept by address, so they must outlive these parameters.
MVEffectParams::MVEffectParams(const MVEffectType& type)
    : fields(type.fields.begin(), type.fields.end()), type_(&type) {}

MVEffectParamNumber& MVEffectParams::GetField(std::string_view key) {
    const auto found =
        std::ranges::find(fields, key, [](const auto& field) -> std::string_view { return field.Type().key; });
    // Asking for a key that the effect doesn't have is a programming error, not a case to handle.
    assert(found != fields.end());
    return *found;
}

bool MVEffectParams::IsActive() const {
    if (type_->traits & MVEffectType::AlwaysActive) return true;
    // A field marked `decides` settles the question alone, whatever the others hold. Without one,
    // fields that can't have keys don't count.
    const auto decides = std::ranges::find_if(fields, [](const auto& field) { return field.Type().decides; });
    if (decides != fields.end()) return decides->IsActive();
    return std::ranges::any_of(fields, [](const auto& field) { return field.Type().HasKeys() && field.IsActive(); });
}

bool MVEffectParams::IsKeyframed() const {
    if (type_->traits & MVEffectType::ChangesByItself) return true;
    return !(type_->traits & MVEffectType::IgnoresKeys) && std::ranges::any_of(fields, &MVEffectParamNumber::HasKeys);
}

std::optional<MVEffectParamNumber::KeyRange> MVEffectParams::GetKeyRange() const {
    if (type_->traits & MVEffectType::ChangesByItself) return {{0, 1}};
    std::optional<MVEffectParamNumber::KeyRange> all;
    for (const MVEffectParamNumber& field : fields) {
        const auto range = field.GetKeyRange();
        // A field whose keys all have the neutral value changes nothing, so its keys don't widen
        // the range. Ranges of 0.2 to 0.5 and 0.4 to 0.9 give 0.2 to 0.9.
        if (!range || !field.IsActive()) continue;
        all = all ? MVEffectParamNumber::KeyRange{std::min(all->first, range->first), std::max(all->last, range->last)}
                  : *range;
    }
    return all;
}

bool MVEffectParams::RemoveKey(const MVKey& key) {
    // Stops at the first field that had the key; later fields aren't asked.
    return std::ranges::any_of(fields, [&](MVEffectParamNumber& field) { return field.RemoveKey(key); });
}

bool MVEffectParams::RetimeKey(const MVKey& key, double time) {
    return std::ranges::any_of(fields, [&](MVEffectParamNumber& field) { return field.RetimeKey(key, time); });
}

void MVEffectParams::FlattenKeys() {
    // Includes the fields that ChangeKeys would leave out.
    for (MVEffectParamNumber& field : fields) field.FlattenKeys();
}

template <class Change>
void MVEffectParams::ChangeKeys(Change change) {
    for (size_t i = 0; i < fields.size(); ++i) {
        if (!fields[i].Type().holdsKeys) change(fields[i], i);
    }
}

void MVEffectParams::ShiftKeys(double offset) {
    ChangeKeys([&](MVEffectParamNumber& field, size_t) { field.ShiftKeys(offset); });
}

void MVEffectParams::ScaleKeys(double factor) {
    ChangeKeys([&](MVEffectParamNumber& field, size_t) { field.ScaleKeys(factor); });
}

void MVEffectParams::ReverseKeys() {
    ChangeKeys([](MVEffectParamNumber& field, size_t) { field.ReverseKeys(); });
}

void MVEffectParams::TrimKeys(bool keepBefore, double time) {
    ChangeKeys([&](MVEffectParamNumber& field, size_t) { field.TrimKeys(keepBefore, time); });
}

void MVEffectParams::SplitKeys(MVEffectParams& after, double time) {
    // Fields are paired by their index, which fits only if both have the same type.
    assert(after.type_ == type_);
    ChangeKeys([&](MVEffectParamNumber& field, size_t i) {
        if (field.Type().HasKeys()) field.SplitKeys(after.fields[i], time);
    });
}

void MVEffectParams::CopySettingsToPart(MVEffectParams& after) const {
    assert(after.type_ == type_);
    for (size_t i = 0; i < fields.size(); ++i) {
        if (!fields[i].Type().HasKeys()) after.fields[i].constant = fields[i].constant;
    }
    // The second part is already visible at its start.
    if (EffectId() == EffectFadeIn) after.GetField("fadeduration").constant = 0;
}

LSize MVEffectParams::AdjustFrameSize(LSize size) const {
    switch (EffectId()) {
        case EffectMotion:
        case EffectScale:
        case EffectPosition: return {};
        case EffectZoom: return ComputeZoomOutputSize(*this, size);
        default: return size;
    }
}

void MVEffectParams::WriteText(std::string& text) const {
    if (EffectId() == EffectFadeIn) {  // the text is appended to those of other effects
        AppendFormat(text, "&fadeduration=%d", static_cast<int>(GetField("fadeduration").constant));
        return;
    }
    text.clear();
    std::string value;
    for (const MVEffectParamNumber& field : fields) {
        const MVEffectField& type = field.Type();
        // Such a field has no name in the text, and fields after it aren't written. ParseText
        // mirrors this.
        if (!*type.key) return field.WriteText(text);
        if (!text.empty()) text += '&';
        if (type.HasKeys()) {
            field.WriteText(value);
            // The text of a field has its own "=" signs, so it is escaped to stay one entry.
            AppendFormat(text, "%s=%U", type.key, value);
        } else {
            AppendFormat(text, "%s=%d", type.key, static_cast<int>(field.constant));
        }
    }
}

void MVEffectParams::ParseText(std::string_view text) {
    const LParamMap map(text);
    for (MVEffectParamNumber& field : fields) {
        const MVEffectField& type = field.Type();
        if (!*type.key) return field.ParseText(text);
        const std::string value = map.GetString(type.key);
        // An entry that is there but empty counts as missing.
        if (value.empty()) {
            if (type.ifAbsent) field = MVKeyedValue(*type.ifAbsent);
        } else if (type.HasKeys()) {
            field.ParseText(value);
        } else {
            switch (type.kind) {
                // A flag looks at the first character alone, a switch at the whole text: "10"
                // turns on a flag but not a switch.
                case MVEffectField::Flag: field.constant = value[0] == '1'; break;
                case MVEffectField::Switch: field.constant = value == "1"; break;
                default: field.constant = ParseInt(value);
            }
        }
    }
}

std::unique_ptr<MVEffectParams> CreateEffectParams(int effectId) {
    const MVEffectType* const type = FindEffectType(effectId);
    // Unknown ids give null as well.
    if (!type || type->traits & MVEffectType::HasNoParams) return nullptr;
    // Effects whose text or data differ from the plain fields have a function that creates their
    // own class.
    return type->create ? type->create(*type) : std::make_unique<MVEffectParams>(*type);
}

#include "effects/records/params.h"

#include <algorithm>
#include <cassert>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/param_map.h"

MVEffectParams::MVEffectParams(const MVEffectType& type)
    : fields(type.fields.begin(), type.fields.end()), type_(&type) {}

MVEffectParamNumber& MVEffectParams::GetField(std::string_view key) {
    const auto found =
        std::ranges::find(fields, key, [](const auto& field) -> std::string_view { return field.Type().key; });
    assert(found != fields.end());
    return *found;
}

bool MVEffectParams::IsActive() const {
    if (type_->traits & MVEffectType::AlwaysActive) return true;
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
        if (!range || !field.IsActive()) continue;
        all = all ? MVEffectParamNumber::KeyRange{std::min(all->first, range->first), std::max(all->last, range->last)}
                  : *range;
    }
    return all;
}

void MVEffectParams::WriteText(std::string& text) const {
    text.clear();
    std::string value;
    for (const MVEffectParamNumber& field : fields) {
        const MVEffectField& type = field.Type();
        if (!*type.key) return field.WriteText(text);
        if (!text.empty()) text += '&';
        if (type.HasKeys()) {
            field.WriteText(value);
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
        if (value.empty()) {
            if (type.ifAbsent) field = MVKeyedValue(*type.ifAbsent);
        } else if (type.HasKeys()) {
            field.ParseText(value);
        } else {
            field.constant = type.kind == MVEffectField::Flag ? value[0] == '1' : ParseInt(value);
        }
    }
}

std::unique_ptr<MVEffectParams> CreateEffectParams(int effectId) {
    const MVEffectType* const type = FindEffectType(effectId);
    if (!type || type->traits & MVEffectType::HasNoParams) return nullptr;
    return type->create ? type->create(*type) : std::make_unique<MVEffectParams>(*type);
}

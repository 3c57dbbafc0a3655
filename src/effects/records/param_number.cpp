/*
 * Evaluates one effect value at a given time, and reads, writes and edits its keys. Toggles hold
 * the value of a key until the next one instead of following a curve, so many methods treat them
 * apart. The binary searches need keys sorted by time, so ParseText sorts what it has read.
 * Trimming and splitting first put keys on the curve at the cut with AddKeyOnCurve, and then
 * divide the list there.
 */
#include "effects/records/param_number.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"
#include "model/values/keyed_text.h"

namespace {

using Key = MVEffectParamNumber::Key;

constexpr double kActiveDifference = 0.01;
constexpr double kSameKey = 1e-7;

}  // namespace

double MVEffectParamNumber::GetValueAtTime(double time) const {
    if (!IsToggle()) return MVKeyedValue::GetValueAtTime(time);
    if (!HasKeys()) return constant;
    // Keys of 0 at 0.2 and 1 at 0.6 give 0 at time 0.5, and 1 from 0.6 on. Before the first key
    // its value holds already. Of several keys at the same time, the first one counts at that time
    // and the last one after it.
    const auto next = std::ranges::lower_bound(Keys(), time, {}, &Key::time);
    const bool isThere = next != Keys().end() && next->time == time;
    return isThere || next == Keys().begin() ? next->value : next[-1].value;
}

double MVEffectParamNumber::GetLimitedValueAtTime(double time) const {
    const double value = GetValueAtTime(time);
    // NaN fails this comparison and becomes the minimum; std::clamp would let it through.
    return value >= type_->range.minimum ? std::min(value, type_->range.maximum) : type_->range.minimum;
}

double MVEffectParamNumber::GetAngleAtTime(double time, int path) const {
    const auto next = std::ranges::upper_bound(Keys(), time, {}, &Key::time);
    if ((path != Shorter && path != Longer) || next == Keys().begin() || next == Keys().end())
        return GetValueAtTime(time);
    std::vector<Key> pair = {next[-1], next[0]};
    const bool isFar = std::abs(pair[1].value - pair[0].value) > 180;
    // From 350 to 10 the shorter way leads through 0. Half a turn makes these 170 and 190, the
    // curve passes 180 between them, and taking the half turn off again gives 0.
    const double turned = path == Shorter && isFar ? 180 : 0;
    for (Key& key : pair) key.value = turned != 0 ? std::fmod(key.value + turned, 360) : key.value;
    // From 10 to 50 the longer way goes down from 370 to 50, so results can exceed 360.
    if (path == Longer && std::abs(pair[1].value - pair[0].value) < 180)
        (pair[0].value < pair[1].value ? pair[0] : pair[1]).value += 360;
    MVKeyedValue<double> way;
    way.ReplaceKeys(std::move(pair));
    return way.GetValueAtTime(time) - turned;
}

bool MVEffectParamNumber::IsActive() const {
    const auto isActive = [&](double value) { return std::abs(value - type_->neutral) >= kActiveDifference; };
    return HasKeys() ? std::ranges::any_of(Keys(), isActive, &Key::value) : isActive(constant);
}

void MVEffectParamNumber::WriteText(std::string& text) const {
    if (!IsToggle()) return ::WriteText(*this, text);
    const auto toWhole = [](double value) {  // texts that were read may hold anything
        constexpr double kFarthest = 1e9;
        // Casting a double outside the range of int32_t is undefined, so the value is limited
        // first.
        return static_cast<int32_t>(std::clamp(value, -kFarthest, kFarthest));
    };
    MVKeyedValue<int32_t> whole(toWhole(constant));
    whole.userData = userData;
    std::vector<MVAnimationKey<int32_t>> keys;
    for (const Key& key : Keys()) {
        const auto handle = [&](const MVControlPoint<double>& from) {
            return MVControlPoint<int32_t>{from.time, toWhole(from.value)};
        };
        keys.push_back({key, toWhole(key.value), handle(key.previous), handle(key.next)});
    }
    whole.ReplaceKeys(std::move(keys));
    ::WriteText(whole, text);
}

void MVEffectParamNumber::ParseText(std::string_view text) {
    ::ParseText(text, *this);
    // Stable, because the order of keys at the same time decides which value a toggle has there.
    std::ranges::stable_sort(Keys(), {}, &Key::time);
    const auto limited = [&](double value) {
        // Fractions are cut off: 1.9 is on, while 2 and -1 are off.
        if (IsToggle()) return std::trunc(value) == 1 ? 1.0 : 0.0;
        return std::clamp(value, type_->range.minimum, type_->range.maximum);
    };
    if (!HasKeys()) constant = limited(constant);
    for (Key& key : Keys()) key.value = limited(key.value);
}

std::optional<MVEffectParamNumber::KeyRange> MVEffectParamNumber::GetKeyRange() const {
    if (!HasKeys() || Keys().back().time - Keys().front().time <= kTolerance) return std::nullopt;
    return KeyRange{Keys().front().time, Keys().back().time};
}

void MVEffectParamNumber::FlattenKeys() {
    // The value has to be read while the keys still exist.
    constant = GetValueAtTime(0);
    RemoveKeys();
}

void MVEffectParamNumber::ScaleKeys(double factor) {
    for (Key& key : Keys()) {
        key.time *= factor;
        key.previous.time *= factor;
        key.next.time *= factor;
    }
}

void MVEffectParamNumber::ReverseKeys() {
    if (!HasKeys()) return;
    // The list is turned round as well, so that the new times ascend again. Handle times count
    // from their key, so they only change sign.
    std::vector<Key> keys(Keys().rbegin(), Keys().rend());
    for (Key& key : keys) {
        key.time = 1 - key.time;
        std::swap(key.previous, key.next);
        key.previous.time *= -1;
        key.next.time *= -1;
    }
    // A toggle keeps its value up to the next key, which is now the one before it.
    if (IsToggle()) {
        // Keys A at 0.2 and B at 0.6 have become B at 0.4 and A at 0.8. Now B moves to 0 and A to
        // 0.4, where the reversed B ends. Going down from the last key, each step reads a time
        // that hasn't been changed yet.
        for (size_t i = keys.size() - 1; i > 0; --i) keys[i].time = keys[i - 1].time;
        keys[0].time = 0;
    }
    ReplaceKeys(std::move(keys));
}

void MVEffectParamNumber::TrimKeys(bool keepBefore, double time) {
    if (!HasKeys()) return;
    // Keys at both ends and at the cut fix the curve there before its neighbours are dropped.
    // Unlike in SplitKeys, the rest isn't stretched.
    for (const double end : {0.0, 1.0, time}) AddKeyOnCurve(end);
    std::vector<Key> kept;
    std::ranges::copy_if(Keys(), std::back_inserter(kept),
                         [&](const Key& key) { return keepBefore ? key.time <= time : key.time >= time; });
    ReplaceKeys(std::move(kept));
}

void MVEffectParamNumber::SplitKeys(MVEffectParamNumber& after, double time) {
    after.constant = constant;
    after.userData = userData;
    after.RemoveKeys();
    // With nothing to cut, this value keeps its keys and `after` has just the constant.
    if (!HasKeys() || !(time > 0 && time < 1)) return;

    const ptrdiff_t index = AddKeyOnCurve(time);  // changes the keys
    const auto cut = Keys().begin() + index;
    // The key at the cut goes to both parts. `after` copies its keys first, since replacing the
    // keys here makes `cut` invalid.
    after.ReplaceKeys({cut, Keys().end()});
    ReplaceKeys({Keys().begin(), cut + 1});
    if (IsToggle()) return;
    // For a cut at 0.25, a key at 0.2 moves to 0.8, and one at 0.5 moves to 0.25 / 0.75, a third
    // of the later part.
    ScaleKeys(1 / time);
    after.ShiftKeys(-time);
    after.ScaleKeys(1 / (1 - time));
}

ptrdiff_t MVEffectParamNumber::AddKeyOnCurve(double time) {
    const auto isThere = [&](const Key& key) { return std::abs(key.time - time) <= kSameKey; };
    const auto at = std::ranges::find_if(Keys(), isThere);
    if (at != Keys().end()) return at - Keys().begin();

    const Key& key = IsToggle() ? InsertKey(GetValueAtTime(time), time) : MVKeyedValue::AddKeyOnCurve(time);
    return &key - Keys().data();
}

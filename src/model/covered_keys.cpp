#include "model/covered_keys.h"

#include <algorithm>
#include <array>
#include <map>

#include "model/time_math.h"

namespace {

// True if nothing changes from the key before until this one.
bool HoldsLook(const MVAnimationBase& parameter, MVKeyId id) {
    return VisitParameter(parameter, [=](const auto& typed) {
        const auto keys = typed.Keys();
        const auto key = std::ranges::find(keys, id, &MVKey::id);
        return key != keys.begin() && std::prev(key)->value == key->value;
    });
}

}  // namespace

void RemoveCoveredKeys(const MVObject& object, MVAnimationBase& parameter, MVAnimationBase& by, double frameRate) {
    const auto timeOf = [&](const MVKey& key) { return static_cast<double>(object.origin) + key.time; };
    std::map<int64_t, double> taken;  // frames, and when the keys lie there
    for (const MVKey& key : by.KeyList()) {
        if (key.Has(MVKey::Selected)) taken[FrameAt(timeOf(key), frameRate)] = timeOf(key);
    }
    std::vector<double> times;
    std::vector<MVKeyId> others;
    for (const MVKey& key : parameter.KeyList()) {
        if (key.Has(MVKey::Selected)) continue;
        times.push_back(timeOf(key));
        others.push_back(key.id);
    }
    for (size_t i = 0; i < others.size(); ++i) {
        const auto frame = taken.find(FrameAt(times[i], frameRate));
        if (frame == taken.end()) continue;
        // What holds the old look until this frame stays. Without it, that look would slowly become the new one. The
        // key of the new one may just have been cut or dragged away, and come back now.
        const bool leads = GetLeadToChange(times, i, frameRate) > 0 ||
                           (times[i] < frame->second && HoldsLook(parameter, others[i]) &&
                            GetLeadToChange(std::array{times[i], frame->second}, 0, frameRate) > 0);
        if (!leads) parameter.RemoveKey(*parameter.FindKey(others[i]));
    }
}

#include "model/covered_keys.h"

#include <set>

#include "model/time_math.h"

void RemoveCoveredKeys(const MVObject& object, MVAnimationBase& parameter, MVAnimationBase& by, double frameRate) {
    const auto timeOf = [&](const MVKey& key) { return static_cast<double>(object.origin) + key.time; };
    std::set<int64_t> taken;
    for (const MVKey& key : by.KeyList()) {
        if (key.Has(MVKey::Selected)) taken.insert(FrameAt(timeOf(key), frameRate));
    }
    std::vector<double> times;
    std::vector<MVKeyId> others;
    for (const MVKey& key : parameter.KeyList()) {
        if (key.Has(MVKey::Selected)) continue;
        times.push_back(timeOf(key));
        others.push_back(key.id);
    }
    for (size_t i = 0; i < others.size(); ++i) {
        // What holds the old look until this frame stays. Without it, that look would slowly become the new one.
        const bool isCovered = taken.contains(FrameAt(times[i], frameRate)) && !GetLeadToChange(times, i, frameRate);
        if (isCovered) parameter.RemoveKey(*parameter.FindKey(others[i]));
    }
}

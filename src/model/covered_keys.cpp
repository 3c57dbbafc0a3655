#include "model/covered_keys.h"

#include <set>

#include "model/time_math.h"

void RemoveCoveredKeys(const MVObject& object, MVAnimationBase& parameter, MVAnimationBase& by, double frameRate) {
    const auto frameOf = [&](const MVKey& key) {
        return FrameAt(static_cast<double>(object.origin) + key.time, frameRate);
    };
    std::set<int64_t> taken;
    for (const MVKey& key : by.KeyList()) {
        if (key.Has(MVKey::Selected)) taken.insert(frameOf(key));
    }
    for (size_t i = parameter.KeyList().size(); i-- > 0;) {
        const MVKey& key = parameter.KeyList()[i];
        if (!key.Has(MVKey::Selected) && taken.contains(frameOf(key))) parameter.RemoveKey(key);
    }
}

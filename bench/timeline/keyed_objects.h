// 1,000 shapes with 20 properties of ten keys each.
#pragma once

#include "effects/records/object_effects.h"
#include "model/composition.h"
#include "model/shape_object.h"

inline void AddKeyedObjects(MVSourceComposition& composition) {
    constexpr int kObjects = 1000, kProperties = 20;
    composition.duration = 60'000;
    for (int i = 0; i < kObjects; ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.duration = composition.duration;
        // Each effect has to bring parameters of its own, or the count never reaches 20.
        while (CollectParameters(shape).size() < kProperties) {
            shape.GetEffects().AppendChild(CloneEffectParams(EffectSepia));
        }
        for (MVAnimationBase* parameter : CollectParameters(shape)) {
            // Keys stand 6 s apart, shifted by 1 ms per object: object 999 has them from 999 to
            // 54,999, within the duration.
            for (int time = 0; time < 60'000; time += 6000) parameter->AddKeyAtTime(time + i);
        }
        // The key at 30,000 + i is selected, which gives a drag one key in each object.
        shape.GetTransform().GetPosition().Keys()[5].Set(MVKey::Selected);
    }
}

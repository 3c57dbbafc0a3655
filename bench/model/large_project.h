// Shapes with 20 parameters that have two keys each: nine of their own, the others of an effect.
#pragma once

#include "model/project.h"
#include "model/shape_object.h"

// Adds one composition to `project`. With the default of 1000 shapes that makes 20,000 animated
// parameters and 40,000 keys.
inline void MakeLarge(MVProject& project, int64_t objects = 1000) {
    constexpr int kParameters = 20;
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
    for (int64_t i = 0; i < objects; ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetRectangle(0, 0, 1, 1);
        MVEffect& effect = shape.GetEffects().AppendChild(std::make_unique<MVEffect>(6));
        // Adds 20 - 9 = 11 parameters. This must come before CollectParameters, so that they get
        // keys too.
        for (int own = 9; own < kParameters; ++own) effect.AppendChild(std::make_unique<MVNumberParameter>());
        for (MVAnimationBase* parameter : CollectParameters(shape)) {
            // Paths and gradients get no keys and don't count among the 20.
            if (parameter->Type() == MVNodeType::VertexPath || parameter->Type() == MVNodeType::Gradient) continue;
            for (const double time : {0.0, 1234.5}) parameter->AddKeyAtTime(time);
        }
    }
}

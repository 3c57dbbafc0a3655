#pragma once

#include "effects/records/params.h"

class MVEffectParamsOldFilm : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override { return std::make_unique<MVEffectParamsOldFilm>(*this); }

    void ParseText(std::string_view text) override;  // also reads older texts, in which the film is only on or off
};

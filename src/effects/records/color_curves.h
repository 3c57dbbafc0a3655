/*
 * Holds a master curve and one curve for each colour channel as an effect's parameters, which can
 * be cloned, copied to another such record and stored as text.
 */
#pragma once

#include "effects/records/params.h"
#include "imaging/kernels/curves.h"

class MVEffectParamsColorCurves : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override {
        return std::make_unique<MVEffectParamsColorCurves>(*this);
    }

    LColorCurve master, red, green, blue;

    void CopySettingsToPart(MVEffectParams& after) const override;
    void WriteText(std::string& text) const override;
    void ParseText(std::string_view text) override;
};

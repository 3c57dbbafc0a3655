#pragma once

#include "effects/records/params.h"

// Places the channels of a sound, and sounds of other files, among speakers.
class MVEffectParamsSurround : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override { return std::make_unique<MVEffectParamsSurround>(*this); }

    struct Speaker {
        double x = 1, y = 1;
        double weight = 1;
        bool isLowFrequency = false;
    };
    struct Source {
        double x = 0, y = 0;
        std::string fileName;  // empty: a channel of the sound itself
        bool isSelected = true;
        int channel = -1;  // where all of it goes; below 0 its place decides
    };
    std::vector<Speaker> speakers;
    std::vector<Source> sources;

    void WriteText(std::string& text) const override;
    void ParseText(std::string_view text) override;  // lists that aren't in it stay as they were
};

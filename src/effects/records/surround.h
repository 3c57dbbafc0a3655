#pragma once

#include "audio/effects/surround.h"
#include "effects/records/params.h"

// Places the channels of a sound, and sounds of other files, among speakers. Objects have no lists of them: their
// fields place the sound between two speakers, and aren't in the text.
class MVEffectParamsSurround : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override { return std::make_unique<MVEffectParamsSurround>(*this); }

    struct Source : LSoundPlace {
        std::string fileName;  // empty: a channel of the sound itself
    };
    std::vector<LSpeaker> speakers;
    std::vector<Source> sources;
    double distance = 0;  // between the planes of both. Like the paths of moving sources, it isn't in the text

    void WriteText(std::string& text) const override;
    void ParseText(std::string_view text) override;  // lists that aren't in it stay as they were
};

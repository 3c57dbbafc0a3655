#pragma once

#include "audio/effects/surround.h"
#include "effects/records/params.h"

// Places the channels of a sound, and sounds of other files, among speakers. Objects have no lists of speakers: the
// fields place their sound between two speakers, and aren't part of the text.
class MVEffectParamsSurround : public MVEffectParams {
public:
    using MVEffectParams::MVEffectParams;
    std::unique_ptr<MVEffectParams> Clone() const override { return std::make_unique<MVEffectParamsSurround>(*this); }

    struct Source : LSoundPlace {
        std::string fileName;  // empty: a channel of the sound itself
    };
    std::vector<LSpeaker> speakers;
    std::vector<Source> sources;
    // Between the plane of the sources and that of the speakers. It isn't part of the text, like paths of moving
    // sources.
    double distance = 0;

    void WriteText(std::string& text) const override;
    void ParseText(std::string_view text) override;  // lists missing in the text keep their content
};

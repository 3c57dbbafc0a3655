// Surround sound: places the channels of a sound in a plane, and mixes them for speakers in other places.
#pragma once

#include <vector>

#include "audio/core/effect.h"

struct LSpeaker {
    double x = 0, y = 0;
    double weight = 1;
    bool isLowFrequency = false;  // plays only the channels that are assigned to it
};

// The place of one channel of the sound.
struct LSoundPlace {
    double x = 0, y = 0;
    int speaker = -1;  // the only speaker that plays this channel; if negative, all speakers play it, near ones louder
    bool isHeard = true;

    // Moving channels follow these paths instead of x and y. The times run from 0 to `duration`, which is the end of
    // the sound. The values run from 0 to `grid`, which stand for the coordinates 1 and -1.
    struct PathPoint {
        int time, value;
    };
    bool isMoving = false;
    std::vector<PathPoint> xPath = {{0, 127}, {255, 127}}, yPath = {{0, 127}, {255, 127}};
    int duration = 0, grid = 0;
};

class LSoundSurroundEffect : public LSoundEffect {
public:
    // `places` has an element for each channel; channels without a place aren't heard. `distance` is the distance
    // between the plane of the channels and the plane of the speakers.
    LSoundSurroundEffect(std::vector<LSoundPlace> places, std::vector<LSpeaker> speakers, double distance = 0)
        : places_(std::move(places)), speakers_(std::move(speakers)), distance_(distance) {}

    LSoundSource Apply(const LSoundSource& input) const override;  // returns a source with one channel for each speaker

private:
    std::vector<LSoundPlace> places_;
    std::vector<LSpeaker> speakers_;
    double distance_;
};

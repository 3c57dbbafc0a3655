// Surround sound: mixes channels with places in a plane for speakers at other places.
#pragma once

#include <vector>

#include "audio/core/effect.h"

struct LSpeaker {
    double x = 0, y = 0;
    double weight = 1;
    bool isLowFrequency = false;  // gets only the channels that are assigned to it
};

// The place of one channel of the sound.
struct LSoundPlace {
    double x = 0, y = 0;
    int speaker = -1;  // plays this channel alone; below 0: all speakers play it, near ones louder
    bool isHeard = true;

    // A moving channel follows paths instead. Times go from 0 to `duration`, at the end of the sound; values from 0,
    // which lies at 1, to `grid`, at -1.
    struct PathPoint {
        int time, value;
    };
    bool isMoving = false;
    std::vector<PathPoint> xPath = {{0, 127}, {255, 127}}, yPath = {{0, 127}, {255, 127}};
    int duration = 0, grid = 0;
};

class LSoundSurroundEffect : public LSoundEffect {
public:
    // A place for each channel; channels without one aren't heard. `distance` lies between the plane of the sounds and
    // that of the speakers.
    LSoundSurroundEffect(std::vector<LSoundPlace> places, std::vector<LSpeaker> speakers, double distance = 0)
        : places_(std::move(places)), speakers_(std::move(speakers)), distance_(distance) {}

    LSoundSource Apply(const LSoundSource& input) const override;  // one channel for each speaker

private:
    std::vector<LSoundPlace> places_;
    std::vector<LSpeaker> speakers_;
    double distance_;
};

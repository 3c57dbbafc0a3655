// Plays MIDI events on the instruments of General MIDI, into memory. [any thread, one at a time]
//
//   const auto synthesizer = openSynthesizer(44100);
//   synthesizer->send(0x90, 60, 100);
//   synthesizer->render(left, right, 512);
#pragma once

#include <cstdint>
#include <memory>

namespace platform {

class Synthesizer {
public:
    virtual ~Synthesizer() = default;
    virtual void send(uint8_t status, uint8_t data1, uint8_t data2) = 0;  // an event of a channel
    virtual void render(float* left, float* right, int frames) = 0;       // full scale is 1
    virtual void reset() = 0;                                             // silent, and all controllers at their start
};

bool hasSynthesizer();                                   // false: FluidSynth or its sounds aren't installed
std::unique_ptr<Synthesizer> openSynthesizer(int rate);  // null: there is none

}  // namespace platform

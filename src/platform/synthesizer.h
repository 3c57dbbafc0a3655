// Plays MIDI events with the instruments of General MIDI, into memory. Callable from any thread, but only from one at a
// time.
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
    virtual void send(uint8_t status, uint8_t data1, uint8_t data2) = 0;  // an event of a MIDI channel
    virtual void render(float* left, float* right, int frames) = 0;       // full scale is 1
    virtual void reset() = 0;                                             // stops all notes and resets all controllers
};

bool hasSynthesizer();                                   // false if FluidSynth or its sounds aren't installed
std::unique_ptr<Synthesizer> openSynthesizer(int rate);  // null if there is no synthesizer

}  // namespace platform

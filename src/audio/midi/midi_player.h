// Plays MIDI files on a synthesizer with the instruments of General MIDI.
#pragma once

#include <optional>

#include "audio/core/source.h"
#include "audio/midi/midi_file.h"

bool HasMidiInstruments();  // false: the synthesizer or its sounds aren't installed

// In stereo, as long as the song's events. NoInput when there are no instruments. `soloTrack`: the only one that plays;
// one that doesn't exist changes nothing.
LSoundSource MakeMidiPlayer(const LMidiFile& song, int32_t sampleRate, std::optional<size_t> soloTrack = {});

// Plays MIDI files on a synthesizer with the instruments of General MIDI.
#pragma once

#include <optional>

#include "audio/core/source.h"
#include "audio/midi/midi_file.h"

bool HasMidiInstruments();  // false if the synthesizer or its sounds aren't installed

// Returns a stereo source that ends with the last event of the song. Its status is NoInput if no instruments are
// installed. With `soloTrack`, only this track is played; a track that doesn't exist is ignored.
LSoundSource MakeMidiPlayer(const LMidiFile& song, int32_t sampleRate, std::optional<size_t> soloTrack = {});

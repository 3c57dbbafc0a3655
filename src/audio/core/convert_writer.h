// Converts sound to the sample rate and the number of channels of a writer.
#pragma once

#include "audio/core/writer.h"

// Wraps the writer, so that it accepts sound with the given rate and number of channels. Converts mono to stereo, and
// stereo to one, four or six channels. For other combinations, `writer` becomes a null writer.
void ConvertSoundWriter(int32_t sampleRate, int channels, LSoundWriterRef& writer);

// Returns a writer that only counts frames, for sound that must be rendered but isn't needed.
LSoundWriterRef MakeCountingSoundWriter(int32_t sampleRate, int channels);

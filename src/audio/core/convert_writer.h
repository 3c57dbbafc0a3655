// Converts sound for a writer that takes another sample rate or number of channels.
#pragma once

#include "audio/core/writer.h"

// Makes the writer take that rate and those channels: mono and stereo into each other, stereo into four or six. For
// others it becomes a null writer.
void ConvertSoundWriter(int32_t sampleRate, int channels, LSoundWriterRef& writer);

// Counts the frames and drops them, for sound that must be rendered but isn't needed.
LSoundWriterRef MakeCountingSoundWriter(int32_t sampleRate, int channels);

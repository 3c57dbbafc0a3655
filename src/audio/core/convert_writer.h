// Stands in front of a writer that wants another rate or other channels than the sound comes in.
#pragma once

#include "audio/core/writer.h"

// Makes the writer take that rate and those channels: mono and stereo into each other, stereo into four or six. For
// others it becomes a null writer.
void ConvertSoundWriter(int32_t sampleRate, int channels, LSoundWriterRef& writer);

// Keeps only the number of frames, for sound that has to be made and isn't wanted.
LSoundWriterRef MakeCountingSoundWriter(int32_t sampleRate, int channels);

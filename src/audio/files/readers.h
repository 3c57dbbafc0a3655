// The readers of single file formats. Use OpenSoundFile (open.h), which knows which one a file needs.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/files/file.h"

LSoundSource OpenMp3Reader(const std::string& path);
LSoundSource OpenFlacReader(const std::string& path);     // UnknownEncoding when the file doesn't tell its length
LSoundSource OpenAiffReader(const std::string& path);     // also AIFF-C
LSoundSource OpenBigWaveReader(const std::string& path);  // WAVE with the highest byte of each number first
LSoundSource OpenAuReader(const std::string& path);
LSoundSource OpenGsmReader(const std::string& path);
LSoundSource OpenVocReader(const std::string& path);  // Creative Voice
LSoundSource OpenMohFile(const std::string& path);
LSoundSource OpenMidiSound(const std::string& path);  // NoInput when no instruments are installed

LSoundSource OpenDssReader(const std::string& path);  // ".ds2"; NoInput without the tables of dss.h

// For sound within other files: reads from the file's current position, at most `bytes`.
LSoundSource OpenMp3Data(LFile file, uint64_t bytes = UINT64_MAX);
LSoundSource OpenGsmWaveReader(LFile file, uint64_t bytes, int32_t sampleRate);  // as it stands in WAVE files
LSoundSource OpenImaAdpcmReader(LFile file, uint64_t bytes, int32_t sampleRate, int channels, size_t blockBytes);
LSoundSource OpenVoxReader(LFile file, int32_t sampleRate);

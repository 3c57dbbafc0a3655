// The readers of the individual file formats. Use OpenSoundFile (open.h), which chooses the right one.
#pragma once

#include <string>

#include "audio/core/source.h"
#include "corelib/files/file.h"

LSoundSource OpenMp3Reader(const std::string& path);
LSoundSource OpenFlacReader(const std::string& path);     // the status is UnknownEncoding if the header has no length
LSoundSource OpenAiffReader(const std::string& path);     // also AIFF-C
LSoundSource OpenBigWaveReader(const std::string& path);  // big-endian WAVE files
LSoundSource OpenAuReader(const std::string& path);
LSoundSource OpenGsmReader(const std::string& path);
LSoundSource OpenVocReader(const std::string& path);  // Creative Voice
LSoundSource OpenMohFile(const std::string& path);
LSoundSource OpenMidiSound(const std::string& path);  // the status is NoInput if no instruments are installed

LSoundSource OpenDssReader(const std::string& path);  // ".ds2"; the status is NoInput without the tables of dss.h

// These read sound inside other files: at most `bytes` from the file's current position.
LSoundSource OpenMp3Data(LFile file, uint64_t bytes = UINT64_MAX);
LSoundSource OpenGsmWaveReader(LFile file, uint64_t bytes, int32_t sampleRate);  // GSM as stored in WAVE files
LSoundSource OpenImaAdpcmReader(LFile file, uint64_t bytes, int32_t sampleRate, int channels, size_t blockBytes);
LSoundSource OpenVoxReader(LFile file, int32_t sampleRate);

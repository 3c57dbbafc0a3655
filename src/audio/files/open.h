// Opens a sound file of any format that we read ourselves. The formats are one table, in open.cpp.
#pragma once

#include <optional>
#include <string>

#include "audio/core/source.h"
#include "audio/files/headerless.h"

// UnknownEncoding for all other formats: another decoder may know them.
LSoundSource OpenSoundFile(const std::string& path);

// The kind of a file without a header, whose format the user has to name. Nothing for all others.
std::optional<LRawAudioKind> FindRawAudioKind(const std::string& path);

// Opens a sound file of any format that we read ourselves. The formats are one table, in open.cpp.
#pragma once

#include <optional>
#include <string>

#include "audio/core/source.h"
#include "audio/files/headerless.h"

// UnknownEncoding when it is none of them: another decoder may know it.
LSoundSource OpenSoundFile(const std::string& path);

// Of a file whose settings the user has to give; nothing for all others.
std::optional<LRawAudioKind> FindRawAudioKind(const std::string& path);

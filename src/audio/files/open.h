// Opens sound files of all formats that our own code can decode. The table of formats is in open.cpp.
#pragma once

#include <optional>
#include <string>

#include "audio/core/source.h"
#include "audio/files/headerless.h"

// The status is UnknownEncoding for all other formats, since another decoder may support them.
LSoundSource OpenSoundFile(const std::string& path);

// Returns the kind of a file without a header, for which the user has to specify the format. Returns nothing for all
// other files.
std::optional<LRawAudioKind> FindRawAudioKind(const std::string& path);

// Opens a sound file of any format that we read ourselves. The formats are one table, in open.cpp.
#pragma once

#include <string>

#include "audio/core/source.h"

// UnknownEncoding when it is none of them: another decoder may know it.
LSoundSource OpenSoundFile(const std::string& path);

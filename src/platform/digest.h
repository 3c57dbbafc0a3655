// Checksums that tell whether a file is the one that was meant. [any]
#pragma once

#include <string>

namespace platform {

std::string sha256OfFile(const std::string& path);  // as 64 digits, small letters; empty: it can't be read

}  // namespace platform

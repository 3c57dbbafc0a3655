// Checksums, for checking that a file has the expected content. Callable from any thread.
#pragma once

#include <string>

namespace platform {

// 64 hexadecimal digits in lower case; empty if the file can't be read.
std::string sha256OfFile(const std::string& path);

}  // namespace platform

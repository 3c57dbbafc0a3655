// Files of the stock sound library: a WAVE or MP3 file after a header, with every byte combined with a key.
// The key isn't a protection; it only prevents other programs from taking these files for normal sounds.
#pragma once

#include <string>

bool IsStockFile(const std::string& path);  // checks the first bytes of the sound

// If these fail, an existing file at `to` remains unchanged.
bool DecodeStockFile(const std::string& from, const std::string& to);
bool EncodeStockFile(const std::string& from, const std::string& to);

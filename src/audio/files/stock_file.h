// Files of the stock sound library: a WAVE or MP3 file behind a header, with every byte combined with a key. The key
// hides nothing; it keeps other programs from taking these for files of their own.
#pragma once

#include <string>

bool IsStockFile(const std::string& path);  // the header is right

// Each leaves what is at `to` alone unless it succeeds.
bool DecodeStockFile(const std::string& from, const std::string& to);
bool EncodeStockFile(const std::string& from, const std::string& to);

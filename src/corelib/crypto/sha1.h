// SHA-1 hashes, and signatures made with them. The results are 20 raw bytes.
#pragma once

#include <string>
#include <string_view>

std::string Sha1(std::string_view message);
std::string HmacSha1(std::string_view key, std::string_view message);

// SHA-1, and signatures made with it. The results are 20 raw bytes.
#pragma once

#include <string>
#include <string_view>

std::string Sha1(std::string_view message);
std::string HmacSha1(std::string_view key, std::string_view message);

// Bytes as text: enciphered settings, mail, request signatures, images inside drawings.
#pragma once

#include <string>
#include <string_view>

enum LBase64Flags { kBase64Lines = 0, kBase64NoFilling = 1, kBase64OneLine = 2 };

// In lines of 76 characters, each full one closed with CR LF, unless the flags say otherwise.
std::string Base64Encode(std::string_view bytes, int flags = kBase64Lines);

std::string Base64Decode(std::string_view text);  // skips everything that isn't base64

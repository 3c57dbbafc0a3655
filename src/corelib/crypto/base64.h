// Base64, which stores bytes as text: for encrypted settings, mail, request signatures and images in drawings.
#pragma once

#include <string>
#include <string_view>

enum LBase64Flags { kBase64Lines = 0, kBase64NoFilling = 1, kBase64OneLine = 2 };

// Unless the flags say otherwise, the result has lines of 76 characters, and each full line ends with CR LF.
std::string Base64Encode(std::string_view bytes, int flags = kBase64Lines);

std::string Base64Decode(std::string_view text);  // ignores all characters that don't belong to base64

// The names of the codecs of WAVE files, to tell the user which one is missing.
#pragma once

#include <string>
#include <string_view>

constexpr std::string_view kUnknownWaveCodec = "Microsoft Unknown Wave Format";

std::string GetWaveCodecName(const std::string& path);  // kUnknownWaveCodec also when it is no WAVE file

// The names of codecs in WAVE files, to tell the user which one is missing.
#pragma once

#include <string>
#include <string_view>

constexpr std::string_view kUnknownWaveCodec = "Microsoft Unknown Wave Format";

std::string GetWaveCodecName(const std::string& path);  // returns kUnknownWaveCodec also for other files than WAVE

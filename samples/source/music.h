// Music of the samples, made of plain waves.
#pragma once

#include <string>

constexpr int kMusicRate = 44100;
constexpr int kMusicSeconds = 8;  // it can be played in a circle

bool WriteDanceMusic(const std::string& path);  // an MP3 file

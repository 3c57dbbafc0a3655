// Films that say what they show: each picture carries its number as stripes, and each second begins with a click.
// The ffmpeg program makes files of them, in whatever form a test needs.
#pragma once

#include <string>

#include "imaging/core/image_buffer.h"

constexpr LSize kTestFilmSize = {176, 144};
constexpr int kTestFilmRate = 30;
constexpr int kTestFilmPictures = 300;
constexpr int kTestSoundRate = 44100;

// The path of such a film, made once for all tests. The options name codecs and the like.
const std::string& TestFilm(const std::string& fileName, const std::string& options = "");

// What ffprobe says of any film: ProbeFilm(path, "stream=width,height", "-select_streams v") gives "640,360\n".
std::string ProbeFilm(const std::string& path, const std::string& entries, const std::string& options = "");

int NumberInPicture(const LImageBuffer& image);

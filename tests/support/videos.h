// Videos that say what they show: each picture carries its number as stripes, and each second begins with a click.
// The ffmpeg program makes files of them, in whatever form a test needs.
#pragma once

#include <string>

#include "imaging/core/image_buffer.h"

constexpr LSize kTestVideoSize = {176, 144};
constexpr int kTestVideoRate = 30;
constexpr int kTestVideoPictures = 300;
constexpr int kTestSoundRate = 44100;

// The path of such a video, made once for all tests. The options name codecs and the like.
const std::string& TestVideo(const std::string& fileName, const std::string& options = "");

// What ffprobe says of any video: ProbeVideo(path, "stream=width,height", "-select_streams v") gives "640,360\n".
std::string ProbeVideo(const std::string& path, const std::string& entries, const std::string& options = "");

int NumberInPicture(const LImageBuffer& image);

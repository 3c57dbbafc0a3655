// Videos whose frames tell their numbers as stripes, and whose seconds begin with a click. The ffmpeg program writes
// them in any format.
#pragma once

#include <string>

#include "imaging/core/image_buffer.h"

constexpr LSize kTestVideoSize = {176, 144};
constexpr int kTestVideoRate = 30;
constexpr int kTestVideoFrames = 300;
constexpr int kTestSoundRate = 44100;

// Returns the path of such a video, which is made once for all tests. `options` are arguments of ffmpeg, such as the
// codecs.
const std::string& TestVideo(const std::string& fileName, const std::string& options = "");

// Returns what ffprobe reports: ProbeVideo(path, "stream=width,height", "-select_streams v") gives "640,360\n".
std::string ProbeVideo(const std::string& path, const std::string& entries, const std::string& options = "");

int NumberInFrame(const LImageBuffer& image);

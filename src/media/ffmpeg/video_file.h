// Creates a video file with FFmpeg. The file has two writers, one for video and one for sound.
#pragma once

#include "media/export.h"
#include "media/output/video_plan.h"

struct LVideoFile {
    LVideoWriterRef video;  // its Finish completes the file, so call it after the Finish of `sound`
    LSoundWriterRef sound;  // a null writer if the plan has no sound
};

// After an error, the status of the video writer tells the reason. Both writers must be used on the same thread.
LVideoFile CreateVideoFile(const std::string& path, const LVideoPlan& plan);

bool HasEncoder(const std::string& name);

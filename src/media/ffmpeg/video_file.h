// A video file that FFmpeg writes, and the two writers that fill it.
#pragma once

#include "media/export.h"
#include "media/video_plan.h"

struct LVideoFile {
    LVideoWriterRef video;  // finishes the file, too: call its Finish after the sound's
    LSoundWriterRef sound;  // a failed one when the plan has no sound
};

// After a failure, see the video writer's status. Both writers must be used on one thread.
LVideoFile CreateVideoFile(const std::string& path, const LVideoPlan& plan);

bool HasEncoder(const std::string& name);

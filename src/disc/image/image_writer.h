// Sends a planned image to a file or a disc, and compares a disc with it.
#pragma once

#include "corelib/files/file.h"
#include "disc/image/block_sink.h"
#include "disc/image/plan.h"

// The first error ends a pass that writes. One that compares goes on with the next file: the status has the first
// fault's code, and all of them as details. A source that is gone or has changed is such a fault in both.
LBurnStatus WriteDiscImage(LTaskContext& task, const LDiscImagePlan& plan, LBlockSink& sink, bool compares);

// An image that is already there, filled up to whole blocks.
LBurnStatus WriteImageFile(LTaskContext& task, LFile& image, LBlockSink& sink, bool compares);

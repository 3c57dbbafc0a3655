// Sends a planned image to a file or a disc, and compares a disc with it.
#pragma once

#include "corelib/files/file.h"
#include "disc/image/block_sink.h"
#include "disc/image/plan.h"

// Writing ends at the first error. Comparing goes on with the next file: the status has the code of the first error,
// and all errors as details. It is an error in both cases if a source file is missing or has changed.
LBurnStatus WriteDiscImage(LTaskContext& task, const LDiscImagePlan& plan, LBlockSink& sink, bool compares);

// Writes an existing image file, filled up to whole blocks.
LBurnStatus WriteImageFile(LTaskContext& task, LFile& image, LBlockSink& sink, bool compares);

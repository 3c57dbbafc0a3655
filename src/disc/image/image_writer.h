// Writes a planned image to a file or a disc, and compares a disc with the image.
#pragma once

#include "corelib/files/file.h"
#include "disc/image/block_sink.h"
#include "disc/image/plan.h"

// Writing stops at the first error. Comparing continues with the next file; the status then has the code of the first
// error, and all errors in `details`. Missing and changed source files are errors in both cases.
LBurnStatus WriteDiscImage(LTaskContext& task, const LDiscImagePlan& plan, LBlockSink& sink, bool compares);

// Writes an existing image file. The last block is filled with zeros.
LBurnStatus WriteImageFile(LTaskContext& task, LFile& image, LBlockSink& sink, bool compares);

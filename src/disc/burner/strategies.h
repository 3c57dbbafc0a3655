// Writes the image to a disc. For each kind of disc, this needs different commands before and after the image.
#pragma once

#include "disc/burner/mmc.h"
#include "disc/image/image_thread.h"

LBurnStatus WriteToDisc(LTaskContext& task, LDiscDrive& drive, const LDiscDriveCaps& caps, LDataDiscThread& image);

// How the image is written to each kind of disc: the commands before it, and those that close the disc.
#pragma once

#include "disc/burner/mmc.h"
#include "disc/image/image_thread.h"

LBurnStatus WriteToDisc(LTaskContext& task, LDiscDrive& drive, const LDiscDriveCaps& caps, LDataDiscThread& image);

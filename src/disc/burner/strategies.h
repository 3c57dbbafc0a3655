// How the image gets on each kind of disc: what is asked of the drive before, and how the disc is closed.
#pragma once

#include "disc/burner/mmc.h"
#include "disc/image/image_thread.h"

LBurnStatus WriteToDisc(LTaskContext& task, LDiscDrive& drive, const LDiscDriveCaps& caps, LDataDiscThread& image);

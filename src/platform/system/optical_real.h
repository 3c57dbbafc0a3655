// The drives of this machine, behind opticalDrives() and openDrive().
#pragma once

#include "platform/optical.h"

namespace platform {

std::vector<DriveName> realDrives();
std::unique_ptr<OpticalDrive> openRealDrive(int number);

}  // namespace platform

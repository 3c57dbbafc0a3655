// The real drives. opticalDrives() and openDrive() use them unless a test has replaced them.
#pragma once

#include "platform/optical.h"

namespace platform {

std::vector<DriveName> realDrives();
std::unique_ptr<OpticalDrive> openRealDrive(int number);

}  // namespace platform

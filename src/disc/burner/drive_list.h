// Lists the drives of this computer, what they can write, and the discs in them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "corelib/threads/task_context.h"
#include "disc/burner/media.h"

struct LDiscDriveRecord {
    int number = 0;  // the number for LDiscDrive::Open
    std::string vendor, product;
    LDiscDriveCaps caps;
    LMediaKind media = LMediaKind::None;
    bool isBlank = false;
    uint32_t freeSectors = 0;
};

// Returns at most eight drives, in order of their numbers.
std::vector<LDiscDriveRecord> ScanDrives(LTaskContext& task);

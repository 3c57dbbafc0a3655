// The drives of this machine: what they can write, and which disc is in them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "corelib/threads/task_context.h"
#include "disc/burner/media.h"

struct LDiscDriveRecord {
    int number = 0;  // by which it is opened
    std::string vendor, product;
    LDiscDriveCaps caps;
    LMediaKind media = LMediaKind::None;
    bool isBlank = false;
    uint32_t freeSectors = 0;
};

std::vector<LDiscDriveRecord> ScanDrives(LTaskContext& task);  // eight at most, by number

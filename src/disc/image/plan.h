// Plans the whole image of a disc before anything is written: what is stored in which sectors.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "corelib/threads/task_context.h"
#include "disc/image/burn_status.h"
#include "disc/image/disc_types.h"
#include "disc/image/volume_tree.h"

struct LDiscImagePlan {
    std::string head;                   // up to the first file
    std::vector<LDiscFilePlace> files;  // one after the other
    std::string tail;                   // from the last file to the end
    uint32_t tailSector = 0, sectors = 0;
};

struct LDiscPlanOptions {
    uint32_t sectorsPerBlock = 16;  // the image is a multiple of it
    std::string bootImage = {};     // starts a computer from the disc
};

// The plan keeps pointers into the compilation, which must not change while the plan is used.
LBurnCode PlanDiscImage(LTaskContext& task, const LDiscCompilation& disc, LDiscType type,
                        const LDiscPlanOptions& options, LDiscImagePlan& plan);

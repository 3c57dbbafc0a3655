// Plans the image of a disc before anything is written: determines the content of each sector.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "corelib/threads/task_context.h"
#include "disc/image/burn_status.h"
#include "disc/image/disc_types.h"
#include "disc/image/volume_tree.h"

struct LDiscImagePlan {
    std::string head;                   // the content before the first file
    std::vector<LDiscFilePlace> files;  // in the order of their sectors
    std::string tail;                   // the content after the last file
    uint32_t tailSector = 0, sectors = 0;
};

struct LDiscPlanOptions {
    static constexpr size_t kMaxBootImage = size_t{0xFFFF} * 512;  // the disc holds its size as a 16-bit number

    uint32_t sectorsPerBlock = 16;  // the size of the image is a multiple of this
    std::string bootImage = {};     // the content of an image from which computers can start
};

// `plan` keeps pointers into `disc`, which must not change while the plan is used.
LBurnCode PlanDiscImage(LTaskContext& task, const LDiscCompilation& disc, LDiscType type,
                        const LDiscPlanOptions& options, LDiscImagePlan& plan);

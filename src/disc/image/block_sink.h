// Where the image of a disc goes, sector by sector: into a file, onto a disc, or into memory for tests.
#pragma once

#include <cstdint>

#include "corelib/threads/task_context.h"
#include "disc/image/burn_status.h"

class LBlockSink {
public:
    virtual ~LBlockSink() = default;

    virtual uint32_t SectorsPerWrite() const = 0;  // at once, at most

    virtual LBurnStatus WriteBlocks(LTaskContext& task, uint32_t sector, const void* data, uint32_t sectors) = 0;
    virtual LBurnStatus ReadBlocks(LTaskContext& task, uint32_t sector, void* data, uint32_t sectors) = 0;
    virtual void CloseTray() {}
    virtual LBurnStatus Finish(LTaskContext& task) = 0;  // after the last sector: all of it is there, or an error
};

// A destination for the sectors of a disc image: a file, a disc, or memory in tests.
#pragma once

#include <cstdint>

#include "corelib/threads/task_context.h"
#include "disc/image/burn_status.h"

class LBlockSink {
public:
    virtual ~LBlockSink() = default;

    virtual uint32_t SectorsPerWrite() const = 0;  // the most sectors that one call can write

    virtual LBurnStatus WriteBlocks(LTaskContext& task, uint32_t sector, const void* data, uint32_t sectors) = 0;
    virtual LBurnStatus ReadBlocks(LTaskContext& task, uint32_t sector, void* data, uint32_t sectors) = 0;
    virtual void CloseTray() {}
    // Call it after the last sector; reports an error if the image is incomplete.
    virtual LBurnStatus Finish(LTaskContext& task) = 0;
};

#pragma once

#include "corelib/threads/task_context.h"

// A part of an operation. Its progress fills a part of the whole, and it uses the same status lines.
class LShareTaskContext : public LQuietTaskContext {
public:
    LShareTaskContext(LTaskContext& inner, double offset, double scale)
        : LQuietTaskContext(inner), offset_(offset), scale_(scale) {}

    void SetProgress(double fraction) override { inner_.SetProgress(offset_ + fraction * scale_); }

private:
    double offset_, scale_;
};

// The image of a disc. It is planned on a separate thread while the drive is prepared, then written, and compared with
// the disc.
//
//   LDataDiscThread image(disc, LDiscType::JolietDvd, {});
//   image.Start();
//   ...
//   LBurnStatus status = image.Wait(task);
//   if (status.IsDone()) status = image.Write(task, sink, false);
#pragma once

#include "corelib/threads/thread.h"
#include "disc/image/image_writer.h"

class LDataDiscThread {
public:
    LDataDiscThread(const LDiscCompilation& disc, LDiscType type, LDiscPlanOptions options)
        : disc_(disc), type_(type), options_(std::move(options)) {}

    bool Start();  // false if the thread can't be started
    LBurnStatus Wait(LTaskContext& task);
    uint32_t Sectors() const { return plan_.sectors; }  // known after Wait
    const LDiscTypeInfo& GetInfo() const { return GetDiscTypeInfo(type_); }
    LBurnStatus Write(LTaskContext& task, LBlockSink& sink, bool compares);

private:
    const LDiscCompilation& disc_;
    const LDiscType type_;
    const LDiscPlanOptions options_;
    LDiscImagePlan plan_;
    LBurnCode planned_ = LBurnCode::CannotMakeFileSystem;
    LThread thread_;
};

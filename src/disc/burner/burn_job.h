// Writes a compilation to the disc in the chosen drive, or into an image file.
//
//   LDiscBurnJob job(disc, LDiscType::JolietDvd, "/home/anna/video.iso");
//   if (job.Run(task) == LResult::Failed) ShowError(window, job.GetErrorText());
#pragma once

#include <string>

#include "corelib/threads/task_context.h"
#include "disc/burner/drive_options.h"
#include "disc/burner/mmc.h"
#include "disc/image/image_thread.h"

class LDiscBurnJob {
public:
    // Without `imagePath`, writes to a disc.
    LDiscBurnJob(const LDiscCompilation& disc, LDiscType type, std::string imagePath = {});

    void SetDrive(int drive) { options_.drive = drive; }  // by default, the drive from the stored options is used
    LResult Run(LTaskContext& task);

    const LBurnStatus& GetStatus() const { return status_; }
    std::string GetErrorText() const;

private:
    void ShowStep(LTaskContext& task) const;
    LBurnStatus Refuse(LBurnCode code, const std::string& reason);
    bool ReadBootImage(std::string& bytes) const;
    LBurnStatus WaitForPlan(LTaskContext& task, LDataDiscThread& image) const;
    LBurnStatus WriteImage(LTaskContext& task, LDiscPlanOptions plan);

    LBurnStatus WriteDisc(LTaskContext& task, LDiscPlanOptions plan);
    LBurnStatus CheckDriveAndMedia(LTaskContext& task, LDiscDrive& drive, LDiscDriveCaps& caps);
    LBurnStatus PrepareMedia(LTaskContext& task, LDiscDrive& drive, const LDiscDriveCaps& caps, LDiscInfo& info);
    LBurnStatus CheckRoom(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info, uint32_t sectors);
    LBurnStatus Verify(LTaskContext& task, LDiscDrive& drive, LDataDiscThread& image) const;

    const LDiscCompilation& disc_;
    LDiscType type_;
    const std::string imagePath_;
    LDiscDriveOptions options_;
    LBurnStatus status_;
    std::string refusal_;  // tells more than the text for its code
};

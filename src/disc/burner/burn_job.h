// Writes a compilation on the disc in the chosen drive, or as an image file.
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
    LDiscBurnJob(const LDiscCompilation& disc, LDiscType type, std::string imagePath = {});  // "": on a disc

    void SetDrive(int drive) { options_.drive = drive; }  // else it is the remembered one
    LResult Run(LTaskContext& task);

    const LBurnStatus& GetStatus() const { return status_; }
    std::string GetErrorText() const;  // "" when the user has been told already

private:
    void ShowStep(LTaskContext& task) const;
    LBurnStatus Refuse(LTaskContext& task, LBurnCode code, const std::string& message);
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
    bool isTold_ = false;
};

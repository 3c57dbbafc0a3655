// Writes a compilation on the disc in the chosen drive, or as an image file.
//
//   LDiscBurnJob job(disc, LDiscType::JolietDvd, "/home/anna/film.iso");
//   if (job.Run(task) == LResult::Failed) ShowError(window, job.GetErrorText());
#pragma once

#include <string>

#include "corelib/threads/task_context.h"
#include "disc/burner/drive_options.h"
#include "disc/image/burn_status.h"
#include "disc/image/compilation.h"
#include "disc/image/disc_types.h"

class LDiscDrive;
class LDataDiscThread;

class LDiscBurnJob {
public:
    LDiscBurnJob(const LDiscCompilation& disc, LDiscType type, std::string imagePath = {});

    LResult Run(LTaskContext& task);

    const LBurnStatus& GetStatus() const { return status_; }
    std::string GetErrorText() const;  // "" when the user has been told already

private:
    LResult Refuse(LTaskContext& task, const std::string& message);
    LResult Finish(LBurnStatus status);
    LResult WriteImage(LTaskContext& task, LDataDiscThread& image);

    const LDiscCompilation& disc_;
    LDiscType type_;
    const std::string imagePath_;
    LDiscDriveOptions options_;
    LBurnStatus status_;
    bool isTold_ = false;
};

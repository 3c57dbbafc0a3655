/*
 * Runs authoring, burning or both, as the mode says; burning needs a status that is done, and the
 * empty status counts as that, so Burn mode gets there without authoring.
 */
#include "disc/authoring/project.h"

#include "disc/burner/burn_job.h"

LResult LDiscAuthoringProject::Run(LTaskContext& task) {
    status = {};
    error.clear();
    if (mode != Mode::Burn) {
        status = Author(task);
        if (status.Result() == LResult::Failed && error.empty()) error = BurnErrorText(status.code);
    }
    if (status.IsDone() && mode != Mode::Author) {
        LDiscBurnJob job(compilation, type_, imagePath);
        job.SetDrive(drive);
        if (job.Run(task) == LResult::Failed) error = job.GetErrorText();
        status = job.GetStatus();
    }
    return status.Result();
}

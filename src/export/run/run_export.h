// Runs an export with a progress dialog, then uploads or burns the video.
#pragma once

#include "dialogs/wait_dialog.h"
#include "export/run/services.h"

LResult RunExportWithProgress(LWindow* owner, MVExportJob& job, const MVExportServices& services);

LWaitOptions DescribeExportStep(const char* title = "Создание фильма...");  // for the progress dialog

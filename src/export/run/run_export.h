// Runs an export with a progress dialog, then uploads or burns the video.
#pragma once

#include "export/run/services.h"

LResult RunExportWithProgress(LWindow* owner, MVExportJob& job, const MVExportServices& services);

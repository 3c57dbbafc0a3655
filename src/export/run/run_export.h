// An export as the user sees it: a dialog that shows how far the film is, then what becomes of it.
#pragma once

#include "export/run/services.h"

LResult RunExportWithProgress(LWindow* owner, MVExportJob& job, const MVExportServices& services);

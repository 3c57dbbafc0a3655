// The export wizard: the destination of the video, and its encoding.
#pragma once

#include "export/pages/export_page.h"
#include "export/run/services.h"

// False: cancelled. It begins with the destination, or goes directly to the settings of a given one.
bool RunExportWizard(LWindow* owner, const MVExportContext& context, const MVExportServices& services,
                     bool asksForDestination);

// The export wizard: the destination of the video, and its encoding.
#pragma once

#include "export/pages/export_page.h"
#include "export/run/services.h"

// False if the user has cancelled. Without `asksForDestination`, the wizard begins with the settings of the destination
// that is already chosen.
bool RunExportWizard(LWindow* owner, const MVExportContext& context, const MVExportServices& services,
                     bool asksForDestination);

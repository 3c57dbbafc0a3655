// The wizard in which the user sets up an export: where the film goes, and how it is encoded.
#pragma once

#include "export/pages/export_page.h"
#include "export/run/services.h"

// False: the user has cancelled. Asks for the destination first, or only for the settings of the one that is chosen.
bool RunExportWizard(LWindow* owner, const MVExportContext& context, const MVExportServices& services,
                     bool asksForDestination);

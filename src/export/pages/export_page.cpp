#include "export/pages/export_page.h"

bool LExportPage::IsPageEnabled() {
    const MVDestinationInfo* const info = FindDestination(context_.settings.destination);
    return info && info->step == step_;
}

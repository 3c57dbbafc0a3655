/*
 * Enables a wizard page only for destinations that use its step, and formats sizes for display.
 */
#include "export/pages/export_page.h"

#include "corelib/text/format.h"

bool LExportWizardPage::IsPageEnabled() {
    const MVDestinationInfo* const info = FindDestination(context_.settings.destination);
    return info && info->step == step_;
}

std::string DescribeVideoSize(double megabytes) {
    // Exactly 1024 still gives "1024.00MB"; 2048 gives "2.00GB".
    return megabytes > 1024 ? FormatString("%.2fGB", megabytes / 1024) : FormatString("%.2fMB", megabytes);
}

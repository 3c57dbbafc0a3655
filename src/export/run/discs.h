// Exports to discs or disc images.
#pragma once

#include <functional>
#include <memory>

#include "export/run/services.h"

using MVMakeDiscPage = std::function<std::unique_ptr<LExportWizardPage>(const MVExportContext& context)>;

std::shared_ptr<MVDiscService> MakeDiscService(MVMakeDiscPage makePage);

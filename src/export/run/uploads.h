// Uploads finished videos to web services and cloud storages.
//
//   services.uploads = MakeUploadService(
//       [](const MVExportContext& context) { return std::make_unique<LUploadExportPage>(context); });
#pragma once

#include <functional>
#include <memory>

#include "export/run/services.h"
#include "net/http/client.h"

using MVMakeUploadPage = std::function<std::unique_ptr<LExportWizardPage>(const MVExportContext& context)>;
std::shared_ptr<MVUploadService> MakeUploadService(MVMakeUploadPage makePage, const LHttpClient& web = {});

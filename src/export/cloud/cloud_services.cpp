#include "export/cloud/cloud_services.h"

#include <algorithm>
#include <cassert>

#include "net/cloud/dropbox.h"
#include "net/cloud/google_drive.h"
#include "net/cloud/one_drive.h"

namespace {

template <class Client>
std::unique_ptr<LCloudStorage> Make(const LHttpClient& web) {
    return std::make_unique<Client>(web);
}

constexpr MVCloudService kServices[] = {
    {MVDestination::Dropbox, "Dropbox", "Связать с Dropbox...", "/", "upload_dropbox", &MVExportSettings::dropbox,
     Make<LDropboxStorage>},
    {MVDestination::GoogleDrive, "Google Диск", "Связать с Google Drive...", "/Morvane", "upload_googledrive",
     &MVExportSettings::googleDrive, Make<LGoogleDriveStorage>},
    {MVDestination::OneDrive, "Microsoft OneDrive", "Связать с Microsoft OneDrive...", "/Morvane", "upload_onedrive",
     &MVExportSettings::oneDrive, Make<LOneDriveStorage>},
};

}  // namespace

const MVCloudService& GetCloudService(MVDestination destination) {
    const auto* const found = std::ranges::find(kServices, destination, &MVCloudService::destination);
    assert(found != std::end(kServices));
    return *found;
}

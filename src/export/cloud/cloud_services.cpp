/*
 * Ties each supported export destination to its texts, video folder, settings and client factory
 * in one constant table, which GetCloudService searches.
 */
#include "export/cloud/cloud_services.h"

#include <algorithm>
#include <cassert>

namespace {

constexpr MVCloudService kServices[] = {
    {MVDestination::Dropbox, "Dropbox", "Связать с Dropbox...", "/", "upload_dropbox", &MVExportSettings::dropbox,
     [](const LHttpClient& web) { return MakeDropboxStorage(web); }},
    {MVDestination::GoogleDrive, "Google Диск", "Связать с Google Drive...", "/Morvane", "upload_googledrive",
     &MVExportSettings::googleDrive, MakeGoogleDriveStorage},
    {MVDestination::OneDrive, "Microsoft OneDrive", "Связать с Microsoft OneDrive...", "/Morvane", "upload_onedrive",
     &MVExportSettings::oneDrive, MakeOneDriveStorage},
};

}  // namespace

// The destination must have a row in kServices; only the assert checks it. The reference stays
// valid while the program runs, so callers may keep it.
const MVCloudService& GetCloudService(MVDestination destination) {
    const auto* const found = std::ranges::find(kServices, destination, &MVCloudService::destination);
    assert(found != std::end(kServices));
    return *found;
}

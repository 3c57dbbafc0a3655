// The cloud storages that the program supports.
//
//   const MVCloudService& service = GetCloudService(MVDestination::Dropbox);
//   const std::unique_ptr<LCloudStorage> cloud = service.makeClient({});
#pragma once

#include <memory>

#include "export/settings/export_settings.h"
#include "net/cloud/storage.h"

struct MVCloudService {
    MVDestination destination;
    const char* name;
    const char* linkTitle;    // of the sign-in button
    const char* videoFolder;  // the folder for exported videos
    const char* helpTopic;    // about exporting videos
    MVExportSettings::Cloud MVExportSettings::*settings;
    std::unique_ptr<LCloudStorage> (*makeClient)(const LHttpClient& web);
};

const MVCloudService& GetCloudService(MVDestination destination);  // must be a cloud storage

// Interfaces for burning discs and for uploads. The program passes their implementations at its start; destinations
// without one aren't offered.
#pragma once

#include <memory>

#include "export/pages/export_page.h"
#include "export/run/export_job.h"

class MVUploadService {
public:
    virtual ~MVUploadService() = default;

    virtual bool Serves(MVDestination destination) const = 0;
    // One page serves all destinations.
    virtual std::unique_ptr<LExportWizardPage> MakePage(const MVExportContext& context) = 0;

    // Called before the video is made. False if the account doesn't accept the video; job.error then has the reason.
    virtual bool CanUpload(LTaskContext& task, MVExportJob& job) = 0;
    virtual LResult Upload(LTaskContext& task, MVExportJob& job) = 0;  // uploads the file job.path
};

class MVDiscService {
public:
    virtual ~MVDiscService() = default;

    virtual bool Serves(MVDestination destination) const = 0;
    virtual std::unique_ptr<LExportWizardPage> MakePage(const MVExportContext& context) = 0;
    virtual LResult WriteDisc(LWindow* owner, MVExportJob& job) = 0;  // makes the video and writes all copies
};

struct MVExportServices {
    std::shared_ptr<MVUploadService> uploads;
    std::shared_ptr<MVDiscService> discs;

    bool Serve(const MVDestinationInfo& destination) const {
        switch (destination.step) {
            case MVExportStep::Disc: return discs && discs->Serves(destination.destination);
            case MVExportStep::Upload: return uploads && uploads->Serves(destination.destination);
            default: return true;
        }
    }
};

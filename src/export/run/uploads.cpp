/*
 * Turns the upload step of an export into calls to the functions of each web service. A finished
 * video enters through Upload, which picks the service by the destination in the job's settings;
 * the service reads the file at job.path and gets job.link to fill in. CanUpload is a separate
 * check that belongs before the video is made. All requests go through one HTTP client that the
 * object holds. Sign-ins differ: Flickr and the cloud storages are connected here, while Vimeo
 * must be signed in already.
 */
#include "export/run/uploads.h"

#include <utility>

#include "corelib/files/path.h"
#include "export/cloud/cloud_services.h"
#include "net/upload/flickr.h"
#include "net/upload/vimeo.h"
#include "net/upload/youtube.h"

namespace {

class UploadService : public MVUploadService {
public:
    UploadService(MVMakeUploadPage makePage, const LHttpClient& web) : makePage_(std::move(makePage)), web_(web) {}

    // Answers from the table of destinations, so a new row with the Upload step is accepted at
    // once. It also needs a case in Upload, which otherwise returns Failed when the video is
    // already made.
    bool Serves(MVDestination destination) const override {
        const MVDestinationInfo* const info = FindDestination(destination);
        return info && info->step == MVExportStep::Upload;
    }

    std::unique_ptr<LExportWizardPage> MakePage(const MVExportContext& context) override { return makePage_(context); }

    bool CanUpload(LTaskContext& task, MVExportJob& job) override {
        // Only YouTube is asked; for the others the left side is already true and no request is
        // made. Anything but Done, a cancelled check included, counts as a refusal.
        return job.settings.destination != MVDestination::YouTube ||
               YouTubeCheckChannel(task, web_, job.error) == LResult::Done;
    }

    LResult Upload(LTaskContext& task, MVExportJob& job) override {
        const MVExportSettings& settings = job.settings;
        switch (settings.destination) {
            case MVDestination::YouTube: return UploadToYouTube(task, job);
            case MVDestination::Flickr: return UploadToFlickr(task, job);
            case MVDestination::Vimeo: return UploadToVimeo(task, job);
            case MVDestination::Dropbox:
            case MVDestination::GoogleDrive:
            case MVDestination::OneDrive: return UploadToCloud(task, job);
            default: return LResult::Failed;
        }
    }

private:
    LResult UploadToYouTube(LTaskContext& task, MVExportJob& job) const {
        const MVExportSettings::YouTube& video = job.settings.youtube;
        return YouTubeUploadVideo(task, web_,
                                  {.path = job.path,
                                   .title = video.title,
                                   .description = video.description,
                                   .categoryId = video.category,
                                   .tags = video.keywords,
                                   .privacy = static_cast<YouTubePrivacy>(video.privacy)},
                                  job.link);
    }

    LResult UploadToFlickr(LTaskContext& task, MVExportJob& job) const {
        MVExportSettings::Flickr& video = job.settings.flickr;
        // A working copy of the stored account. Authorize fills it in, and the comparison after
        // the upload shows whether the settings are out of date.
        LFlickrAuth account{video.token, video.tokenSecret, video.userId};
        LResult result = account.IsSignedIn() ? LResult::Done : account.Authorize(task, web_);
        if (result == LResult::Done) {
            result = FlickrUpload(task, web_, account,
                                  {.path = job.path,
                                   .title = video.title,
                                   .description = video.description,
                                   .tags = video.tags,
                                   .safety = video.safety,
                                   .isPublic = video.isPublic,
                                   .forFriends = video.forFriends,
                                   .forFamily = video.forFamily,
                                   .hidden = video.hidden},
                                  job.link);
        }
        // Reached after a failed or cancelled upload too, so a fresh sign-in isn't lost with it.
        if (account.token != video.token) {  // the sign-in has changed: store it for the next export
            video.token = account.token;
            video.tokenSecret = account.tokenSecret;
            video.userId = account.userId;
            job.settings.SaveRemembered();
        }
        return result;
    }

    LResult UploadToVimeo(LTaskContext& task, MVExportJob& job) const {
        if (!IsSignedInToVimeo()) {
            task.SetStatus("Пользователь не авторизован на Vimeo");
            return LResult::Failed;
        }
        const MVExportSettings::Vimeo& video = job.settings.vimeo;
        return VimeoUploadFile(task, web_,
                               {.path = job.path,
                                .title = video.title,
                                .description = video.description,
                                .privacy = static_cast<VimeoPrivacy>(video.privacy),
                                .password = video.password},
                               job.link);
    }

    // The page has checked that no other file has this name; an existing one is from an earlier try.
    LResult UploadToCloud(LTaskContext& task, MVExportJob& job) const {
        const MVCloudService& service = GetCloudService(job.settings.destination);
        // service.settings is a pointer to a member that selects the part of the settings for this
        // storage, so one method serves all three. The title becomes the file name as it stands.
        const std::string remote = JoinPath(service.videoFolder, (job.settings.*service.settings).title);
        const std::unique_ptr<LCloudStorage> cloud = service.makeClient(web_);
        LResult result = ConnectCloud(task, *cloud);
        if (result == LResult::Done) {
            result = cloud->UploadFile(task, remote, job.path, {.overwrites = true, .link = &job.link});
        }
        // A cancelled upload leaves the status alone, and a failed one replaces it only if the
        // storage has a reason to give.
        if (result == LResult::Failed && !cloud->LastError().empty()) task.SetStatus(cloud->LastError());
        return result;
    }

    const MVMakeUploadPage makePage_;
    // Held by value, so the default argument of MakeUploadService, a temporary, may end with the
    // call.
    const LHttpClient web_;
};

}  // namespace

std::shared_ptr<MVUploadService> MakeUploadService(MVMakeUploadPage makePage, const LHttpClient& web) {
    return std::make_shared<UploadService>(std::move(makePage), web);
}

// Notices when a media file vanishes while a composition is exported: the video would go on without it.
//
//   MVMediaWatch media(composition);  // before the user chooses the settings
//   video = media.Watch(video);       // fails soon after a file has vanished
//   ...
//   if (const std::string loss = media.DescribeLoss(); !loss.empty()) ...
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>

#include "media/source.h"
#include "model/composition.h"

class MVMediaWatch {
public:
    MVMediaWatch() = default;
    // Files that are missing already may stay out of the video, since the user has been told.
    explicit MVMediaWatch(const MVSourceComposition& composition);

    void FilesChanged();  // call it after changed files were read; those that are gone still count as lost

    LMediaSourceRef Watch(LMediaSourceRef video) const;
    bool AreFilesThere() const { return files_->AreThere(); }  // looks at them now; for work without a video
    // Names the first file that was missed, for the user; "" if there was none. Ask when the video isn't being read.
    std::string DescribeLoss() const;

private:
    struct Files {
        void Add(const MVSourceComposition& composition);
        bool AreThere();

        std::set<const MVSourceComposition*> compositions;
        std::map<std::string, int64_t> sizes;
        std::string lost;
    };
    class Video;

    std::shared_ptr<Files> files_ = std::make_shared<Files>();
};

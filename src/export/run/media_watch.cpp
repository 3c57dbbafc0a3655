/*
 * Remembers the size of each media file that a composition uses, and makes its video fail when one
 * of them vanishes or shrinks. The filter around the video and the MVMediaWatch that made it share
 * one Files object: the filter records the lost file there while frames are read, and DescribeLoss
 * reads it afterwards. No lock guards it, so the two must not happen at the same time.
 */
#include "export/run/media_watch.h"

#include <chrono>
#include <filesystem>

#include "corelib/text/format.h"

namespace {

constexpr int64_t kLastPart = 1000;  // milliseconds

// -1 if the file can't be reached.
int64_t GetFileSize(const std::string& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    return error ? -1 : static_cast<int64_t>(size);
}

}  // namespace

// The set lets a composition that is used several times be searched once, and would also end a
// circular nesting.
void MVMediaWatch::Files::Add(const MVSourceComposition& composition) {
    if (!compositions.insert(&composition).second) return;
    for (const MVObject& object : composition.Objects()) {
        const MVProjectItem* const source = object.GetSource();
        if (const auto* const inner = dynamic_cast<const MVSourceComposition*>(source)) {
            Add(*inner);
        } else if (const auto* const media = dynamic_cast<const MVMediaSource*>(source)) {
            const int64_t size = GetFileSize(media->path);
            // Files that can't be reached now are left out, so they don't count as lost later.
            if (size >= 0) sizes.emplace(media->path, size);
        }
    }
}

void MVMediaWatch::FilesChanged() {
    // Takes over the new size even if it is smaller. A file that is gone keeps its old size, so
    // that AreThere still misses it.
    for (auto& [path, size] : files_->sizes) {
        const int64_t now = GetFileSize(path);
        if (now >= 0) size = now;
    }
}

// A file that is being copied or cut off is there, but shorter.
bool MVMediaWatch::Files::AreThere() {
    for (const auto& [path, size] : sizes) {
        if (lost.empty() && GetFileSize(path) < size) lost = path;
    }
    return lost.empty();
}

// Looks at the files once a second, and at each of the last frames.
class MVMediaWatch::Video : public LMediaFilter {
public:
    Video(LMediaSourceRef video, std::shared_ptr<Files> files)
        : LMediaFilter(std::move(video)), files_(std::move(files)) {}

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (IsFailed() || !LMediaFilter::ReadFrame(task, frame, timeoutMs)) return false;
        const auto now = std::chrono::steady_clock::now();
        // With a duration of 10000 ms, frames from 9000 on are all checked, so that a loss near
        // the end isn't missed between two looks.
        if (now < next_ && frame.time + kLastPart < GetDuration()) return true;
        next_ = now + std::chrono::seconds(1);
        if (!files_->AreThere()) Fail(LMediaStatus::Failed);
        return !IsFailed();
    }

private:
    const std::shared_ptr<Files> files_;
    std::chrono::steady_clock::time_point next_;
};

MVMediaWatch::MVMediaWatch(const MVSourceComposition& composition) { files_->Add(composition); }

LMediaSourceRef MVMediaWatch::Watch(LMediaSourceRef video) const {
    return MakeCounted<Video>(std::move(video), files_);
}

std::string MVMediaWatch::DescribeLoss() const {
    const std::string& lost = files_->lost;
    return lost.empty()
               ? ""
               : FormatString("Исходный файл больше не доступен:\n%s\n\nВерните его на место и повторите экспорт.",
                              lost);
}

#include "render/media_file.h"

#include <algorithm>
#include <cstdlib>

#include "corelib/base/clock.h"
#include "imaging/files/image_file.h"
#include "media/nodes.h"
#include "project/media_backend.h"

namespace {

constexpr int64_t kRetryAfter = 1000;  // milliseconds, for files that couldn't be read
// As many decoders as a frame needs may be open while they take less than this, but at least a few.
constexpr size_t kDecoderLimit = 512 << 20;  // in bytes
constexpr size_t kFewDecoders = 4;
constexpr uint64_t kIdleFrames = 50;   // after which a decoder is closed, if there are others
constexpr size_t kDecoderFrames = 12;  // in the memory of a decoder

}  // namespace

bool MVMediaFile::Image::IsFor(double at, LSize size) const {
    // Both ends are cut to whole milliseconds, and readers tolerate another one at the end.
    const bool isSame = static_cast<double>(start_) + 1 <= at && at + 1 < static_cast<double>(end_);
    if (at != time_ && !isSame) return false;
    return pixels ? pixels->IsLargeEnough(size) : GetSteadyMilliseconds() - readAt_ < kRetryAfter;
}

std::shared_ptr<MVMediaFile::Image> MVMediaFile::Ask(double time, LSize shown, uint64_t frame) {
    const std::lock_guard guard(lock_);
    if (std::exchange(lastFrame_, frame) != frame) ++frames_;
    for (const auto& image : read_) {
        if (!image->IsFor(time, shown)) continue;
        image->frame_ = frames_;
        return image;
    }
    for (const auto& asked : asked_) {
        const auto image = asked.lock();
        if (!image || image->time_ != time) continue;
        image->shown_ = {std::max(image->shown_.width, shown.width), std::max(image->shown_.height, shown.height)};
        image->frame_ = frames_;
        return image;
    }
    const auto image = std::make_shared<Image>();
    image->time_ = time;
    image->shown_ = shown;
    image->frame_ = frames_;
    asked_.push_back(image);
    return image;
}

std::shared_ptr<MVMediaFile::Image> MVMediaFile::TakeNext() {
    const std::lock_guard guard(lock_);
    while (!asked_.empty()) {
        const auto image = asked_.front().lock();
        asked_.pop_front();
        if (image) return image;
    }
    return nullptr;
}

void MVMediaFile::Read(Image& image) {
    while (!image.isRead) {
        const std::lock_guard decoding(decoding_);
        if (image.isRead) break;
        const std::shared_ptr<Image> next = TakeNext();
        if (!FindSame(*next)) isVideo_ ? DecodeFrame(next) : DecodePhoto(*next);
        const std::lock_guard guard(lock_);
        next->isRead = true;
        read_.push_back(next);
        decoderBytes_ = 0;
        for (const Decoder& decoder : decoders_) {
            decoderBytes_ += kDecoderFrames * decoder.video->GetFormat().GetByteSize();
        }
    }
}

// True if the same image has been read since the frame asked for it.
bool MVMediaFile::FindSame(Image& image) const {
    const auto isSame = [&](const std::shared_ptr<Image>& read) {
        if (!read || !read->IsFor(image.time_, image.shown_)) return false;
        image.pixels = read->pixels;
        image.start_ = read->start_;
        image.end_ = read->end_;
        image.readAt_ = read->readAt_;
        return true;
    };
    if (std::ranges::any_of(decoders_, isSame, &Decoder::last)) return true;
    const std::lock_guard guard(lock_);
    return std::ranges::any_of(read_, isSame);
}

void MVMediaFile::DecodePhoto(Image& image) const {
    image.readAt_ = GetSteadyMilliseconds();
    LPlainTaskContext task;
    LImageBuffer photo;
    LSize whole;
    if (LoadSmallerImageFile(task, photo, path_, MVCachedImage::GetNeededSize(image.shown_), whole) != LResult::Done) {
        return;
    }
    const auto pixels = std::make_shared<MVCachedImage>(std::move(photo), whole);
    pixels->KeepFor(image.shown_);
    image.pixels = pixels;
    image.start_ = INT64_MIN;
    image.end_ = INT64_MAX;
}

void MVMediaFile::DecodeFrame(const std::shared_ptr<Image>& asked) {
    Image& image = *asked;
    image.readAt_ = GetSteadyMilliseconds();
    Decoder& decoder = ChooseDecoder(image);
    decoder.time = image.time_;
    decoder.frame = image.frame_;
    if (!decoder.video || decoder.video->IsFailed()) {
        decoder.video = CreateBackwardNode(GetMediaBackend().OpenVideo(path_));
    }
    LPlainTaskContext task;  // never stops: an interrupted video would count as unreadable
    LVideoFrame frame;
    if (decoder.video->IsFailed() || !decoder.video->SeekExactly(image.time_) || !decoder.video->ReadFrame(task, frame))
        return;
    image.pixels = std::make_shared<const MVCachedImage>(std::move(frame.image));
    image.start_ = frame.time;
    image.end_ = frame.time + frame.duration;
    decoder.last = asked;
}

// Each time that a frame shows has a decoder of its own, so that none has to go back and forth.
MVMediaFile::Decoder& MVMediaFile::ChooseDecoder(const Image& image) {
    std::erase_if(decoders_, [&](const Decoder& decoder) { return decoder.frame + kIdleFrames < image.frame_; });
    const auto nearest = std::ranges::min_element(decoders_, {}, [&](const Decoder& decoder) {
        return std::pair(decoder.frame == image.frame_, std::abs(image.time_ - decoder.time));
    });
    const bool isFree = nearest != decoders_.end() && nearest->frame != image.frame_;
    const bool hasRoom = decoders_.size() < kFewDecoders || decoderBytes_ < kDecoderLimit;
    return isFree || !hasRoom ? *nearest : decoders_.emplace_back();
}

void MVMediaFile::DropOldImages() {
    const std::lock_guard guard(lock_);
    std::erase_if(read_, [&](const auto& image) { return image->frame_ < frames_ && image != read_.back(); });
}

size_t MVMediaFile::GetByteSize() const {
    const std::lock_guard guard(lock_);
    size_t bytes = decoderBytes_;
    for (const auto& image : read_) bytes += image->pixels ? image->pixels->GetByteSize() : 0;
    return bytes;
}

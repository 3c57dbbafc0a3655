// A photo or a video that frames show: its latest images and its open decoders. Renderers may share it. Each image is
// then decoded only once, and those of a video in the order in which the frames need them.
//
//   const auto image = file.Ask(time, shown, frame);  // on one thread, frame after frame
//   file.Read(*image);                                // on any thread
//   if (image->pixels) ...
#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "media/source.h"
#include "render/cached_image.h"

class MVMediaFile {
public:
    struct Image {
        std::atomic<bool> isRead = false;
        std::shared_ptr<const MVCachedImage> pixels;  // once it is read; null if the file is unreadable

    private:
        friend class MVMediaFile;
        bool IsFor(double at, LSize size) const;

        double time_ = 0;              // at which the video is shown
        int64_t start_ = 0, end_ = 0;  // the video shows the same image between them
        LSize shown_;                  // the largest size in the frames that need it
        uint64_t frame_ = 0;           // the last of them
        int64_t readAt_ = 0;           // system time
    };

    MVMediaFile(std::string path, bool isVideo) : path_(std::move(path)), isVideo_(isVideo) {}

    const std::string& GetPath() const { return path_; }
    bool IsVideo() const { return isVideo_; }

    // `shown` is the size of the whole image in the frame. Photos are kept only as large as that. `frame` is a number
    // that tells frames apart.
    std::shared_ptr<Image> Ask(double time, LSize shown, uint64_t frame);
    void Read(Image& image);

    void DropOldImages();  // those that the latest frame doesn't need
    size_t GetByteSize() const;

private:
    struct Decoder {
        LMediaSourceRef video;
        std::shared_ptr<Image> last;  // which later frames may show, too
        double time = 0;              // of its last image
        uint64_t frame = 0;           // that needed it
    };
    std::shared_ptr<Image> TakeNext();
    bool FindSame(Image& image) const;
    void DecodePhoto(Image& image) const;
    void DecodeFrame(const std::shared_ptr<Image>& asked);
    Decoder& ChooseDecoder(const Image& image);

    const std::string path_;
    const bool isVideo_;

    mutable std::mutex lock_;  // never held for long
    std::vector<std::shared_ptr<Image>> read_;
    std::deque<std::weak_ptr<Image>> asked_;  // not read yet; null if their frame was given up
    uint64_t frames_ = 0, lastFrame_ = 0;     // their number, and the last one's own number
    size_t decoderBytes_ = 0;

    std::mutex decoding_;
    std::vector<Decoder> decoders_;  // more than one if frames show the video at several times
};

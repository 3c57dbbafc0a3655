#include "media/picture_writers.h"

#include <cerrno>
#include <cmath>
#include <filesystem>
#include <vector>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/files/unfinished_folder.h"
#include "corelib/text/format.h"
#include "corelib/threads/parallel.h"
#include "imagecodecs/gif_writer.h"
#include "imaging/files/image_file.h"
#include "imaging/kernels/rows.h"

namespace {

// The base class of both writers. It encodes several frames at the same time, one on each core.
class PictureWriter : public LVideoWriter {
public:
    explicit PictureWriter(const LMediaVideoFormat& format) : pictures_(static_cast<size_t>(ParallelThreads())) {
        format_ = format;
    }

    bool WriteFrame(LTaskContext& task, const LVideoFrame& frame) final;
    LResult Finish(LTaskContext& task) final;
    void Abort() final {
        Discard();
        if (!IsFailed()) Fail(LMediaStatus::Failed);
    }

protected:
    struct Picture {
        LImageBuffer image;
        int64_t number = 0;   // counts from 0
        std::string file;     // the encoded image
        bool isWhole = true;  // GIF: doesn't need the image before
    };

    // Called on any thread. `before`: the image before this one, if there is one.
    virtual bool Encode(Picture& picture, const LImageBuffer* before) = 0;
    virtual bool Store(const Picture& picture) = 0;  // called in order
    virtual bool Complete() = 0;                     // called after all images have been stored
    virtual void Discard() = 0;                      // deletes everything that was written

private:
    LResult WriteCollected(LTaskContext& task);
    void FailToWrite() { Fail(IsOutOfSpace(errno) ? LMediaStatus::DiskFull : LMediaStatus::Failed); }

    std::vector<Picture> pictures_;
    size_t collected_ = 0;
    LImageBuffer written_;  // the last image that was encoded
    int64_t last_ = -1;
};

bool PictureWriter::WriteFrame(LTaskContext& task, const LVideoFrame& frame) {
    const auto number = std::llround(static_cast<double>(frame.time) * format_.frameRate / 1000);
    if (number <= last_) return !IsFailed();
    Picture& picture = pictures_[collected_];
    if (IsFailed() || !picture.image.CopyFrom(frame.image)) return false;
    picture.number = last_ = number;
    finalTime_ = std::llround(static_cast<double>(number + 1) * 1000 / format_.frameRate);
    return ++collected_ < pictures_.size() || WriteCollected(task) == LResult::Done;
}

LResult PictureWriter::WriteCollected(LTaskContext& task) {
    std::atomic<bool> areEncoded = true;
    LQuietTaskContext quiet(task);
    const size_t count = std::exchange(collected_, 0);
    const LResult result = ForRows(
        quiet, static_cast<int>(count),
        [&](LRowBand& numbers) {
            for (int i; numbers.Next(i);) {
                Picture& picture = pictures_[static_cast<size_t>(i)];
                const LImageBuffer& before = i > 0 ? (&picture)[-1].image : written_;
                if (!Encode(picture, before.HasPixels() ? &before : nullptr)) areEncoded = false;
            }
        },
        1);
    std::swap(written_, pictures_[count - 1].image);
    if (result != LResult::Done) return result;
    if (!areEncoded) Fail(LMediaStatus::Failed);
    for (Picture& picture : pictures_) {
        if (!IsFailed() && !picture.file.empty() && !Store(picture)) FailToWrite();
        picture.file.clear();
    }
    return IsFailed() ? LResult::Failed : LResult::Done;
}

LResult PictureWriter::Finish(LTaskContext& task) {
    LResult result = IsFailed() || last_ < 0 ? LResult::Failed : LResult::Done;
    if (result == LResult::Done && collected_ > 0) result = WriteCollected(task);
    if (result == LResult::Done && !Complete()) {
        FailToWrite();
        result = LResult::Failed;
    }
    if (result != LResult::Done) Abort();
    return result;
}

constexpr uint32_t kLeastVisible = 0x80000000;  // alpha of pixels that GIF files show

// Copies the pixels that differ from the image before, and makes the others transparent. False: there are none.
bool CopyChanges(const LImageBuffer& image, const LImageBuffer& before, LImageBuffer& changes) {
    bool areAny = false;
    for (int y = 0; y < image.GetHeight(); ++y) {
        const auto *now = image.Row<uint32_t>(y), *old = before.Row<uint32_t>(y);
        auto* const row = changes.Row<uint32_t>(y);
        for (int x = 0; x < image.GetWidth(); ++x) {
            row[x] = now[x] == old[x] ? 0 : now[x];
            areAny |= row[x] >= kLeastVisible;
        }
    }
    return areAny;
}

// True if something opaque is gone.
bool HidesPixels(const LImageBuffer& image, const LImageBuffer& before) {
    for (int y = 0; y < image.GetHeight(); ++y) {
        const auto *now = image.Row<uint32_t>(y), *old = before.Row<uint32_t>(y);
        for (int x = 0; x < image.GetWidth(); ++x) {
            if (now[x] < kLeastVisible && old[x] >= kLeastVisible) return true;
        }
    }
    return false;
}

// Frames hold only what changes, unless something must become transparent again.
class GifFileWriter : public PictureWriter {
public:
    GifFileWriter(const std::string& path, const LMediaVideoFormat& format, int loops)
        : PictureWriter(format), file_(std::make_unique<LSaveFile>()), writer_(format.GetSize(), loops) {
        if (!file_->Open(path)) Abort();
    }

private:
    // GIF stores durations in hundredths of a second. They are computed from rounded times, since rounding each
    // duration would add up errors. A frame that came late would be missing in films with the same frame rate.
    int64_t TimeOf(int64_t number) const {
        return static_cast<int64_t>(static_cast<double>(number) * 100 / format_.frameRate) * 10;
    }

    bool Encode(Picture& picture, const LImageBuffer* before) override {
        LPlainTaskContext task;
        const LImageBuffer& image = picture.image;
        const bool canCompare = before && image.GetType() == PixelBGRA32;
        picture.isWhole = !canCompare || HidesPixels(image, *before);
        if (picture.isWhole) return writer_.EncodeFrame(task, image, 0, picture.file) == LResult::Done;
        LImageBuffer changes(image.GetFormat());
        if (!changes.HasPixels()) return false;
        if (CopyChanges(image, *before, changes)) {
            return writer_.EncodeFrame(task, changes, 0, picture.file) == LResult::Done;
        }
        picture.file = kUnchanged;
        return true;
    }
    // Identical frames are written only once with a longer duration.
    bool Store(const Picture& picture) override {
        const bool isSame = picture.file == kUnchanged || (picture.file == shown_ && picture.isWhole == isShownWhole_);
        if (!isSame || TimeOf(picture.number) - TimeOf(shownFrom_) >= kLongestFrame) {
            if (!WriteShown(picture.number, !isSame && picture.isWhole)) return false;
            if (!isSame) {
                shown_ = picture.file;
                isShownWhole_ = picture.isWhole;
            }
            shownFrom_ = picture.number;
        }
        end_ = picture.number + 1;
        return true;
    }
    bool WriteShown(int64_t end, bool isClearedThen) {
        if (shown_.empty()) return true;
        const bool isCleared = isClearedThen && HasAlpha(format_.GetType());
        LGifWriter::SetDuration(shown_, static_cast<int>(TimeOf(end) - TimeOf(shownFrom_)));
        LGifWriter::SetAfterFrame(shown_, isCleared ? LGifWriter::Cleared : LGifWriter::Stays);
        std::string bytes;
        writer_.AddFrame(shown_, bytes);
        return file_->Write(bytes);
    }
    bool Complete() override {
        if (!WriteShown(end_, true)) return false;  // the next round begins with nothing
        std::string end;
        writer_.Finish(end);
        return file_->Write(end) && file_->Commit();
    }
    void Discard() override { file_ = nullptr; }

    static constexpr char kUnchanged[] = "=";          // in place of an encoded image
    static constexpr int64_t kLongestFrame = 600'000;  // in milliseconds; GIF allows up to 655,350

    std::unique_ptr<LSaveFile> file_;
    LGifWriter writer_;
    std::string shown_;  // the last image, which is written when a different one follows
    bool isShownWhole_ = true;
    int64_t shownFrom_ = 0, end_ = 0;
};

// Writes the images into a temporary folder, and moves them when all are complete.
class NumberedPicturesWriter : public PictureWriter {
public:
    NumberedPicturesWriter(const std::string& folder, const LMediaVideoFormat& format, const std::string& extension,
                           int quality)
        : PictureWriter(format), folder_(folder), newFolder_(folder), extension_(extension) {
        settings_.jpegQuality = settings_.jpeg2000Quality = quality;
        if (newFolder_.GetPath().empty()) Abort();
    }

private:
    bool Encode(Picture& picture, const LImageBuffer*) override {
        return EncodeImageMemory(picture.image, picture.file, extension_, settings_);
    }
    bool Store(const Picture& picture) override {
        names_.push_back(NameNumberedPicture(picture.number + 1, extension_));
        return WriteWholeFile(JoinPath(newFolder_.GetPath(), names_.back()), picture.file, -1, false);
    }
    bool Complete() override {
        std::error_code error;
        for (const std::string& name : names_) {
            std::filesystem::rename(JoinPath(newFolder_.GetPath(), name), JoinPath(folder_, name), error);
            if (error) return false;
        }
        Discard();
        return true;
    }
    void Discard() override { newFolder_.Remove(); }

    const std::string folder_;
    LUnfinishedFolder newFolder_;
    const std::string extension_;
    LImageSaveSettings settings_;
    std::vector<std::string> names_;
};

}  // namespace

LVideoWriterRef CreateGifFile(const std::string& path, const LMediaVideoFormat& format, int loops) {
    return MakeCounted<GifFileWriter>(path, format, loops);
}

std::string NameNumberedPicture(int64_t number, const std::string& extension) {
    return FormatString("%05d.%s", number, extension);
}

LVideoWriterRef CreateNumberedPictures(const std::string& folder, const LMediaVideoFormat& format,
                                       const std::string& extension, int quality) {
    return MakeCounted<NumberedPicturesWriter>(folder, format, extension, quality);
}

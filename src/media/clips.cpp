/*
 * Plays a list of clips one after the other as a single video and a single sound. Both take their
 * times from one shared ClipList, which has no lock. The video opens one clip at a time, shifts
 * its frames by the start of the clip, and measures a clip whose length is unknown by reading it
 * to its end. Storing that length also updates the starts of later clips, and with them the ends
 * of the sound's pieces.
 */
#include "media/clips.h"

#include <algorithm>

#include "audio/core/convert.h"
#include "audio/core/pieces.h"
#include "corelib/base/geometry.h"
#include "media/nodes.h"
#include "media/open.h"

namespace {

// The list of clips with their times. The video and the sound share it.
class ClipList : public LCounted {
public:
    struct Clip {
        LClipSegment from;
        int64_t start = -1;  // in milliseconds; -1 until the durations of all previous clips are known
        // Probed when the list is made; if that gives nothing, measured when the video reaches the
        // end of the clip.
        int64_t length = kUnknownDuration;
        LMediaSourceRef video;  // the converted video; null if it isn't open
    };

    ClipList(std::vector<LClipSegment> segments, const LImageFormat& format, int sampleRate, int channels)
        : format_(format), sampleRate_(sampleRate), channels_(channels) {
        for (LClipSegment& segment : segments) {
            Clip& clip = clips_.emplace_back();
            clip.from = std::move(segment);
            const int64_t probed =
                clip.from.video ? clip.from.video->GetDuration() : ProbeMediaDurationMs(clip.from.path);
            if (probed > 0) clip.length = probed;
        }
        SetStarts();
    }

    size_t GetCount() const { return clips_.size(); }
    const Clip& operator[](size_t number) const { return clips_[number]; }
    int64_t GetLength() const {
        if (clips_.empty()) return 0;
        const Clip& last = clips_.back();
        return last.start < 0 || last.length == kUnknownDuration ? kUnknownDuration : last.start + last.length;
    }
    void SetLength(size_t number, int64_t length) {
        clips_[number].length = length;
        SetStarts();
    }

    LMediaSource& OpenVideo(size_t number) {
        Clip& clip = clips_[number];
        if (!clip.video) {
            LMediaSourceRef source = clip.from.video ? clip.from.video : OpenMediaSource(clip.from.path);
            // The caller may have read from it before.
            if (clip.from.video && !source->Seek(0)) source = GetNullMediaSource();
            // Planar pixel types are faster to scale than packed ones.
            source = MakePixelFormatNode(CreateExportFrameNode(source), format_.GetType());
            clip.video = CreateScaleNode(source, format_.GetSize(), LResizeType::Bars, format_.GetPixelAspect());
        }
        return *clip.video;
    }
    // A video passed by the caller is still held by `from`, so OpenVideo can use it again after a
    // Seek.
    void CloseVideo(size_t number) { clips_[number].video = nullptr; }  // frees the decoder's memory

    LSoundSource OpenSound(size_t number) const {
        const LClipSegment& from = clips_[number].from;
        LSoundSource sound = from.video ? from.sound : OpenMediaSound(from.path);
        if (sound->IsUsable()) ConvertSoundSource(sampleRate_, channels_, sound);
        return sound;
    }

private:
    // One unknown length makes all later starts unknown. Lengths of 1000, unknown and 500 give the
    // starts 0, 1000 and -1; once the second is measured as 2500, the third start becomes 3500.
    void SetStarts() {
        int64_t start = 0;
        for (Clip& clip : clips_) {
            clip.start = start;
            start = start < 0 || clip.length == kUnknownDuration ? -1 : start + clip.length;
        }
    }

    std::vector<Clip> clips_;
    const LImageFormat format_;
    const int sampleRate_, channels_;
};
using ClipListRef = LCountedPtr<ClipList>;

class JoinedVideo : public LMediaSource {
public:
    JoinedVideo(ClipListRef clips, const LImageFormat& format, std::function<void(size_t, int64_t)> begins)
        : clips_(std::move(clips)), begins_(std::move(begins)) {
        format_ = LMediaVideoFormat(format);
        format_.variable = true;
        if (clips_->GetCount() == 0) Fail(LMediaStatus::Failed);
    }

    int64_t GetDuration() const override { return clips_->GetLength(); }
    bool IsAtEnd() const override { return current_ == clips_->GetCount(); }
    bool Seek(int64_t milliseconds) override;  // only supports seeking to the start

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        while (!IsFailed() && !IsAtEnd()) {
            // Known by now, since BeginNext stored the length of the previous clip if it was
            // missing.
            const int64_t start = (*clips_)[current_].start;
            // Seek doesn't reset `begun_`, so playing again from the start doesn't announce a clip
            // a second time.
            if (current_ == begun_ && begins_) begins_(current_, start);
            begun_ = std::max(begun_, current_ + 1);
            LMediaSource& video = clips_->OpenVideo(current_);
            if (video.ReadFrame(task, frame, timeoutMs)) {
                // A frame without a duration counts as one millisecond, so even a single frame at
                // time 0 makes `end_` positive. A last frame at 960 that lasts 40 gives the length
                // 1000.
                end_ = frame.time + std::max<int64_t>(frame.duration, 1);
                frame.time += start;
                return true;
            }
            if (task.ShouldStop()) return false;
            // Without a frame, the only good outcome is a clip at its end that has delivered at
            // least one; `end_` is 0 if it had none.
            if (video.IsFailed() || !video.IsAtEnd() || end_ == 0) Fail(LMediaStatus::Failed);
            if (!IsFailed()) BeginNext();
        }
        return false;
    }

private:
    void BeginNext() {
        // The length must be stored before `current_` moves on, because the loop in ReadFrame then
        // reads the start of the next clip. A length found by probing isn't replaced.
        if ((*clips_)[current_].length == kUnknownDuration) clips_->SetLength(current_, end_);
        clips_->CloseVideo(current_++);
        end_ = 0;
    }

    const ClipListRef clips_;
    const std::function<void(size_t, int64_t)> begins_;
    size_t current_ = 0;
    size_t begun_ = 0;  // the number of clips for which `begins` was called
    int64_t end_ = 0;   // the end of the last frame, counted from the start of its clip
};

bool JoinedVideo::Seek(int64_t milliseconds) {
    if (milliseconds != 0 || IsFailed()) return false;
    // Closing the clip makes OpenVideo begin it anew. Earlier clips were closed by BeginNext, and
    // at the end `current_` is no valid number.
    if (!IsAtEnd()) clips_->CloseVideo(current_);
    current_ = 0;
    end_ = 0;
    return true;
}

class JoinedSound : public LSoundPieces {
public:
    JoinedSound(ClipListRef clips, int sampleRate, int channels)
        : LSoundPieces(sampleRate, channels, kUnknownPeak), clips_(std::move(clips)) {}

    int64_t GetLength() const override { return MillisecondsToSamples(clips_->GetLength(), GetSampleRate()); }

private:
    size_t GetCount() const override { return clips_->GetCount(); }
    // Converts the sum instead of adding up converted lengths, so rounding errors don't pile up
    // from clip to clip. A start of 1000 and a length of 500 at 48000 Hz give 72000 samples.
    int64_t GetEnd(size_t piece) const override {
        return MillisecondsToSamples((*clips_)[piece].start + (*clips_)[piece].length, GetSampleRate());
    }
    Piece Open(size_t piece) override { return {clips_->OpenSound(piece)}; }

    const ClipListRef clips_;
};

}  // namespace

LJoinedClips ConcatenateClips(std::vector<LClipSegment> clips, const LImageFormat& format, int sampleRate, int channels,
                              std::function<void(size_t clip, int64_t milliseconds)> begins) {
    const auto list = MakeCounted<ClipList>(std::move(clips), format, sampleRate, channels);
    return {MakeCounted<JoinedVideo>(list, format, std::move(begins)),
            MakeCounted<JoinedSound>(list, sampleRate, channels)};
}

#include "audio/cache/clip_track.h"

#include <algorithm>
#include <utility>

namespace {

// Keeps only the file of the current clip open, since a track may have thousands.
class LAudioTrackSource : public LSoundSourceBase {
public:
    explicit LAudioTrackSource(const LAudioTrackData& track)
        : LSoundSourceBase(track.sampleRate, track.channels, kUnknownPeak,
                           track.clips.empty() ? LSoundStatus::Silence : LSoundStatus::Working),
          clips_(track.clips) {
        int64_t end = 0;
        for (const LAudioClip& clip : clips_) ends_.push_back(end += clip.length);
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            const size_t next = FindClip();
            int64_t count = frames;
            if (position_ < 0) count = std::min(count, -position_);
            if (position_ >= 0 && next < clips_.size()) count = std::min(count, ends_[next] - position_);
            const int64_t samplesRead = count * GetChannels();
            if (position_ < 0 || next == clips_.size() || !clips_[next].entry) {
                std::fill_n(samples, samplesRead, 0);
            } else {
                Open(next);
                const LAudioClip& clip = clips_[next];
                const int64_t from = position_ - (ends_[next] - clip.length) + clip.offset;
                if (sound_->GetPosition() != from) sound_->SetPosition(from);
                sound_->Read(samples, count);
            }
            samples += samplesRead;
            position_ += count;
            frames -= count;
        }
    }
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return ends_.empty() ? 0 : ends_.back(); }
    void SetPosition(int64_t frame) override { position_ = frame; }

private:
    size_t FindClip() const {
        return static_cast<size_t>(std::ranges::upper_bound(ends_, std::max<int64_t>(position_, 0)) - ends_.begin());
    }
    void Open(size_t clip) {
        if (open_ == clip) return;
        open_ = clip;
        sound_ = OpenAudioCacheEntry(clips_[clip].entry, clips_[clip].gain);
        if (sound_->GetChannels() != GetChannels()) sound_.Reset();
    }

    const std::vector<LAudioClip> clips_;
    std::vector<int64_t> ends_;  // the position at which each clip ends
    int64_t position_ = 0;
    size_t open_ = SIZE_MAX;
    LSoundSource sound_;  // the sound of the clip with index `open_`
};

}  // namespace

int64_t LAudioTrackData::GetLength() const {
    int64_t length = 0;
    for (const LAudioClip& clip : clips) length += clip.length;
    return length;
}

void InsertClips(LAudioTrackData& track, int64_t position, const std::vector<LAudioClip>& clips) {
    auto next = track.clips.begin();
    for (; next != track.clips.end() && position >= next->length; ++next) position -= next->length;
    if (next != track.clips.end() && position > 0) {
        LAudioClip rest = *next;
        rest.offset += position;
        rest.length -= position;
        next->length = position;
        next = track.clips.insert(next + 1, std::move(rest));
    } else if (position > 0 || (position < 0 && !track.clips.empty())) {  // a gap after the end or before the start
        next = track.clips.insert(next, {.length = std::abs(position)});
        if (position > 0) ++next;
    }
    track.clips.insert(next, clips.begin(), clips.end());
}

LSoundSource MakeTrackSource(const LAudioTrackData& track) { return MakeCounted<LAudioTrackSource>(track); }

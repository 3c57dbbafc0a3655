/*
 * Presents a list of clips as one continuous sound. The track stores only lengths, so a clip's
 * place follows from the clips before it, and an insertion moves the later ones without touching
 * them.
 */
#include "audio/cache/clip_track.h"

#include <utility>

#include "audio/core/pieces.h"

namespace {

class LAudioTrackSource : public LSoundPieces {
public:
    // The clips are copied, so the source keeps their entries alive and later edits of the track
    // don't reach it.
    explicit LAudioTrackSource(const LAudioTrackData& track)
        : LSoundPieces(track.sampleRate, track.channels, kUnknownPeak,
                       track.clips.empty() ? LSoundStatus::Silence : LSoundStatus::Working),
          clips_(track.clips) {
        int64_t end = 0;
        // Clips of 100 and 50 frames end at 100 and 150.
        for (const LAudioClip& clip : clips_) ends_.push_back(end += clip.length);
    }

private:
    size_t GetCount() const override { return clips_.size(); }
    int64_t GetEnd(size_t piece) const override { return ends_[piece]; }
    Piece Open(size_t piece) override {
        const LAudioClip& clip = clips_[piece];
        if (!clip.entry) return {};
        const LSoundSource sound = OpenAudioCacheEntry(clip.entry, clip.gain);
        // A clip whose channel count differs from the track's gets no sound.
        return {sound->GetChannels() == GetChannels() ? sound : LSoundSource(), clip.offset};
    }

    const std::vector<LAudioClip> clips_;
    std::vector<int64_t> ends_;
};

}  // namespace

int64_t LAudioTrackData::GetLength() const {
    int64_t length = 0;
    for (const LAudioClip& clip : clips) length += clip.length;
    return length;
}

void InsertClips(LAudioTrackData& track, int64_t position, const std::vector<LAudioClip>& clips) {
    auto next = track.clips.begin();
    // From here on, `position` counts from the start of `next`. With clips of 100 and 50 frames,
    // 120 becomes 20 in the second clip, which is split into 20 and 30 frames.
    for (; next != track.clips.end() && position >= next->length; ++next) position -= next->length;
    if (next != track.clips.end() && position > 0) {
        LAudioClip rest = *next;
        rest.offset += position;
        rest.length -= position;
        // The clip is shortened before the insertion, which may move the vector's memory and
        // invalidate `next`.
        next->length = position;
        next = track.clips.insert(next + 1, std::move(rest));
    } else if (position > 0 || (position < 0 && !track.clips.empty())) {  // a gap after the end or before the start
        next = track.clips.insert(next, {.length = std::abs(position)});
        // After the end, the new clips follow the gap; before the start, they precede it.
        if (position > 0) ++next;
    }
    track.clips.insert(next, clips.begin(), clips.end());
}

LSoundSource MakeTrackSource(const LAudioTrackData& track) { return MakeCounted<LAudioTrackSource>(track); }

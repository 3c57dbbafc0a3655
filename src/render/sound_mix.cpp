/*
 * Turns a composition of the model into one source that adds up the sounds of its objects, each at
 * its own time. FindWholeClips first works out which objects are parts of one cut clip. MixBuilder
 * then makes a track for each audible object, and starts over for a nested composition, whose mix
 * becomes the sound of a track. MVCompositionSoundSource finally sums the tracks block by block as
 * it is read. Names are built along with the sounds, from what went into them.
 */
#include "render/sound_mix.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "audio/core/convert.h"
#include "audio/core/samples.h"
#include "audio/files/wave.h"
#include "corelib/base/geometry.h"
#include "corelib/crypto/sha1.h"
#include "corelib/text/format.h"
#include "effects/records/object_effects.h"
#include "effects/sound/clip_chain.h"
#include "media/import_sound.h"
#include "model/source_object.h"
#include "model/time_math.h"

namespace {

constexpr int kSampleRate = 44100, kChannels = 2;  // of nested compositions, independent of the mix
constexpr int kMostNested = 1000;                  // the number may double with each level of a damaged project

// A sound whose name tells it apart from all others. The name is "" if that isn't possible.
struct NamedSound {
    LSoundSource sound;
    std::string name;
};

// The sound of an object with its time span, in milliseconds of the composition.
struct Track : NamedSound {
    int64_t origin = 0;  // where the sound would begin if nothing was cut off
    int64_t start = 0, duration = 0;
    int64_t clipStart = 0;  // see FindWholeClips
};

// Keeps one position for all tracks. SetPosition only changes that number; a track is moved later,
// when Add finds that it would not go on at the right frame.
class MVCompositionSoundSource : public LSoundSourceBase {
public:
    // All tracks must have the format of the mix.
    MVCompositionSoundSource(const std::vector<Track>& tracks, int32_t sampleRate, int channels, int32_t peak,
                             int64_t duration)
        : LSoundSourceBase(sampleRate, channels, peak),
          length_(MillisecondsToSamples(duration, GetSampleRate())),
          buffer_(static_cast<size_t>(kSoundBlock * GetChannels())) {
        for (const Track& track : tracks) {
            // Rounded alike, so that parts of a recording that follow each other leave no silent frame between them.
            const auto toFrames = [this](int64_t time) { return MillisecondsToSamples(time, GetSampleRate()); };
            // The end is converted from the sum, not from the duration alone. At 44100 Hz, 15 ms
            // are 661.5 frames: parts from 0 to 15 and from 15 to 30 ms meet at the same frame,
            // whichever way that is rounded.
            tracks_.push_back({track.sound, toFrames(track.origin), toFrames(track.start),
                               toFrames(track.start + track.duration), toFrames(track.clipStart)});
        }
    }

    bool Prepare() override {
        return std::ranges::all_of(tracks_, [](const PlacedTrack& track) { return track.sound->Prepare(); });
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            // No more than buffer_ can hold. The block is silenced first because Add only adds to
            // it.
            const int64_t count = std::min(frames, kSoundBlock);
            std::fill_n(samples, count * GetChannels(), 0);
            for (PlacedTrack& track : tracks_) Add(track, samples, count);
            position_ += count;
            samples += count * GetChannels();
            frames -= count;
        }
    }

    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return length_; }
    void SetPosition(int64_t frame) override { position_ = frame; }
    bool Control(LSoundQuery query, int64_t& value) const override {
        if (query != LSoundQuery::AddMemory) return false;
        // Tracks sound side by side, so their memories overlap: 100 and 300 make 300, not 400. The
        // result is added to what value already holds.
        int64_t longest = 0;
        for (const PlacedTrack& track : tracks_) {
            int64_t memory = 0;
            track.sound->Control(query, memory);
            longest = std::max(longest, memory);
        }
        value += longest;
        return true;
    }

private:
    struct PlacedTrack {
        LSoundSource sound;
        int64_t origin, start, end, clipStart;  // frames of the mix
        int64_t next = INT64_MIN;               // the next frame of the sound
    };

    void Add(PlacedTrack& track, int32_t* samples, int64_t frames) {
        // The part of the block in which the track is heard. At position 1000 with 512 frames, a
        // track from 1200 to 1300 gives 100 frames, added 200 frames into the block.
        const int64_t from = std::max(position_, track.start), to = std::min(position_ + frames, track.end);
        if (from >= to) return;
        // A track that goes on where it stopped is read without a break. As next begins at
        // INT64_MIN, the first read seeks.
        if (track.next != from) Seek(track, from);
        track.sound->Read(buffer_.data(), to - from);
        track.next = to;
        AddSamples(samples + (from - position_) * GetChannels(), buffer_.data(), (to - from) * GetChannels());
    }

    // After a cut, an echo of what was heard before goes on.
    void Seek(PlacedTrack& track, int64_t to) {
        int64_t memory = 0;
        if (to == track.start) track.sound->Control(LSoundQuery::AddMemory, memory);
        // Reads ahead of the target and throws the result away, to fill the memory of the effects,
        // but not from before the clip began. For a track at 10000 in a clip from 4000, a memory
        // of 3000 starts at 7000, and one of 8000 at 4000. If the target isn't the start of the
        // track, memory stays 0 and nothing is read ahead. The inner min keeps from at or below
        // the target.
        int64_t from = std::max(to - memory, std::min(track.clipStart, to));
        track.sound->SetPosition(from - track.origin);
        for (int64_t count; from < to; from += count) {
            count = std::min(to - from, kSoundBlock);
            track.sound->Read(buffer_.data(), count);
        }
    }

    std::vector<PlacedTrack> tracks_;
    const int64_t length_;
    std::vector<int32_t> buffer_;
    int64_t position_ = 0;
};

// The sound of a video, which may be shorter or longer than the video. Played backwards, both begin at the end of the
// video.
class VideoSound : public LSoundSourceFilter {
public:
    VideoSound(const LSoundSource& sound, int64_t milliseconds)
        : LSoundSourceFilter(sound), length_(MillisecondsToSamples(milliseconds, GetSampleRate())) {}

    void Read(int32_t* samples, int64_t frames) override { input_->Read(samples, frames); }
    int64_t GetLength() const override { return length_; }

private:
    const int64_t length_;
};

// Tells apart the sounds that objects play; "" for those without a source.
std::string NameSource(const MVObject& object) {
    const MVProjectItem* const source = object.GetSource();
    // Files go by their path, so two items of the project with the same file get the same name.
    // Other sources go by their serial.
    const auto* const file = dynamic_cast<const MVMediaSource*>(source);
    return file ? file->path : source ? std::to_string(source->Serial()) : "";
}

// Converts a part of the composition to one of the object's sound.
LSoundPart ToSource(const MVObject& object, int64_t start, int64_t end) {
    if (object.Type() == MVNodeType::CompositionObject) return {start - object.origin, end - object.origin};
    // At speed 2 and origin 1000, the part from 3000 to 4000 becomes 4000 to 6000 of the source.
    // At speed -2 it is counted back from the end: with a source of 12000, it becomes 6000 to
    // 8000. Nested compositions are only shifted above, as their mix already has the speed.
    const double pace = std::abs(object.speed), inPoint = pace * static_cast<double>(start - object.origin);
    const int64_t length = LimitTime(RoundToInteger(pace * static_cast<double>(end - start)));
    const auto whole = static_cast<double>(object.GetSourceDuration());
    const int64_t from =
        object.speed < 0 ? LimitTime(RoundToInteger(whole - inPoint)) - length : LimitTime(RoundToInteger(inPoint));
    return {from, from + length};
}

// Builds the sources for objects of the model.
class MixBuilder {
public:
    explicit MixBuilder(MVManagerFileCache& cache) : cache_(cache) {}

    NamedSound MakeMix(const MVSourceComposition& composition, int32_t sampleRate, int channels);
    Track MakeTrack(const MVObject& object, const MVWholeClips& clips);

private:
    NamedSound MakeMediaSound(const MVObject& object, const MVAudioSource& item, const MVWholeClip& clip);
    NamedSound MakeNestedSound(const MVObject& object, const MVSourceComposition& source, const MVWholeClip& clip);

    MVManagerFileCache& cache_;
    int nested_ = 0;  // compositions within others, so far
};

NamedSound MixBuilder::MakeMix(const MVSourceComposition& composition, int32_t sampleRate, int channels) {
    std::vector<Track> tracks;
    std::string names;
    bool areAllNamed = true;
    // Looks at all objects, even inaudible ones, so muting one part of a clip doesn't change how
    // the others are grouped.
    const MVWholeClips clips = FindWholeClips(composition);
    for (const MVObject& object : composition.Objects()) {
        if (object.duration <= 0 || !composition.IsObjectAudible(object)) continue;
        Track track = MakeTrack(object, clips);
        if (!track.sound->IsUsable()) continue;
        ConvertSoundSource(sampleRate, channels, track.sound);
        // One track without a name leaves the whole mix without one, since the hash could no
        // longer tell it from a different mix.
        areAllNamed &= !track.name.empty();
        AppendFormat(names, "%lld %lld %lld %s\n", track.origin, track.start, track.duration, track.name);
        tracks.push_back(std::move(track));
    }
    return {MakeCounted<MVCompositionSoundSource>(tracks, sampleRate, channels, kUnknownPeak, composition.duration),
            areAllNamed ? Sha1(names) : ""};
}

Track MixBuilder::MakeTrack(const MVObject& object, const MVWholeClips& clips) {
    const auto found = clips.find(object.Serial());
    // FindWholeClips leaves out objects that can't echo or have no name. Such an object is a whole
    // clip by itself.
    const MVWholeClip clip = found == clips.end() ? MVWholeClip{object.GetStart(), object.GetEnd(), {}} : found->second;
    Track track{{}, object.origin, object.GetStart(), object.GetPlayedDuration(), clip.start};
    // Refers to the base part of the track, so the assignments below set its sound and name but
    // keep its times.
    NamedSound& sound = track;
    const auto* const source = object.GetSource();
    if (!source || !object.HasSound()) return track;
    switch (object.Type()) {
        case MVNodeType::CompositionObject:
            sound = MakeNestedSound(object, static_cast<const MVSourceComposition&>(*source), clip);
            break;
        case MVNodeType::SoundObject:
            sound = MakeMediaSound(object, static_cast<const MVAudioSource&>(*source), clip);
            break;
        case MVNodeType::VideoObject:
            sound = MakeMediaSound(object, *static_cast<const MVVideoSource&>(*source).sound, clip);
            break;
        default: break;
    }
    return track;
}

LSoundSource ImportSound(const std::string& path) {
    LPlainTaskContext task;
    LSoundSource sound;
    if (ImportSoundFile(task, path, sound) != LResult::Done) return {};
    return sound;
}

MVClipProperties ReadClip(const MVObject& object) {
    MVClipProperties clip;
    clip.effects = BuildAudioChain(object.GetEffects());
    clip.BuildVolumeEnvelope(object.GetVolume());
    // Speed, sound name and normalized parts are left to the callers, because a nested mix already
    // has its speed applied.
    clip.changesPitch = true;
    return clip;
}

NamedSound MixBuilder::MakeMediaSound(const MVObject& object, const MVAudioSource& item, const MVWholeClip& whole) {
    MVClipProperties clip = ReadClip(object);
    clip.speed = object.speed;
    clip.normalized = whole.normalized;
    const auto [start, end] = ToSource(object, whole.start, whole.end);
    clip.soundName = cache_.Find(item.path, MVCacheKind::Sound);  // a file that never changes
    // Without a cached file, the original is imported right here, and soundName stays empty in the
    // description below.
    LSoundSource sound = clip.soundName.empty() ? ImportSound(item.path) : OpenWaveReader(clip.soundName);
    // Gives the sound the same length that ToSource counts back from, so both agree on where
    // backwards playing begins.
    if (object.speed < 0) sound = MakeCounted<VideoSound>(sound, object.GetSourceDuration());
    return {MakeClipSound(sound, start, end, clip), DescribeClipSound(start, end, clip)};
}

// The speed is applied to each object inside, so that their effects keep their sound.
NamedSound MixBuilder::MakeNestedSound(const MVObject& object, const MVSourceComposition& source,
                                       const MVWholeClip& whole) {
    // Counts every nested composition of this builder, not the depth, and never goes down. With
    // two in each composition, nine levels already make 2 + 4 + ... + 512 = 1022. Beyond the limit
    // there is no sound, and MakeMix skips the track.
    if (++nested_ > kMostNested) return {};
    NamedSound mix;
    if (IsSame(object.speed, 1)) {
        mix = MakeMix(source, kSampleRate, kChannels);
    } else {
        // Works on a copy, because the changes below must not reach the model.
        const auto scaled = CloneNode(source, MVCopy::Exact);
        for (MVObject& inner : scaled->Objects()) inner.duration = inner.GetPlayedDuration();  // backwards, too
        scaled->ScaleSpeed(object.speed);
        scaled->duration = object.GetFullDuration();
        mix = MakeMix(*scaled, kSampleRate, kChannels);
    }
    MVClipProperties clip = ReadClip(object);
    clip.soundName = mix.name;
    clip.normalized = whole.normalized;
    const auto [start, end] = ToSource(object, whole.start, whole.end);
    return {MakeClipSound(mix.sound, start, end, clip), DescribeClipSound(start, end, clip)};
}

// What parts have in common that are normalized together: their loudness doesn't depend on their speed, nor on later
// effects. Empty if they aren't normalized.
std::string DescribeNormalized(const MVObject& part) {
    MVClipProperties clip;
    // Effects after the last normalizing one are dropped: echo, normalize, echo becomes echo,
    // normalize. Without a normalizing effect nothing remains, and the result is empty.
    clip.effects = BuildAudioChain(part.GetEffects());
    while (!clip.effects.empty() && clip.effects.back()->EffectId() != EffectNormalize) clip.effects.pop_back();
    if (clip.effects.empty()) return {};
    const bool isNested = part.Type() == MVNodeType::CompositionObject;  // at another speed, it has another mix
    const std::string kind = isNested ? FormatString("%g ", part.speed) : part.speed < 0 ? "backwards " : "";
    return kind + NameSource(part) + DescribeClipEffects(clip);
}

}  // namespace

MVWholeClips FindWholeClips(const MVSourceComposition& composition) {
    std::map<std::string, std::vector<const MVObject*>> clips;  // by what their parts have in common
    for (const MVObject& object : composition.Objects()) {
        MVClipProperties properties;
        properties.effects = BuildAudioChain(object.GetEffects());
        const std::string name = NameSource(object);
        const bool mayEcho = !properties.effects.empty() || object.Type() == MVNodeType::CompositionObject;
        if (!mayEcho || name.empty()) continue;
        clips[FormatString("%g %s%s", object.speed, name, DescribeClipEffects(properties))].push_back(&object);
    }
    struct Normalized {
        std::vector<LSoundPart> heard;
        std::vector<MVSerial> parts;
    };
    std::map<std::string, Normalized> recordings;
    MVWholeClips found;
    for (auto& [text, parts] : clips) {
        // Any part would do, as they share speed, source and effects. There is at least one, since
        // a group is only made by adding to it.
        const std::string recording = DescribeNormalized(*parts[0]);
        std::ranges::sort(parts, {}, [](const MVObject* part) { return std::pair(part->origin, part->GetStart()); });
        for (auto first = parts.begin(); first != parts.end();) {
            const auto isNext = [](const MVObject* part, const MVObject* other) {
                return part->origin == other->origin && part->GetEnd() == other->GetStart();
            };
            // Finds the last part before a gap, or the end if there is none. With one origin,
            // parts at 0 to 1000, 1000 to 2500 and 3000 to 4000 make two runs, 0 to 2500 and 3000
            // to 4000. A run has at least one part, so next[-1] exists and the loop moves on.
            const auto last = std::ranges::adjacent_find(first, parts.end(), std::not_fn(isNext));
            const auto next = last == parts.end() ? last : last + 1;
            const int64_t start = (*first)->GetStart(), end = next[-1]->GetEnd();
            if (!recording.empty()) recordings[recording].heard.push_back(ToSource(**first, start, end));
            for (; first != next; ++first) {
                found[(*first)->Serial()] = {start, end, {}};
                if (!recording.empty()) recordings[recording].parts.push_back((*first)->Serial());
            }
        }
    }
    // Only now is each list complete, since clips with different speeds or later effects may add
    // to the same recording. All its parts share one list.
    for (auto& [text, recording] : recordings) {
        const auto heard = std::make_shared<LSoundParts>(std::move(recording.heard));
        for (const MVSerial part : recording.parts) found[part].normalized = heard;
    }
    return found;
}

LSoundSource CreateCompositionSoundSource(MVManagerFileCache& cache, const MVSourceComposition& composition,
                                          int32_t sampleRate, int channels) {
    return MixBuilder(cache).MakeMix(composition, sampleRate, channels).sound;
}

LSoundSource CreateObjectSoundSource(MVManagerFileCache& cache, const MVObject& object, const MVWholeClips& clips) {
    const Track track = MixBuilder(cache).MakeTrack(object, clips);
    // Must come before the format is asked for below. The mix of a single track puts the sound at
    // its time, and can keep its peak because nothing else is added.
    if (!track.sound->IsUsable()) return track.sound;
    return MakeCounted<MVCompositionSoundSource>(std::vector{track}, track.sound->GetSampleRate(),
                                                 track.sound->GetChannels(), track.sound->GetPeak(), object.GetEnd());
}

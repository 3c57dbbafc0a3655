#include "render/composition_player.h"

#include "audio/effects/speed.h"
#include "corelib/base/geometry.h"
#include "model/time_math.h"

namespace {

constexpr int kSampleRate = 44100, kChannels = 2;

}  // namespace

bool MVSoundPlayerComposition::Play(const MVSourceComposition& composition, int64_t from, double speed) {
    Stop();
    speed_ = speed;
    mix_ = CreateCompositionSoundSource(cache_, composition, kSampleRate, kChannels);
    if (!IsSame(speed, 1)) mix_ = ApplySpeedChange(mix_, speed);
    return Replay(from);
}

bool MVSoundPlayerComposition::Replay(int64_t from) {
    player_.Stop();
    mix_->SetPosition(MillisecondsToSamples(RoundToInteger(static_cast<double>(from) / speed_), kSampleRate));
    return player_.Play(mix_);
}

std::optional<int64_t> MVSoundPlayerComposition::GetTime() const {
    if (!player_.IsPlaying() || pieces_) return std::nullopt;
    return RoundToInteger(static_cast<double>(player_.GetTime()) * speed_);
}

void MVSoundPlayerComposition::PlayFrame(const MVSourceComposition& composition, int64_t time) {
    if (!pieces_ || !player_.IsPlaying()) {
        Stop();
        pieces_ =
            MakeCounted<MVScrubSoundSource>(CreateCompositionSoundSource(cache_, composition, kSampleRate, kChannels));
        if (!player_.Play(pieces_)) return Stop();
    }
    player_.ChangeSource([&] {
        pieces_->PlayPiece(MillisecondsToSamples(time, kSampleRate),
                           GetScrubFrames(kSampleRate, composition.format.frameRate));
    });
}

void MVSoundPlayerComposition::Stop() {
    player_.Stop();
    pieces_ = {};
    mix_.Reset();
}

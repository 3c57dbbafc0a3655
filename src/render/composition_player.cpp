/*
 * Plays a composition's mixed sound through one player, either continuously or as short pieces for
 * single frames. Load or PlayFrame creates the source, and at most one of `sound_` and `pieces_`
 * is set, because each calls Stop before it replaces the other. Stop drops both, so Load has to
 * come before the next Play.
 */
#include "render/composition_player.h"

#include "audio/effects/speed.h"
#include "corelib/base/geometry.h"
#include "model/time_math.h"

namespace {

constexpr int kSampleRate = 44100, kChannels = 2;

}  // namespace

void MVSoundPlayerComposition::Load(const MVSourceComposition& composition, int64_t loopStart, int64_t loopEnd,
                                    double speed) {
    Stop();
    speed_ = speed;
    LSoundSource mix = CreateCompositionSoundSource(cache_, composition, kSampleRate, kChannels);
    if (!IsSame(speed, 1)) mix = ApplySpeedChange(mix, speed);
    sound_ = MakeCounted<MVLoopedSound>(mix, ToFrames(loopStart), ToFrames(loopEnd));
}

// The loaded mix is already sped up, so positions in it are divided by the speed: 3000 ms at speed
// 2 are 1500 ms of sound, or 66150 frames.
double MVSoundPlayerComposition::ToFrames(int64_t time) const {
    return static_cast<double>(time) / speed_ * kSampleRate / 1000;
}

void MVSoundPlayerComposition::SetEnd(int64_t loopEnd) {
    if (sound_) sound_->SetEnd(ToFrames(loopEnd));
}

bool MVSoundPlayerComposition::Play(int64_t from) {
    player_.Stop();
    if (!sound_) return false;
    sound_->SetPosition(MillisecondsToSamples(RoundToInteger(static_cast<double>(from) / speed_), kSampleRate));
    return player_.Play(sound_);
}

void MVSoundPlayerComposition::SetLooping(bool loops) {
    if (sound_) player_.ChangeSource([&] { sound_->SetLooping(loops); });
}

std::optional<double> MVSoundPlayerComposition::GetTime() const {
    if (!player_.IsPlaying() || pieces_) return std::nullopt;
    return static_cast<double>(player_.GetTime()) * speed_;
}

void MVSoundPlayerComposition::PlayFrame(const MVSourceComposition& composition, int64_t time) {
    // The mix is created once and reused while it plays; later calls take only the frame rate from
    // `composition`.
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
    sound_ = {};
}

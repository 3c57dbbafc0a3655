/*
 * Plays short pieces of a mix on request, with silence after them. PlayPiece may replace the piece
 * at any time, while Read takes it part by part and fetches those parts from the mix.
 */
#include "render/scrub_sound.h"

#include <algorithm>

#include "model/time_math.h"

MVScrubSoundSource::MVScrubSoundSource(const LSoundSource& mix)
    : LSoundSourceBase(mix->GetSampleRate(), mix->GetChannels(), mix->GetPeak(), mix->GetStatus()), mix_(mix) {}

void MVScrubSoundSource::PlayPiece(int64_t start, int64_t frames) {
    const std::scoped_lock guard(lock_);
    piece_ = {start, start + frames};
}

void MVScrubSoundSource::Read(int32_t* samples, int64_t frames) {
    while (frames > 0) {
        // Asked again after each part, so a piece set meanwhile starts within the same buffer.
        // Without one, the rest is filled with zeros.
        const auto [start, end] = TakePiece(frames);
        if (start == end) break;
        mix_->SetPosition(start);
        mix_->Read(samples, end - start);
        samples += (end - start) * GetChannels();
        frames -= end - start;
    }
    std::fill_n(samples, frames * GetChannels(), 0);
}

MVScrubSoundSource::Piece MVScrubSoundSource::TakePiece(int64_t frames) {
    const std::scoped_lock guard(lock_);
    const int64_t start = piece_.next;
    piece_.next = std::min(start + frames, piece_.end);
    return {start, piece_.next};
}

int64_t GetScrubFrames(int32_t sampleRate, double frameRate) {
    return RoundToInteger(sampleRate * FrameLength(frameRate) / 1000);
}

// The sound while the time cursor is dragged: a short piece of the mix at each place, then silence.
#pragma once

#include <mutex>

#include "audio/core/source.h"

class MVScrubSoundSource : public LSoundSourceBase {
public:
    explicit MVScrubSoundSource(const LSoundSource& mix);

    // In frames of the mix. Drops the rest of the piece before. [any thread]
    void PlayPiece(int64_t start, int64_t frames);

    bool Prepare() override { return mix_->Prepare(); }
    void Read(int32_t* samples, int64_t frames) override;
    int64_t GetPosition() const override { return mix_->GetPosition(); }
    int64_t GetLength() const override { return mix_->GetLength(); }
    void SetPosition(int64_t frame) override { mix_->SetPosition(frame); }

private:
    struct Piece {
        int64_t next = 0, end = 0;
    };
    Piece TakePiece(int64_t frames);

    const LSoundSource mix_;
    std::mutex lock_;  // protects only the piece, since mixing takes too long for the main thread to wait
    Piece piece_;
};

// The length of a piece: one frame of the composition.
int64_t GetScrubFrames(int32_t sampleRate, double frameRate);

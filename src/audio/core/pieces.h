// The base of sounds that consist of pieces, played one after another. Only the current piece is open, since there may
// be thousands.
#pragma once

#include <optional>

#include "audio/core/source.h"

class LSoundPieces : public LSoundSourceBase {
public:
    void Read(int32_t* samples, int64_t frames) override;
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return GetStart(GetCount()); }
    void SetPosition(int64_t frame) override;

protected:
    using LSoundSourceBase::LSoundSourceBase;

    struct Piece {
        LSoundSource sound;  // if it isn't usable, the piece is silent
        int64_t first = 0;   // the frame of the sound with which the piece begins
    };
    virtual size_t GetCount() const = 0;
    virtual int64_t GetEnd(size_t piece) const = 0;  // in frames, counted from the start of the first piece
    virtual Piece Open(size_t piece) = 0;

private:
    int64_t GetStart(size_t piece) const { return piece > 0 ? GetEnd(piece - 1) : 0; }

    size_t current_ = 0;
    std::optional<Piece> open_;  // the current piece, if something was read from it
    int64_t position_ = 0;
};

/*
 * Plays pieces one after another as one stream, with silence before frame 0, after the last piece
 * and in place of sounds that aren't usable. Read() steps from piece to piece and SetPosition()
 * searches for one; both drop the open piece when current_ changes, so open_ never belongs to
 * another piece.
 */
#include "audio/core/pieces.h"

#include <algorithm>
#include <ranges>

void LSoundPieces::Read(int32_t* samples, int64_t frames) {
    while (frames > 0) {
        // A loop, since several empty pieces may end at this position; they are passed without
        // being opened.
        for (; current_ < GetCount() && position_ >= GetEnd(current_); ++current_) open_.reset();
        const bool isOutside = position_ < 0 || current_ == GetCount();
        if (!isOutside && !open_) {
            open_ = Open(current_);
            open_->sound->SetPosition(position_ - GetStart(current_) + open_->first);
        }
        int64_t count = frames;
        if (position_ < 0) count = std::min(count, -position_);
        if (!isOutside) count = std::min(count, GetEnd(current_) - position_);
        if (!isOutside && open_->sound->IsUsable()) {
            open_->sound->Read(samples, count);
        } else {
            std::fill_n(samples, count * GetChannels(), 0);
        }
        samples += count * GetChannels();
        position_ += count;
        frames -= count;
    }
}

void LSoundPieces::SetPosition(int64_t frame) {
    position_ = frame;
    const int64_t from = std::max<int64_t>(frame, 0);
    const auto pieces = std::views::iota(size_t{0}, GetCount());
    // The binary search needs ends that never decrease.
    const auto found = std::ranges::partition_point(pieces, [&](size_t piece) { return GetEnd(piece) <= from; });
    const auto piece = static_cast<size_t>(found - pieces.begin());
    if (piece != current_) open_.reset();
    current_ = piece;
    // Before frame 0, an open piece waits at its beginning until the silence has been read.
    if (open_) open_->sound->SetPosition(from - GetStart(piece) + open_->first);
}

/*
 * Gathers a stream of bytes in memory and hands it to a disc sink in runs of whole sectors. Write
 * copies into the free part of the buffer and reports it to Fill, which calls Flush once the
 * buffer is full; Flush then writes the run, or reads it back and compares. A partly filled buffer
 * stays in memory until the caller calls Flush.
 */
#include "disc/image/write_buffer.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int kCompareAttempts = 5;
constexpr uint32_t kReadyPollMs = 100;

// True if the tray is open, or the disc was changed or isn't ready yet. These errors don't mean that the written data
// is wrong.
bool IsNotReady(const LBurnStatus& status) {
    return status.HasSense(6, 0x28) || status.HasSense(2, 0x3A) || status.HasSense(2, 0) || status.HasSense(2, 4);
}

}  // namespace

LDiscWriteBuffer::LDiscWriteBuffer(LBlockSink& sink, bool compares)
    : sink_(sink), buffer_(size_t{sink.SectorsPerWrite()} * kDiscSector), onDisc_(compares ? buffer_.size() : 0) {}

LBurnStatus LDiscWriteBuffer::Write(LTaskContext& task, const void* data, uint64_t size) {
    const auto* from = static_cast<const uint8_t*>(data);
    while (size) {
        const std::span<uint8_t> room = Room();
        const size_t part = std::min<uint64_t>(size, room.size());
        if (from) {
            std::memcpy(room.data(), from, part);
            from += part;
        } else {
            std::memset(room.data(), 0, part);
        }
        size -= part;
        if (LBurnStatus status = Fill(task, part); !status.IsDone()) return status;
    }
    return {};
}

LBurnStatus LDiscWriteBuffer::Fill(LTaskContext& task, size_t size) {
    fill_ += size;
    return fill_ == buffer_.size() ? Flush(task) : LBurnStatus{};
}

LBurnStatus LDiscWriteBuffer::Flush(LTaskContext& task) {
    if (task.ShouldStop()) return {LBurnCode::Cancelled};
    if (!fill_) return {};
    const auto sectors = static_cast<uint32_t>(ToSectors(fill_));
    // Behind `fill_` the buffer may still hold bytes of the previous run, which would otherwise
    // reach the disc.
    std::fill(buffer_.begin() + static_cast<ptrdiff_t>(fill_),
              buffer_.begin() + static_cast<ptrdiff_t>(size_t{sectors} * kDiscSector), 0);
    LBurnStatus status =
        Compares() ? Compare(task, sectors) : sink_.WriteBlocks(task, sector_, buffer_.data(), sectors);
    // Cancelling keeps the data and the sector, so the same Flush can be repeated. After other
    // errors the buffer is emptied and the position still moves on, so the caller can continue
    // behind the failed run.
    if (status.Is(LBurnCode::Cancelled)) return status;
    sector_ += sectors;
    fill_ = 0;
    return status;
}

LBurnStatus LDiscWriteBuffer::Compare(LTaskContext& task, uint32_t sectors) {
    LBurnStatus status;
    // Waiting for the drive doesn't use up an attempt, so it lasts until the disc is ready or the
    // user cancels. Read errors and differences count, and after the fifth the last status is
    // returned.
    for (int attempt = 0; attempt < kCompareAttempts;) {
        if (task.ShouldStop()) return {LBurnCode::Cancelled};
        status = sink_.ReadBlocks(task, sector_, onDisc_.data(), sectors);
        if (status.Is(LBurnCode::Cancelled)) return status;
        if (IsNotReady(status)) {
            sink_.CloseTray();
            task.Sleep(kReadyPollMs);
            continue;
        }
        ++attempt;
        if (status.IsDone()) {
            if (std::memcmp(onDisc_.data(), buffer_.data(), size_t{sectors} * kDiscSector) == 0) return {};
            status.code = LBurnCode::VerifyFailed;
        } else {
            status.code = LBurnCode::ReadFailed;
        }
    }
    return status;
}

void LDiscWriteBuffer::MoveTo(uint32_t sector) {
    fill_ = 0;
    sector_ = sector;
}

uint32_t LDiscWriteBuffer::Sector() const { return sector_ + static_cast<uint32_t>(fill_ / kDiscSector); }

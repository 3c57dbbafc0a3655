/*
 * Stores the blocks of an image at their offsets in a file. Writing and reading share one file
 * position, and `position_` tracks it to avoid needless seeks. Finish has to come last: it sets
 * the final length and commits the file.
 */
#include "disc/image/image_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include <fcntl.h>

#include "disc/image/compilation.h"

namespace {

constexpr uint64_t kFlushBytes = 32 * 1024 * 1024;

LBurnStatus MakeError() { return {IsOutOfSpace(errno) ? LBurnCode::NoSpace : LBurnCode::WriteFailed}; }

// If the first byte is 0 and each byte equals the next one, all are 0. `size` must be at least 1.
bool IsZero(const void* data, size_t size) {
    const auto* const bytes = static_cast<const char*>(data);
    return bytes[0] == 0 && std::memcmp(bytes, bytes + 1, size - 1) == 0;
}

}  // namespace

LBurnStatus LImageFile::WriteBlocks(LTaskContext& task, uint32_t sector, const void* data, uint32_t sectors) {
    if (task.ShouldStop()) return {LBurnCode::Cancelled};
    const uint64_t start = uint64_t{sector} * kDiscSector, bytes = uint64_t{sectors} * kDiscSector;
    size_ = std::max(size_, start + bytes);
    // `position_` stays behind here, so the next block with data seeks over the hole.
    if (IsZero(data, bytes)) return {};  // leaves a hole in the file, which reads as zeros and takes no space
    if (position_ != start && !file_.File().Seek(start)) return MakeError();
    position_ = start + bytes;
    if (!file_.File().WriteBytes(data, bytes)) return MakeError();
    // Makes the system begin writing to the disk now. Otherwise all data would be written at the end.
    if (position_ % kFlushBytes == 0) sync_file_range(file_.File().Descriptor(), 0, 0, SYNC_FILE_RANGE_WRITE);
    return {};
}

LBurnStatus LImageFile::ReadBlocks(LTaskContext& task, uint32_t sector, void* data, uint32_t sectors) {
    if (task.ShouldStop()) return {LBurnCode::Cancelled};
    // Reading moves the file position. This value is never the start of a sector, so the next
    // write has to seek.
    position_ = UINT64_MAX;
    const size_t bytes = size_t{sectors} * kDiscSector;
    if (!file_.File().Seek(uint64_t{sector} * kDiscSector) || file_.File().ReadBytes(data, bytes) != bytes)
        return {LBurnCode::ReadFailed};
    return {};
}

LBurnStatus LImageFile::Finish(LTaskContext& task) {
    if (task.ShouldStop()) return {LBurnCode::Cancelled};
    // Holes at the end were never written; only this gives the file its full length.
    return file_.File().Truncate(size_) && file_.Commit() ? LBurnStatus{} : MakeError();
}

#include "media/cut_off.h"

#include <bit>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"

namespace {

std::string ReadAt(LFile& file, uint64_t position, size_t count) {
    std::string bytes(count, '\0');
    bytes.resize(file.Seek(position) ? file.ReadBytes(bytes.data(), count) : 0);
    return bytes;
}

// The file consists of boxes, each beginning with its size and its type.
bool IsMp4CutOff(LFile& file) {
    constexpr size_t kLongestHeader = 16, kShortestBox = 8;
    const uint64_t end = file.Size();
    for (uint64_t at = 0; at < end;) {
        const std::string header = ReadAt(file, at, kLongestHeader);
        LByteReader in(header);
        uint64_t bytes = in.Big(4);
        in.Skip(4);
        if (bytes == 1) {  // a larger number follows
            bytes = in.Big(4);
            bytes = bytes << 32 | in.Big(4);
        }
        if (bytes < kShortestBox) return false;  // 0 if the box reaches to the end of the file
        if (bytes > end - at) return true;
        at += bytes;
    }
    return false;
}

// The zeros at the start of a size tell how many bytes it has. If all other bits are set, the size is unknown.
uint64_t ReadMatroskaSize(LByteReader& in) {
    const int more = std::countl_zero(in.Peek());
    uint64_t size = in.Byte() & 0x7F >> more;
    for (int i = 0; i < more; ++i) size = size << 8 | in.Byte();
    return size + 1 == uint64_t{1} << 7 * (more + 1) ? 0 : size;
}

// After a short header, a single segment holds everything else.
bool IsMatroskaCutOff(LFile& file) {
    constexpr size_t kStart = 4096;
    const std::string start = ReadAt(file, 0, kStart);
    LByteReader in(start);
    in.Skip(4);
    in.Skip(ReadMatroskaSize(in));
    in.Skip(4);
    const uint64_t segment = ReadMatroskaSize(in);
    return !in.HasFailed() && segment > file.Size() - (start.size() - in.Left());
}

// Each tag has its size in its header, and once more behind it.
bool IsFlvCutOff(LFile& file) {
    constexpr size_t kHeader = 11, kSize = 4;
    const uint64_t end = file.Size();
    if (end < kSize) return true;
    const std::string behind = ReadAt(file, end - kSize, kSize);
    const uint64_t tag = LByteReader(behind).Big(kSize);
    if (tag < kHeader || tag > end - kSize) return true;
    const std::string header = ReadAt(file, end - kSize - tag, kHeader);
    LByteReader in(header);
    in.Skip(1);
    return in.Big(3) + kHeader != tag;
}

}  // namespace

bool IsCutOff(const std::string& path, std::string_view container) {
    const bool isMp4 = container.starts_with("mov,"), isMatroska = container.starts_with("matroska");
    LFile file;
    if ((!isMp4 && !isMatroska && container != "flv") || !file.Open(path, LFile::Read)) return false;
    return isMp4 ? IsMp4CutOff(file) : isMatroska ? IsMatroskaCutOff(file) : IsFlvCutOff(file);
}

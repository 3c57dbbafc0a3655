/*
 * Grows a byte vector on demand and copies each write to the current position, even when the
 * source lies in the vector itself.
 */
#include "corelib/files/memory_stream.h"

#include <algorithm>
#include <cstring>

#include "corelib/os/memory.h"

bool LMemoryStream::Write(const void* data, size_t size) {
    if (!size) return true;
    const size_t end = position_ + size;
    const auto from = reinterpret_cast<uintptr_t>(data), own = reinterpret_cast<uintptr_t>(bytes_.data());
    // A source below the buffer wraps to a huge difference, so one comparison checks both ends. It
    // must precede reserve, which may move the bytes.
    const bool isOwn = from - own < bytes_.size();
    if (end > bytes_.capacity()) {
        const size_t capacity = std::max(end, bytes_.capacity() * 2);
        if (end < size || !HasMemoryFor(capacity)) return false;
        bytes_.reserve(capacity);
    }
    bytes_.resize(std::max(end, bytes_.size()));
    std::memmove(&bytes_[position_], isOwn ? &bytes_[from - own] : data, size);
    position_ = end;
    return true;
}

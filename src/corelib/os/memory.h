// For buffers whose size a file or a user decides: a request that would take most of the memory left is refused, so
// that the work can say so and end well.
#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <new>

uint64_t GetPhysicalMemory();   // in bytes, as all here; 0 when it can't be told
uint64_t GetFreeMemory();       // that nothing uses at all, which is little on any system
uint64_t GetAvailableMemory();  // for this process; all ones when it can't be told

// Gives back to the system what is kept for the next buffers, after a lot of it was freed. Takes some milliseconds.
void ReleaseUnusedMemory();

// Small requests always pass; larger ones may take half of the available memory.
bool HasMemoryFor(uint64_t bytes);

// Null when refused. The elements are not set to anything.
template <class T = uint8_t>
std::unique_ptr<T[]> NewBufferChecked(uint64_t count) {
    if (count > std::numeric_limits<int64_t>::max() / sizeof(T) || !HasMemoryFor(count * sizeof(T))) return nullptr;
    return std::unique_ptr<T[]>(new (std::nothrow) T[count]);
}

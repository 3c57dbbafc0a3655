// For buffers whose size depends on a file or on the user. Requests for most of the remaining memory are refused, so
// that the program can report an error and continue.
#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <new>

uint64_t GetPhysicalMemory();   // in bytes, like all values here; 0 if it is unknown
uint64_t GetFreeMemory();       // memory that is completely unused; usually very little
uint64_t GetAvailableMemory();  // the memory that this process could get; the highest number if it is unknown

// Makes threads share the memory that they have freed, which otherwise stays with each of them. Call it at the start of
// the program.
void ShareFreedMemory();

// Returns memory that is kept for later use to the system. Call it after freeing a lot. Takes some milliseconds.
void ReleaseUnusedMemory();

// Small requests always succeed. Larger ones may take up to half of the available memory.
bool HasMemoryFor(uint64_t bytes);

// Null if the request is refused. The elements are uninitialised.
template <class T = uint8_t>
std::unique_ptr<T[]> NewBufferChecked(uint64_t count) {
    if (count > std::numeric_limits<int64_t>::max() / sizeof(T) || !HasMemoryFor(count * sizeof(T))) return nullptr;
    return std::unique_ptr<T[]>(new (std::nothrow) T[count]);
}

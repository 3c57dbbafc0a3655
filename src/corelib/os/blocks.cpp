#include "corelib/os/blocks.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <vector>

#include <malloc.h>
#include <sys/mman.h>

#include "corelib/os/memory.h"

namespace {

constexpr size_t kLargePage = 2 << 20;
constexpr size_t kSmallest = 1 << 20;  // smaller blocks come from the usual allocator
constexpr size_t kMostKept = 128 << 20;

#ifdef __clang__
// The sanitizer finds wrong uses of blocks only after they were freed.
constexpr bool kKeepsBlocks = !__has_feature(address_sanitizer);
#else
constexpr bool kKeepsBlocks = true;
#endif

void* MapLargePages(size_t bytes) {
    void* const mapped = mmap(nullptr, bytes + kLargePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) return nullptr;
    auto* const start = static_cast<uint8_t*>(mapped);
    const size_t before = -reinterpret_cast<uintptr_t>(start) % kLargePage;
    if (before > 0) munmap(start, before);
    munmap(start + before + bytes, kLargePage - before);
    madvise(start + before, bytes, MADV_HUGEPAGE);
    return start + before;
}

class Keeper {
public:
    struct Block {
        void* start;
        size_t bytes;  // whole large pages
    };

    Block Take(size_t bytes) {
        {
            const std::lock_guard guard(lock_);
            const auto fits = [&](const Block& block) { return block.bytes >= bytes && block.bytes <= 2 * bytes; };
            // The last one is probably still in the processor's cache.
            const auto found = std::find_if(kept_.rbegin(), kept_.rend(), fits);
            if (found != kept_.rend()) {
                const Block block = *found;
                bytes_ -= block.bytes;
                kept_.erase(std::next(found).base());
                return block;
            }
        }
        return {MapLargePages(bytes), bytes};
    }

    void GiveBack(Block block) {
        const std::lock_guard guard(lock_);
        kept_.push_back(block);
        bytes_ += block.bytes;
        KeepAtMost(kMostKept);
    }

    void Clear() {
        const std::lock_guard guard(lock_);
        KeepAtMost(0);
    }

private:
    void KeepAtMost(size_t bytes) {
        while (bytes_ > bytes) {
            munmap(kept_.front().start, kept_.front().bytes);
            bytes_ -= kept_.front().bytes;
            kept_.erase(kept_.begin());
        }
    }

    std::mutex lock_;
    std::vector<Block> kept_;  // the oldest first
    size_t bytes_ = 0;
};

// Never destroyed: other static objects may hold images.
Keeper& GetKeeper() {
    static Keeper& instance = *new Keeper;
    return instance;
}

}  // namespace

std::shared_ptr<void> NewBlock(size_t bytes) {
    if (!kKeepsBlocks || bytes < kSmallest) {
        const size_t whole = (bytes + kBlockAlignment - 1) / kBlockAlignment * kBlockAlignment;
        return {std::aligned_alloc(kBlockAlignment, whole), std::free};
    }
    const Keeper::Block block = GetKeeper().Take((bytes + kLargePage - 1) / kLargePage * kLargePage);
    if (!block.start) return nullptr;
    return {block.start, [block](void*) { GetKeeper().GiveBack(block); }};
}

void ShareFreedMemory() {
    constexpr int kPools = 4;  // so many threads rarely allocate at the same moment
    mallopt(M_ARENA_MAX, kPools);
    // Large requests get freed memory, too, instead of new pages each time. The allocator comes to similar limits by
    // itself, but only after a while.
    constexpr int kLargest = 32 << 20;  // it accepts no higher limit
    mallopt(M_MMAP_THRESHOLD, kLargest);
    mallopt(M_TRIM_THRESHOLD, 2 * kLargest);
}

void ReleaseUnusedMemory() {
    GetKeeper().Clear();
    malloc_trim(0);
}

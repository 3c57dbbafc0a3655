// Memory for images and other large data. The system clears new memory page by page on first use, which takes longer
// than most operations on an image. These blocks use large pages instead, and freed blocks are reused for the next
// image.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

constexpr size_t kBlockAlignment = 64;

// Null if there isn't enough memory. The contents are undefined.
std::shared_ptr<void> NewBlock(size_t bytes);

// The contents of a large file, shared without copying: either in such a block or in a text that was moved here.
struct LSharedBytes {
    LSharedBytes() = default;
    LSharedBytes(std::shared_ptr<const void> block, size_t size)
        : owner(std::move(block)), bytes(static_cast<const char*>(owner.get()), size) {}
    LSharedBytes(std::string text) {
        const auto held = std::make_shared<const std::string>(std::move(text));
        bytes = *held;
        owner = held;
    }

    std::shared_ptr<const void> owner;
    std::string_view bytes;
};

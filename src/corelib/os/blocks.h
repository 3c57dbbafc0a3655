// Memory for images and whatever else is as large. The system clears new memory page by page when it is first
// touched, which takes longer than most work on an image. So these blocks use large pages, and freed ones are kept
// for the next image.
#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

constexpr size_t kBlockAlignment = 64;

// Null when there is no memory. The contents are undefined.
std::shared_ptr<void> NewBlock(size_t bytes);

// The contents of a large file, which aren't copied: in such a block, or in a text that was moved here.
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

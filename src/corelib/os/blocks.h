// Memory for pictures and whatever else is as large. The system clears new memory page by page when it is first
// touched, which takes longer than most work on a picture. So it is asked for large pages, and what is given back is
// kept for the next one.
#pragma once

#include <cstddef>
#include <memory>

constexpr size_t kBlockAlignment = 64;

// Null without memory. What it holds isn't defined.
std::shared_ptr<void> NewBlock(size_t bytes);

// Loops over the rows of an image on all cores, for kernels that a task may stop and wants to hear of.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <thread>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// The rows that one call has to do: for (int y; rows.Next(y);) ...
class LRowBand {
public:
    bool Next(int& y);  // false at the end, and once the task was stopped

private:
    friend LResult ForRows(LTaskContext&, int, const std::function<void(LRowBand&)>&, int);

    struct Loop {
        bool IsStopped();  // asks the task, but now and then, and on the caller's thread alone

        LTaskContext& task;
        const int rows;
        const std::thread::id caller = std::this_thread::get_id();
        std::chrono::steady_clock::time_point asked = std::chrono::steady_clock::now();
        std::atomic<int> done = 0;
        std::atomic<bool> stopped = false;
    };
    LRowBand(Loop& loop, int first, int last) : loop_(loop), next_(first), told_(first), last_(last) {}

    Loop& loop_;
    int next_, told_, last_;
};

// Calls `work` for bands of 0..rows, side by side. Done or Cancelled; then some rows are done and some aren't.
LResult ForRows(LTaskContext& task, int rows, const std::function<void(LRowBand& rows)>& work, int minRows = 16);

// Makes any image a BGRA32 one. False, and nothing changed: without pixels, memory, or a way there.
bool ToColors(LImageBuffer& image);

// Gives `change` all pixels of a straight image in pieces of rows, as 0xAARRGGBB words that it may change. Images
// of packed RGB types keep their type, others become BGRA32. Failed, and nothing changed: without pixels, or no way
// there. `change` is copied for each band of rows, so that it may gather something on its way.
using LChangePixels = std::function<void(uint32_t* pixels, int count, int x, int y)>;
LResult ChangePixels(LTaskContext& task, LImageBuffer& image, const LChangePixels& change);

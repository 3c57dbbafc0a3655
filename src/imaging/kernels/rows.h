// Loops over the rows of an image on all cores, with progress and cancelling.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <thread>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// The rows for one call: for (int y; rows.Next(y);) ...
class LRowBand {
public:
    bool Next(int& y);  // false at the end, and if the task was stopped

private:
    friend LResult ForRows(LTaskContext&, int, const std::function<void(LRowBand&)>&, int);

    struct Loop {
        bool IsStopped();  // asks the task now and then, only on the caller's thread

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

// Calls `work` for bands of 0..rows on several threads. Returns Done or Cancelled, which leaves some rows undone.
LResult ForRows(LTaskContext& task, int rows, const std::function<void(LRowBand& rows)>& work, int minRows = 16);

// Converts an image to BGRA32. False without changes if it has no pixels, can't be converted, or there is no memory.
bool ToColors(LImageBuffer& image);

// Calls `change` for all pixels of a straight image, in pieces of rows, as 0xAARRGGBB words that it may change. Images
// of packed RGB types keep their type, others become BGRA32. Fails without changes if there are no pixels or no
// conversion. `change` is copied for each band of rows, so it may collect data.
using LChangePixels = std::function<void(uint32_t* pixels, int count, int x, int y)>;
LResult ChangePixels(LTaskContext& task, LImageBuffer& image, const LChangePixels& change);

/*
 * Runs work on the rows of an image in parallel and lets a task watch and stop it. ForRows gives
 * each call a band, and Next hands out its rows, adds finished ones to a shared count and ends
 * early once the loop is stopped. ChangePixels builds on this and shows its callback 32-bit words
 * for each packed type.
 */
#include "imaging/kernels/rows.h"

#include <algorithm>
#include <cassert>
#include <utility>

#include "corelib/threads/parallel.h"
#include "imaging/convert/rows.h"
#include "imaging/core/plane.h"
#include "imaging/ops/argb.h"

bool LRowBand::Loop::IsStopped() {
    constexpr auto kPause = std::chrono::milliseconds(50);
    // The order matters: `asked` isn't atomic, and the thread check keeps other threads from
    // reaching it.
    if (stopped || std::this_thread::get_id() != caller || std::chrono::steady_clock::now() - asked < kPause)
        return stopped;
    task.SetProgress(static_cast<double>(done) / rows);
    if (task.ShouldStop()) stopped = true;
    asked = std::chrono::steady_clock::now();  // asking may have taken long
    return stopped;
}

bool LRowBand::Next(int& y) {
    // Not after each row, since threads wait for each other when they write to the same place.
    constexpr int kTimes = 64;
    // Counts the rows handed out before, which are finished by now. With 6400 rows, a band reports
    // after every 100.
    if ((next_ - told_) * kTimes >= loop_.rows) loop_.done += next_ - std::exchange(told_, next_);
    if (next_ == last_ || loop_.IsStopped()) return false;
    y = next_++;
    return true;
}

LResult ForRows(LTaskContext& task, int rows, const std::function<void(LRowBand&)>& work, int minRows) {
    if (task.ShouldStop()) return LResult::Cancelled;
    // Remembers the current thread as the one that may talk to the task.
    LRowBand::Loop loop = {task, rows};
    ParallelRows(
        rows,
        [&](int first, int last) {
            LRowBand band(loop, first, last);
            work(band);
        },
        minRows, [&] { loop.IsStopped(); });
    if (loop.stopped) return LResult::Cancelled;
    task.SetProgress(1);
    return LResult::Done;
}

bool ToColors(LImageBuffer& image) {
    return image.HasPixels() && (image.GetType() == PixelBGRA32 || ConvertToPacked(image, PixelBGRA32, image));
}

LResult ChangePixels(LTaskContext& task, LImageBuffer& image, const LChangePixels& change) {
    if (!image.HasPixels() || (!IsPackedRgb(image.GetType()) && !ToColors(image))) return LResult::Failed;
    assert(!image.IsPremultiplied());

    constexpr int kPiece = 512;  // stays in the processor's nearest cache
    const LPlane plane(image);
    const LPixelType type = image.GetType();
    return ForRows(task, plane.height, [&](LRowBand& rows) {
        // A copy for each band, so that threads don't share the callback's state.
        const LChangePixels own = change;
        uint32_t words[kPiece];
        for (int y; rows.Next(y);) {
            if (type == PixelBGRA32) {
                // Gets the whole row in place, so callbacks can't rely on pieces of 512 pixels.
                own(reinterpret_cast<uint32_t*>(plane.Row(y)), plane.width, 0, y);
                continue;
            }
            for (int x = 0; x < plane.width; x += kPiece) {
                const int count = std::min(kPiece, plane.width - x);
                uint8_t* const at = plane.Row(y) + x * BitsPerPixel(type) / 8;
                UnpackRow(type, at, words, count);
                own(words, count, x, y);
                PackRow(type, words, at, count);
            }
        }
    });
}

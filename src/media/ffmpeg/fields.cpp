/*
 * Smooths the later field of a frame where it forms combs. RemoveCombs checks that the frame and
 * its successor fit together, then goes through every second line of each plane, where
 * RemoveCombsFromLine keeps a value or replaces it by the mean of its neighbours. Lines of the
 * other field are read but not written, so the treated lines don't influence each other and can be
 * worked on in parallel.
 */
#include "media/ffmpeg/fields.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "corelib/threads/parallel.h"

namespace {

constexpr int kVisible = 8;  // smaller differences may be noise

// Formats with a byte for each value. Colours have fewer columns and lines: half as many for a shift of 1.
constexpr struct {
    int format, columnShift, lineShift;
} kFormats[] = {{AV_PIX_FMT_YUV420P, 1, 1}, {AV_PIX_FMT_YUVJ420P, 1, 1}, {AV_PIX_FMT_YUV411P, 2, 0},
                {AV_PIX_FMT_YUV422P, 1, 0}, {AV_PIX_FMT_YUVJ422P, 1, 0}, {AV_PIX_FMT_YUV444P, 0, 0}};

struct Lines {
    const uint8_t *above, *own, *below;

    Lines(const AVFrame& frame, int plane, int y, int height) {
        const auto line = [&](int at) { return frame.data[plane] + ptrdiff_t{frame.linesize[plane]} * at; };
        // The first and the last line have a single neighbour, which is then used for both sides.
        above = line(y > 0 ? y - 1 : y + 1);
        own = line(y);
        below = line(y + 1 < height ? y + 1 : y - 1);
    }
};

void RemoveCombsFromLine(uint8_t* line, const Lines& now, const Lines& next, int width) {
    for (int x = 0; x < width; ++x) {
        const int above = now.above[x], own = now.own[x], below = now.below[x];
        // Positive if the value lies above or below both neighbours. With 100 above, 104 below and
        // 160 between them the tooth is 56; if the motion is 60, the result is 102. Without motion
        // the 160 stays, as it may be fine detail.
        const int tooth = std::max(own - std::max(above, below), std::min(above, below) - own);
        const int motion =
            std::max({std::abs(above - next.above[x]), std::abs(own - next.own[x]), std::abs(below - next.below[x])});
        line[x] = static_cast<uint8_t>(std::min(tooth, motion) > kVisible ? (above + below + 1) / 2 : own);
    }
}

}  // namespace

void RemoveCombs(AVFrame& frame, const AVFrame* next) {
    const auto* const kind = std::ranges::find(kFormats, frame.format, [](const auto& row) { return row.format; });
    // From a height of 4, colour planes with half the lines still have the two that Lines needs.
    if (!frame.interlaced_frame || kind == std::end(kFormats) || frame.height < 4) return;
    const bool fits =
        next && next->format == frame.format && next->width == frame.width && next->height == frame.height;
    // Other references may share the frame's buffer, such as the decoder's, so the frame needs its
    // own before it is changed.
    if (!fits || ffmpeg.av_frame_make_writable(&frame) < 0) return;
    frame.interlaced_frame = 0;
    const int laterLines = frame.top_field_first ? 1 : 0;  // the odd or the even ones
    for (int plane = 0; plane < 3; ++plane) {
        const int width = AV_CEIL_RSHIFT(frame.width, plane > 0 ? kind->columnShift : 0);
        const int height = AV_CEIL_RSHIFT(frame.height, plane > 0 ? kind->lineShift : 0);
        ParallelRows(height, [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                if (y % 2 != laterLines) continue;
                uint8_t* const line = frame.data[plane] + ptrdiff_t{frame.linesize[plane]} * y;
                RemoveCombsFromLine(line, Lines(frame, plane, y, height), Lines(*next, plane, y, height), width);
            }
        });
    }
}

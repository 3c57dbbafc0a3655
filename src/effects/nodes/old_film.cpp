// Makes images look like worn film: they flicker and shake, and show dust and scratches. The random numbers depend on
// the time of the frame, so that it always looks the same.
#include <algorithm>
#include <cmath>

#include "effects/nodes/image_effects.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/color.h"
#include "imaging/kernels/rows.h"
#include "imaging/kernels/xor_shift.h"
#include "imaging/ops/copy_rect.h"

namespace {

constexpr int kShakeStep = 60;  // milliseconds from one random place to the next

LResult Flicker(const LEffectFrame& frame, LXorShift128& random, bool flickers, bool monochrome) {
    // The number is drawn only when the flicker is on, so that switch also changes the dust and
    // scratches that come from the same generator. The low five bits give 69 to 100 percent.
    const int brightness = flickers ? static_cast<int>(random.Next() & 31) + 69 : 100;  // in percent
    if (brightness == 100 && !monochrome) return LResult::Done;
    LColorTable table;
    // Adding 50 rounds to the nearest: at 69 percent, 255 becomes 17645 / 100 = 176.
    for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>((50 + i * brightness) / 100);
    return ApplyToneTable(frame.task, frame.image, table, monochrome);
}

// Draws a speck of dust: a short line with random turns.
void DrawSpot(LImageBuffer& film, LXorShift128& random, int grain) {
    const int x = static_cast<int>(random.Below(static_cast<uint32_t>(film.GetWidth()))),
              y = static_cast<int>(random.Below(static_cast<uint32_t>(film.GetHeight())));
    // The square has room for a walk without turns. With a length of 0 and a grain of 1 it is 9
    // wide, the walk starts at 4, and its four steps paint 4 to 7.
    const int length = static_cast<int>(random.Below(20)), side = grain * (length * 2 + 9);
    // Alpha and colours are equal, from 0 to 126, which in premultiplied form is white at less
    // than half opacity.
    const uint32_t grey = random.Below(127), paint = MakeArgb(grey, grey, grey, grey);
    LImageBuffer spot(PixelBGRA32, side, side);
    if (!spot.HasPixels()) return;
    spot.Erase();
    LPoint at = {side / 2, side / 2};
    uint32_t heading = random.Next() & 3;
    for (int step = 0; step < length + 4; ++step) {
        spot.Part({at.x, at.y, at.x + grain, at.y + grain}).Fill(paint);
        const uint32_t turn = random.Next() & 3;
        // Two of the four numbers turn by a quarter: 1 goes one way and 0 the other, as adding 3
        // equals subtracting 1 once `& 3` is applied. The line can't reverse in one step.
        if (turn < 2) heading += turn == 1 ? 1 : 3;
        constexpr LPoint kWays[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
        at.x += kWays[heading & 3].x * grain;
        at.y += kWays[heading & 3].y * grain;
    }
    CopyImageRectAnyFormat(spot, {0, 0, side, side}, film, {x - side / 2, y - side / 2});
}

void DrawScratch(LImageBuffer& film, LXorShift128& random, int width) {
    // The factor stays below one half, so a scratch darkens: at the largest, 127, a value of 255
    // becomes 127.
    const uint32_t brightness = random.Next() & 127;
    const int x = static_cast<int>(random.Below(static_cast<uint32_t>(film.GetWidth())));
    // Part shares the film's pixels, so the table changes the film itself.
    LImageBuffer scratch = film.Part({x, 0, std::min(x + width, film.GetWidth()), film.GetHeight()});
    LColorTable table;
    for (uint32_t i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(i * brightness / 255);
    LPlainTaskContext task;
    (void)FilterApplyLut(task, scratch, table);
}

// The shift at a time, up to 0.9 % of the image's size. It changes linearly from one random place to the next.
double ShakeAt(int64_t time, int axis) {
    time = std::max<int64_t>(0, time);
    const int64_t step = time / kShakeStep;
    // Seeding with the step's number gives the same place whether it ends one step or begins the
    // next, so the path has no jumps. At 90 ms the step is 1 and the part 0.5, halfway between
    // places 1 and 2.
    const auto place = [&](int64_t number) {
        LXorShift128 random(number, axis);
        return (static_cast<int>(random.Below(19)) - 9) / 1000.0;
    };
    const double part = static_cast<double>(time % kShakeStep) / kShakeStep;
    return place(step) * (1 - part) + place(step + 1) * part;
}

LResult Shake(const LEffectFrame& frame) {
    LImageBuffer still;
    // Moving a picture within itself could overwrite pixels that are still to be read, hence the
    // copy. The frame is not erased, so the strip that the shifted copy leaves open keeps its old
    // pixels.
    if (!still.CopyFrom(frame.image)) return LResult::NoMemory;
    const LPoint place = {static_cast<int>(ShakeAt(frame.time, 0) * still.GetWidth()),
                          static_cast<int>(ShakeAt(frame.time, 1) * still.GetHeight())};
    BlitImageRect(still, {0, 0, still.GetWidth(), still.GetHeight()}, frame.image, place);
    return LResult::Done;
}

}  // namespace

LResult OldFilmEffect(const LEffectFrame& frame) {
    if (!frame.IsOn("enable")) return LResult::Done;
    LImageBuffer& film = frame.image;
    if (!IsPackedRgb(film.GetType()) && !ToColors(film)) return LResult::Failed;

    // One generator feeds flicker, dust and scratches in this order, so an added or dropped call
    // changes what comes after it. Dust follows the flicker and is not dimmed by it; the shake
    // comes last and moves the marks along with the picture.
    LXorShift128 random(frame.time);
    const LResult result = Flicker(frame, random, frame.IsOn("flicker"), frame.IsOn("monochrome"));
    if (result != LResult::Done) return result;
    if (frame.IsOn("spots")) {
        const int grain = std::max(1, std::min(film.GetWidth(), film.GetHeight()) / 432);
        for (uint32_t spots = random.Below(21) + 10; spots > 0; --spots) DrawSpot(film, random, grain);
    }
    if (frame.IsOn("lines")) {
        const int width = std::max(1, film.GetWidth() / 768);
        for (uint32_t lines = random.Below(3) + 1; lines > 0; --lines) DrawScratch(film, random, width);
    }
    return frame.IsOn("shake") ? Shake(frame) : LResult::Done;
}

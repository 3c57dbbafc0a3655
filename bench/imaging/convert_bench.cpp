// All pixel conversions of an image of 1920 x 1080, compared with swscale.
#include "bench/imaging/compare.h"
#include "bench/imaging/swscale.h"

#ifdef HAVE_SWSCALE

namespace {

void Convert(benchmark::State& state) {
    const auto format = [&](int64_t type) {
        LImageFormat wanted(static_cast<LPixelType>(type), 1920, 1080);
        // Our conversion and swscale use the same two buffers, so this alignment holds for both.
        wanted.AlignStrides(64);
        return wanted;
    };
    LImageBuffer from(format(state.range(0))), to(format(state.range(1)));
    from.Fill(0x80204060);
    to.Fill(0);
    // Its context is set up here, before the measured calls.
    SwscaleYardstick swscale(from, to, SWS_BILINEAR);
    Compare(
        state, [&] { to.ConvertFrom(from); }, swscale);
}

// Runs while globals are initialised, so the benchmarks are registered before main. It leaves out
// the pairs that swscale has no format for and those that our own conversion refuses.
const bool registered = [] {
    for (int from = 0; from < kPixelTypes; ++from)
        for (int to = 0; to < kPixelTypes; ++to) {
            if (SwscaleFormat(static_cast<LPixelType>(from)) == AV_PIX_FMT_NONE ||
                SwscaleFormat(static_cast<LPixelType>(to)) == AV_PIX_FMT_NONE)
                continue;
            // The result of ConvertFrom on this tiny image decides whether the pair gets a
            // benchmark. Both sides are even, which suits formats with one chroma sample for 2 x 2
            // pixels.
            LImageFormat format(static_cast<LPixelType>(from), 2, 2);
            format.AlignStrides(4);
            LImageBuffer small(format);
            small.Fill(0);
            if (LImageBuffer(static_cast<LPixelType>(to), 2, 2).ConvertFrom(small))
                benchmark::RegisterBenchmark("Convert", Convert)->Args({from, to})->UseManualTime()->Iterations(40);
        }
    return true;
}();

}  // namespace

#endif

// Applies each video effect to frames of 1920 x 1080 in the renderer's own format, and compares it with ffmpeg's filter
// of the same kind, if there is one. Effects that objects can have are applied to an object that fills the frame. On a
// busy machine, only the processor times are reliable.
#include <cstdlib>
#include <filesystem>
#include <optional>

#include <sys/resource.h>

#include "bench/imaging/compare.h"
#include "effects/nodes/chain.h"
#include "effects/nodes/video_nodes.h"
#include "effects/records/object_effects.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"

namespace {

LPlainTaskContext task;
constexpr LSize kSize = {1920, 1080};

LImageBuffer MakePhoto() {
    LImageBuffer image(LImageFormat(PixelBGRA32, kSize.width, kSize.height, LAlpha::Premultiplied));
    // The low 24 bits get a pattern and the alpha is always 255, so premultiplying changes
    // nothing. The arithmetic is in int: for the last pixel, 2070601 >> 6 = 32353, and 32353 *
    // 0x010203 = 2136948003 just fits. A larger image would overflow.
    for (int y = 0; y < kSize.height; ++y)
        for (int x = 0; x < kSize.width; ++x)
            image.Row<uint32_t>(y)[x] =
                0xFF000000 | static_cast<uint32_t>((x * y >> 6) * 0x010203 ^ x << 4) % 0x1000000;
    return image;
}

// Returns an image that was made before the measurement.
class OneImage : public LMediaSource {
public:
    OneImage() { format_ = LMediaVideoFormat(LImageFormat(PixelBGRA32, kSize.width, kSize.height)); }
    // Must be filled again before each ReadFrame, which moves it out.
    LImageBuffer next;

    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        frame = {std::move(next), time_};
        return true;
    }
    // Only sets the time that the next frame carries, so that an effect that changes over time can
    // be measured at a chosen moment.
    bool Seek(int64_t milliseconds) override {
        time_ = milliseconds;
        return true;
    }
    bool IsAtEnd() const override { return false; }

private:
    int64_t time_ = 0;
};

// The best of several runs. It starts with huge values, so the first Keep replaces them. Each
// minimum is kept on its own, so the two may come from different runs.
struct Times {
    double seconds = 1e9, processor = 1e9;

    void Keep(const Times& other) {
        seconds = std::min(seconds, other.seconds);
        processor = std::min(processor, other.processor);
    }
};

// The processor time of programs that were started and have ended.
double ProcessorSecondsOfOthers() {
    rusage usage;
    // A child is counted once it has ended and been waited for, which std::system does before it
    // returns.
    getrusage(RUSAGE_CHILDREN, &usage);
    const auto seconds = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// The time of one frame: a run of the program with the filter, minus one without.
Times TimesOfFilter(const std::string& filter) {
    constexpr int kFrames = 50;
    // The photo is saved at the first call only, and later filters read the same file.
    static const std::string photo = [] {
        RegisterImageCodecs();
        const std::string path = std::filesystem::temp_directory_path() / "effects_bench.bmp";
        (void)SaveImageFile(MakePhoto(), path);  // if it fails, the filter can't be measured
        return path;
    }();
    // Runs ffmpeg three times and keeps the best times. The loop filter repeats the one photo, and
    // the null output discards the frames, so no encoder is measured. A filter that ffmpeg rejects
    // ends the whole program.
    const auto run = [&](const std::string& more) {
        Times best;
        for (int i = 0; i < 3; ++i) {
            const double before = ProcessorSecondsOfOthers();
            const double seconds = Seconds([&] {
                const std::string command = "ffmpeg -v error -nostdin -i " + photo +
                                            " -vf 'format=bgra,loop=" + std::to_string(kFrames) + ":1:0" + more +
                                            "' -f null -";
                if (std::system(command.c_str()) != 0) std::abort();
            });
            best.Keep({seconds, ProcessorSecondsOfOthers() - before});
        }
        return best;
    };
    // Measured once for all filters. It holds what isn't the filter's work: starting the program,
    // reading the photo and converting it. If a run takes 0.9 s with the filter and 0.4 s without,
    // a frame costs 0.5 s / 50 = 10 ms.
    static const Times alone = run("");
    const Times with = run("," + filter);
    return {(with.seconds - alone.seconds) / kFrames, (with.processor - alone.processor) / kFrames};
}

// Ids that IsKnownEffectId rejects become a video node directly, and `value` is ignored for them.
// The others go through an effect list and a chain, as effects of an object.
LMediaSourceRef MakeNode(const LMediaSourceRef& source, MVEffectId id, std::optional<double> value) {
    if (!IsKnownEffectId(id)) return CreateVideoNode(source, CreateEffectParams(id));
    MVEffectList effects;
    const auto& parameters = effects.AppendChild(CloneEffectParams(id)).GetChildren();
    // The cast is unchecked: a case with a value needs an effect whose first parameter is a
    // number.
    if (value) static_cast<MVNumberParameter&>(*parameters[0]).constant = *value;
    // The first number is (1920 + 1080) / 20000 = 0.15, and the rectangle is the whole frame.
    return MakeEffectChain(source, effects,
                           {(kSize.width + kSize.height) / 20000.0, {0, 0, kSize.width, kSize.height}});
}

// One row of the table below. An empty `filter` means that there is nothing to compare with.
struct Case {
    MVEffectId id;
    const char* name;
    const char* filter = "";
    int64_t time = 3000;               // of the frame, in milliseconds
    std::optional<double> value = {};  // of the effect's first parameter
};

void Run(benchmark::State& state, const Case& effect) {
    RegisterImageCodecs();
    const LImageBuffer photo = MakePhoto();
    const auto source = MakeCounted<OneImage>();
    Times best;
    for (auto _ : state) {
        // Each iteration needs a fresh copy, since the previous one was moved into the chain.
        // Copying happens before the clock starts.
        source->next.CopyFrom(photo);
        const double before = ProcessorSeconds();
        // Building the node is part of the measured time, like reading the frame. Seek comes
        // first, since it sets the time for which the effect is drawn. Premultiply is included, so
        // every effect is measured up to the same form of result.
        const double seconds = Seconds([&] {
            const LMediaSourceRef node = MakeNode(source, effect.id, effect.value);
            LVideoFrame frame;
            node->Seek(effect.time);
            if (!node->ReadFrame(task, frame, kNoTimeout)) state.SkipWithError("no image");
            frame.image.Premultiply();
        });
        // UseManualTime makes the benchmark report this time, which leaves out the copying of the
        // photo. The counters below show the best iteration instead.
        state.SetIterationTime(seconds);
        best.Keep({seconds, ProcessorSeconds() - before});
    }
    state.counters["ms"] = best.seconds * 1e3;
    state.counters["processor_ms"] = best.processor * 1e3;
    if (!*effect.filter) return;
    const Times other = TimesOfFilter(effect.filter);
    state.counters["ffmpeg_ms"] = other.seconds * 1e3;
    // Below 1, our effect is faster: 5 ms against 10 ms of the filter gives 0.5.
    state.counters["ratio"] = best.seconds / other.seconds;
    state.counters["processor_ratio"] = best.processor / other.processor;
}

// An id may occur more than once, with another value or time: EffectBlurSharpen blurs with its
// default and sharpens with -10, and EffectSnow is also drawn at 600'000 ms, which is ten minutes.
// FadeIn is taken at 500 ms instead of 3000. In TwoTone, the doubled backslash leaves one for
// ffmpeg, which would otherwise end the filter at the comma.
constexpr Case kEffects[] = {
    {EffectBlackWhite, "BlackWhite", "hue=s=0"},
    {EffectSepia, "Sepia", "colorchannelmixer=.31:.62:.16:0:.24:.56:.16:0:.24:.39:.08"},
    {EffectNegative, "Negative", "negate"},
    {EffectOldFilm, "OldFilm"},
    {EffectNoise, "Noise", "noise=alls=25:allf=t"},
    {EffectColorAdjust, "ColorAdjust", "eq=brightness=0.3:contrast=1.25"},
    {EffectEdges, "Edges", "sobel"},
    {EffectPosterize, "Posterize", "lutrgb=r=trunc(val/64)*64:g=trunc(val/64)*64:b=trunc(val/64)*64"},
    {EffectOilPainting, "OilPainting"},
    {EffectWaves, "Waves"},
    {EffectRipple, "Ripple"},
    {EffectColorStretch, "ColorStretch", "huesaturation=hue=90"},
    {EffectPixelate, "Pixelate", "pixelize=w=54:h=54"},
    {EffectBlurSharpen, "Blur", "gblur=sigma=31"},
    {EffectBlurSharpen, "Sharpen", "unsharp=13:13:1", 3000, -10},
    {EffectCrop, "Crop"},
    {EffectSaturation, "Saturation", "huesaturation=saturation=.25"},
    {EffectHue, "Hue", "huesaturation=hue=90"},
    {EffectTemperature, "Temperature", "colortemperature=temperature=4000"},
    {EffectOpacity, "Opacity", "colorchannelmixer=aa=0.5"},
    {EffectAutoLevels, "AutoLevels", "normalize=smoothing=0"},
    {EffectGreenScreen, "GreenScreen", "colorkey=green:0.3:0.1"},
    {EffectTint, "Tint", "colorize=hue=220:mix=0.5"},
    {EffectRotate, "Rotate", "perspective"},
    {EffectMirror, "Mirror"},
    {EffectTwoTone, "TwoTone", "lutrgb=r=gt(val\\,128)*255:g=gt(val\\,128)*255:b=gt(val\\,128)*255"},
    {EffectBorder, "Border", "drawbox=t=108"},
    {EffectVignette, "Vignette", "vignette"},
    {EffectTiles, "Tiles"},
    {EffectCartoon, "Cartoon"},
    {EffectColorCurves, "ColorCurves", "curves=vintage"},
    {EffectExposure, "Exposure", "exposure=0.5"},
    {EffectShadow, "Shadow"},
    {EffectZoom, "Zoom"},
    {EffectFishEye, "FishEye", "lenscorrection=k1=-0.2:i=bilinear"},
    {EffectGlow, "Glow"},
    {EffectView360, "View360", "v360=e:flat:interp=near"},
    {EffectFadeIn, "FadeIn", "", 500},
    {EffectSpotlight, "Spotlight"},
    {EffectFlip, "Flip", "hflip"},
    {EffectNoiseReduction, "NoiseReduction", "nlmeans"},
    {EffectBalloons, "Balloons"},
    {EffectSnowflakes, "Snowflakes"},
    {EffectSnow, "Snow"},
    {EffectSnow, "SnowOfTenMinutes", "", 600'000},
};

// Runs while the program's globals are initialised, so the benchmarks are registered before main
// looks for them. The variable exists only to make the lambda run.
const bool registered = [] {
    for (const auto& effect : kEffects)
        benchmark::RegisterBenchmark(effect.name, Run, effect)->UseManualTime()->Iterations(40);
    return true;
}();

}  // namespace

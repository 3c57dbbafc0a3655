/*
 * Tests what rendering keeps in memory: effect renders and media files in the render cache,
 * finished frames in the frame cache, and the limits for both. A generated video counts how often
 * it is opened, read and moved, so the tests can tell decoding from reuse. BeginFrame starts a new
 * round in the render cache: what the current frame uses has to stay, while older things may go to
 * make room. Photos are real files that some tests move or delete, so an unchanged picture must
 * come from memory.
 */
#include <atomic>
#include <random>
#include <thread>

#include <gmock/gmock.h>

#include "imaging/files/image_file.h"
#include "project/media_backend.h"
#include "render/composition_source.h"
#include "render/frame_cache.h"
#include "render/manager_render.h"
#include "tests/project/full_composition.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;

namespace {

std::shared_ptr<const LImageBuffer> MakeImage(int width, int height) {
    return std::make_shared<const LImageBuffer>(PixelBGRA32, width, height, LAlpha::Premultiplied);
}

constexpr LSize kSize = {10, 10};
// 10 x 10 pixels of 4 bytes each.
constexpr size_t kBytes = 400;  // the size of one image

// Frames of 8 x 8 pixels, 10 a second. Their blue channel is the frame's number.
class Video : public LMediaSource {
public:
    explicit Video(int64_t duration = kUnknownDuration) {
        format_ = LMediaVideoFormat(LImageFormat(PixelBGR24, 8, 8), 10);
        duration_ = duration;
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        frame.image.Create(format_);
        // Blue is the lowest byte, so frame 5 has a blue of 5. From 256 on, the number would spill
        // into green.
        frame.image.Fill(0xFF000000 | static_cast<uint32_t>(next_));
        frame.time = next_++ * 100;
        frame.duration = 100;
        ++read;
        return true;
    }
    bool Seek(int64_t milliseconds) override {
        // Counts only seeks that change the next frame: going to 540 while frame 5 is next is no
        // jump.
        jumps += next_ != milliseconds / 100;
        next_ = milliseconds / 100;
        return true;
    }
    bool IsAtEnd() const override { return false; }

    // Shared by all videos, since the backend creates them out of the tests' reach. A test sets
    // the counter it needs to zero first. Atomic, because decoders may run on several threads.
    static inline std::atomic<int> read = 0, jumps = 0;

private:
    int64_t next_ = 0;
};

class Videos : public MVMediaBackend {
public:
    // Registers itself for its whole life, so it has to exist before a cache opens a video.
    Videos() { SetMediaBackend(this); }
    ~Videos() override { SetMediaBackend(nullptr); }
    LMediaSourceRef OpenVideo(const std::string& path) override {
        ++opened;
        // Any other name counts as opened too, but gives the null source.
        return path == "video" ? LMediaSourceRef(MakeCounted<Video>()) : GetNullMediaSource();
    }

    int opened = 0;
};

}  // namespace

// The cache never exceeds its limit, and keeps everything that the current frame uses.
TEST(RenderCache, KeepsItsLimit) {
    std::mt19937 random(7);
    MVManagerRenderCache cache(20 * kBytes);
    for (int frame = 0; frame < 300; ++frame) {
        cache.BeginFrame();
        std::vector<MVSerial> used;
        size_t bytes = 0;
        for (int i = 0; i < 8; ++i) {
            const auto object = static_cast<MVSerial>(random() % 40 + 1);
            // A render takes 40 to 1600 bytes, so eight may need 12,800 where the limit is 8000.
            // Some are then not stored, and the search below finds nothing.
            const int height = static_cast<int>(random() % 40) + 1;
            if (!cache.FindEffectRender({object})) cache.StoreEffectRender({object}, {.image = MakeImage(10, height)});
            const MVObjectRender* const render = cache.FindEffectRender({object});
            // The same object may be drawn twice in a frame, but its bytes count once.
            if (render && std::ranges::find(used, object) == used.end()) {
                used.push_back(object);
                bytes += render->image->GetFormat().GetByteSize();
            }
            ASSERT_LE(cache.GetByteSize(), cache.GetLimit());
            ASSERT_GE(cache.GetByteSize(), bytes);
        }
        for (const MVSerial object : used) ASSERT_TRUE(cache.FindEffectRender({object})) << frame;
    }
    // More than the whole limit can never be freed. The full limit can, but only in a new frame,
    // when nothing is in use.
    EXPECT_FALSE(cache.MakeRoom(21 * kBytes));
    cache.BeginFrame();
    EXPECT_TRUE(cache.MakeRoom(20 * kBytes));
    EXPECT_EQ(cache.GetByteSize(), 0u);
}

TEST(RenderCache, Files) {
    Videos videos;
    MVManagerRenderCache cache(1 << 20);
    const std::string path = MakePhoto();
    // Each call is a frame of its own and goes the full way: get the file, ask for an image, read
    // it, and store the file again.
    const auto get = [&](const std::string& name, bool isVideo = false, int64_t time = 0) {
        cache.BeginFrame();
        const auto file = cache.GetFile(name, isVideo);
        const auto image = file->Ask(time, {320, 180}, cache.GetFrame());
        file->Read(*image);
        cache.StoreFile(file);
        return image->pixels;
    };
    const auto photo = get(path);
    ASSERT_TRUE(photo);
    EXPECT_EQ(photo->GetSize(), (LSize{320, 180}));
    // The same pointer shows that the photo wasn't read twice.
    EXPECT_EQ(get(path), photo);
    EXPECT_FALSE(get(ScratchFolder() + "/фото.png")) << "another name, another file";

    const auto blueAt = [&](int64_t time) {
        MVMatrix place;
        return get("video", true, time)->GetFor(place, 1, true).pixels->Row(0)[0];
    };
    Video::read = 0;
    EXPECT_EQ(blueAt(500), 5);
    EXPECT_EQ(blueAt(500), 5);
    // Frame 5 covers 500 to 599 ms, so 540 needs no new read.
    EXPECT_EQ(blueAt(540), 5);
    EXPECT_EQ(Video::read, 1);
    EXPECT_EQ(blueAt(100), 1);
    EXPECT_EQ(videos.opened, 1);
    // The first call gives nothing, so the second is made as well. Two tries add only one opening.
    EXPECT_FALSE(get("none", true) || get("none", true));
    EXPECT_EQ(videos.opened, 2) << "not tried again at once";
}

TEST(RenderCache, VideosStayOpenInLittleMemory) {
    Videos videos;
    MVManagerRenderCache cache(20 * kBytes);
    // Takes 7600 of 8000 bytes. It is used in every frame below, so it can't be dropped to make
    // room for the video.
    cache.StoreEffectRender({1}, {.image = MakeImage(10, 190)});  // nearly fills it
    for (int64_t time = 0; time < 1000; time += 100) {
        cache.BeginFrame();
        const auto file = cache.GetFile("video", true);
        file->Read(*file->Ask(static_cast<double>(time), {8, 8}, cache.GetFrame()));
        EXPECT_TRUE(cache.FindEffectRender({1}));
        cache.StoreFile(file);
    }
    // The decoder must survive from frame to frame, or each of the ten would open the video again.
    EXPECT_EQ(videos.opened, 1);
    cache.BeginFrame();
    EXPECT_TRUE(cache.MakeRoom(20 * kBytes));
    EXPECT_EQ(cache.GetByteSize(), 0u);
}

// The renderers of an export share what they decode. Where a video overlaps itself, each time has its own decoder.
TEST(RenderCache, ExportsDecodeEachFrameOnce) {
    Videos videos;
    MVVideoSource source("video", LMediaVideoFormat(LImageFormat(PixelBGR24, 720, 720), 10), 10'000);  // fills it
    const auto composition = std::make_shared<MVSourceComposition>("", LAspectRatio{1, 1}, 4000);
    composition->backgroundColor = {0, 0, 0};
    // At film time t, one object shows the video at t and the other at t + 3000, so two distant
    // places are needed at once.
    for (const int64_t start : {0, -3000}) {
        MVObject& video = composition->AppendChild(source.CreateObject());
        video.origin = start;
        video.GetTransform().GetOpacity().constant = 0.5;
    }
    Video::read = Video::jumps = 0;
    const LMediaSourceRef film =
        CreateCompositionVideoSource(composition, LMediaVideoFormat(LImageFormat(PixelBGRA32, 8, 8), 20));
    LPlainTaskContext task;
    LVideoFrame frame;
    for (int i = 0; i < 80; ++i) {
        ASSERT_TRUE(film->ReadFrame(task, frame));
        // The film has 20 frames a second and the video 10, so each video frame is shown twice.
        // Film frame 10 mixes frames 5 and 35: 5 * 0.5 + 35 * 0.25 = 11.25.
        const int front = i / 2, behind = i / 2 + 30;  // half of the front one over a half of the other
        ASSERT_NEAR(frame.image.Row(4)[4 * 4], front * 0.5 + behind * 0.25, 1) << i;
    }
    EXPECT_EQ(videos.opened, 2);
    EXPECT_LE(Video::jumps, 1) << "to the start of the second one";
    // 80 film frames show 40 different video frames at each of the two places, which makes 80
    // reads and a few to spare.
    EXPECT_LE(Video::read, 80 + 4);
}

TEST(RenderCache, EachTimeOfAVideoHasADecoder) {
    constexpr int kTimes = 9;
    Videos videos;
    MVMediaFile file("video", true);
    Video::jumps = 0;
    for (uint64_t frame = 1; frame <= 20; ++frame) {
        for (int i = 0; i < kTimes; ++i) {
            // Nine places 5 seconds apart, each moving on by one video frame per round. A decoder
            // that served two of them would have to jump every time.
            const auto image = file.Ask(static_cast<double>(frame) * 100 + i * 5000, {8, 8}, frame);
            file.Read(*image);
            EXPECT_TRUE(image->pixels);
        }
        file.DropOldImages();
    }
    EXPECT_EQ(videos.opened, kTimes);
    // One jump per decoder, to its starting place, is all that is allowed in 180 reads.
    EXPECT_LE(Video::jumps, kTimes);
}

TEST(RenderCache, LargePhotosAreKeptAsSmallAsTheyAreShown) {
    const std::string path = MakePhoto(), moved = path + ".moved";
    MVSourceComposition composition("", {16, 9}, 1000);
    composition.AppendChild(MVImageSource(path, LMediaVideoFormat(LImageFormat(PixelBGR24, 320, 180))).CreateObject());
    const auto paint = [&](MVManagerRender& render, int width) {
        const LSize size = {width, width * 9 / 16};
        const MVMatrix view = GetUnitsToPixels(size, composition.GetAspect());
        LPlainTaskContext task;
        LImageBuffer frame;
        EXPECT_TRUE(render.RenderFrame(task, composition, 0, view, size, frame));
        const auto* const pixels = frame.Row<uint32_t>(0);
        return std::vector(pixels, pixels + size.width * size.height);
    };
    // The photo at full size with 4 bytes a pixel, 230,400 bytes. The first renderer has room for
    // ten of these, the second for just one.
    constexpr size_t kPhoto = 320 * 180 * 4;
    MVManagerRender large(std::make_unique<MVPainterBitmap>(), {.frames = 0, .others = 10 * kPhoto});
    MVManagerRender small(std::make_unique<MVPainterBitmap>(), {.frames = 0, .others = kPhoto});
    const auto shown = paint(small, 160);
    // With the file out of the way, the same picture can only come from memory.
    ASSERT_EQ(rename(path.c_str(), moved.c_str()), 0);
    EXPECT_TRUE(paint(small, 160) == shown) << "not read again";
    ASSERT_EQ(rename(moved.c_str(), path.c_str()), 0);
    EXPECT_TRUE(paint(small, 320) == paint(large, 320)) << "read again, since a larger one is needed";
    // This renderer already holds the photo at 320 pixels, yet at 160 it must paint the same
    // pixels as the one that read it for 160.
    EXPECT_TRUE(paint(large, 160) == shown);
}

TEST(RenderCache, HiddenPhotosAreNotRead) {
    std::vector<std::string> paths;
    LImageBuffer white(PixelBGR24, 320, 180);
    white.Fill(0xFFFFFFFF);
    for (int i = 0; i < 5; ++i) {
        paths.push_back(ScratchFolder() + "/" + std::to_string(i) + ".png");
        ASSERT_TRUE(SaveImageFile(white, paths.back()));
    }
    paths.push_back(MakePhoto());  // in front of the others
    MVSourceComposition composition("", {16, 9}, 1000);
    for (const std::string& path : paths) {
        composition.AppendChild(MVImageSource(path, LMediaVideoFormat(white.GetFormat())).CreateObject());
    }
    // Room for two photos at full size, while the composition has six.
    MVManagerRender render(std::make_unique<MVPainterBitmap>(), {.frames = 0, .others = 2 * 320 * 180 * 4});
    const auto paint = [&] {
        const MVMatrix view = GetUnitsToPixels({320, 180}, composition.GetAspect());
        LPlainTaskContext task;
        LImageBuffer frame;
        EXPECT_TRUE(render.RenderFrame(task, composition, 0, view, {320, 180}, frame));
        const auto* const pixels = frame.Row<uint32_t>(0);
        return std::vector(pixels, pixels + 320 * 180);
    };
    const auto shown = paint();
    // The second painting has no files left. Had the covered photos been read, they could have
    // pushed out the visible one.
    for (const std::string& path : paths) EXPECT_EQ(unlink(path.c_str()), 0);
    EXPECT_TRUE(paint() == shown) << "there is only room for the front one";
}

TEST(RenderCache, PhotosAreReadAhead) {
    const std::string path = MakePhoto();
    MVSourceComposition composition("", {16, 9}, 5000);
    composition.AppendChild(MVImageSource(path, LMediaVideoFormat(LImageFormat(PixelBGR24, 320, 180))).CreateObject())
        .origin = 3000;
    // Shared with the renderer, so the test can see what has been read without painting.
    const auto cache = std::make_shared<MVManagerRenderCache>(1 << 20);
    MVManagerRender render(std::make_unique<MVPainterBitmap>(), {}, cache);
    const MVMatrix view = GetUnitsToPixels({160, 90}, composition.GetAspect());
    const auto isRead = [&] {
        // Only asks and never reads, so the flag can't be set by the test itself.
        return cache->GetFile(path, false)->Ask(0, {1, 1}, cache->GetFrame())->isRead.load();  // at any size
    };
    render.ReadAhead(composition, 2000, view, {160, 90});
    EXPECT_FALSE(isRead()) << "not shown then";
    render.ReadAhead(composition, 3000, view, {160, 90});
    // The reading goes on in the background, so this waits for it, up to 10 seconds.
    for (int i = 0; i < 1000 && !isRead(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_TRUE(isRead());
}

TEST(FrameCache, PlaysFromMemory) {
    MVFrameCache cache(10 * kBytes);
    cache.SetView(kSize, {});
    for (int64_t time = 0; time < 12; ++time) cache.Store(1, time, MakeImage(10, 10));
    // Twelve frames in room for ten pushed out 0 and 1. Storing 3 again replaces it and makes it
    // the newest, so it moves to the end.
    cache.Store(1, 3, MakeImage(10, 10));
    EXPECT_THAT(cache.GetTimes(1), ElementsAre(2, 4, 5, 6, 7, 8, 9, 10, 11, 3)) << "the oldest made room";
    EXPECT_EQ(cache.FramesForPreview(), 9);
    EXPECT_TRUE(cache.Find(1, 3));
    EXPECT_FALSE(cache.Find(2, 3));
    // The end is exclusive: 4 to 7 keeps 4, 5 and 6.
    cache.KeepFramesInRange(1, 4, 7);
    EXPECT_THAT(cache.GetTimes(1), ElementsAre(4, 5, 6));
    // Setting an equal view must not lose the frames; a shift by one pixel makes them useless.
    cache.SetView(kSize, {});
    EXPECT_TRUE(cache.Find(1, 5));
    cache.SetView(kSize, {.tx = 1});
    EXPECT_FALSE(cache.Find(1, 5)) << "another part of the composition";
}

TEST(RenderLimits, LeaveRoomForOthers) {
    constexpr size_t mebi = 1 << 20, gibi = 1 << 30;
    // In both cases each share is a quarter of the last argument: 4 of 16 GiB here, 512 MiB of 2
    // GiB below.
    const auto limits = MVRenderLimits::ForMemory(8000 * mebi, 8000 * mebi, 16 * gibi);
    EXPECT_EQ(limits.frames, 4 * gibi);
    EXPECT_EQ(limits.others, 4 * gibi);
    const auto small = MVRenderLimits::ForMemory(1000 * mebi, 1000 * mebi, 2 * gibi);
    EXPECT_EQ(small.frames, 512 * mebi);
    EXPECT_EQ(small.others, 512 * mebi);
}

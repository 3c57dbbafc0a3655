#include <random>

#include <gmock/gmock.h>

#include "imaging/files/image_file.h"
#include "project/media_backend.h"
#include "render/frame_cache.h"
#include "render/frame_files.h"
#include "render/manager_render.h"
#include "tests/project/full_composition.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;

namespace {

std::shared_ptr<const LImageBuffer> MakeImage(int width, int height) {
    return std::make_shared<const LImageBuffer>(PixelBGRA32, width, height, LAlpha::Premultiplied);
}

constexpr LSize kSize = {10, 10};
constexpr size_t kBytes = 400;  // the size of one image

// Frames of 8 x 8 pixels, 10 a second. Their blue channel is the frame's number.
class Video : public LMediaSource {
public:
    Video() { format_ = LMediaVideoFormat(LImageFormat(PixelBGR24, 8, 8), 10); }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        frame.image.Create(format_);
        frame.image.Fill(0xFF000000 | static_cast<uint32_t>(next_++));
        ++read;
        return true;
    }
    bool Seek(int64_t milliseconds) override {
        next_ = milliseconds / 100;
        return true;
    }
    bool IsAtEnd() const override { return false; }

    static inline int read = 0;

private:
    int64_t next_ = 0;
};

class Videos : public MVMediaBackend {
public:
    Videos() { SetMediaBackend(this); }
    ~Videos() override { SetMediaBackend(nullptr); }
    LMediaSourceRef OpenVideo(const std::string& path) override {
        ++opened;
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
            const int height = static_cast<int>(random() % 40) + 1;
            if (!cache.FindEffectRender({object})) cache.StoreEffectRender({object}, {.image = MakeImage(10, height)});
            const MVObjectRender* const render = cache.FindEffectRender({object});
            if (render && std::ranges::find(used, object) == used.end()) {
                used.push_back(object);
                bytes += render->image->GetFormat().GetByteSize();
            }
            ASSERT_LE(cache.GetByteSize(), cache.GetLimit());
            ASSERT_GE(cache.GetByteSize(), bytes);
        }
        for (const MVSerial object : used) ASSERT_TRUE(cache.FindEffectRender({object})) << frame;
    }
    EXPECT_FALSE(cache.MakeRoom(21 * kBytes));
    cache.BeginFrame();
    EXPECT_TRUE(cache.MakeRoom(20 * kBytes));
    EXPECT_EQ(cache.GetByteSize(), 0u);
}

TEST(RenderCache, Files) {
    Videos videos;
    MVManagerRenderCache cache(1 << 20);
    const std::string path = MakePhoto();
    const auto get = [&](const MVFileImage& file) {
        const auto choose = [](const MVCachedImage& image) {
            MVMatrix place;
            return image.GetFor(place, 1, true);
        };
        MVDrawing::Image image;
        MVFrameFiles files(cache);
        if (!files.Find(file, choose, image)) image = files.Read(file, choose);
        files.Keep();
        return image.pixels;
    };
    const auto photo = get({path});
    ASSERT_TRUE(photo);
    EXPECT_EQ(photo->GetSize(), (LSize{320, 180}));
    EXPECT_EQ(get({path}), photo);
    EXPECT_FALSE(get({ScratchFolder() + "/фото.png"})) << "another name, another file";

    const auto blueAt = [&](int64_t time) { return get({"video", true, time})->Row(0)[0]; };
    EXPECT_EQ(blueAt(500), 5);
    EXPECT_EQ(blueAt(500), 5);
    EXPECT_EQ(Video::read, 1);
    EXPECT_EQ(blueAt(100), 1);
    EXPECT_EQ(videos.opened, 1);
    EXPECT_FALSE(get({"none", true}) || get({"none", true}));
    EXPECT_EQ(videos.opened, 2) << "not tried again at once";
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
    constexpr size_t kPhoto = 320 * 180 * 4;
    MVManagerRender large(std::make_unique<MVPainterBitmap>(), {.frames = 0, .others = 10 * kPhoto});
    MVManagerRender small(std::make_unique<MVPainterBitmap>(), {.frames = 0, .others = kPhoto});
    const auto shown = paint(small, 160);
    ASSERT_EQ(rename(path.c_str(), moved.c_str()), 0);
    EXPECT_TRUE(paint(small, 160) == shown) << "not read again";
    ASSERT_EQ(rename(moved.c_str(), path.c_str()), 0);
    EXPECT_TRUE(paint(small, 320) == paint(large, 320)) << "read again, since a larger one is needed";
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
    for (const std::string& path : paths) EXPECT_EQ(unlink(path.c_str()), 0);
    EXPECT_TRUE(paint() == shown) << "there is only room for the front one";
}

TEST(FrameCache, PlaysFromMemory) {
    MVFrameCache cache(10 * kBytes);
    cache.SetView(kSize, {});
    for (int64_t time = 0; time < 12; ++time) cache.Store(1, time, MakeImage(10, 10));
    cache.Store(1, 3, MakeImage(10, 10));
    EXPECT_THAT(cache.GetTimes(1), ElementsAre(2, 4, 5, 6, 7, 8, 9, 10, 11, 3)) << "the oldest made room";
    EXPECT_EQ(cache.FramesForPreview(), 9);
    EXPECT_TRUE(cache.Find(1, 3));
    EXPECT_FALSE(cache.Find(2, 3));
    cache.KeepFramesInRange(1, 4, 7);
    EXPECT_THAT(cache.GetTimes(1), ElementsAre(4, 5, 6));
    cache.SetView(kSize, {});
    EXPECT_TRUE(cache.Find(1, 5));
    cache.SetView(kSize, {.tx = 1});
    EXPECT_FALSE(cache.Find(1, 5)) << "another part of the composition";
}

TEST(RenderLimits, LeaveRoomForOthers) {
    constexpr size_t mebi = 1 << 20, gibi = 1 << 30;
    const auto limits = MVRenderLimits::ForMemory(8000 * mebi, 8000 * mebi, 16 * gibi);
    EXPECT_EQ(limits.frames, 4 * gibi);
    EXPECT_EQ(limits.others, 4 * gibi);
    const auto small = MVRenderLimits::ForMemory(1000 * mebi, 1000 * mebi, 2 * gibi);
    EXPECT_EQ(small.frames, 512 * mebi);
    EXPECT_EQ(small.others, 512 * mebi);
}

/*
 * Loads photos, sounds, videos and unusable files through one loader and checks which kind of item
 * comes out, what lands in the cache and what the report says. A test asks the loader for an item
 * and then looks up the thumbnail or sound that the load left in the cache under the item's path.
 * Most inputs are made on the spot by running ffmpeg, convert and webpmux. The loader keeps its
 * state through a test, so the order of loads matters in several of them.
 */
#include "project/media_files.h"

#include <set>

#include <gtest/gtest.h>
#include <unistd.h>

#include "audio/files/open.h"
#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "media/open.h"
#include "project/thumbnails.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"
#include "tests/support/videos.h"

namespace {

// The loader is built on the cache, so `cache` has to be declared before `files`. GoogleTest makes
// a new fixture object for each test, so no loader or report is shared between tests.
class MediaFiles : public testing::Test {
protected:
    MediaFiles() : cache(ScratchFolder()), files(cache) { RegisterImageCodecs(); }

    // Loads a file that must fail and returns the text that the report has under its path. at()
    // throws if there is no entry, so a failure without a reason fails the test too.
    std::string Reason(const std::string& path) {
        EXPECT_EQ(files.LoadFile(task, path), nullptr);
        return files.GetReport().at(path);
    }

    LPlainTaskContext task;
    MVManagerFileCache cache;
    MVManagerMediaFile files;
};

}  // namespace

// Seven paths go in and six items come out: the missing file is left out, yet the result is still
// Done. The items keep the order of the paths, so items[2] is the video and items[4] the one
// without sound.
TEST_F(MediaFiles, BecomeItems) {
    const std::string folder = ScratchFolder(), photo = folder + "/Фото.png", sound = folder + "/sound.wav";
    LImageBuffer image(PixelBGRA32, 64, 32);
    image.Fill(0xFF4080C0);
    ASSERT_TRUE(SaveImageFile(image, photo));
    RunTool("ffmpeg -v error -f lavfi -i sine=r=22050:d=2 " + sound);
    const std::string video = TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3"), gif = folder + "/still.gif";
    RunTool("ffmpeg -v error -i '" + photo + "' " + gif);
    const std::string silent = TestVideo("silent.mp4", "-pix_fmt yuv420p -an -aspect 2:1");
    const std::string onlySound = TestVideo("only sound.mp4", "-vn");

    std::vector<std::unique_ptr<MVMediaSource>> items;
    const std::vector<std::string> paths = {photo, sound, folder + "/missing", video, gif, silent, onlySound};
    ASSERT_EQ(files.LoadFiles(task, paths, items), LResult::Done);
    ASSERT_EQ(items.size(), 6u);
    // One entry for each path but the missing one. A GIF with a single frame counts as an image,
    // and an MP4 without a picture as a sound.
    const MVNodeType types[] = {MVNodeType::ImageItem, MVNodeType::AudioItem, MVNodeType::VideoItem,
                                MVNodeType::ImageItem, MVNodeType::VideoItem, MVNodeType::AudioItem};
    for (size_t i = 0; i < items.size(); ++i) {
        EXPECT_EQ(items[i]->Type(), types[i]) << items[i]->path;
        EXPECT_FALSE(cache.Find(items[i]->path, MVCacheKind::Thumbnail).empty());
        EXPECT_EQ(LoadItemThumbnail(*items[i],
                                    [&](const std::string& path) { return cache.Find(path, MVCacheKind::Thumbnail); })
                      .GetSize(),
                  kThumbnailSize);
    }
    EXPECT_EQ(items[0]->name, "Фото");
    EXPECT_EQ(items[1]->duration, 2000);
    EXPECT_EQ(static_cast<const MVAudioSource&>(*items[1]).channels, 1) << "though the cached samples are stereo";
    EXPECT_EQ(items[2]->duration, 10000);
    EXPECT_EQ(items[4]->format.GetSize(), (LSize{288, 144})) << "pixels that aren't square";

    const auto& heard = static_cast<const MVVideoSource&>(*items[2]);
    ASSERT_TRUE(heard.sound);
    EXPECT_EQ(heard.sound->channels, 2);
    EXPECT_EQ(OpenWaveReader(cache.Find(video, MVCacheKind::Sound))->GetLength(), heard.sound->sampleCount);
    EXPECT_FALSE(static_cast<const MVVideoSource&>(*items[4]).sound);
    EXPECT_EQ(cache.Find(silent, MVCacheKind::Sound), "");

    const std::string kept = cache.Find(video, MVCacheKind::Sound);
    ASSERT_TRUE(files.LoadFile(task, video));
    EXPECT_EQ(cache.Find(video, MVCacheKind::Sound), kept) << "decoded once";

    MVProject project;
    project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена"));
    for (const auto& item : items) project.compositions[0]->AppendChild(item->CreateObject());
    // The text is taken before saving and compared after loading into the same `project`. The load
    // goes through `files`, so a length or format that came out differently this time would show
    // in the text.
    const std::string saved = WriteProject(project), film = folder + "/Фильм.apj";
    ASSERT_TRUE(SaveProject(film, project));
    ASSERT_EQ(LoadProject(task, film, project, {.media = &files}), LResult::Done);
    EXPECT_TRUE(WriteProject(project) == saved) << "the same files, the same project";
    const auto again = files.LoadFile(task, photo);
    ASSERT_TRUE(again);
    EXPECT_EQ(again->format, items[0]->format) << "read from the cache";
}

// Several threads load them.
TEST_F(MediaFiles, ManyFilesKeepTheirOrder) {
    // Number 3 and then every fifth file is text named as a PNG: 3, 8, 13 and so on to 38, which
    // makes 8 of 40. With the three videos below, 32 + 3 = 35 files are usable.
    const std::string folder = ScratchFolder();
    std::vector<std::string> paths, usable;
    for (int i = 0; i < 40; ++i) {
        const std::string& path = paths.emplace_back(folder + "/" + std::to_string(i) + ".png");
        if (i % 5 == 3) {
            ASSERT_TRUE(WriteWholeFile(path, "text"));
            continue;
        }
        LImageBuffer image(PixelBGRA32, 100 + i, 50);
        image.Fill(0xFF4080C0);
        ASSERT_TRUE(SaveImageFile(image, path));
        usable.push_back(path);
    }
    for (const char* name : {"/1.mp4", "/2.mp4", "/3.mp4"}) {
        // Position 20 in `paths` is position 16 in `usable`, because 3, 8, 13 and 18 were left out
        // before it. A video can take longer to load than the photos around it, which would upset
        // the order if items were added as they are finished.
        paths.insert(paths.begin() + 20, folder + name);
        usable.insert(usable.begin() + 16, folder + name);
        RunTool("ln -s '" + TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3") + "' " + folder + name);
    }
    std::vector<std::unique_ptr<MVMediaSource>> items;
    ASSERT_EQ(files.LoadFiles(task, paths, items), LResult::Done);
    ASSERT_EQ(items.size(), usable.size());
    for (size_t i = 0; i < items.size(); ++i) EXPECT_EQ(items[i]->path, usable[i]);
    EXPECT_EQ(files.GetReport().size(), 8u);
}

TEST_F(MediaFiles, RecordingsOfStudios) {
    const std::string path = ScratchFolder() + "/studio.flac";
    RunTool("ffmpeg -v error -f lavfi -i sine=r=352800:d=2 -sample_fmt s32 -strict experimental " + path);
    const auto item = files.LoadFile(task, path);
    ASSERT_TRUE(item);
    EXPECT_EQ(item->Type(), MVNodeType::AudioItem);
    EXPECT_EQ(item->duration, 2000);
}

// The extension misleads or is missing here, so the contents have to decide. A .ps file may be an
// MPEG program stream or PostScript: the first must load as a video, the second must be refused.
TEST_F(MediaFiles, AreKnownByWhatTheyHold) {
    const std::string folder = ScratchFolder(), video = folder + "/video.ps", sound = folder + "/Звук без типа";
    ASSERT_EQ(rename(TestVideo("video.mpg", "-pix_fmt yuv420p").c_str(), video.c_str()), 0);
    RunTool("ffmpeg -v error -f lavfi -i sine=d=2 -f wav '" + sound + "'");
    const auto seen = files.LoadFile(task, video), heard = files.LoadFile(task, sound);
    ASSERT_TRUE(seen && heard);
    EXPECT_EQ(seen->Type(), MVNodeType::VideoItem);
    EXPECT_EQ(heard->Type(), MVNodeType::AudioItem);

    const std::string photo = folder + "/photo.png", unnamed = folder + "/Фото";
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 4, 4), photo));
    ASSERT_EQ(rename(photo.c_str(), unnamed.c_str()), 0);
    const auto shown = files.LoadFile(task, unnamed);
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->Type(), MVNodeType::ImageItem);

    std::string text = "%!PS-Adobe-3.0\n";
    while (text.size() < 2000) text += "0 0 moveto 100 100 lineto stroke\n";
    for (const char* name : {"/page.ps", "/page.nfo", "/page"}) {
        ASSERT_TRUE(WriteWholeFile(folder + name, text));
        EXPECT_EQ(Reason(folder + name), "Не удалось загрузить медиафайл.") << name;
    }
}

// One frame makes an image and two make a video, in GIF, PNG and AVIF alike, even if the two last
// only 2 / 50 = 0.04 s together.
TEST_F(MediaFiles, ShortAnimationsMove) {
    const std::string frames = "ffmpeg -v error -f lavfi -i testsrc=r=20:s=64x48 -frames:v ", folder = ScratchFolder();
    RunTool(frames + "2 " + folder + "/two.gif");
    RunTool(frames + "2 -f apng " + folder + "/two.png");
    RunTool("ffmpeg -v error -f lavfi -i testsrc=r=50:s=64x48 -frames:v 2 " + folder + "/fast.gif");
    RunTool(frames + "1 " + folder + "/one.gif");
    RunTool(frames + "1 -f apng " + folder + "/one.png");
    RunTool(frames + "2 -cpu-used 8 " + folder + "/two.avif");
    RunTool(frames + "1 -cpu-used 8 -still-picture 1 " + folder + "/one.avif");
    // Drops the last byte, the trailer that ends a GIF. The frame before it is whole, so the file
    // still has to load as an image.
    RunTool("head -c -1 " + folder + "/one.gif >" + folder + "/one_without_end.gif");
    for (const char* name : {"/two.gif", "/two.png", "/fast.gif", "/two.avif", "/one.gif", "/one.png", "/one.avif",
                             "/one_without_end.gif"}) {
        const auto item = files.LoadFile(task, folder + name);
        ASSERT_TRUE(item) << name;
        const bool moves = std::string_view(name).find("one") == std::string_view::npos;
        EXPECT_EQ(item->Type(), moves ? MVNodeType::VideoItem : MVNodeType::ImageItem) << name;
    }
}

// The picture is 64 x 48, red on the left and blue on the right. Turned to the right it is 48 x 64
// with red on top, and the thumbnail has to show it so.
TEST_F(MediaFiles, ThumbnailsOfTurnedPhotosAreUpright) {
    const std::string photo = ScratchFolder() + "/turned.avif";
    RunTool(
        "ffmpeg -v error -f lavfi -i 'color=red:s=32x48[a];color=blue:s=32x48[b];[a][b]hstack' -frames:v 1 "
        "-cpu-used 8 -still-picture 1 " +
        photo);
    std::string file = *ReadWholeFile(photo);
    // An `irot` box counts quarter turns to the left, so 3 of them make one to the right. Five
    // bytes replace five, the name of the box and the first byte of its contents, so sizes and
    // offsets in the file stay valid.
    file.replace(file.find("pixi"), 5, "irot\3");  // a quarter turn to the right, in place of the number of bits
    ASSERT_TRUE(WriteWholeFile(photo, file));
    const auto item = files.LoadFile(task, photo);
    ASSERT_TRUE(item);
    EXPECT_EQ(item->format.GetSize(), (LSize{48, 64}));
    const LImageBuffer thumbnail =
        LoadItemThumbnail(*item, [&](const std::string& path) { return cache.Find(path, MVCacheKind::Thumbnail); });
    const auto color = [&](int quarter) {
        return thumbnail.Row<uint32_t>(kThumbnailSize.height * quarter / 4)[kThumbnailSize.width / 2];
    };
    // The mask drops green, alpha and the low four bits of red and blue, since lossy coding shifts
    // colors a little: 0xFFFE0102 would still pass as red.
    EXPECT_EQ(color(1) & 0x00F000F0, 0x00F00000u);
    EXPECT_EQ(color(3) & 0x00F000F0, 0x000000F0u);
}

// Stickers and downloaded animations.
TEST_F(MediaFiles, MovingWebpImagesMove) {
    const std::string folder = ScratchFolder(), path = folder + "/Стикер.webp";
    // The canvas gets red for 100 ms, which is then cleared, blue of 4 x 2 at (2, 4) for 5 ms, and
    // red for 300 ms. The 5 ms count as 100, so the duration below is 100 + 100 + 300 = 500.
    RunTool("cd " + folder + " && convert -define webp:lossless=true -size 8x6 xc:red a.webp 2>&1 && " +
            "convert -define webp:lossless=true -size 4x2 xc:blue b.webp 2>&1 && webpmux -frame a.webp +100+0+0+1 " +
            "-frame b.webp +5+2+4 -frame a.webp +300 -o '" + path + "' 2>&1");
    const auto item = files.LoadFile(task, path);
    ASSERT_TRUE(item);
    ASSERT_EQ(item->Type(), MVNodeType::VideoItem);
    EXPECT_EQ(item->name, "Стикер");
    EXPECT_EQ(item->duration, 500) << "browsers show the second frame for a tenth of a second";
    const LMediaSourceRef video = OpenMediaSource(item->path);
    LVideoFrame frame;
    ASSERT_TRUE(video->ReadFrame(task, frame) && frame.image.GetSize() == (LSize{8, 6}));
    EXPECT_EQ(frame.image.Row<uint32_t>(0)[0], 0xFFFF0000);
    ASSERT_TRUE(video->ReadFrame(task, frame));
    EXPECT_EQ(frame.time, 100);
    // The corner lies outside the blue frame and must be transparent by now, while row 4, column 2
    // is the first pixel of the blue one.
    EXPECT_EQ(frame.image.Row<uint32_t>(0)[0] >> 24, 0u) << "the first frame was cleared";
    EXPECT_EQ(frame.image.Row<uint32_t>(4)[2], 0xFF0000FF);

    const auto again = files.LoadFile(task, path);
    ASSERT_TRUE(again);
    EXPECT_EQ(again->path, item->path) << "converted once";
}

// Photos of cameras and sounds without a header have the same extension.
TEST_F(MediaFiles, RawFilesArePhotosOrSounds) {
    const std::string sound = ScratchFolder() + "/sound.raw";
    ASSERT_TRUE(WriteWholeFile(sound, std::string(88200, 'a')));
    const auto loadedSound = files.LoadFile(task, sound);
    ASSERT_TRUE(loadedSound);
    EXPECT_EQ(loadedSound->Type(), MVNodeType::AudioItem);
    LImageBuffer image(PixelBGRA32, 64, 32);
    image.Fill(0xFF4080C0);
    for (const char* extension : {".tif", ".png"}) {
        const std::string saved = ScratchFolder() + "/photo" + extension, photo = saved + ".raw";
        ASSERT_TRUE(SaveImageFile(image, saved) && WriteWholeFile(photo, *ReadWholeFile(saved)));
        const auto loadedPhoto = files.LoadFile(task, photo);
        ASSERT_TRUE(loadedPhoto);
        EXPECT_EQ(loadedPhoto->Type(), MVNodeType::ImageItem);
        EXPECT_FALSE(FindRawAudioKind(photo)) << "so the user isn't asked";
    }
}

TEST_F(MediaFiles, AreHeardWithoutRoomForTheCache) {
    // /dev/null is a device and not a folder, so nothing can be created below it. The items must
    // have sound all the same, with a picture or without.
    MVManagerFileCache nowhere("/dev/null/cache");
    MVManagerMediaFile loader(nowhere);
    for (const char* options : {"-pix_fmt yuv420p -bf 3", "-vn"}) {
        const auto item = loader.LoadFile(task, TestVideo("video.mp4", options));
        ASSERT_TRUE(item) << options;
        EXPECT_TRUE(item->CreateObject()->HasSound()) << options;
    }
}

TEST_F(MediaFiles, OthersOfTheSameNameHaventChanged) {
    const std::string folder = ScratchFolder(), first = folder + "/1/photo.png", second = folder + "/2/photo.png";
    for (const auto& [path, width] : {std::pair(first, 64), {second, 300}}) {
        ASSERT_TRUE(CreateFolderTree(GetParentFolder(path)) &&
                    SaveImageFile(LImageBuffer(PixelBGRA32, width, 32), path));
    }
    ASSERT_TRUE(files.LoadFile(task, first));
    const auto version = MVManagerFileCache::VersionOf(second);
    // `second` stays as it is on the disk in both calls, so the answers differ through the list
    // and what was loaded. Here the loaded namesake is listed as a file of its own. Below it
    // isn't, and then it counts as a change.
    EXPECT_FALSE(files.HasChanged(second, version, {first, second}));
    files.Clear();
    ASSERT_TRUE(files.LoadFile(task, first));
    EXPECT_TRUE(files.HasChanged(second, version, {second})) << "the folder was renamed, and the photo cut there";

    const std::string unplugged = folder + "/3.png";
    EXPECT_FALSE(files.LoadFile(task, unplugged));
    EXPECT_TRUE(files.HasChanged(unplugged, version, {unplugged})) << "its disk is back";
}

TEST_F(MediaFiles, ReportTellsWhy) {
    const std::string folder = ScratchFolder();
    // The contents are the same for all three, so the name makes the difference. The extension of
    // a project must be recognized in capitals too.
    for (const char* name : {"project.APJ", "text.mp4", "noise.mp3"})
        ASSERT_TRUE(WriteWholeFile(folder + "/" + name, "text"));
    EXPECT_EQ(Reason(folder + "/missing.xyz"), "Файл не найден.");
    EXPECT_EQ(Reason(folder + "/project.APJ"), "Игнорируемый файл проекта.");
    EXPECT_EQ(Reason(folder + "/text.mp4"), "Не удалось загрузить медиафайл.");
    EXPECT_EQ(Reason(folder + "/noise.mp3"), "Не удалось загрузить медиафайл.");

    const std::string locked = folder + "/locked.mp4";
    ASSERT_TRUE(WriteWholeFile(locked, *ReadWholeFile(TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3"))));
    LFile writer;
    ASSERT_TRUE(writer.Open(locked, LFile::Append) && writer.Lock(true, 0));
    EXPECT_EQ(Reason(locked), "Не удалось получить эксклюзивный доступ к медиафайлу.");
    files.Clear();
    EXPECT_TRUE(files.GetReport().empty());
}

TEST_F(MediaFiles, CancelledAtAnyMoment) {
    const std::string video = TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3");
    // Stops the load at 0, 7, 14 and so on up to 119. Each round needs a cache and a loader of its
    // own, since a complete sound from an earlier round would hide one that was cut short.
    for (int after = 0; after < 120; after += 7) {
        MVManagerFileCache fresh(ScratchFolder());
        MVManagerMediaFile loader(fresh);
        StoppedTask stopping(after);
        std::vector<std::unique_ptr<MVMediaSource>> items;
        const LResult result = loader.LoadFiles(stopping, {video}, items);
        // The load was finished before the stop came, so later stops would test nothing more.
        if (result != LResult::Cancelled) break;
        EXPECT_TRUE(loader.GetReport().empty()) << after;
        const std::string sound = fresh.Find(video, MVCacheKind::Sound);
        if (sound.empty()) continue;
        // 10 s at 44100 Hz are 441000 samples. A cancelled load may leave a sound in the cache,
        // but it has to be a complete one.
        EXPECT_NEAR(OpenWaveReader(sound)->GetLength(), 441000, 5000) << "no half of one";
    }
}

// Raw streams have no times, so they can't be searched.
TEST_F(MediaFiles, AreConvertedWhereNecessary) {
    const std::string raw = TestVideo("video.h264", "-pix_fmt yuv420p -an");
    // The conversion must not take over the export settings: the item has to keep kTestVideoSize
    // and not become 32 pixels wide.
    WriteSetting("VideoOutput", "EditOutput_Resize", "1");  // the user's last export was a small one
    WriteSetting("VideoOutput", "EditOutput_Width", "32");
    const auto item = files.LoadFile(task, raw);
    ASSERT_TRUE(item);
    EXPECT_EQ(item->format.GetSize(), kTestVideoSize);
    EXPECT_NE(item->path, raw);
    EXPECT_NEAR(item->duration, 10000, 100);
    EXPECT_EQ(files.LoadFile(task, raw)->path, item->path);
    // With the converted file gone, the path from the earlier load is of no use: the next load has
    // to make a file that can be read.
    unlink(item->path.c_str());
    const auto again = files.LoadFile(task, raw);
    ASSERT_TRUE(again) << "made anew";
    EXPECT_EQ(access(again->path.c_str(), R_OK), 0);

    std::vector<std::string> paths;
    for (int i = 0; i < 3; ++i) {
        // The three files share their name and their bytes and are converted in one call. They
        // need three different results, or one would overwrite another.
        paths.push_back(ScratchFolder() + "/same name.h264");
        ASSERT_TRUE(WriteWholeFile(paths.back(), *ReadWholeFile(raw)));
    }
    std::vector<std::unique_ptr<MVMediaSource>> items;
    ASSERT_EQ(files.LoadFiles(task, paths, items), LResult::Done);
    std::set<std::string> converted;
    for (const auto& each : items) converted.insert(each->path);
    EXPECT_EQ(converted.size(), paths.size());

    const std::string icon = ScratchFolder() + "/icon.ico";
    RunTool("convert -size 16x16 xc:red " + icon);
    // Reason checks that the load fails; its text doesn't matter here. What a failed conversion
    // could leave behind is looked for in the folder of the earlier one.
    Reason(icon);
    EXPECT_NE(access((GetParentFolder(again->path) + "/icon.mp4").c_str(), F_OK), 0) << "a video without frames";
}

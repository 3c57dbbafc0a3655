/*
 * Tests MVManagerFileCache, which keeps files made from media files in a folder together with an
 * index, cachelist.sdf, and also some application settings. A caller asks the cache for a name,
 * writes the file and then calls Add; Find returns that name later, or an empty string. Several
 * tests close a cache by leaving an inner scope and open the same folder again to see what
 * survived.
 */
#include "project/file_cache.h"

#include <filesystem>

#include <gmock/gmock.h>

#include "corelib/files/chunk_file.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "project/app_settings.h"
#include "tests/support/scratch.h"

namespace {

class FileCache : public testing::Test {
public:
    // Some tests lower this limit to 1 or 0 and leave it so; setting it here keeps them from
    // affecting the next one.
    FileCache() { SetKeptCacheSize(kUsualCacheMegabytes); }

    std::string AddMedia(const std::string& name) {
        const std::string path = JoinPath(media, name);
        EXPECT_TRUE(WriteWholeFile(path, name));
        return path;
    }
    static std::string AddSound(MVManagerFileCache& cache, const std::string& mediaFile, size_t bytes = 3) {
        // The order matters: the name comes first, then the contents, then Add. Between the first
        // and the last step the cache treats the file as still being written.
        const std::string sound = cache.MakeCacheFileName(mediaFile, MVCacheKind::Sound);
        EXPECT_TRUE(WriteWholeFile(sound, std::string(bytes, 'x')));
        cache.Add(sound);
        return sound;
    }

    const std::string media = ScratchFolder(), folder = ScratchFolder() + "/MorvaneCache";
};

}  // namespace

TEST_F(FileCache, KeepsWhatWasUsedLast) {
    const std::string a = AddMedia("a.mp4"), b = AddMedia("b.mp4"), c = AddMedia("c.mp4");
    std::string soundOfA, soundOfB;
    {
        MVManagerFileCache cache(folder);
        // 600 << 10 is 614,400 bytes, so one such sound fits into 1 MB but two do not.
        soundOfA = AddSound(cache, a, 600 << 10);
        soundOfB = AddSound(cache, b, 600 << 10);
        AddSound(cache, c, 600 << 10);
        // Finding a sound counts as using it. This makes a, which was added first, the last one
        // used, so it is the one that stays.
        EXPECT_EQ(cache.Find(a, MVCacheKind::Sound), soundOfA);
        EXPECT_EQ(cache.Find(a, MVCacheKind::Thumbnail), "");
        SetKeptCacheSize(1);
    }
    MVManagerFileCache cache(folder);
    EXPECT_EQ(cache.Find(a, MVCacheKind::Sound), soundOfA);
    EXPECT_EQ(cache.Find(b, MVCacheKind::Sound), "");
    EXPECT_FALSE(FileExists(soundOfB));
}

TEST_F(FileCache, FollowsRenamedFolders) {
    const std::string folderBefore = media + "/before", folderNow = media + "/now";
    std::filesystem::create_directory(folderBefore);
    AddMedia("before/a.mp4");
    MVManagerFileCache cache(folder);
    const std::string sound = AddSound(cache, folderBefore + "/a.mp4");
    // Copying and deleting, instead of renaming, gives a moment when both folders exist. The sound
    // must not pass to the second file then, because the first one still owns it.
    std::filesystem::copy(folderBefore, folderNow);
    // A copy gets a new write time. Without the old one, the file would look like a different one
    // and not like the same file in a renamed folder.
    std::filesystem::last_write_time(folderNow + "/a.mp4", std::filesystem::last_write_time(folderBefore + "/a.mp4"));
    EXPECT_EQ(cache.Find(folderNow + "/a.mp4", MVCacheKind::Sound), "") << "while both are there";
    std::filesystem::remove_all(folderBefore);
    EXPECT_EQ(cache.Find(folderNow + "/a.mp4", MVCacheKind::Sound), sound);
}

TEST_F(FileCache, FilesOutliveAKilledProgram) {
    const std::string path = AddMedia("a.mp4");
    // This cache stays open while the next line opens a second one on the same folder. Its
    // destructor has not run, as in a killed program, so the entry must already be on disk after
    // Add.
    MVManagerFileCache killed(folder);
    const std::string sound = AddSound(killed, path);
    EXPECT_EQ(MVManagerFileCache(folder).Find(path, MVCacheKind::Sound), sound);
}

TEST_F(FileCache, DeletedMediaFilesCountForTheLimit) {
    const std::string deleted = AddMedia("a.mp4"), kept = AddMedia("b.mp4"), newer = AddMedia("c.mp4");
    std::string sound;
    {
        MVManagerFileCache cache(folder);
        sound = AddSound(cache, deleted, 600 << 10);
        std::filesystem::remove(deleted);
    }
    EXPECT_EQ(MVManagerFileCache(folder).Find(deleted, MVCacheKind::Sound), sound) << "its disk may come back";
    // A leftover that no index entry mentions. It has to go as well, or the folder would hold 4
    // files at the end.
    EXPECT_TRUE(WriteWholeFile(folder + "/0killed.wav", "half"));
    SetKeptCacheSize(1);
    {
        MVManagerFileCache cache(folder);
        AddSound(cache, kept, 600 << 10);
        // 600 + 300 KB fit into 1 MB, but not with the 600 KB of the deleted media file on top.
        // That sound is the oldest, so it goes.
        AddSound(cache, newer, 300 << 10);
    }
    EXPECT_EQ(FilesIn(folder).size(), 3u) << "two sounds and the index";
    EXPECT_FALSE(FileExists(sound));
}

TEST_F(FileCache, ChangedMediaFilesAreReadAnew) {
    const std::string path = AddMedia("a.mp4");
    std::string sound;
    {
        MVManagerFileCache cache(folder);
        sound = AddSound(cache, path);
    }
    MVManagerFileCache cache(folder);
    std::filesystem::rename(path, path + "x");
    EXPECT_EQ(cache.Find(path, MVCacheKind::Sound), sound) << "its disk may come back";
    // The new text is longer than the old "a.mp4", so the file differs in size and not only in its
    // write time.
    EXPECT_TRUE(WriteWholeFile(path, "другое"));
    EXPECT_EQ(cache.Find(path, MVCacheKind::Sound), "");
    EXPECT_FALSE(FileExists(sound));

    // From here on the sound is pending: the name is given out, but Add comes only after the media
    // file has changed. What counts is the state of the media file when the name was made, so the
    // finished sound is refused.
    sound = cache.MakeCacheFileName(path, MVCacheKind::Sound);
    EXPECT_EQ(cache.ClearCache(), 0) << "somebody is writing it";
    EXPECT_TRUE(WriteWholeFile(path, "ещё длиннее"));
    cache.Add(sound);
    EXPECT_EQ(cache.Find(path, MVCacheKind::Sound), "") << "a part of it was read only";
    std::filesystem::remove(AddSound(cache, path));
    EXPECT_EQ(cache.Find(path, MVCacheKind::Sound), "") << "somebody cleaned up";
}

TEST_F(FileCache, ForgedIndexDeletesNothing) {
    const std::string path = AddMedia("a.mp4"), precious = AddMedia("precious");
    std::filesystem::create_directories(folder + "/sub");
    LChunkFile index(0xFFFFFFFF, 1);
    // The entries point to a file outside the cache folder, to a path that leaves it through "..",
    // and to a subfolder.
    for (const std::string& file : {precious, folder + "/../" + GetFileName(media) + "/precious", folder + "/sub"}) {
        index.WriteContainer(1, [&] {
            index.WriteString(2, path);
            index.WriteString(3, file);
            index.WriteInt32(4, 0);
        });
    }
    ASSERT_TRUE(index.Save(folder + "/cachelist.sdf"));
    // With a limit of 0 no listed file may be kept, so the cache has a reason to delete what the
    // entries name.
    SetKeptCacheSize(0);
    { MVManagerFileCache cache(folder); }
    EXPECT_TRUE(FileExists(precious));
    // Only four bytes remain of the index. Opening must still work and give a cache without
    // entries.
    EXPECT_TRUE(WriteWholeFile(folder + "/cachelist.sdf", "lsdf"));
    MVManagerFileCache cache(folder);
    EXPECT_EQ(cache.Find(path, MVCacheKind::Sound), "");
}

TEST_F(FileCache, Clear) {
    const std::string path = AddMedia("a.mp4");
    MVManagerFileCache cache(folder);
    const std::string sound = AddSound(cache, path);
    EXPECT_EQ(cache.ClearCache(), 0);
    EXPECT_TRUE(WriteWholeFile(folder + "/left.wav", ""));
    EXPECT_TRUE(WriteWholeFile(folder + "/left.png", ""));
    std::filesystem::create_directories(folder + "/sub");
    // Only the two files without an index entry are deleted and counted. The sound of an existing
    // media file, the subfolder and the index stay.
    EXPECT_EQ(cache.ClearCache(), 2);
    EXPECT_EQ(cache.Find(path, MVCacheKind::Sound), sound);
    EXPECT_TRUE(FileExists(folder + "/sub") && FileExists(folder + "/cachelist.sdf"));
}

TEST(AppSettings, FallBackToWhatWorks) {
    const std::string usual = GetDefaultCacheFolder(), folder = ScratchFolder();
    EXPECT_TRUE(IsFolder(usual));
    EXPECT_TRUE(SetDefaultCacheFolder(folder));
    // The result tells whether the setting changed, so the same folder again gives false.
    EXPECT_FALSE(SetDefaultCacheFolder(folder));
    EXPECT_EQ(GetDefaultCacheFolder(), folder);
    // The setting still names this folder, but a folder that is gone is passed over for the usual
    // one.
    std::filesystem::remove(folder);
    EXPECT_EQ(GetDefaultCacheFolder(), usual);

    EXPECT_EQ(GetFileName(GetProjectsFolder()), "Morvane Редактор анимации Проекты");
    EXPECT_TRUE(IsFolder(GetProjectsFolder()));
    WriteSetting("Settings", "ConvertedVideoFolder", "");
    EXPECT_EQ(GetFileName(GetConvertedVideoFolder()), "Morvane");

    EXPECT_FALSE(SetPreviewRAMLimit(kUsualCacheMegabytes));
    EXPECT_TRUE(SetPreviewRAMLimit(500));
}

TEST(AppSettings, Switches) {
    // Only "0" switches snapping off; an empty or unknown text leaves it on.
    for (const auto& [text, isOn] : {std::pair("", true), {"0", false}, {"1", true}, {"нет", true}}) {
        WriteSetting("Settings", "EnableSnapping", text);
        EXPECT_EQ(IsSnappingEnabled(), isOn) << text;
    }
    EXPECT_EQ(LoadHtml5ImageSettings().jpegQuality, 80);
    // Stored settings win over the fallback: with nothing stored the quality is 80, while a
    // default LImageSaveSettings writes 100.
    LImageSaveSettings().Write("HTML5ImageSettings");
    EXPECT_EQ(LoadHtml5ImageSettings().jpegQuality, 100);
}

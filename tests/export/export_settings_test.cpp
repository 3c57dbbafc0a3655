/*
 * Checks what the export remembers, what its presets turn a video into, and which file names are
 * free. The settings tests save to the stored section kExportSection and read it back through a
 * second MVExportSettings or ReadSetting, so values left by one test can reach the next. The
 * preset tests call WriteAllPresets first, because presets are files in the application's data
 * folder. A preset is found by its id, which a name shown on the screen has to be turned into
 * first.
 */
#include "export/settings/export_settings.h"

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "export/settings/free_names.h"
#include "tests/support/scratch.h"

TEST(ExportSettings, AreRemembered) {
    const RussianLocale locale;
    MVExportSettings settings;
    settings.LoadRemembered("Отпуск");
    EXPECT_EQ(settings.destination, MVDestination::Computer);
    EXPECT_EQ(settings.computer.path, GetUserFolder(LUserFolder::Movies) + "/Отпуск.mp4");
    EXPECT_EQ(settings.disc.name, "Отпуск");

    settings.destination = MVDestination::Vimeo;
    // Only the folder and the preset come back from this. The file name is the one passed to
    // LoadRemembered and the extension is .mp4 again, so /a/b/old.mov becomes /a/b/Trip.mp4.
    settings.computer = {"/a/b/old.mov", "Custom"};
    settings.pictures.quality = 30;
    settings.disc.dvd.wideScreen = false;
    settings.youtube.frameRate = 23.976;
    // A line break and an equals sign could be mistaken for marks of the storage itself, so this
    // text has to come back whole.
    settings.youtube.description = "две\nстроки = 2";
    settings.flickr.tokenSecret = "секрет";
    settings.SaveRemembered();

    MVExportSettings again;
    again.LoadRemembered("Trip");
    EXPECT_EQ(again.destination, MVDestination::Vimeo);
    EXPECT_EQ(again.computer.path, "/a/b/Trip.mp4");
    EXPECT_EQ(again.computer.preset, "Custom");
    EXPECT_EQ(again.pictures.quality, 30);
    EXPECT_FALSE(again.disc.dvd.wideScreen);
    EXPECT_TRUE(again.disc.bluray.wideScreen);
    EXPECT_DOUBLE_EQ(again.youtube.frameRate, 23.976);
    EXPECT_EQ(again.youtube.description, settings.youtube.description);
    EXPECT_EQ(again.youtube.title, "Trip");
    EXPECT_EQ(again.flickr.tokenSecret, "секрет");
    // The secret loads back as it was set, yet the stored text must differ from it, so that it
    // can't simply be read there.
    EXPECT_NE(ReadSetting(kExportSection, "Flickr_AuthTokenSecret"), "секрет");

    again.Reset("");
    EXPECT_EQ(again.destination, MVDestination::Computer);
    EXPECT_EQ(GetFileName(again.computer.path), "фильм.mp4");
    EXPECT_EQ(GetFileName(again.disc.imagePath), "MyDisc.iso");
    EXPECT_EQ(again.disc.name, "Имя диска");

    WriteSetting(kExportSection, "Type", "8");  // an unknown type
    again.LoadRemembered("");
    EXPECT_EQ(again.destination, MVDestination::Computer);
}

TEST(ExportSettings, AReadableTokenIsTakenOver) {
    MVExportSettings settings;
    WriteSetting(kExportSection, "Flickr_AuthToken", "знак");
    // The first load takes the token from its plain entry and empties that entry. The second load
    // finds nothing there and still has to deliver the token.
    for (int run = 0; run < 2; ++run) {
        settings.LoadRemembered("");
        EXPECT_EQ(settings.flickr.token, "знак");
        EXPECT_EQ(ReadSetting(kExportSection, "Flickr_AuthToken"), "");
    }
}

TEST(ExportSettings, TheUsualFolderTakesAllFiles) {
    // Other tests store folders and names that would show up in the paths below. The last line
    // clears the section again for the tests that follow.
    DeleteSettingSection(kExportSection);
    MVExportSettings settings;
    settings.LoadRemembered("Trip");
    settings.pictures.folder = "/c/Trip";
    // Swaps the folder and keeps the last part of a path, so /c/Trip becomes /d/Trip even though
    // it is itself a folder. The result is stored at once, as the second object finds it without a
    // call of SaveRemembered.
    settings.RememberDefaultFolder("/d");
    EXPECT_EQ(GetDefaultExportFolder(), "/d");
    MVExportSettings again;
    again.LoadRemembered("");
    EXPECT_EQ(again.computer.path, "/d/Trip.mp4");
    EXPECT_EQ(again.pictures.folder, "/d/Trip");
    EXPECT_EQ(again.oneDrive.path, "/d/Trip.flv");
    DeleteSettingSection(kExportSection);
}

// Every name in the lists has a preset, and so do names stored by older versions.
TEST(ExportPresets, AreThereForEveryName) {
    WriteAllPresets();
    const auto count = [](const char* list) {
        int files = 0;
        for (LDirectoryIterator file(JoinPath(GetAppDataFolder(), "Shared/" + std::string(list)), "*.dat");
             file.Next();)
            ++files;
        return files;
    };
    EXPECT_EQ(count(kComputerPresets), 32);
    EXPECT_EQ(count(kVimeoPresets), 32);
    EXPECT_EQ(count(kPortablePresets), 5);

    struct {
        const char *list, *name;
        LSize size;
        double frameRate;
        LOutputKind kind;
        // 0 where the bitrate isn't checked, as for a GIF, which has no sound.
        int audioBitrate;
    } const presets[] = {
        {kComputerPresets, "Широкоэкранное ТВ", {1024, 576}, 30000 / 1001.0, LOutputKind::Mp4, 128},
        {kComputerPresets, "ТВ PAL", {768, 576}, 25, LOutputKind::Mp4, 128},
        {kComputerPresets, "HD 2160p (4K)", {3840, 2160}, 30000 / 1001.0, LOutputKind::Mp4, 320},
        {kComputerPresets, "PS5", {3840, 2160}, 60000 / 1001.0, LOutputKind::Mp4, 320},
        {kComputerPresets, "360гр 1280p", {2560, 1280}, 30000 / 1001.0, LOutputKind::Mp4, 240},
        {kDropboxPresets, "Аним. GIF", {320, 240}, 15, LOutputKind::Gif, 0},
        {kDvdDataPresets, "Интернет видео", {320, 240}, 30000 / 1001.0, LOutputKind::Swf, 32},
        {kPortablePresets, "PSP", {480, 272}, 30000 / 1001.0, LOutputKind::Mp4, 64},
    };
    for (const auto& [list, name, size, frameRate, kind, audioBitrate] : presets) {
        LOutputSettings settings;
        ASSERT_TRUE(LoadPreset(list, PresetIdFromDisplayName(name), settings)) << name;
        EXPECT_EQ((LSize{settings.width, settings.height}), size) << name;
        // The tolerance still tells 30000 / 1001 = 29.97003 from a rounded 29.97, which is 0.00003
        // away.
        EXPECT_NEAR(settings.frameRate, frameRate, 1e-5) << name;
        EXPECT_EQ(settings.kind, kind) << name;
        if (audioBitrate) EXPECT_EQ(settings.container.audioBitrate, audioBitrate) << name;
    }
    LOutputSettings settings;
    // An id works without a display name. The width of 3840 that this preset sets is what the
    // failed load below must leave alone.
    EXPECT_TRUE(LoadPreset(kComputerPresets, "SonyPS4Pro", settings));
    EXPECT_EQ(PresetDisplayNameFromId("SonyPS4Pro"), "PS4 Pro");
    EXPECT_EQ(settings.container.video.quality, 4);
    EXPECT_EQ(PresetIdFromDisplayName("нет такого"), "");
    EXPECT_FALSE(LoadPreset(kComputerPresets, "нет такого", settings));
    EXPECT_EQ(settings.width, 3840) << "stays as it was";
}

TEST(ExportPresets, GiveTheVideoItsForm) {
    WriteAllPresets();
    struct {
        const char* what;
        std::function<void(MVExportSettings&)> choose;
        LOutputKind kind;
        // The size once the preset is applied. For the DVD, 480 lines at 16:9 are 853.3 pixels
        // wide, cut to 853.
        LSize size;
        double frameRate;
    } const rows[] = {
        {"DVD",
         [](auto& s) { s.destination = MVDestination::DvdVideo, s.disc.dvd.ntsc = true; },
         LOutputKind::Dvd,
         {853, 480},
         30000 / 1001.0},
        {"Blu-ray", [](auto& s) { s.destination = MVDestination::BlurayVideo; }, LOutputKind::M2ts, {1920, 1080}, 12},
        {"phone",
         [](auto& s) { s.destination = MVDestination::Portable, s.portable.preset = "Mobile Phone"; },
         LOutputKind::ThreeGp,
         {352, 288},
         30000 / 1001.0},
        {"own size for YouTube",
         [](auto& s) {
             s.destination = MVDestination::YouTube;
             s.youtube.preset = kCustomPreset;
             s.youtube.width = 1000;
             s.youtube.height = 500;
         },
         LOutputKind::Mp4,
         {1000, 500},
         30},
        {"pictures", [](auto& s) { s.destination = MVDestination::ImageSequence; }, LOutputKind::None, {1024, 576}, 12},
        {"the video's own rate",
         [](auto& s) { s.destination = MVDestination::Flickr; },
         LOutputKind::Mp4,
         {1024, 576},
         12},
    };
    SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", true);
    for (const auto& row : rows) {
        MVExportSettings settings;
        row.choose(settings);
        LOutputSettings output;
        output.profile = kOutputProfile;
        // A 4:3 source at 12 frames a second, a size that no row expects. Rows with a rate of 12
        // show that the video's own rate is kept.
        LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1440, 1080), 12);
        settings.ApplyDestinationPreset(output, format);
        EXPECT_EQ(output.kind, row.kind) << row.what;
        EXPECT_EQ(format.GetSize(), row.size) << row.what;
        EXPECT_NEAR(format.frameRate, row.frameRate, 1e-5) << row.what;
    }
}

TEST(ExportNames, AreFree) {
    const std::string folder = ScratchFolder();
    // With clip.mp4 and clip 1.mp4 both taken, the search has to go on to 2. Images 3 has no
    // extension, as a folder of pictures would.
    for (const char* const taken : {"clip.mp4", "clip 1.mp4", "7.mp4", "Images 3", "Итоги.mp4", "Итоги 2025.mp4"})
        ASSERT_TRUE(WriteWholeFile(JoinPath(folder, taken), ""));
    struct {
        const char *wanted, *extension, *free;
    } const names[] = {{"clip", ".mp4", "clip 2.mp4"},
                       {"clip", ".mov", "clip.mov"},
                       {"clip 1", ".mp4", "clip 2.mp4"},
                       {"7", ".mp4", "7 1.mp4"},
                       {"Images 3", "", "Images 3 1"},
                       {"other 5", "", "other 5"},
                       {"Итоги 2025", ".mp4", "Итоги 2025 1.mp4"}};
    // The 1 of "clip 1" is counted up to 2. A name that is only a number, a year, or a name
    // without an extension gets a number of its own instead: "7" gives "7 1" and "Итоги 2025"
    // gives "Итоги 2025 1". A free name stays as it is.
    for (const auto& [wanted, extension, free] : names)
        EXPECT_EQ(GetFileName(MakeUniqueFileName(JoinPath(folder, wanted), extension)), free);
}

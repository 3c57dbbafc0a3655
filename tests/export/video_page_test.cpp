// The export must use the settings that the video page shows.
#include "export/pages/video_page.h"

#include "corelib/settings/settings.h"
#include "export/pages/export_page.h"
#include "export/settings/presets.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

namespace {

// These must equal the numbers that the page gives its controls, since the tests find the lists by
// them.
constexpr int kTemplate = 11010, kFormat = 11011, kSize = 11012, kRate = 11013, kResizeType = 11016, kEncoder = 11040;
// In milliseconds, so one minute. The file size tests multiply bit rates by 60 seconds.
constexpr int kLength = 60'000;

// SelectProfile() reads what is stored for this kind of file, so tests also use this to see
// whether a dialog has changed the user's own settings. The size is then set to 1920 x 1080,
// whatever was stored.
LOutputSettings Settings(LOutputKind kind) {
    LOutputSettings settings;
    settings.SelectProfile(kind, "VideoOutput");
    settings.width = 1920;
    settings.height = 1080;
    return settings;
}

// The extension must be in the list, as the result of the search is used without a check. The
// format is returned by value because the list ends with this function.
LVideoFileFormat FormatOf(std::string_view extension) {
    const std::vector<LVideoFileFormat> formats = ListVideoFileFormats(false);
    return *std::ranges::find(formats, extension, &LVideoFileFormat::extension);
}

// A small dialog around the page under test. It fills the page from the settings, notes the
// extension that the page announces, and closes on OK if the page accepts its values. It keeps a
// reference to the settings, so they must outlive it.
struct PageHost : LDialog {
    PageHost(MVExportSettings& exportSettings, const MVExportSource& source, const char* list)
        : settings(exportSettings), page(exportSettings, source, list) {}

    void Build() override {
        // The controls must exist before a template can fill them. The free space of 1536 is
        // enough for OK to close the page without a question; LittleRoomOnTheDisk lowers it to 10.
        page.CreateAndFit(*this);
        page.SelectTemplate(settings.computer.preset);
        page.SetFreeSpace("/", 1536);
    }
    bool OnMessage(const LWindowMessage& message) override {
        return message.Handle([&](const LVideoFormatChosen& chosen) { extension = chosen.extension; });
    }
    // The page writes the name of the chosen preset into this field, also when it shows the list
    // for portable devices. Run() reads the stored preset back under that name.
    bool OnOK() override { return page.ValidateAndStore(settings.computer.preset); }

    MVExportSettings& settings;
    LVideoFileExportPage page;
    std::string extension;
};

class VideoPageTest : public DialogsTest {
protected:
    VideoPageTest() { WriteAllPresets(); }

    // Runs the page with the script, and returns the settings for the export.
    LOutputSettings Run(const std::function<void(Driver&, PageHost&)>& use, const char* list = kComputerPresets) {
        // The host is new for every run, so whatever the page shows at the start comes from the
        // settings and the stored presets, not from the controls of an earlier run.
        PageHost host(settings, source, list);
        bool accepted = false;
        Drive([&] { accepted = host.RunModal(&owner, {.width = 700, .height = 400, .title = "Видео"}); },
              [&](Driver& user) {
                  use(user, host);
                  // OK is queued rather than sent, so the dialog does not close in the middle of
                  // the call on the main thread.
                  user.onMain([&] { host.QueueCommand(kCommandOK); });
              });
        EXPECT_TRUE(accepted);
        LOutputSettings stored;
        EXPECT_TRUE(LoadPreset(list, settings.computer.preset, stored)) << settings.computer.preset;
        return stored;
    }

    // Picks an item as a user would: selecting the text changes the list, and the command then
    // tells the page about it. The assertion leaves just the inner function, so after a missing
    // item the script goes on and the test is marked as failed.
    static void Choose(Driver& user, PageHost& host, int list, const std::string& text) {
        user.onMain([&] {
            ASSERT_GE(host.page.FindPullDownItem(list, text), 0) << text;
            host.page.SelectPullDownText(list, text);
            host.page.SendCommand(list);
        });
    }

    MVExportSettings settings;
    MVExportSource source{.size = {1920, 1080}, .duration = kLength};
};

}  // namespace

// Storing an item of a list and searching for it again must give the same index. This fails if two
// items mean the same size or rate, or if a setter rounds a value so that it no longer matches its
// item.
TEST(VideoPageFormats, EachSizeAndRateSelectsItself) {
    for (const LVideoFileFormat& format : ListVideoFileFormats(false)) {
        for (const bool isPortable : {false, true}) {
            LOutputSettings settings = Settings(LOutputKind::Mp4);
            ChangeFormat(settings, format, false);
            const auto sizes = ListVideoSizes(settings, isPortable);
            // Formats without a choice of size skip this loop altogether, but their rates are
            // still checked below.
            for (int i = 0; i < std::ssize(sizes) && HasSizeChoice(settings); ++i) {
                SetVideoSize(settings, sizes[static_cast<size_t>(i)].size);
                EXPECT_EQ(FindVideoSize(sizes, GetVideoSize(settings)), i) << format.extension;
            }
            const auto rates = ListVideoRates(settings, isPortable);
            for (int i = 0; i < std::ssize(rates); ++i) {
                SetVideoRate(settings, rates[static_cast<size_t>(i)].choice);
                EXPECT_EQ(FindVideoRate(rates, GetVideoRate(settings)), i) << format.extension;
            }
            // The list contains the video's own rate.
            for (const double rate : {23.976, 40.0}) {
                // The index does not matter here. A result of -1 would leave the page's list
                // without a selection.
                SetVideoRate(settings, {rate, false});
                EXPECT_GE(FindVideoRate(ListVideoRates(settings, isPortable), GetVideoRate(settings)), 0);
            }
        }
    }
}

TEST(VideoPageFormats, RatesOfTheUsersOwn) {
    LOutputSettings settings = Settings(LOutputKind::Mp4);
    const auto text = [&](LFrameRateChoice choice) {
        SetVideoRate(settings, choice);
        // A rate that is not among the standard ones is expected as the last item. For a variable
        // rate the minimum is half the maximum: 40 gives 20 to 40.
        return ListVideoRates(settings, false).back().text;
    };
    EXPECT_EQ(text({23.976, true}), "Постоянный 23.976fps");
    EXPECT_EQ(text({40, false}), "Переменная (Min 20.000fps, Max 40.000fps)");
}

TEST(VideoPageFormats, LatestFiveSizesAreKept) {
    // Six sizes push out the first, leaving 600 to 200. The second 300 adds no further entry, and
    // 4000 then pushes out 200, so 4000, 600, 500, 400 and 300 remain. RealMedia does not offer
    // the size of 4000 x 2000, though it stays remembered for Mp4.
    for (int i = 1; i <= 6; ++i) RememberCustomSize({100 * i, 100});
    RememberCustomSize({300, 100});
    RememberCustomSize({4000, 2000});
    const auto widths = [](LOutputKind kind) {
        std::vector<int> found;
        for (const LSizeItem& item : ListVideoSizes(Settings(kind), false)) {
            // Standard items carry a name after a hyphen, as in "1280 x 720 - 720p". Remembered
            // sizes have none, which tells them apart here.
            if (item.text.find('-') == std::string::npos) found.push_back(item.size.width);
        }
        return found;
    };
    EXPECT_THAT(widths(LOutputKind::Mp4), testing::ElementsAre(4000, 600, 500, 400, 300));
    EXPECT_THAT(widths(LOutputKind::RealMedia), testing::ElementsAre(600, 500, 400, 300));
}

// With true as its last argument, ChangeFormat() carries the bit rates over to the new format. For
// .flv both are limited to 9000, while .avi and .mov take 12,000 and 14,000 unchanged.
TEST(VideoPageFormats, BitratesGoAlong) {
    LOutputSettings settings = Settings(LOutputKind::Mp4);
    settings.container.video.bitrate = 12'000;
    settings.container.maxBitrate = 14'000;
    settings.container.audioBitrate = 96;
    for (const auto& [extension, average, peak] :
         {std::tuple(".flv", 9000, 9000), {".avi", 12'000, 14'000}, {".mov", 12'000, 14'000}}) {
        LOutputSettings other = settings;
        ChangeFormat(other, FormatOf(extension), true);
        // Avi keeps its bit rates in a group of its own, so the values have to be looked for in
        // another place.
        const bool isAvi = other.kind == LOutputKind::Avi;
        EXPECT_EQ(isAvi ? other.avi.h264.bitrate : other.container.video.bitrate, average) << extension;
        EXPECT_EQ(isAvi ? other.avi.maxBitrate : other.container.maxBitrate, peak) << extension;
        // The assignment undoes the first change before the format is changed again, now without
        // taking the bit rates along.
        ChangeFormat(other = settings, FormatOf(extension), false);
        EXPECT_NE(isAvi ? other.avi.h264.bitrate : other.container.video.bitrate, average) << extension;
    }
    LOutputSettings gif = Settings(LOutputKind::Gif);
    ChangeFormat(gif, FormatOf(".avi"), true);
    EXPECT_EQ(gif.avi.h264.bitrate, 8192) << "there was none to take along";
}

TEST(VideoPageFormats, FileSizes) {
    LOutputSettings settings = Settings(LOutputKind::Mp4);
    EXPECT_NEAR(EstimateMegabytes(settings, kLength), 71.19, 0.01);
    SetVideoSize(settings, {3840, 2160});
    // Four times the pixels and ten times the length give 40 times the size: 71.19 x 40 is about
    // 2847.6.
    EXPECT_NEAR(EstimateMegabytes(settings, 10 * kLength), 2847.66, 0.01);
    EXPECT_GT(EstimateMegabytes(Settings(LOutputKind::Dv), kLength), 200);

    settings.container.video = {.useQuality = false, .bitrate = 8000};
    settings.container.useAudioQuality = false;
    settings.container.audioBitrate = 192;
    // Video and audio add up to 8000 + 192 = 8192 kilobits per second. A kilobit counts as 1000
    // bits but a megabyte as 1024 x 1024 bytes, so one minute takes 61,440,000 bytes, or about
    // 58.59 megabytes.
    EXPECT_NEAR(EstimateMegabytes(settings, kLength), 8192 * 1000.0 * 60 / 8 / (1 << 20), 0.01);
}

// Nothing is chosen here, so the page itself must fill the lists and announce the extension. The
// template is stored under "Widescreen TV", not under the text that the list shows, and its width
// of 1024 wins over the 1920 of the source.
TEST_F(VideoPageTest, StandardTemplateAsItIs) {
    const LOutputSettings stored = Run([&](Driver&, PageHost& host) {
        EXPECT_EQ(host.page.GetPullDownText(kTemplate), "Широкоэкранное ТВ");
        EXPECT_EQ(host.page.GetPullDownText(kSize), "1024 x 576 - ТВ Широкоформат");
        EXPECT_EQ(host.page.GetPullDownText(kRate), "Постоянная 29.97fps [ТВ NTSC]");
        EXPECT_EQ(host.extension, ".mp4");
    });
    EXPECT_EQ(settings.computer.preset, "Widescreen TV");
    EXPECT_EQ(stored.width, 1024);
}

// A template's values must not remain when the next one is chosen: each starts from the user's own settings.
TEST_F(VideoPageTest, TemplatesLeaveNoTrace) {
    Run([](Driver& user, PageHost& host) { Choose(user, host, kTemplate, "PSP"); }, kPortablePresets);
    // The presets are built again from the user's own settings. Had PSP left its codec or muxer
    // there, the YouTube preset would now contain them.
    WriteAllPresets();
    LOutputSettings other;
    ASSERT_TRUE(LoadPreset(kComputerPresets, "YouTube 720p", other));
    EXPECT_EQ(other.container.videoCodec, LCodec::H264);
    EXPECT_FALSE(other.container.pspMuxer);

    Run(
        [](Driver& user, PageHost& host) {
            Choose(user, host, kTemplate, "PSP");
            // The encoder button opens a modal dialog. Its command is queued so that onMain() can
            // return, and the script then waits for a window with another title before it presses
            // a key.
            user.onMain([&] { host.page.QueueCommand(kEncoder); });
            user.waitFor([&] { return platform::modalWindow() && platform::modalWindow()->title() != "Видео"; });
            user.key("Return");
        },
        kPortablePresets);
    // Accepting the encoder dialog while PSP was selected must not have written that template's
    // codec into the user's own settings.
    EXPECT_EQ(Settings(LOutputKind::Mp4).container.videoCodec, LCodec::H264);

    // An earlier version has stored them.
    LOutputSettings own = Settings(LOutputKind::Mp4);
    own.container.pspMuxer = true;
    own.container.videoCodec = LCodec::Mpeg4;
    own.SaveToProfile();
    WriteAllPresets();
    ASSERT_TRUE(LoadPreset(kComputerPresets, "YouTube 720p", other));
    EXPECT_FALSE(other.container.pspMuxer);
    EXPECT_EQ(other.container.videoCodec, LCodec::H264);
}

// With keepsFrameRate set, the source's 24 fps replaces the 29.97 that the same template shows
// otherwise. Choosing a template by hand still sets that template's rate, here 25 for PAL.
TEST_F(VideoPageTest, VideosKeepTheTypedFrameRate) {
    source.keepsFrameRate = true;
    source.frameRate = 24;
    Run([](Driver&, PageHost& host) { EXPECT_EQ(host.page.GetPullDownText(kRate), "Постоянная 24fps [Кино]"); });
    EXPECT_EQ(settings.output.frameRate, 24);
    Run([](Driver& user, PageHost& host) { Choose(user, host, kTemplate, "ТВ PAL"); });
    EXPECT_EQ(settings.output.frameRate, 25) << "the template needs this rate";
}

// A template's size is fitted to the composition. 720p, normally 1280 x 720, becomes 720 x 720 for
// a square one, so the short side is kept. For an upright one 1920 x 1080 is turned to 1080 x
// 1920, and the size list offers upright sizes too.
TEST_F(VideoPageTest, TemplatesTakeTheShapeOfTheComposition) {
    source.size = {1080, 1080};
    Run([](Driver& user, PageHost& host) { Choose(user, host, kTemplate, "720p"); });
    EXPECT_EQ(GetVideoSize(settings.output), (LSize{720, 720}));

    source.size = {608, 1080};
    Run([](Driver& user, PageHost& host) { Choose(user, host, kTemplate, "HD 1080p"); });
    EXPECT_EQ(GetVideoSize(settings.output), (LSize{1080, 1920}));
    Run([](Driver& user, PageHost& host) { Choose(user, host, kSize, "720 x 1280 - 720p"); });
    EXPECT_EQ(GetVideoSize(settings.output), (LSize{720, 1280}));
    // A size must be remembered before Choose() can find it in the list. Unlike a template's size
    // it is used exactly as it is, although this composition is upright.
    RememberCustomSize({1000, 500});
    Run([](Driver& user, PageHost& host) {
        Choose(user, host, kSize, "1000 x 500");
        EXPECT_EQ(host.page.GetPullDownText(kSize), "1000 x 500") << "the user wants it so";
    });
    EXPECT_EQ(GetVideoSize(settings.output), (LSize{1000, 500}));

    const auto sizeFor = [&](const char* player) {
        Run([&](Driver& user, PageHost& host) { Choose(user, host, kTemplate, player); }, kPortablePresets);
        return GetVideoSize(settings.output);
    };
    EXPECT_EQ(sizeFor("iPhone / iPod Touch"), (LSize{320, 480}));
    EXPECT_EQ(sizeFor("PSP"), (LSize{480, 272})) << "it plays no other size";
}

// A stored size has to remember the shape of the composition it was chosen for. A square size
// chosen for a square video is fitted anew to an upright or wide one, but a square size chosen for
// a wide video stays square the next time.
TEST_F(VideoPageTest, WideVideosAfterSquareOnes) {
    const auto sizeFor = [&](LSize composition, const std::function<void(Driver&, PageHost&)>& use) {
        source.size = composition;
        source.aspect = {composition.width, composition.height};
        // 608 : 1080 is slightly wider than 9 : 16, since the exact width would be 607.5. The
        // aspect is therefore given separately.
        if (composition == LSize{608, 1080}) source.aspect = {9, 16};
        settings.output = {};  // each export begins with what is stored
        Run(use);
        return GetVideoSize(settings.output);
    };
    const auto changeNothing = [](Driver&, PageHost&) {};
    const auto chooseSquare = [](Driver& user, PageHost& host) { Choose(user, host, kSize, "1080 x 1080"); };
    RememberCustomSize({1080, 1080});
    sizeFor({1080, 1080}, chooseSquare);
    EXPECT_EQ(sizeFor({608, 1080}, changeNothing), (LSize{1080, 1920}));
    EXPECT_EQ(sizeFor({1920, 1080}, changeNothing), (LSize{1920, 1080}));

    sizeFor({1920, 1080}, chooseSquare);
    EXPECT_EQ(sizeFor({1920, 1080}, changeNothing), (LSize{1080, 1080})) << "the user wants it so";
}

TEST_F(VideoPageTest, ChoicesByHandReachTheExport) {
    const LOutputSettings stored = Run([&](Driver& user, PageHost& host) {
        // Starting from a template shows that the later changes by hand turn the selection into
        // the user's own preset.
        Choose(user, host, kTemplate, "YouTube HD 1080p");
        Choose(user, host, kFormat, ".asf");
        Choose(user, host, kSize, "1280 x 720 - 720p");
        Choose(user, host, kRate, "Переменная (Min 24fps, Max 48fps)");
        Choose(user, host, kResizeType, "Растянуть");
        EXPECT_EQ(host.page.GetPullDownText(kTemplate), kCustomPresetText);
        EXPECT_EQ(host.extension, ".asf");
    });
    EXPECT_EQ(settings.computer.preset, kCustomPreset);
    EXPECT_EQ(stored.kind, LOutputKind::WindowsMedia);
    EXPECT_EQ(GetOutputExtension(stored), ".asf");
    EXPECT_EQ(GetVideoSize(stored), (LSize{1280, 720}));
    // For a variable rate the maximum is stored, so "Min 24fps, Max 48fps" gives 48.
    EXPECT_EQ(stored.frameRate, 48);
    EXPECT_EQ(stored.resizeType, 2);

    // The user's settings return, even after another template was looked at.
    Run([&](Driver& user, PageHost& host) {
        EXPECT_EQ(host.page.GetPullDownText(kFormat), ".asf");
        Choose(user, host, kRate, "Постоянная 25fps [ТВ PAL]");
        // The GIF template is just looked at, without OK. Going back to the user's own preset must
        // restore .asf and also the rate of 25, which was chosen in this run and not yet stored.
        Choose(user, host, kTemplate, "Аним. GIF");
        EXPECT_EQ(host.page.GetPullDownText(kFormat), ".gif");
        Choose(user, host, kTemplate, kCustomPresetText);
        EXPECT_EQ(host.page.GetPullDownText(kFormat), ".asf");
        EXPECT_EQ(host.page.GetPullDownText(kRate), "Постоянная 25fps [ТВ PAL]");
    });
}

// .3gp sets a size of its own and locks the list. In .dv size and rate depend on each other: 576
// lines go with 25 and 480 lines with 29.97, whichever of the two is chosen. Afterwards .mov must
// return to 1280 x 720, so the forced sizes may not overwrite the user's choice.
TEST_F(VideoPageTest, FormatsWithSizesOfTheirOwn) {
    const LOutputSettings stored = Run([&](Driver& user, PageHost& host) {
        Choose(user, host, kSize, "1280 x 720 - 720p");
        Choose(user, host, kFormat, ".3gp");
        EXPECT_FALSE(host.page.IsControlEnabled(kSize));
        EXPECT_EQ(host.page.GetPullDownText(kSize), "704 x 576");
        Choose(user, host, kFormat, ".dv");
        EXPECT_TRUE(host.page.IsControlEnabled(kSize));
        Choose(user, host, kSize, "720 x 576 PAL - DV");
        EXPECT_EQ(host.page.GetPullDownText(kRate), "25.00");
        Choose(user, host, kRate, "29.97");
        EXPECT_EQ(host.page.GetPullDownText(kSize), "720 x 480 NTSC - DV");
        Choose(user, host, kFormat, ".mov");
    });
    EXPECT_EQ(GetVideoSize(stored), (LSize{1280, 720}));
}

TEST_F(VideoPageTest, SizeAndRateOfTheComposition) {
    source = {.size = {1920, 1080}, .frameRate = 25, .duration = 1000};
    const LOutputSettings stored = Run([&](Driver& user, PageHost& host) {
        Choose(user, host, kFormat, ".apng");
        user.onMain([&] { host.page.QueueCommand(kEncoder); });
        user.waitFor([&] { return platform::modalWindow() && platform::modalWindow()->title() != "Видео"; });
        // The order of the keys matters: Space clears the box that has the focus, Tab goes to the
        // next, and Return accepts the dialog.
        for (const char* const key : {"Space", "Tab", "Space", "Return"}) user.key(key);  // clears both check boxes
        EXPECT_EQ(host.page.GetPullDownText(kSize), "1920 x 1080 - 1080p HD");
        EXPECT_EQ(host.page.GetPullDownText(kRate), "Постоянная 25fps [ТВ PAL]");
    });
    EXPECT_EQ(GetVideoSize(stored), (LSize{1920, 1080}));
}

TEST_F(VideoPageTest, AnotherSize) {
    const LOutputSettings stored = Run([&](Driver& user, PageHost& host) {
        // Opens the dialog for another size, replaces the width and ends it with the given key.
        // The height is not touched, so 500 gives 500 x 480. After Escape the list must leave
        // "Другое" and show the earlier size again.
        const auto ask = [&](const char* width, const char* button) {
            user.onMain([&] {
                host.page.SelectPullDownText(kSize, "Другое");
                host.page.QueueCommand(kSize);
            });
            user.waitFor([&] { return platform::modalWindow() && platform::modalWindow()->title() == "Разрешение"; });
            user.key("Ctrl+A");
            user.type(width);
            user.key(button);
        };
        ask("500", "Return");
        EXPECT_EQ(host.page.GetPullDownText(kSize), "500 x 480");
        ask("600", "Escape");
        EXPECT_EQ(host.page.GetPullDownText(kSize), "500 x 480");
    });
    EXPECT_EQ(GetVideoSize(stored), (LSize{500, 480}));
}

// If the video is copied without encoding, only the file's format can be chosen.
TEST_F(VideoPageTest, VideosThatAreOnlyCopied) {
    const auto extensions = [](const char* input) {
        // The input's format comes from a stored setting, and its case does not matter. The last
        // call leaves ".MOV" there, which is why .mkv can be chosen in the run below.
        WriteSetting("ExportDialog", "InputFile_Format", input);
        std::string all;
        for (const LVideoFileFormat& format : ListVideoFileFormats(true)) all += format.extension;
        return all;
    };
    EXPECT_EQ(extensions(".AVI"), ".avi.mkv.mov.mp4");
    EXPECT_EQ(extensions(".flv"), "");
    EXPECT_EQ(extensions(".MOV"), ".mkv.mov.mp4");
    settings.losslessMode = true;
    const LOutputSettings stored = Run([](Driver& user, PageHost& host) {
        user.settle();
        for (const int list : {kTemplate, kSize, kRate}) EXPECT_FALSE(host.page.IsControlEnabled(list)) << list;
        Choose(user, host, kFormat, ".mkv");
    });
    EXPECT_EQ(stored.kind, LOutputKind::Mkv);
    // The setting would otherwise limit the formats in later tests.
    DeleteSetting("ExportDialog", "InputFile_Format");
}

// Run() expects OK to succeed at once, so this test drives the host itself. Escape at the question
// must leave the page open for a second try, and Return must go on and close it.
TEST_F(VideoPageTest, LittleRoomOnTheDisk) {
    bool isStored = true;
    PageHost host(settings, source, kComputerPresets);
    Drive([&] { host.RunModal(&owner, {.width = 700, .height = 400, .title = "Видео"}); },
          [&](Driver& user) {
              user.onMain([&] { host.page.SetFreeSpace("/", 10); });
              for (const char* const answer : {"Escape", "Return"}) {
                  user.onMain([&] { host.QueueCommand(kCommandOK); });
                  // The question is a modal window of its own, so it is there as soon as the front
                  // window is no longer the host.
                  user.waitFor([&] { return platform::modalWindow() != host.GetNativeWindow(); });
                  user.key(answer);
                  isStored = !host.IsCreated();
                  EXPECT_EQ(isStored, std::string(answer) == "Return");
              }
          });
}

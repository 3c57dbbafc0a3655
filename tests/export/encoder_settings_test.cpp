/*
 * Works the encoder settings dialogs with keys and clicks, then compares the settings in memory
 * and in the store. Defaults empties the "Test" section and gives settings bound to it, Edit runs
 * the dialog on them with a script, and Stored saves them and reads the section back as text.
 * Controls are found by row, so a row added to a dialog shifts the numbers used here. The MP3
 * options have a dialog and a store of their own, which the last test runs without these helpers.
 */
#include "export/encoders/encoder_settings.h"

#include "corelib/settings/settings.h"
#include "export/encoders/mp3_options.h"
#include "media/mp3_writer.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

namespace {

constexpr int kDefaults = 90;

// Rows are counted from 0, including group titles.
platform::Target Caption(int row) { return {.tag = 100 + 3 * row, .at = platform::Point{8, 12}}; }
platform::Target Field(int row) { return {.tag = 101 + 3 * row}; }

// Moves relative to the item selected now, so the same call picks another item if the starting
// value changes. A negative `down` goes up, and Return takes the item.
void Pick(Driver& user, int row, int down) {  // `down` is the number of items below the chosen one
    user.click(Field(row));
    for (int i = 0; i < std::abs(down); ++i) user.key(down > 0 ? "Down" : "Up");
    user.key("Return");
}

void Type(Driver& user, int row, const char* text) {
    // The click has to land in the text, because Ctrl+A and the typed characters go to whatever
    // has the focus.
    user.click({.tag = Field(row).tag, .at = platform::Point{20, 12}});
    user.key("Ctrl+A");
    user.type(text);
}

class EncoderSettingsTest : public DialogsTest {
protected:
    // Runs the dialog, and closes it if the script leaves it open. Returns false if the dialog was cancelled.
    bool Edit(LOutputSettings& settings, const std::function<void(Driver&)>& script, const LSourceSound& sound = {}) {
        bool accepted = false;
        Drive([&] { accepted = ShowEncoderSettingsDialog(&owner, settings, sound); },
              [&](Driver& user) {
                  // The script may have closed the dialog already, so the loop after it looks
                  // without waiting. It presses Escape until no modal window is left, since one
                  // press may close only a list or a message.
                  script(user);
                  while (user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) user.key("Escape");
              });
        return accepted;
    }
    LOutputSettings Defaults(LOutputKind kind) {
        // Values saved by an earlier case would otherwise come back when the profile is selected.
        DeleteSettingSection("Test");
        LOutputSettings settings;
        settings.SelectProfile(kind, "Test");
        return settings;
    }
};

void PressOK(Driver& user) { user.click({.tag = kCommandOK}); }

// Comparing the whole section also catches a change in a setting that the test doesn't name. The
// call isn't a mere read: it writes the settings to their profile first.
std::string Stored(const LOutputSettings& settings) {
    settings.SaveToProfile();
    std::string all;
    for (const std::string& key : SettingChildren(settings.profile)) {
        all += key + "=" + ReadSetting(settings.profile, key) + "\n";
    }
    return all;
}

}  // namespace

TEST_F(EncoderSettingsTest, WhatNobodyTouchesStays) {
    using enum LOutputKind;
    for (const char* const odd : {"", "77777"}) {
        for (const LOutputKind kind :
             {Avi, Divx, WindowsMedia, Mpeg, ThreeGp, Mkv, Flv, WebM, Dvd, M2ts, Dv, Dpg, Amv, Gif, Hls}) {
            SCOPED_TRACE(std::to_string(static_cast<int>(kind)) + " with " + odd);
            LOutputSettings settings = Defaults(kind);
            if (*odd) {
                // Defaults has emptied the section, so the settings are saved first to create the
                // keys that are then overwritten. Loading brings the odd values into `settings`.
                settings.SaveToProfile();
                for (const std::string& key : SettingChildren("Test")) WriteSetting("Test", key, odd);
                settings.LoadFromProfile();
            }
            // Taken after loading, so whatever loading made of the odd values is part of the
            // expected text.
            const std::string before = Stored(settings);
            const bool accepted = Edit(settings, [](Driver& user) {
                for (int i = 0; i < 12; ++i) user.key("Tab");  // fields report their changes when they lose the focus
                PressOK(user);
            });
            // The defaults must be accepted. OK may refuse odd values, and then Edit cancels the
            // dialog, but the settings must stay as they were in both cases.
            EXPECT_TRUE(accepted || *odd);
            EXPECT_EQ(Stored(settings), before);
        }
    }
}

TEST_F(EncoderSettingsTest, BitratesAreTypedOrChosen) {
    LOutputSettings mp4 = Defaults(LOutputKind::Mp4);
    EXPECT_TRUE(Edit(mp4, [](Driver& user) {
        Type(user, 2, "30000");
        user.key("Tab");
        EXPECT_NE(user.tree({}).find("30000 kbps"), std::string::npos);
        Type(user, 4, "25");
        // 320 is refused by the first OK, so the dialog must still be open for the 96 that
        // follows.
        Type(user, 9, "320");
        PressOK(user);
        EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) << "AAC has 256 at most";
        Type(user, 9, "96");
        PressOK(user);
    }));
    // A number typed as the bitrate must switch quality off and take the maximum along, so both
    // become 30000.
    EXPECT_FALSE(mp4.container.video.useQuality);
    EXPECT_EQ(mp4.container.video.bitrate, 30000);
    EXPECT_EQ(mp4.container.maxBitrate, 30000);
    EXPECT_EQ(mp4.container.video.keyFrameInterval, 25);
    EXPECT_FALSE(mp4.container.useAudioQuality);
    EXPECT_EQ(mp4.container.audioBitrate, 96);
    // The test never saves the settings itself, so accepting the dialog must have stored them.
    EXPECT_EQ(ReadSetting("Test", "VIDEO_BITRATE"), "30000");
}

// Wrong values keep the dialog open, and cancelling it changes nothing.
TEST_F(EncoderSettingsTest, WrongValuesAreRefused) {
    // The rows are those of each format's own dialog. Row 1 of M2ts is tried on both sides of its
    // range, with 70000 and with 0.
    const struct {
        LOutputKind kind;
        int row;
        const char* typed;
    } cases[] = {
        {LOutputKind::Mp4, 4, "0"},          {LOutputKind::Mpeg, 2, "9001"}, {LOutputKind::Mpeg, 3, "3000"},
        {LOutputKind::WindowsMedia, 2, "9"}, {LOutputKind::Dpg, 1, "513"},   {LOutputKind::M2ts, 1, "70000"},
        {LOutputKind::M2ts, 1, "0"},
    };
    for (const auto& c : cases) {
        LOutputSettings settings = Defaults(c.kind);
        const std::string before = Stored(settings);
        // A value that got through would let OK close the dialog, and Edit would return true. A
        // refused one leaves it open until Edit presses Escape, which counts as cancelled.
        EXPECT_FALSE(Edit(settings, [&](Driver& user) { Type(user, c.row, c.typed), PressOK(user); })) << c.typed;
        EXPECT_EQ(Stored(settings), before);
    }
}

TEST_F(EncoderSettingsTest, RowsFollowOneAnother) {
    LOutputSettings flv = Defaults(LOutputKind::Flv);
    EXPECT_TRUE(Edit(flv, [](Driver& user) { Pick(user, 1, -1), PressOK(user); }));
    EXPECT_EQ(flv.container.videoCodec, LCodec::FlashVideo);
    EXPECT_EQ(flv.container.audioCodec, LCodec::Mp3);
    EXPECT_FALSE(flv.container.keepChannels);
    // The dialog starts from the result of the first one. Now a choice in row 6 changes the video
    // codec, so the rows depend on each other in both directions.
    EXPECT_TRUE(Edit(flv, [](Driver& user) { Pick(user, 6, 1), PressOK(user); }));
    EXPECT_EQ(flv.container.videoCodec, LCodec::H264);

    LOutputSettings dvd = Defaults(LOutputKind::Dvd);
    // One click sets several values: quality 1 comes with an average of 1150 under a maximum of
    // 4000. The defaults button in the next dialog brings the average back to 4000.
    EXPECT_TRUE(Edit(dvd, [](Driver& user) { user.click(Caption(4)), PressOK(user); }));
    EXPECT_EQ(dvd.dvd.quality, 1);
    EXPECT_EQ(dvd.dvd.maxBitrate, 4000);
    EXPECT_EQ(dvd.dvd.averageBitrate, 1150);
    EXPECT_TRUE(Edit(dvd, [](Driver& user) { user.click({.tag = kDefaults}), PressOK(user); }));
    EXPECT_EQ(dvd.dvd.averageBitrate, 4000);

    LOutputSettings phone = Defaults(LOutputKind::ThreeGp);
    EXPECT_TRUE(Edit(phone, [](Driver& user) {
        // The codec is picked before the bitrate is typed, so the 700 goes to the MPEG-4 settings.
        // The audio bitrate of 96 isn't typed: it follows from the choice in row 9.
        Pick(user, 1, -1);
        Type(user, 2, "700");
        Pick(user, 9, -1);
        PressOK(user);
    }));
    EXPECT_EQ(phone.threeGp.videoCodec, LCodec::Mpeg4);
    EXPECT_EQ(phone.threeGp.mpeg4.bitrate, 700);
    EXPECT_EQ(phone.threeGp.audioCodec, LCodec::Aac);
    EXPECT_EQ(phone.threeGp.audioBitsPerSecond, 96);
}

TEST_F(EncoderSettingsTest, ByKeysAlone) {
    const auto press = [](std::initializer_list<const char*> keys) {
        // The script owns a copy of the keys, so it doesn't depend on how long the array behind
        // the initializer list lasts.
        return [keys = std::vector(keys)](Driver& user) {
            for (const char* const key : keys) user.key(key);
        };
    };
    LOutputSettings dvd = Defaults(LOutputKind::Dvd);
    // No Ctrl+A comes before the digits, so a field reached with Tab must let them replace its old
    // number. Return is pressed while that field still has the focus, and the 4000 must arrive
    // nevertheless.
    EXPECT_TRUE(Edit(dvd, press({"Tab", "Space", "Tab", "Tab", "Tab", "Space", "Tab", "4", "0", "0", "0", "Return"})));
    EXPECT_TRUE(dvd.dvd.pal);
    EXPECT_EQ(dvd.dvd.quality, 2);
    EXPECT_EQ(dvd.dvd.maxBitrate, 4000);

    LOutputSettings mkv = Defaults(LOutputKind::Mkv);
    // The first Return only takes the item from the open list; the last one accepts the dialog.
    EXPECT_TRUE(Edit(mkv, press({"Space", "Up", "Up", "Return", "Tab", "Down", "Tab", "Tab", "Space", "Return"})));
    EXPECT_EQ(mkv.container.videoCodec, LCodec::H264);
    EXPECT_FALSE(mkv.container.video.useKeyFrameInterval);
}

TEST_F(EncoderSettingsTest, AviTakesTheSoundAsItIs) {
    LOutputSettings avi = Defaults(LOutputKind::Avi);
    avi.avi.sampleRate = 32000, avi.avi.channels = 1, avi.avi.audioBitrate = 64;
    // 95 steps up reach the top item from wherever the selection was. It takes the rate and
    // channels of the source, 22050 and 1, in place of 32000, and the bitrate goes from 64 to 128.
    EXPECT_TRUE(Edit(avi, [](Driver& user) { Pick(user, 3, -95), PressOK(user); }, {22050, 1}));
    EXPECT_EQ(avi.avi.sampleRate, 22050);
    EXPECT_EQ(avi.avi.channels, 1);
    EXPECT_EQ(avi.avi.audioBitrate, 128);

    // Row 1 opens a second dialog whose row 0 is the bitrate, so OK is pressed once for each
    // dialog. Only the H.264 bitrate may change.
    EXPECT_TRUE(Edit(avi, [](Driver& user) {
        user.click(Field(1));
        Type(user, 0, "3000");
        PressOK(user);
        PressOK(user);
    }));
    EXPECT_EQ(avi.avi.h264.bitrate, 3000);
    EXPECT_EQ(avi.avi.mpeg4.bitrate, 8192);

    // A compressor that the user has installed stays selected until another one is chosen.
    avi.avi.writer = 1;
    int lossless = 2;
    // Picking the next item must reset the writer to 0, and the lossless value given to the dialog
    // must reach the H.264 settings.
    Drive([&] { EditEncoderSettings(&owner, avi, lossless); }, [](Driver& user) { Pick(user, 0, 1), PressOK(user); });
    EXPECT_EQ(avi.avi.writer, 0);
    EXPECT_EQ(avi.avi.h264.lossless, 2);
    EXPECT_EQ(lossless, 2);
}

TEST_F(EncoderSettingsTest, FramesKeepTheirShape) {
    const struct {
        LSize size;
        // Only shape 2 is picked in the dialog, where it means 21:9, as 1080 * 21 / 9 = 2520. For
        // 0 and 1 the shape comes from the size, 4:3 and 16:9. Row 1 is the width and row 2 the
        // height.
        int shape, row;
        const char* typed;
        LSize expected;
    } cases[] = {
        {{1280, 720}, 1, 1, "1920", {1920, 1080}}, {{1280, 720}, 1, 1, "1000", {1000, 564}},
        {{1280, 720}, 2, 2, "1080", {2520, 1080}}, {{2880, 2160}, 0, 1, "3840", {2880, 2160}},
        {{1280, 960}, 0, 2, "100", {134, 100}},
    };
    // The computed side is rounded up to an even number: 1000 * 9 / 16 = 562.5 gives 564, and 100
    // * 4 / 3 = 133.3 gives 134. A width of 3840 at 4:3 would need a height of 2880, so the frame
    // is held at 2880 by 2160.
    for (const auto& c : cases) {
        LOutputSettings settings = Defaults(LOutputKind::Hls);
        settings.resize = true;
        settings.width = c.size.width, settings.height = c.size.height;
        EXPECT_TRUE(Edit(settings, [&](Driver& user) {
            if (c.shape == 2) Pick(user, 3, 1);
            Type(user, c.row, c.typed);
            PressOK(user);
        })) << c.typed;
        EXPECT_EQ(settings.width, c.expected.width) << c.typed;
        EXPECT_EQ(settings.height, c.expected.height) << c.typed;
    }
}

TEST_F(EncoderSettingsTest, Mp3RatesFitTogether) {
    // The minimum starts above the maximum, which must be refused once the bitrate is no longer
    // constant. The lowpass has to survive both runs.
    LMp3EncoderSettings mp3{.minBitrate = 128, .maxBitrate = 64, .lowpass = 5};
    bool accepted = false;
    const auto run = [&](const std::function<void(Driver&)>& script) {
        Drive([&] { accepted = RunMp3OptionsDialog(&owner, mp3); }, script);
    };
    run([](Driver& user) {
        user.click(Caption(3));
        PressOK(user);
        EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) << "128 to 64";
        Pick(user, 4, -11);  // selects 8
        // 8 and 192 don't fit together: MPEG-1 Layer III begins at 32 kbps, and the lower sampling
        // rates of MPEG-2 end at 160. One step down gives 160, which is accepted.
        Pick(user, 5, 6);    // selects 192
        PressOK(user);
        EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) << "8 to 192";
        Pick(user, 5, -1);
        PressOK(user);
    });
    EXPECT_TRUE(accepted);
    // Read into a fresh object, which shows that accepting the dialog has saved the options as
    // well.
    LMp3EncoderSettings stored;
    stored.Load();
    EXPECT_EQ(stored, mp3);
    EXPECT_EQ(mp3, (LMp3EncoderSettings{.constantBitrate = false,
                                        .minBitrate = 8,
                                        .maxBitrate = 160,
                                        .channelMode = LMp3EncoderSettings::Mono,
                                        .lowpass = 5}));

    run([](Driver& user) { user.click({.tag = kDefaults}), PressOK(user); });
    // The defaults button resets everything but the lowpass.
    EXPECT_EQ(mp3, LMp3EncoderSettings{.lowpass = 5});
}

/*
 * Tests how output settings are kept and how sizes and bitrates are limited. Settings move between
 * an LOutputSettings object, a named profile in the settings store and a preset in a key file; the
 * tests send values along all these ways and compare the texts at the end. The profile name must
 * be set before defaults are applied, as these do nothing without one. The limits are checked by
 * calling the functions with sizes, rates and lengths whose results can be worked out by hand.
 */
#include "media/output/output_settings.h"

#include <gtest/gtest.h>

#include "corelib/files/named_record.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "media/output/output_limits.h"
#include "tests/support/scratch.h"

namespace {

// A value that differs from the default and, except for flags, from those of all other fields.
std::string Changed(const std::string& text, size_t count) {
    if (text == "0" || text == "1") return text == "0" ? "1" : "0";
    if (text.empty()) return FormatString("текст %d", count);
    // Six decimals, since the text is compared after it was read as a number and written again.
    return text.find('.') == std::string::npos ? std::to_string(1000 + count) : "23.976000";
}

}  // namespace

TEST(OutputSettings, EveryValueOfEveryKindIsKept) {
    // This locale writes a comma in decimal numbers, which must not get into the stored values.
    const RussianLocale comma;
    const std::string folder = ScratchFolder();
    // Starts one below the table, so the kind that has no entry in it is covered too.
    for (int i = -1; i < std::ssize(kVideoKinds); ++i) {
        const auto kind = static_cast<LOutputKind>(i);
        const std::string first = FormatString("First%d", i), second = FormatString("Second%d", i);
        LOutputSettings settings;
        settings.kind = kind;
        settings.profile = first;
        settings.SetDefaults();
        settings.SaveToProfile();
        // The keys come from what was just saved, so a new field is tested without a change here.
        // The minimum of 8 guards against an empty list, with which the loops would check nothing.
        const std::vector<std::string> keys = SettingChildren(first);
        EXPECT_GE(keys.size(), 8u);
        for (size_t at = 0; at < keys.size(); ++at) {
            WriteSetting(first, keys[at], Changed(ReadSetting(first, keys[at]), at));
        }

        settings.LoadFromProfile();
        LNamedRecord preset;
        preset.OpenOrCreate(folder, first);
        settings.WriteToKeyFile(preset);
        LOutputSettings fromPreset = settings;  // the lossless choice isn't part of a preset
        // Resets the copy, so that the values found later must have come from the preset.
        fromPreset.SetDefaults();
        fromPreset.ReadFromKeyFile(kind, preset);
        fromPreset.profile = second;
        fromPreset.SaveToProfile();
        for (const std::string& key : keys) EXPECT_EQ(ReadSetting(second, key), ReadSetting(first, key)) << key;
    }
}

TEST(OutputSettings, AbsentAndUnreadableValues) {
    const RussianLocale comma;
    LOutputSettings settings;
    settings.SelectProfile(LOutputKind::Avi, "Sparse");
    EXPECT_TRUE(settings.avi.mpeg4.useQuality);
    EXPECT_TRUE(settings.keepRatio);
    EXPECT_EQ(settings.frameRate, 30);
    WriteSetting("Sparse", "AVI_FFMPEG_CustomBitrate", "1");
    settings.LoadFromProfile();
    EXPECT_FALSE(settings.avi.mpeg4.useQuality);

    LNamedRecord preset;
    preset.OpenOrCreate(ScratchFolder(), "preset");
    const struct {
        const char* text;
        // A number is read up to the first letter, and a comma counts as a point. They differ for
        // a text without a number: a profile gives 0, a preset the default of 30. The 0 left by
        // the profile shows that 30 isn't just the earlier value.
        double inProfile, inPreset;
    } rates[] = {{"29.97fps", 29.97, 29.97}, {"23,976", 23.976, 23.976}, {"fast", 0, 30}, {"", 30, 30}};
    for (const auto& rate : rates) {
        WriteSetting("Sparse", "EditOutput_Framerate", rate.text);
        settings.LoadFromProfile();
        EXPECT_EQ(settings.frameRate, rate.inProfile) << rate.text;
        preset.SetText("EditOutput_Framerate", rate.text);
        settings.ReadFromKeyFile(LOutputKind::Mp4, preset);
        // Reading the preset changed the kind; the next round loads the profile as AVI again.
        settings.kind = LOutputKind::Avi;
        EXPECT_EQ(settings.frameRate, rate.inPreset) << rate.text;
    }
}

TEST(OutputSettings, GifLoopsOutliveAReset) {
    LOutputSettings settings;
    settings.SelectProfile(LOutputKind::Gif, "Gif");
    EXPECT_EQ(settings.gifLoops, -1);
    settings.gifLoops = 3;
    settings.SaveToProfile();
    settings.SetDefaults();
    EXPECT_EQ(settings.gifLoops, 3);
    settings.profile.clear();
    settings.width = 5;
    settings.SetDefaults();
    EXPECT_EQ(settings.width, 5) << "no profile, no defaults";
}

TEST(OutputLimits, DivxAndXvidProfiles) {
    LOutputSettings settings;
    settings.kind = LOutputKind::Xvid;
    LSize size{1920, 1080};
    double frameRate = 60;
    settings.xvid.profile = 7;
    // An unknown profile leaves the size alone instead of picking a limit.
    ApplyDivxXvidProfileLimits(size, frameRate, settings);
    EXPECT_EQ(size, (LSize{1920, 1080})) << "there is no such profile";

    settings.xvid.profile = 0;
    ApplyDivxXvidProfileLimits(size, frameRate, settings);
    // The width is cut to 352, and the height follows: 1080 * 352 / 1920 = 198.
    EXPECT_EQ(size, (LSize{352, 198}));
    EXPECT_EQ(frameRate, 30);
    EXPECT_TRUE(settings.resize);
    // The size now fits, so the wish to resize is taken back, while the width stays stored.
    ApplyDivxXvidProfileLimits(size, frameRate, settings);
    EXPECT_FALSE(settings.resize);
    EXPECT_EQ(settings.width, 352);

    size = {100, 1001};
    EXPECT_TRUE(FitSizeWithin(size, {352, 240}));
    // 100 * 240 / 1001 is 23.98, and the result is the even number 24.
    EXPECT_EQ(size, (LSize{24, 240})) << "an odd side grows";
}

TEST(OutputLimits, Bitrates) {
    LVideoBitrate bitrate;
    EXPECT_FALSE(EstimateVideoBitrate(LCodec::H264, {1280, 720}, 3, 25, bitrate));
    ASSERT_TRUE(EstimateVideoBitrate(LCodec::Vp8, {1280, 720}, 3, 25, bitrate));
    EXPECT_EQ(bitrate.average, 2502);
    // One and a half times the average.
    EXPECT_EQ(bitrate.peak, 3753);

    constexpr int64_t dvd = 4'700'000'000, hour = 3'600'000;
    int peak = 9500;
    // Without a length there is nothing to divide by, so the highest rate is used; the peak comes
    // down to it as well.
    EXPECT_EQ(ComputeDiscVideoBitrate(0, 192, peak, dvd), 9000);
    EXPECT_EQ(peak, 9000);
    // The assignment resets the peak and still passes the variable itself, which the function may
    // change. An hour would leave room for over 10000, so the limit of 9000 applies.
    EXPECT_EQ(ComputeDiscVideoBitrate(hour, 192, peak = 9500, dvd), 9000);
    // 4.7 GB in two hours are 5222 kbit/s, or 5030 without the sound; the result stays somewhat
    // below that. A peak under the average is raised to it.
    EXPECT_EQ(ComputeDiscVideoBitrate(2 * hour, 192, peak = 4000, dvd), 4889);
    EXPECT_EQ(peak, 4889);
    // Here the disc holds about 10 kbit/s, less than the sound alone needs.
    EXPECT_EQ(ComputeDiscVideoBitrate(1000 * hour, 192, peak, dvd), 0);
}

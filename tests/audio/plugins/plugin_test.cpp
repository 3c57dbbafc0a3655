/*
 * Runs installed plug-ins over tones and noise, and checks that parameters, bypass and presets
 * work and survive being stored. Open finds a plug-in by name, HeardLevel measures how much of a
 * tone gets through it, and Store turns an effect into bytes that ReadChunks takes back or that
 * are compared whole. An effect made from {} has no plug-in until it reads one.
 */
#include "audio/plugins/plugin.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

// Opens a plug-in of Debian's package ladspa-sdk.
LSPAudioUnitPlugin Open(const std::string& name) {
    for (const LSoundPluginInfo& info : ListSoundPlugins())
        if (info.GetName().ends_with(": " + name)) return LSPAudioUnitPlugin(info);
    // This failure doesn't stop the test, so an effect without a plug-in is returned for it to go
    // on with.
    ADD_FAILURE() << name << " isn't installed";
    return LSPAudioUnitPlugin({});
}

double HeardLevel(const LSoundEffect& effect, double hertz, int channels = 2) {
    const LSoundSource sound = effect.Apply(MakeSound(Tone(hertz, 44100, 44100, channels, 100000), 44100, channels));
    EXPECT_EQ(sound->GetLength(), 44100);
    // A result of 1 means that the tone kept its level. The last channel is measured, which shows
    // whether the effect reaches beyond the first.
    return ToneLevel(ReadSamples(sound, 44100), hertz, 44100, channels, channels - 1) / 100000;
}

std::string Store(const LSoundEffect& effect) {
    LChunkFile file(1, 1);
    effect.WriteChunks(file);
    return file.Finish();
}

}  // namespace

TEST(SoundPlugin, ChangesATone) {
    LSPAudioUnitPlugin filter = Open("Simple Low Pass Filter");
    ASSERT_EQ(filter.GetParameterCount(), 1);
    EXPECT_EQ(filter.GetParameterInfo(0).name, "Cutoff Frequency (Hz)");
    // The value isn't in hertz in spite of its name: at 1 a tone of 4000 Hz passes, while at 0.01
    // it is lost and one of 40 Hz passes.
    filter.SetParameter(0, 1);
    for (const int channels : {1, 2, 3}) EXPECT_GT(HeardLevel(filter, 4000, channels), 0.8);
    filter.SetParameter(0, 0.01);
    EXPECT_LT(HeardLevel(filter, 4000), 0.2);
    EXPECT_GT(HeardLevel(filter, 40), 0.8);
    EXPECT_NEAR(filter.GetParameterInfo(0).value, 0.01, 1e-6);
}

TEST(SoundPlugin, IsASteadySource) {
    const LSPAudioUnitPlugin echo = Open("Simple Delay Line");
    ExpectSteadySource([&] { return echo.Apply(MakeSound(Noise(60000, 2), 44100, 2)); }, false);
}

TEST(SoundPlugin, IsStoredWithItsState) {
    LSPAudioUnitPlugin echo = Open("Simple Delay Line");
    echo.SetParameter(0, 0.25);
    echo.SetParameter(1, 0.75);
    echo.SetBypassed(true);
    echo.presetNameText = "Эхо";
    LChunkReader stored;
    ASSERT_TRUE(stored.Open(Store(echo), 1));
    LSPAudioUnitPlugin again({});
    again.ReadChunks(stored.Root());
    EXPECT_EQ(again.GetName(), echo.GetName());
    EXPECT_NEAR(again.GetParameterInfo(0).value, 0.25, 1e-6);
    EXPECT_NEAR(again.GetParameterInfo(1).value, 0.75, 1e-6);
    EXPECT_TRUE(again.IsBypassed());
    EXPECT_EQ(again.presetNameText, "Эхо");
    // Comparing the bytes also covers stored values that have no check of their own here.
    EXPECT_EQ(Store(again), Store(echo));
    EXPECT_NEAR(echo.Clone()->GetParameterInfo(1).value, 0.75, 1e-6);
}

// A project from a machine with other plug-ins keeps their settings.
TEST(SoundPlugin, KeepsWhatIsNotInstalled) {
    // The chunks are put together by hand, as there is no installed plug-in whose Store could give
    // them.
    LChunkFile file(1, 1);
    LSoundPluginInfo::MakeEffect(0xFFFFFF).WriteComponent(file);
    file.WriteBytes(8197, "<plist><dict><key>data</key><string>x</string></dict></plist>");
    LChunkReader stored;
    ASSERT_TRUE(stored.Open(file.Finish(), 1));
    LSPAudioUnitPlugin plugin({});
    plugin.ReadChunks(stored.Root());
    EXPECT_EQ(plugin.GetName(), "");
    EXPECT_EQ(plugin.GetParameterCount(), 0);
    // The effect acts like an empty one, yet the settings it can't use are still written by Store.
    EXPECT_EQ(HeardLevel(plugin, 1000), HeardLevel(LSPAudioUnitPlugin({}), 1000));
    EXPECT_NE(Store(plugin).find("<string>x</string>"), std::string::npos);
}

TEST(SoundPlugin, HasPresets) {
    LSPAudioUnitPlugin echo = Open("Simple Delay Line");
    const auto names = [&] {
        std::string all;
        for (const LSPAudioUnitPreset& preset : echo.ListPresets()) all += preset.name + " ";
        return all;
    };
    echo.SetParameter(0, 0.25);
    EXPECT_TRUE(echo.SaveNamedPreset("Тёплый"));
    EXPECT_FALSE(echo.SaveNamedPreset("Тёплый"));
    LSPAudioUnitPlugin filter = Open("Simple Low Pass Filter");
    // A state of another plug-in isn't listed for this one, even in its folder. A file with
    // unreadable contents is listed, under its file name.
    EXPECT_TRUE(filter.GetCurrentState().SaveToFile(JoinPath(echo.GetPresetFolder(), "Чужой.aupreset")));
    EXPECT_TRUE(WriteWholeFile(JoinPath(echo.GetPresetFolder(), "Пустой.aupreset"), "?"));
    EXPECT_EQ(names(), "Пустой Тёплый ");

    echo.SetParameter(0, 1);
    // A state of another plug-in is ignored, so the value stays 1.
    echo.ApplyPresetObject(filter.GetCurrentState());
    EXPECT_EQ(echo.GetParameterInfo(0).value, 1);
    echo.ApplyPresetObject(echo.ListPresets().back());
    EXPECT_NEAR(echo.GetParameterInfo(0).value, 0.25, 1e-6);
    EXPECT_EQ(echo.GetCurrentState().name, "Тёплый");
    echo.SetParameter(0, 0.5);
    EXPECT_EQ(echo.GetCurrentState().name, "");

    EXPECT_TRUE(echo.DeleteNamedPreset("Тёплый"));
    // Deleting what is already gone counts as success, while saving under a taken name doesn't.
    EXPECT_TRUE(echo.DeleteNamedPreset("Тёплый"));
    EXPECT_EQ(names(), "Пустой ");
}

TEST(SoundPluginInfo, IsStored) {
    const LSoundPluginInfo infos[] = {LSoundPluginInfo::MakeEffect(1048), LSoundPluginInfo::MakeInstruments(), {}};
    for (const LSoundPluginInfo& info : infos) {
        LChunkFile file(1, 1);
        info.WriteChunks(file);
        LChunkReader stored;
        ASSERT_TRUE(stored.Open(file.Finish(), 1));
        LSoundPluginInfo fromChunks, fromSettings;
        fromChunks.ReadChunks(stored.Root());
        info.SaveToSettings("Reverb");
        fromSettings.LoadFromSettings("Reverb");
        for (const LSoundPluginInfo& again : {fromChunks, fromSettings}) {
            EXPECT_EQ(again.GetName(), info.GetName());
            // Only hosted plug-ins are equal to their stored copy. Other kinds aren't, so for them
            // the name is what shows that they came back.
            EXPECT_EQ(again.Equals(info), info.kind == LSoundPluginInfo::Hosted);
        }
    }
    // All three were saved under the same prefix, so this is the type of the last one. A result of
    // -1 would mean that none was stored.
    EXPECT_EQ(ReadSettingInt("Settings", "ReverbPluginType", -1), 0);
    WriteSetting("Settings", "OddPluginType", "7");
    LSoundPluginInfo odd;
    odd.LoadFromSettings("Odd");
    EXPECT_EQ(odd.GetName(), "Неизвестный тип плагина");
}

/*
 * Exercises the table-driven effect base class with a small table of four parameters, two presets
 * and five chunks. TestEffect passes its input through, since only the settings matter here. The
 * settings travel through presets, through a chunk file and back, and through Clone(), and
 * Values() reads them in the order of the table for comparison.
 */
#include "audio/core/effect.h"

#include <gtest/gtest.h>

#include "audio/core/samples.h"

namespace {

// Presets and chunks refer to parameters by their position in the first list. Parameter 1 may have
// any value when a preset is recognised, and parameter 2 may differ a little. Parameter 3 is
// stored under two tags, as 32 bits and in a younger form as 64 bits.
constexpr LSoundEffectTable kTable = {"Проба",
                                      3,
                                      {{"Усиление", "%", LSoundParamKind::Int32, 1, 99, 50},
                                       {"Уровень", "dB", LSoundParamKind::SignedByte, -127, 40, 0, kAnyValue},
                                       {"Частота", "Гц", LSoundParamKind::Double, 0, 2, 0.5, 0.01},
                                       {"Время", "ms", LSoundParamKind::Int64, 1, 4000, 1000}},
                                      {{"Гостиная", {10, 0, 0.5, 50}}, {"Пещера", {40, 0, 1.5, 400}}},
                                      {{8193, LChunkKind::Int32, 0},
                                       {8194, LChunkKind::Int32, 1, DecibelsToStoredGain, StoredGainToDecibels},
                                       {8195, LChunkKind::Float, 2},
                                       {8196, LChunkKind::Int32, 3},
                                       {.tag = 8197, .kind = LChunkKind::Int64, .param = 3, .isYounger = true}}};

class TestEffect : public LSoundTableEffect {
public:
    TestEffect() : LSoundTableEffect(kTable) {}
    LSoundSource Apply(const LSoundSource& input) const override { return input; }
    std::unique_ptr<LSoundEffect> Clone() const override { return std::make_unique<TestEffect>(*this); }
};

std::vector<double> Values(const LSoundEffect& effect) {
    std::vector<double> values;
    for (int i = 0; i < effect.GetParameterCount(); i++) values.push_back(effect.GetParameterInfo(i).value);
    return values;
}

TEST(SoundEffect, PresetsSetAndRecogniseValues) {
    TestEffect effect;
    // The defaults 50, 0, 0.5 and 1000 match neither preset.
    EXPECT_EQ(effect.GetCurrentPreset(), -1);
    effect.SetParameter(1, -6);
    effect.ApplyPreset(1);
    EXPECT_EQ(effect.GetCurrentPreset(), 1);
    EXPECT_EQ(Values(effect), (std::vector<double>{40, 0, 1.5, 400}));
    effect.SetParameter(1, -6);  // a parameter that the effect ignores
    // 1.495 is within the tolerance of 0.01 around 1.5. Parameter 3 has no tolerance, so 401
    // instead of 400 is no longer the preset.
    effect.SetParameter(2, 1.495);
    EXPECT_EQ(effect.GetCurrentPreset(), 1);
    effect.SetParameter(3, 401);
    EXPECT_EQ(effect.GetCurrentPreset(), -1);

    // There is no preset 2 and no parameter 4 or -1. Such calls change nothing.
    effect.ApplyPreset(2);
    effect.SetParameter(4, 1);
    effect.SetParameter(-1, 1);
    EXPECT_EQ(Values(effect), (std::vector<double>{40, -6, 1.495, 401}));
}

TEST(SoundEffect, ChunksRestoreTheSettings) {
    TestEffect effect;
    effect.SetParameter(0, 33);
    // This level is stored as a gain, so silence must survive the conversion in both directions.
    effect.SetParameter(1, kSilentLevel);
    effect.SetParameter(2, 0.25);
    effect.SetParameter(3, 123);
    effect.SetBypassed(true);
    LChunkFile file(1, 4);
    effect.WriteChunks(file);

    LChunkReader reader;
    ASSERT_TRUE(reader.Open(file.Finish(), 1));
    TestEffect read;
    read.ReadChunks(reader.Root());
    EXPECT_EQ(Values(read), (std::vector<double>{33, kSilentLevel, 0.25, 123}));
    EXPECT_TRUE(read.IsBypassed());
    // Clone() uses the copy constructor, which takes over the values but not the bypass.
    EXPECT_FALSE(read.Clone()->IsBypassed());
    EXPECT_EQ(Values(*read.Clone()), Values(read));
}

TEST(SoundEffect, OldAndShortChunks) {
    LChunkFile file(1, 4);
    file.WriteInt32(1, 70);
    file.WriteInt32(1, 1 << 24);
    // Two bytes are too short for a float, so parameter 2 keeps its default of 0.5.
    file.WriteBytes(1, "ab", LChunkKind::Float);
    file.WriteInt32(8196, 200);
    LChunkReader reader;
    ASSERT_TRUE(reader.Open(file.Finish(), 1));

    TestEffect legacy;
    legacy.ReadLegacyChunks(reader.Root());
    // The legacy reader accepts the chunks with tag 1 and finds 70 for the first parameter. A gain
    // of 1 << 24 is 0 dB.
    EXPECT_EQ(Values(legacy), (std::vector<double>{70, 0, 0.5, 200}));

    TestEffect withoutLongForm;
    withoutLongForm.ReadChunks(reader.Root());
    // ReadChunks() goes by the tags of the table and passes over tag 1, so the first parameter
    // stays at 50. Without the 64-bit chunk, the 32-bit one still counts.
    EXPECT_EQ(Values(withoutLongForm), (std::vector<double>{50, 0, 0.5, 200}));
}

}  // namespace

// Presets of effects, and how their settings are stored.
#include <gmock/gmock.h>

#include "audio/core/samples.h"
#include "audio/effects/effects.h"

namespace {

using testing::ElementsAre;
using testing::Pair;

// Parameters in the order of their indices, so tests can compare whole settings at once.
std::vector<double> Values(const LSoundEffect& effect) {
    std::vector<double> values;
    for (int i = 0; i < effect.GetParameterCount(); i++) values.push_back(effect.GetParameterInfo(i).value);
    return values;
}

std::vector<std::unique_ptr<LSoundEffect>> AllEffects() {
    std::vector<std::unique_ptr<LSoundEffect>> effects;
    effects.push_back(std::make_unique<LSoundAmplifyEffect>());
    effects.push_back(std::make_unique<LSoundCompressorEffect>());
    effects.push_back(std::make_unique<LSoundEchoEffect>());
    effects.push_back(std::make_unique<LSoundChorusEffect>());
    effects.push_back(std::make_unique<LSoundDistortionEffect>());
    effects.push_back(std::make_unique<LSoundFlangerEffect>());
    effects.push_back(std::make_unique<LSoundReverbEffect>());
    effects.push_back(std::make_unique<LSoundLowPassEffect>());
    return effects;
}

// An effect's chunks, as stored in a file.
class Stored {
public:
    // Writes the chunks to memory and opens the finished bytes at once, so what tests read has
    // been through the stored form.
    explicit Stored(const LSoundEffect& effect) {
        LChunkFile file(1, 4);
        effect.WriteChunks(file);
        EXPECT_TRUE(reader_.Open(file.Finish(), 1));
    }
    // Refers to data of reader_, so the Stored must outlive its use. A temporary within one full
    // expression is enough, as in the call of ReadChunks below.
    const LChunk& Root() const { return reader_.Root(); }

    // Pairs of tag and value in stored order, so that ElementsAre checks the order too. Containers
    // hold no number and are skipped.
    std::vector<std::pair<int, double>> Numbers() const {
        std::vector<std::pair<int, double>> numbers;
        for (const LChunk& chunk : Root())
            if (chunk.kind != LChunkKind::Container) numbers.emplace_back(chunk.tag, chunk.Number());
        return numbers;
    }

private:
    LChunkReader reader_;
};

TEST(SoundSettings, DefaultsPresetsAndFiles) {
    for (const auto& effect : AllEffects()) {
        SCOPED_TRACE(effect->GetName());
        const std::vector<double> defaults = Values(*effect);
        EXPECT_EQ(effect->GetCurrentPreset(), -1);
        EXPECT_GT(effect->GetPresetCount(), 0);
        for (int preset = 0; preset < effect->GetPresetCount(); preset++) {
            effect->ApplyPreset(preset);
            EXPECT_EQ(effect->GetCurrentPreset(), preset);
            const auto read = effect->Clone();
            // The clone already has the preset. Without this reset, the check after reading would
            // pass even if ReadChunks did nothing.
            read->ResetToDefaults();
            EXPECT_EQ(Values(*read), defaults);
            read->ReadChunks(Stored(*effect).Root());
            EXPECT_EQ(read->GetCurrentPreset(), preset) << testing::PrintToString(Values(*read));
        }
    }
}

TEST(SoundSettings, StoredNumbers) {
    // The delay of 400 is stored twice, under 8194 and again under 8195.
    EXPECT_THAT(Stored(LSoundEchoEffect(40, 400)).Numbers(),
                ElementsAre(Pair(8193, 40), Pair(8194, 400), Pair(8195, 400)));
    // Levels in dB are stored as factors: -127 becomes 0, and 0 dB becomes kUnityGain.
    EXPECT_THAT(Stored(LSoundReverbEffect(250, 50, -127, 0)).Numbers(),
                ElementsAre(Pair(8193, 250), Pair(8194, 50), Pair(8195, 0), Pair(8196, kUnityGain)));
    // 0.33 * 2^24 is 5536481.28, stored as a whole number.
    EXPECT_THAT(Stored(LSoundAmplifyEffect(33)).Numbers(), ElementsAre(Pair(8192, 5536481)));
    EXPECT_THAT(Stored(LSoundDistortionEffect()).Numbers(), ElementsAre(Pair(8192, 0.5), Pair(8193, 52180)));
    // The second setting is stored as 10^(-x / 20), so 0 gives 1. Tag 8198 comes before 8195,
    // though its setting is the last argument.
    EXPECT_THAT(Stored(LSoundCompressorEffect(0, 0, 45, -127, 600)).Numbers(),
                ElementsAre(Pair(8192, kUnityGain), Pair(8193, 1), Pair(8194, 45), Pair(8198, 600), Pair(8195, 0)));
}

TEST(SoundSettings, OlderForms) {
    LChunkFile file(1, 4);
    file.WriteInt32(8193, 70);
    file.WriteInt32(8194, 250);
    // The tag appears twice on purpose: ReadChunks takes the later value, 300, and
    // ReadLegacyChunks the earlier one, 250.
    file.WriteInt32(8194, 300);
    LChunkReader reader;
    ASSERT_TRUE(reader.Open(file.Finish(), 1));
    LSoundEchoEffect echo;
    echo.ReadChunks(reader.Root());  // a file without the newer field for long delays
    EXPECT_THAT(Values(echo), ElementsAre(70, 300));
    echo.ReadLegacyChunks(reader.Root());
    EXPECT_THAT(Values(echo), ElementsAre(70, 250));

    LChunkFile levels(1, 4);
    // These chunks share tag 0, so only their order can tell them apart.
    levels.WriteInt32(0, kUnityGain);
    // 10^(-1 / 20) is 0.89125, so this reads as 1.
    levels.WriteFloat(0, 0.8912509F);
    levels.WriteInt32(0, 33);
    levels.WriteInt32(0, 0);
    levels.WriteInt32(0, 44);
    LChunkReader levelReader;
    ASSERT_TRUE(levelReader.Open(levels.Finish(), 1));
    LSoundCompressorEffect compressor;
    compressor.ReadLegacyChunks(levelReader.Root());
    // A stored level of 0 has no finite value in dB and reads as -127. The 44 appears in no
    // parameter.
    EXPECT_THAT(Values(compressor), ElementsAre(0, testing::DoubleNear(1, 1e-5), 33, -127, 500));
}

}  // namespace

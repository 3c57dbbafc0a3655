#include "audio/core/process.h"

#include <gtest/gtest.h>

#include "tests/audio/sounds.h"

namespace {

// Adds to each sample the result before it, so that the output depends on everything read so far.
class Adding : public LSoundProcessor {
public:
    using LSoundProcessor::LSoundProcessor;

private:
    void Process(int32_t* samples, int64_t frames) override {
        for (int64_t i = 0; i < frames; i++) samples[i] += std::exchange(last_, samples[i]);
    }
    void Restart() override { last_ = 0; }

    int32_t last_ = 0;
};

// Adds to each block the second one after it.
class LookingAhead : public LSoundBlockProcessor {
public:
    explicit LookingAhead(LSoundSource input) : LSoundBlockProcessor(std::move(input), 441, 2) {}

private:
    void ProcessBlock(int32_t* samples) override {
        for (int64_t i = 0; i < BlockFrames() * GetChannels(); i++) samples[i] += Block(2)[i];
    }
};

// Returns frame numbers as samples, in blocks of odd sizes. It can only seek to every thousandth frame.
class Counting : public LSoundDecoder {
public:
    explicit Counting(int64_t end) : end_(end) {}

    bool DecodeBlock(std::vector<int32_t>& block) override {
        for (int i = 0; i < 333 && next_ < end_; i++) block.push_back(int32_t(next_++));
        return !block.empty();
    }
    int64_t Seek(int64_t frame) override { return next_ = frame / 1000 * 1000; }

private:
    const int64_t end_;
    int64_t next_ = 0;
};

TEST(Process, NeitherBlocksNorSeeksChangeTheSamples) {
    ExpectSteadySource([] { return LSoundSource(MakeCounted<Adding>(MakeSound(Noise(25000)))); });
    ExpectSteadySource([] { return LSoundSource(MakeCounted<LookingAhead>(MakeSound(Noise(25000, 2), 44100, 2))); });
    ExpectSteadySource([] { return MakeDecoderSource({44100, 1, 25000}, std::make_unique<Counting>(25000)); });
}

TEST(Process, ABlockProcessorGivesTheInputsTimes) {
    const Samples noise = Noise(3000);
    const LSoundSource source = MakeCounted<LookingAhead>(MakeSound(noise));
    const Samples samples = ReadSamples(source, 2000);
    EXPECT_EQ(samples[1000], noise[1000] + noise[1000 + 2 * 441]);

    int64_t ahead = 0;
    EXPECT_TRUE(source->Control(LSoundQuery::ReadAhead, ahead));
    EXPECT_EQ(ahead, 7 * 441 - 2000);
}

TEST(Process, ADecoderSourceIsSilentWhereThereIsNothing) {
    // The file is shorter than it claims to be.
    const LSoundSource source = MakeDecoderSource({44100, 1, 5000}, std::make_unique<Counting>(4500));
    source->SetPosition(-2);
    EXPECT_EQ(ReadSamples(source, 5), (Samples{0, 0, 0, 1, 2}));
    source->SetPosition(4498);
    EXPECT_EQ(ReadSamples(source, 4), (Samples{4498, 4499, 0, 0}));
    EXPECT_EQ(ReadSamples(source, 1000), Samples(1000, 0));
    source->SetPosition(10);
    EXPECT_EQ(ReadSamples(source, 2), (Samples{10, 11}));
}

}  // namespace

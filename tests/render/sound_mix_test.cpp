/*
 * Checks the sound of compositions by building a source from them and measuring the samples it
 * delivers. A fixture writes a wave of four tones, one for each second, so that the strength of a
 * frequency shows which part of the file is heard and how fast it is played. Many tests take the
 * samples of an untouched object first, then cut, nest or change it, and compare a newly built mix
 * with them. The sources read files by way of the fixture's cache, so a file added there under the
 * name belonging to a path is played instead of that path. The last test covers the source used
 * for scrubbing and needs no fixture.
 */
#include "render/sound_mix.h"

#include <cmath>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "audio/core/convert.h"
#include "audio/core/limiter.h"
#include "audio/core/samples.h"
#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "effects/records/object_effects.h"
#include "model/source_object.h"
#include "render/scrub_sound.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

constexpr int kRate = 44100, kSeconds = 4;
// LevelAt divides by this, so 1 means that a tone is heard at its original volume, and 2 that two
// equal tones add up.
constexpr double kLevel = 100000;

// Each second of the sound has a different frequency, so that tests can tell which part is played.
double ToneOfSecond(int second) { return 400.0 * (second + 1); }

// Writes the seconds one after another into a mono file. All frequencies are multiples of 400 Hz,
// so each second holds complete cycles.
std::string SaveTones() {
    const std::string path = JoinPath(ScratchFolder(), "tones.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, kRate, 1, 16);
    for (int second = 0; second < kSeconds; ++second)
        writer->Write(Tone(ToneOfSecond(second), kRate, kRate, 1, kLevel).data(), kRate);
    // ASSERT_TRUE can't be used here, because it returns without a value and this function returns
    // a string.
    EXPECT_TRUE(writer->Finish());
    return path;
}

// GoogleTest constructs the fixture anew for each test, so the changes a test makes to the cache
// object and the composition don't reach the next one.
class SoundMixTest : public testing::Test {
protected:
    // The composition owns the new object. The reference is valid until the object is removed, as
    // by RemoveChildren or DeleteObject.
    MVObjectSound& AddSound(MVSourceComposition& composition) const {
        const MVAudioSource source(path_, kRate, 1, kRate * kSeconds);
        return composition.InsertChild(0, std::make_unique<MVObjectSound>(source));
    }

    // Returns the level of the frequency in the left channel, measured over a tenth of a second.
    double LevelAt(const MVSourceComposition& composition, int64_t time, double hertz, int32_t rate = kRate) {
        // Built anew for each measurement, so tests may edit objects between two calls.
        const LSoundSource mix = CreateCompositionSoundSource(cache_, composition, rate, 2);
        // Times are in milliseconds and positions in frames: 450 ms at 44100 Hz is frame 19845.
        // The product is computed in 64 bits.
        mix->SetPosition(time * rate / 1000);
        // A tenth of a second holds 40 complete cycles of 400 Hz, and 20 when that tone is played
        // at half speed.
        return ToneLevel(ReadSamples(mix, rate / 10, 700), hertz, rate, 2) / kLevel;
    }

    static void SaveConstant(const std::string& path, int32_t sample) {  // one second long
        const LSoundWriterRef writer = CreatePcmFileWriter(path, kRate, 1, 16);
        writer->Write(Samples(kRate, sample).data(), kRate);
        // A failure only leaves this helper. The test that called it goes on.
        ASSERT_TRUE(writer->Finish());
    }

    const std::string path_ = SaveTones();
    MVManagerFileCache cache_{ScratchFolder()};
    MVSourceComposition composition_{"Сцена", {16, 9}, 20000};
};

TEST_F(SoundMixTest, ObjectsAreHeardAtTheirTimeAndSpeed) {
    for (const double speed : {1.0, 0.5, 2.0, -1.0, -2.0}) {
        for (const bool isNested : {false, true}) {
            SCOPED_TRACE(testing::Message() << speed << (isNested ? ", in another composition" : ""));
            MVSourceComposition composition("Сцена", {16, 9}, 20000), inner("Внутри", {16, 9}, kSeconds * 1000);
            // The speed and the trimming are applied to the object in the outer composition: the
            // sound itself, or the nested composition that contains it. Both must sound the same.
            MVObject* object = &AddSound(isNested ? inner : composition);
            if (isNested) object = &composition.InsertChild(0, std::make_unique<MVObjectComposition>(&inner));
            object->ChangeSpeed(speed);
            object->origin = 3000;
            // Dividing by the speed keeps the same stretch of the recording at either forward
            // speed. At speed 2 the object is trimmed to 400 ms and lasts 1150 ms, which again
            // covers 800 to 3100 ms of the file.
            object->inPoint = int64_t(800 / std::abs(speed));  // trimmed at both ends
            object->duration = int64_t(2300 / std::abs(speed));

            for (int second = 0; second < kSeconds; ++second) {
                const double middle = second * 1000 + 450;
                // Finds when a moment of the file is played, in the time of the object. At speed
                // 2, 1450 ms of the file is at 725. At speed -2 the file's end is at 0, so the
                // same moment is at (1450 - 4000) / -2 = 1275.
                const double local = speed > 0 ? middle / speed : (middle - kSeconds * 1000) / speed;
                const auto time = int64_t(local) + object->origin;
                // The whole tenth of a second must lie within the object. At speed 1 it lasts from
                // 3800 to 6100, so the moments 4450 and 5450 are heard, while 3450 and 6450 are
                // not. The result serves as the expected level, 1 or 0.
                const bool isHeard = time > object->GetStart() && time + 100 < object->GetEnd();
                EXPECT_NEAR(LevelAt(composition, time, ToneOfSecond(second) * std::abs(speed)), isHeard, 0.05)
                    << second;
                EXPECT_NEAR(LevelAt(composition, time, ToneOfSecond(second) * std::abs(speed), 48000), isHeard, 0.05);
            }
            const LSoundSource mix = CreateCompositionSoundSource(cache_, composition, kRate, 2);
            // The mix is as long as the composition, although the object ends long before.
            EXPECT_EQ(mix->GetLength(), 20 * kRate);
            // One frame is left out here, and one is skipped after the end below, because the
            // edges of the object may fall between two frames.
            EXPECT_THAT(ReadSamples(mix, object->GetStart() * kRate / 1000 - 1), testing::Each(0));
            mix->SetPosition(object->GetEnd() * kRate / 1000 + 1);
            EXPECT_THAT(ReadSamples(mix, kRate), testing::Each(0));
        }
    }
}

// The sound of a video of six seconds ends after four. Played backwards, it begins two seconds after the video.
TEST_F(SoundMixTest, ReversedVideosAndTheirSoundStayTogether) {
    for (const bool isNested : {false, true}) {
        MVSourceComposition composition("Сцена", {16, 9}, 6000), inner("Внутри", {16, 9}, 6000);
        // The video lasts 6000 ms, but its sound has only four seconds of frames.
        const MVVideoSource source(path_, {}, 6000, kRate, 1, kRate * kSeconds);
        MVObject* object = &(isNested ? inner : composition).InsertChild(0, std::make_unique<MVObjectVideo>(source));
        if (isNested) object = &composition.InsertChild(0, std::make_unique<MVObjectComposition>(&inner));
        object->ChangeSpeed(-1);
        // Backwards, the window that starts at 5450 plays the file from 550 ms down to 450, the
        // middle of the first second.
        for (int second = 0; second < kSeconds; ++second)
            EXPECT_NEAR(LevelAt(composition, 6000 - second * 1000 - 550, ToneOfSecond(second)), 1, 0.05) << second;
        // At 1000 ms the video is at its moment 5000, a second behind the end of the sound. The
        // last tone may begin only at 2000.
        EXPECT_NEAR(LevelAt(composition, 1000, ToneOfSecond(kSeconds - 1)), 0, 0.01);
    }
}

TEST_F(SoundMixTest, PausedVideosAreSilent) {
    MVSourceComposition composition("Сцена", {16, 9}, 6000), outer("Снаружи", {16, 9}, 6000);
    const MVVideoSource source(path_, {}, 6000, kRate, 1, kRate * kSeconds);
    // The object starts at 0, so its picture stands still from 2000 ms of the composition on, and
    // only the first two tones may be heard.
    composition.AppendChild(std::make_unique<MVObjectVideo>(source)).stillFrom = 2000;
    outer.AppendChild(std::make_unique<MVObjectComposition>(&composition)).ChangeSpeed(-1);
    for (int second = 0; second < kSeconds; ++second) {
        const int time = second * 1000 + 450, tone = ToneOfSecond(second);
        EXPECT_NEAR(LevelAt(composition, time, tone), second < 2, 0.05) << second;
        // The window of 100 ms is played in the other direction, so it has to start at the
        // mirrored end: for 450, the outer time 5450 plays the inner composition from 550 down to
        // 450.
        EXPECT_NEAR(LevelAt(outer, 5900 - time, tone), second < 2, 0.05) << second << ", backwards";
    }
}

// Replaces one object by six that adjoin each other, and expects the very same samples. A gap, a
// doubled frame or a restarted interpolation at a cut would show up.
TEST_F(SoundMixTest, CutPartsSoundLikeTheWhole) {
    constexpr int64_t kCuts[] = {0, 33, 166, 208, 259, 360, 399};
    for (const double speed : {1.0, 0.33, 0.7, 2.1, -0.7}) {
        composition_.RemoveChildren();
        MVObject& whole = AddSound(composition_);
        whole.ChangeSpeed(speed);
        // At 44100 Hz, 337 ms is frame 14861.7, so the sound doesn't begin on a whole frame.
        whole.origin = 337;
        // The last cut is the end, so the parts together cover exactly the whole. It ends at 736
        // ms, within the second that is read.
        whole.duration = kCuts[6];
        const auto hear = [&] {
            return ReadSamples(CreateCompositionSoundSource(cache_, composition_, kRate, 1), kRate);
        };
        const Samples expected = hear();
        for (size_t i = 0; i + 1 < std::size(kCuts); ++i) {
            // The clone keeps speed and origin, so choosing its inPoint and duration is enough to
            // play the same stretch at the same time.
            MVObject& part = composition_.AppendChild(CloneNode(whole));
            part.inPoint = kCuts[i];
            part.duration = kCuts[i + 1] - kCuts[i];
        }
        // Only now, since the parts are cloned from it. If it stayed, everything would be heard
        // twice.
        composition_.DeleteObject(whole);
        EXPECT_TRUE(hear() == expected) << speed;
    }
}

TEST_F(SoundMixTest, EffectsGoOnAfterACut) {
    // Relies on the effects from EffectAmplify to EffectNormalize having consecutive numbers.
    for (int id = EffectAmplify; id <= EffectNormalize; ++id) {
        for (const double speed : {1.0, 2.0, -1.0}) {
            composition_.RemoveChildren();
            MVObjectSound& whole = AddSound(composition_);
            auto& fade = whole.GetEffects().AppendChild(CloneEffectParams(EffectAmplify));
            auto& loudness = static_cast<MVNumberParameter&>(*fade.GetChildren()[0]);
            // Sets 100 percent at 0 ms and 20 percent at 30 * 80 = 2400 ms. The volume is still
            // falling at the cut at 1500, so a part that started its keys again would be too loud.
            for (const int percent : {100, 20}) loudness.SetKeyAtTime(percent, 30.0 * (100 - percent));
            whole.GetEffects().AppendChild(CloneEffectParams(id));
            whole.ChangeSpeed(speed);
            const auto hear = [&] {
                return ReadSamples(CreateCompositionSoundSource(cache_, composition_, kRate, 1), kSeconds * kRate);
            };
            const Samples expected = hear();
            // Cloned before the original is shortened, because the rest is computed from the full
            // duration.
            MVObject& end = composition_.AppendChild(CloneNode(whole));
            end.inPoint = 1500;
            end.duration -= 1500;
            whole.duration = 1500;
            const Samples heard = hear();
            int32_t difference = 0;
            for (size_t i = 0; i < heard.size(); ++i)
                difference = std::max(difference, std::abs(heard[i] - expected[i]));
            // Unlike the test of plain cuts, this one allows small differences, below 500 where a
            // tone has a level of 100000.
            EXPECT_LT(difference, kLevel / 200) << GetEffectName(id) << " " << speed;
        }
    }
}

// Here the effect belongs to a sound inside the nested composition, while the cut is made outside.
TEST_F(SoundMixTest, EchoesInACompositionGoOnAfterItWasCut) {
    MVSourceComposition inner("Внутри", {16, 9}, kSeconds * 1000);
    AddSound(inner).GetEffects().AppendChild(CloneEffectParams(EffectEcho));
    MVObject& whole = composition_.AppendChild(std::make_unique<MVObjectComposition>(&inner));
    whole.duration = 2000;
    const auto hear = [&] {
        return ReadSamples(CreateCompositionSoundSource(cache_, composition_, kRate, 1), 2 * kRate);
    };
    const Samples expected = hear();
    MVObject& end = composition_.AppendChild(CloneNode(whole));
    // The cut is 50 ms after the tone changes from 400 to 800 Hz. A second part that started its
    // echo from silence would lack what was played before the cut.
    end.inPoint = whole.duration = 1050;
    // The clone still has the full 2000 ms, so 950 remain.
    end.duration -= 1050;
    EXPECT_TRUE(hear() == expected);
}

// Each part was normalized by itself, so that a voice became louder where a passage had been taken out.
TEST_F(SoundMixTest, PartsKeepTheirLoudnessWhenAPassageIsTakenOut) {
    MVObjectSound& whole = AddSound(composition_);
    auto& fade = whole.GetEffects().AppendChild(CloneEffectParams(EffectAmplify));
    auto& loudness = static_cast<MVNumberParameter&>(*fade.GetChildren()[0]);
    // From 2400 ms on the volume stays at 20 percent. The last second is therefore five times
    // quieter than the beginning, which decides the peak of the whole.
    for (const int percent : {100, 20}) loudness.SetKeyAtTime(percent, 30.0 * (100 - percent));
    whole.GetEffects().AppendChild(CloneEffectParams(EffectNormalize));
    const double expected = LevelAt(composition_, 3500, ToneOfSecond(3));
    MVObject& end = composition_.AppendChild(CloneNode(whole));
    // Keeps the first and the last second of the sound and closes the gap. With the origin at
    // -2000 the last part starts at 1000, and the mix at 1500 plays 3500 ms of the file, the
    // moment measured before. Normalized by its own peak, this part would become five times
    // louder.
    end.inPoint = 3000;
    end.duration = whole.duration = 1000;
    end.origin = -2000;
    EXPECT_NEAR(LevelAt(composition_, 1500, ToneOfSecond(3)), expected, 0.01);
    // The speed is set directly, so the other values have to be adapted by hand. 3000 ms of the
    // file is now at 2400 in the object, which starts at 1000 again. At 1400 its own time is 2800,
    // and 2800 * 1.25 = 3500 ms of the file.
    end.speed = 1.25;
    end.inPoint = 2400;
    end.origin = -1400;
    // Now the parts differ in their speed and their effects too, and must still keep the loudness
    // of the whole.
    end.GetEffects().AppendChild(CloneEffectParams(EffectPan));
    EXPECT_NEAR(LevelAt(composition_, 1400, 1.25 * ToneOfSecond(3)), expected, 0.01);
}

// Damaged projects may have such speeds. The sanitizer reports times that overflow.
TEST_F(SoundMixTest, ImpossibleSpeedsDoNoHarm) {
    // Assigned directly, so that the objects keep the duration and origin they would have at
    // normal speed.
    for (const double speed : {1e300, -1e300}) AddSound(composition_).speed = speed;
    EXPECT_EQ(CreateCompositionSoundSource(cache_, composition_, kRate, 2)->GetLength(), 20 * kRate);
}

TEST_F(SoundMixTest, OnlyAudibleObjectsAreMixed) {
    MVObjectSound &first = AddSound(composition_), &second = AddSound(composition_);
    // Rounded to hundredths, so that most levels can be compared with whole numbers.
    const auto level = [this] { return std::round(LevelAt(composition_, 100, ToneOfSecond(0)) * 100) / 100; };
    EXPECT_EQ(level(), 2);
    first.flags = MVObject::Muted;
    EXPECT_EQ(level(), 1);
    // The volume is in decibels, and 6 dB is a factor of 1.995. The first object is still muted.
    second.GetVolume().constant = 6;
    EXPECT_NEAR(level(), 2, 0.01);
    // Replaces the flags, so the first object is no longer muted. A solo object silences the other
    // one, otherwise the level would be 3.
    first.flags = MVObject::Solo;
    EXPECT_EQ(level(), 1);
    // The second object stays silent even though the solo one can't be played any more.
    first.GetSource()->path += ".gone";
    EXPECT_EQ(level(), 0);
    // For a missing file there is still a source to ask, which reports that it can't be used.
    EXPECT_FALSE(CreateObjectSoundSource(cache_, first, {})->IsUsable());
}

TEST_F(SoundMixTest, CompositionsThatMultiplyHaveAnEnd) {
    std::vector<std::unique_ptr<MVSourceComposition>> levels;
    // Each level contains the one below twice, so the sound at the bottom occurs 2^24 times in the
    // last composition, almost 17 million. Building the mix by visiting every occurrence would
    // take too long.
    for (int level = 0; level < 25; ++level) {
        // The compositions are allocated one by one, so the pointers held by higher levels stay
        // valid when the vector grows.
        auto& composition =
            *levels.emplace_back(std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, 1000));
        if (level == 0) AddSound(composition);
        for (int i = 0; i < 2 && level > 0; ++i)
            composition.InsertChild(0, std::make_unique<MVObjectComposition>(levels[level - 1].get()));
    }
    EXPECT_TRUE(CreateCompositionSoundSource(cache_, *levels.back(), kRate, 2)->IsUsable());
}

TEST_F(SoundMixTest, EffectsAndKeysFollowTheirSoundIntoAnotherComposition) {
    for (int id = EffectAmplify; id <= EffectNormalize; ++id) {
        MVSourceComposition plain("Сцена", {16, 9}, kSeconds * 1000);
        MVObjectSound& object = AddSound(plain);
        auto& effect = object.GetEffects().AppendChild(CloneEffectParams(id));
        if (id == EffectAmplify || id == EffectPan) {
            auto& parameter = static_cast<MVNumberParameter&>(*effect.GetChildren()[0]);
            // In the nested case these keys lie in the time of the inner composition. At speed 2
            // they must take effect at 500 and 1250 ms, and the keys of the object that was itself
            // sped up must do the same.
            parameter.SetKeyAtTime(100, 1000);
            parameter.SetKeyAtTime(0, 2500);
        }
        for (const double speed : {1.0, 0.5, 2.0, -1.0}) {
            SCOPED_TRACE(testing::Message() << GetEffectName(id) << ", speed " << speed);
            // Compares the object at that speed with a nested composition at that speed.
            MVSourceComposition direct("Сцена", {16, 9}, 20000), outer("Сцена", {16, 9}, 20000);
            // Works on a clone, because the object in the inner composition must keep its normal
            // speed for the other path and for the next speeds.
            auto& changed = direct.InsertChild(0, CloneNode(object));
            changed.ChangeSpeed(speed);
            outer.InsertChild(0, std::make_unique<MVObjectComposition>(&plain)).ChangeSpeed(speed);

            const auto heard = [&](const MVSourceComposition& composition) {
                // Eight seconds hold all four tones even at half speed.
                return ReadSamples(CreateCompositionSoundSource(cache_, composition, kRate, 2), 8 * kRate);
            };
            const Samples expected = heard(direct), nested = heard(outer);
            // Two silent mixes would be equal too, so the sound must be there.
            EXPECT_GT(GetSamplePeak(expected.data(), 8 * kRate, 2), 10000);
            int32_t difference = 0;
            for (size_t i = 0; i < nested.size(); ++i)
                difference = std::max(difference, std::abs(nested[i] - expected[i]));
            EXPECT_LT(difference, kLevel / 100);
        }
    }
}

TEST_F(SoundMixTest, ADecodedFileIsPreferred) {
    MVObjectSound& object = AddSound(composition_);
    const std::string cached = cache_.MakeCacheFileName(path_, MVCacheKind::Sound);
    // A constant value instead of tones shows which of the two files was read.
    SaveConstant(cached, 16000);
    cache_.Add(cached);

    object.origin = 1000;
    const LSoundSource sound = CreateObjectSoundSource(cache_, object, {});
    EXPECT_EQ(sound->GetChannels(), 1);
    // One second before the origin and four of the object. The object's own length counts, not
    // that of the cached file, which has only one second.
    EXPECT_EQ(sound->GetLength(), 5 * kRate);
    // Starts at the last frame before the object: one silent frame, then the cached sound without
    // a fade.
    sound->SetPosition(kRate - 1);
    EXPECT_THAT(ReadSamples(sound, 3), testing::ElementsAre(0, 16000, 16000));
}

TEST_F(SoundMixTest, EachSoundIsMeasured) {
    // Both levels must be raised to the same peak. If the second sound were amplified as much as
    // the first, it would come out twice as loud.
    for (const int32_t level : {16'000, 32'000}) {
        composition_.RemoveChildren();
        // Each level has a path of its own, and so its own file in the cache.
        const std::string path = JoinPath(ScratchFolder(), std::to_string(level));
        SaveConstant(path, level);
        const std::string cached = cache_.MakeCacheFileName(path, MVCacheKind::Sound);
        SaveConstant(cached, level);
        cache_.Add(cached);
        auto& sound = composition_.AppendChild(std::make_unique<MVObjectSound>(MVAudioSource(path, kRate, 1, kRate)));
        for (const int id : {EffectAmplify, EffectNormalize}) sound.GetEffects().AppendChild(CloneEffectParams(id));
        const Samples heard = ReadSamples(CreateCompositionSoundSource(cache_, composition_, kRate, 1), 1000);
        EXPECT_NEAR(heard.back(), kPeak16Bit, kPeak16Bit / 50) << level;
    }
}

// A louder sound in the same file shows whether the peak is measured again.
TEST_F(SoundMixTest, NestedCompositionsAreMeasuredOnlyAfterChanges) {
    MVSourceComposition inner("Внутри", {16, 9}, 1000);
    MVObjectSound& object = AddSound(inner);
    auto& shown = composition_.InsertChild(0, std::make_unique<MVObjectComposition>(&inner));
    shown.GetEffects().AppendChild(CloneEffectParams(EffectNormalize));
    const std::string cached = cache_.MakeCacheFileName(path_, MVCacheKind::Sound);
    SaveConstant(cached, 16000);
    cache_.Add(cached);
    const auto level = [this] {
        return ReadSamples(CreateCompositionSoundSource(cache_, composition_, kRate, 2), 1000).back();
    };
    const int32_t normal = level();
    // The file changes, but no object does. The amplification found for 16000 is kept, so the
    // result doubles.
    SaveConstant(cached, 32000);
    EXPECT_NEAR(level(), normal * 2, normal / 100);
    // An edit inside the nested composition calls for a new measurement, which brings the level
    // back to the peak. With the old amplification it would be 2 * 0.708, or 1.4 times the normal
    // level.
    object.GetVolume().constant = -3;
    EXPECT_NEAR(level(), normal, normal / 100);
}

TEST_F(SoundMixTest, TheMixIsSteady) {
    // Starts before the composition does, so the mix begins in the middle of this sound.
    AddSound(composition_).origin = -1200;
    MVObjectSound& slow = AddSound(composition_);
    slow.ChangeSpeed(0.7);
    slow.origin = 123;
    // Hands over a way to build the mix instead of a finished one, so that each call starts with a
    // new source.
    ExpectSteadySource([this] { return CreateCompositionSoundSource(cache_, composition_, 48000, 2); });
}

TEST_F(SoundMixTest, AWaveOfTheMixIsWhatOtherProgramsHear) {
    composition_.duration = 3000;
    // 12 dB is a factor of 3.98. Together with the other sound the peak is at most 498000, or
    // 31100 as a 16-bit sample, which still fits without being limited.
    AddSound(composition_).GetVolume().constant = 12;
    AddSound(composition_).ChangeSpeed(2);
    LSoundSource mix = CreateCompositionSoundSource(cache_, composition_, kRate, 2);
    mix = LSoundLimiterEffect().Apply(mix);
    ConvertSoundSource(48000, 2, mix);
    const std::string path = JoinPath(ScratchFolder(), "mix.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, 48000, 2, 16);
    // The length is asked after the conversion, so it counts frames at 48000 Hz: 144000 for three
    // seconds.
    writer->Write(ReadSamples(mix, mix->GetLength()).data(), mix->GetLength());
    ASSERT_TRUE(writer->Finish());

    EXPECT_THAT(RunTool("ffprobe -v error -show_entries stream=sample_rate,channels,duration " + path),
                testing::HasSubstr("sample_rate=48000\nchannels=2\nduration=3.000000"));
    // The first half second has 400 Hz at four times the volume and, from the faster object, 800 Hz unchanged.
    const auto loudness = [&path](const std::string& filter) {
        // Stops at 0.4 seconds, since the faster object changes its tone at 0.5.
        const std::string raw = RunTool("sox " + path + " -t raw -e signed-integer -b 16 -L - trim 0 0.4 " + filter);
        double sum = 0;
        for (size_t i = 0; i + 1 < raw.size(); i += 2) {
            // The low byte comes first. Without the casts to uint8_t a negative char would set all
            // higher bits. The bytes 00 and FF give FF00, which is -256 as int16_t.
            const auto sample = int16_t(uint8_t(raw[i]) | uint8_t(raw[i + 1]) << 8);
            sum += double(sample) * sample;
        }
        // The root of the mean square times the root of 2 is the amplitude of a sine. The factor
        // 16 leads from 16-bit samples back to the scale of kLevel.
        return std::sqrt(sum / (double(raw.size()) / 2)) * 16 * std::sqrt(2) / kLevel;
    };
    // Keeps what is below 600 Hz, the louder sound. The next line keeps what is above, the faster
    // one.
    EXPECT_NEAR(loudness("sinc -t 100 -600"), 3.98, 0.1);
    EXPECT_NEAR(loudness("sinc -t 100 600"), 1, 0.05);
}

TEST(ScrubSound, OnlyTheLastPieceIsHeard) {
    EXPECT_EQ(GetScrubFrames(44100, 25), 1764);
    // A frame rate of zero must give no frames instead of a division by zero.
    EXPECT_EQ(GetScrubFrames(44100, 0), 0);
    Samples numbers;
    for (int i = 0; i < 100; ++i) numbers.push_back(i);
    const auto scrub = MakeCounted<MVScrubSoundSource>(MakeSound(numbers));
    EXPECT_THAT(ReadSamples(scrub, 2), testing::Each(0));
    scrub->PlayPiece(50, 5);
    EXPECT_THAT(ReadSamples(scrub, 2), testing::ElementsAre(50, 51));
    // Comes while three samples of the first piece are still unplayed. They must be dropped, not
    // played before or after the new ones.
    scrub->PlayPiece(20, 3);
    // When the piece is over there is silence, and the source doesn't go on to 23.
    EXPECT_THAT(ReadSamples(scrub, 5), testing::ElementsAre(20, 21, 22, 0, 0));
}

}  // namespace

/*
 * Pins down how balloons, snowflakes and snow are born, look and fall, and how their sprites are
 * fetched and built. Particles are asked for through a new emitter at each call, so equal answers
 * can't lean on what an emitter did before. Drawn frames compare a part of an image with the same
 * area of the whole one. The sprite test works on real files in the application's data folder and
 * depends on the order of its steps, since later downloads find the files of earlier ones.
 */
#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/library_files.h"
#include "corelib/settings/settings.h"
#include "effects/particles/emitter.h"
#include "effects/particles/particle_node.h"
#include "effects/particles/sprites.h"
#include "imagecodecs/codecs.h"

namespace {

LPlainTaskContext task;

std::unique_ptr<MVEffectParams> Params(int id, std::initializer_list<std::pair<const char*, double>> values = {}) {
    auto params = CreateEffectParams(id);
    for (const auto& [key, value] : values) params->GetField(key).constant = value;
    return params;
}

std::vector<MVParticle> At(const MVEffectParams& params, int64_t time, int64_t duration = kUnknownDuration) {
    // Snowflakes choose among 33 sprites, as many as GetSnowflakeSpriteList gives; the other
    // effects get one.
    const size_t sprites = params.EffectId() == EffectSnowflakes ? 33 : 1;
    return MVParticleEmitter(params, {1920, 1080}, std::vector<LSize>(sprites, {250, 250}), duration).Regenerate(time);
}

}  // namespace

TEST(Particles, FirstOnes) {
    // The lowest byte of the number is the first part of the colour, so 0x030201 becomes {1, 2,
    // 3}.
    const auto balloons = At(*Params(EffectBalloons, {{"usedefaultcolor", 0}, {"c1", 0x030201}}), 200);
    ASSERT_EQ(balloons.size(), 2u);
    EXPECT_EQ(balloons[0].place.x, 1750);
    EXPECT_EQ(balloons[1].place.x, 922);
    EXPECT_EQ(balloons[0].color, (LGuiColor{1, 2, 3}));
    // Half of the 250 high sprite is 125, so its upper edge touches the lower edge of the image.
    EXPECT_EQ(balloons[1].place.y, 1080 + 125) << "just below the image";

    const auto flakes = At(*Params(EffectSnowflakes, {{"sa", 0}}), 0);
    ASSERT_EQ(flakes.size(), 1u);
    EXPECT_NEAR(flakes[0].scale, 1.0571, 0.0001);
    EXPECT_EQ(flakes[0].sprite, 6);
    EXPECT_EQ(flakes[0].place.x, 514);
    EXPECT_EQ(flakes[0].life, 2837);

    const auto snow = At(*Params(EffectSnow), 0);
    ASSERT_EQ(snow.size(), 1u);
    EXPECT_NEAR(snow[0].scale, 0.7280, 0.0001);
    EXPECT_EQ(snow[0].place.x, 429);
    EXPECT_EQ(snow[0].life, 3159);
}

TEST(Particles, WhenTheyAreBorn) {
    const auto births = [](const std::vector<MVParticle>& particles) {
        std::vector<int64_t> times;
        for (const MVParticle& particle : particles) times.push_back(particle.birth);
        return times;
    };
    const auto balloons = births(At(*Params(EffectBalloons), 10000));
    EXPECT_EQ(balloons.size(), 15u);
    // Balloons come every 200 ms: the 15 run from 7200 to 10000, and the one born at 7000 is gone
    // at the age of 3000.
    EXPECT_EQ(balloons.front(), 7200);
    EXPECT_EQ(balloons.back(), 10000);
    // Three a second puts birth n at n * 1000 / 3, cut to whole milliseconds. The cuts don't add
    // up: after 333 and 666 comes 1000, not 999.
    EXPECT_EQ(births(At(*Params(EffectBalloons, {{"pf", 3}}), 1333)), (std::vector<int64_t>{0, 333, 666, 1000, 1333}));
    // A duration of 400 allows no birth at 400 or later, yet the two born before it are still
    // there at 1000.
    EXPECT_EQ(births(At(*Params(EffectBalloons), 1000, 400)), (std::vector<int64_t>{0, 200}));
    EXPECT_TRUE(At(*Params(EffectBalloons), 1000, 0).empty());
}

// Particles that have disappeared are skipped. The others must keep their looks and paths.
TEST(Particles, StayTheSameFromTimeToTime) {
    for (const int id : {EffectBalloons, EffectSnowflakes, EffectSnow}) {
        const auto params = Params(id, {{"pf", 40}});
        std::map<int64_t, MVParticle> known;
        int again = 0;
        // The times jump far ahead and back, but within each group they are close enough for some
        // particles to be met again.
        for (const int64_t time : {600'000, 500, 600'700, 2000, 601'400, 1300}) {
            for (const MVParticle& particle : At(*params, time)) {
                // At 40 a second the births are 25 ms apart, so the time of birth tells the
                // particles of one effect apart.
                const auto [found, isNew] = known.try_emplace(particle.birth, particle);
                if (isNew) continue;
                ++again;
                EXPECT_EQ(found->second.sprite, particle.sprite);
                EXPECT_EQ(found->second.scale, particle.scale);
                EXPECT_EQ(found->second.life, particle.life);
            }
        }
        EXPECT_GT(again, 50);
    }
}

TEST(Particles, AnyNumberOfThem) {
    for (const int id : {EffectBalloons, EffectSnowflakes, EffectSnow}) {
        for (const double number : {-1.0, 0.0, -2147483648.0})
            EXPECT_TRUE(At(*Params(id, {{"pf", number}}), 5000).empty());
        // The largest numbers at a late time must not make the list grow without end; it has to
        // stay within 50'000 particles.
        EXPECT_LE(At(*Params(id, {{"pf", 2147483647}, {"lt", 2147483647}}), 2'000'000'000).size(), 50'000u);
    }
}

TEST(Particles, FallTheSameInAPartOfTheImage) {
    RegisterImageCodecs();
    for (const int id : {EffectBalloons, EffectSnowflakes, EffectSnow}) {
        const auto draw = [&](LSize size, const LRectangle& whole) {
            LImageBuffer image(PixelBGRA32, size.width, size.height);
            image.Fill(0xFF203040);
            const auto node = MakeParticleNode(MakeStillImageSource(std::move(image)), Params(id), whole);
            LVideoFrame frame;
            EXPECT_TRUE(node->Seek(2500) && node->ReadFrame(task, frame));
            return std::move(frame.image);
        };
        // The rectangle is the whole image as seen from the part: 640 by 360 pixels starting at
        // -300, -150, hence the offsets of 300 and 150 below. The complete image goes with an
        // empty rectangle.
        const LImageBuffer whole = draw({640, 360}, {}), part = draw({200, 100}, {-300, -150, 340, 210});
        int painted = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 200; ++x) {
                ASSERT_EQ(part.Row<uint32_t>(y)[x], whole.Row<uint32_t>(y + 150)[x + 300])
                    << id << ' ' << x << ' ' << y;
                // Counting the pixels that differ from the background keeps two empty pictures
                // from passing as equal.
                painted += part.Row<uint32_t>(y)[x] != 0xFF203040;
            }
        EXPECT_GT(painted, 20) << id;
    }
}

TEST(ParticleSprites, ComeOnceAndWhole) {
    RegisterImageCodecs();
    class ListeningTask : public LPlainTaskContext {
    public:
        void SetStatusLine(const std::string& text, unsigned line) override {
            lines += std::to_string(line) + text + ';';
        }
        std::string lines;
    };
    const std::string folder = MakeAppDataSubfolder("ParticleSprites");
    const auto path = [&](const char* name) { return JoinPath(folder, name); };
    ASSERT_TRUE(WriteWholeFile(path("flake02.png"), "not an image"));
    // The empty names after the commas are passed over, and flake01.png is in place for the next
    // call.
    ASSERT_EQ(DownloadParticleSprites(task, "flake01.png,,"), LResult::Done);

    ListeningTask listening;
    EXPECT_EQ(DownloadParticleSprites(listening, "flake01.png,flake02.png"), LResult::Done);
    EXPECT_EQ(listening.lines, "0Загрузка спрайта...;1flake02.png;") << "the damaged one alone";

    WriteSetting("ServiceHosts", "Library", "example.invalid");
    SetLibraryDownloader([](LTaskContext&, const std::string&, const std::string& to) {
        // The downloader reports success for a file that is no image, so the content has to be
        // checked: the call fails and leaves no flake03.png behind.
        return WriteWholeFile(to, "half") ? LResult::Done : LResult::Failed;
    });
    EXPECT_EQ(DownloadParticleSprites(task, "flake03.png"), LResult::Failed);
    DeleteSetting("ServiceHosts", "Library");
    EXPECT_FALSE(FileExists(path("flake03.png")));
    EXPECT_EQ(DownloadParticleSprites(task, "unknown.png"), LResult::Failed);
    EXPECT_EQ(DownloadParticleSprites(task, GetSnowflakeSpriteList()), LResult::Done);

    const MVSpriteSet flakes(GetSnowflakeSpriteList(), 100), unknown("unknown.png", 10);
    ASSERT_EQ(flakes.GetSizes().size(), 33u);
    EXPECT_EQ(flakes.GetSprite(32)->GetSize(), (LSize{100, 100}));
    // A sprite whose image can't be had still comes out as a picture, with white in its middle.
    EXPECT_EQ(unknown.GetSprite(0)->Row<uint32_t>(5)[5], 0xFFFFFFFF);
}

TEST(ParticleSprites, SnowDot) {
    const LImageBuffer small = BuildSnowSprite(100, 0);
    ASSERT_EQ(small.GetSize(), (LSize{2, 2}));
    EXPECT_EQ(small.Row<uint32_t>(0)[0], 0xFFFFFFFF);
    EXPECT_EQ(small.Row<uint32_t>(0)[1], 0u);
    // The dot is 2 pixels wide for 100 and for 50 alike, so halving the size no longer shrinks it.
    EXPECT_EQ(BuildSnowSprite(50, 0).GetWidth(), 2);
    EXPECT_EQ(BuildSnowSprite(1920, 1).Row<uint32_t>(20)[20], 0u) << "nothing is left of it";
}

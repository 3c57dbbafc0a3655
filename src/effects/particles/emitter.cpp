/*
 * Computes the particles of one frame from nothing but the settings, the sizes and the time.
 * Regenerate picks the kind by the effect number; EmitAll then works out which births matter,
 * moves the random numbers to the first of them and lets the kind make the particles one by one.
 * Particle i takes its numbers from position i * kNumbers of a fixed sequence, so it gets the same
 * ones in every frame. This holds as long as Make draws exactly kNumbers numbers, also for a
 * particle that it then drops.
 */
#include "effects/particles/emitter.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <optional>

namespace {

constexpr int64_t kMostCandidates = 50'000;  // the most particles for a frame; older ones are left out
constexpr int kSharpnesses = 3;              // versions of each flake, the sharpest one first

class RandomNumbers {
public:
    explicit RandomNumbers(uint32_t seed) : state_(seed) {}

    int Next() {  // returns 0 to 32767
        state_ = Step(state_);
        return static_cast<int>(state_ >> 16);
    }
    static float ToPart(int number) { return static_cast<float>(number) / 32767.0f; }

    // Skips many steps at once. Each step multiplies and adds, and so do two, four or eight steps together.
    void Skip(uint64_t count) {
        // `factor` and `sum` describe a jump of 1, 2, 4 and so on steps, and the bits of `count`
        // choose the jumps: 5 is 101 in binary, so one step is made and then four. `sum` must be
        // updated before `factor` is squared, because it needs the factor of the shorter jump.
        // Overflow does no harm, as the lowest 31 bits stay correct.
        for (uint32_t factor = kFactor, sum = kSum; count > 0; count >>= 1) {
            if (count & 1) state_ = (state_ * factor + sum) & kMask;
            sum = sum * factor + sum;
            factor *= factor;
        }
    }

private:
    static constexpr uint32_t kFactor = 214013, kSum = 2531011, kMask = 0x7FFFFFFF;
    static uint32_t Step(uint32_t state) { return (state * kFactor + kSum) & kMask; }

    uint32_t state_;
};

// Small particles are far away, so they take longer.
int64_t LifeOf(double life, float size) {
    // A size of 0.5 turns a life of 4000 ms into 8000. A size of 0 gives infinity, which the limit
    // turns into a number that can be converted and added to a birth.
    return static_cast<int64_t>(std::min<double>(1.0f / size * life, std::numeric_limits<int>::max()));
}

// The base of the three kinds of particles. They read the settings once for each frame. Make takes `kNumbers` random
// numbers, and returns a particle, or nothing if it is invisible.
struct Kind {
    Kind(const MVEffectParams& effect, LSize size, int64_t now)
        : params(effect), time(now), frame(size), scale(Value("scale")), opacity(Value("opacity")), life(Value("lt")) {}

    float Value(const char* key) const {
        return static_cast<float>(params.GetField(key).GetLimitedValueAtTime(static_cast<double>(time)));
    }
    int PlaceAcross(int number) const {
        return static_cast<int>(static_cast<float>(frame.width) * RandomNumbers::ToPart(number));
    }
    // The particle moves from `start`, above or below the image, to the opposite side.
    int PlaceDown(const MVParticle& particle, int start, int height, int way = 1) const {
        // The way is one particle height longer than the frame. With 1080 rows, a height of 120
        // and a life of 4000 ms the speed is 0.3 pixels per ms, and the centre goes from -60 to
        // 1140.
        const double speed = static_cast<double>(frame.height + height) / static_cast<double>(particle.life);
        return static_cast<int>(start + way * static_cast<double>(time - particle.birth) * speed);
    }

    // Value reads `params` and `time`, so both must stay declared before the fields that are
    // initialised with it.
    const MVEffectParams& params;
    const int64_t time;
    const LSize frame;
    const float scale, opacity;
    const double life;
};

struct Balloons : Kind {
    static constexpr uint32_t kSeed = 357212312;
    static constexpr int kNumbers = 4;
    using Kind::Kind;

    int64_t LongestLife() const { return static_cast<int64_t>(life); }

    std::optional<MVParticle> Make(RandomNumbers& random, int64_t birth, const std::vector<LSize>& sprites) const {
        // All four numbers are drawn before the first return, so a dropped balloon uses up as many
        // as a visible one.
        const int across = random.Next(), phase = random.Next(), size = random.Next(), color = random.Next();
        MVParticle balloon = {.scale = randomSize ? RandomNumbers::ToPart(size) : scale,
                              .opacity = opacity,
                              .color = oneColor ? ownColor : colors[color % std::size(colors)],
                              .birth = birth,
                              .life = LongestLife()};
        // This also keeps a life of 0 out of the division in PlaceDown.
        if (birth + balloon.life <= time) return {};
        const int height = sprites[0].height;
        const int start = falls ? -(height / 2) : frame.height + height / 2;
        balloon.place = {PlaceAcross(across), PlaceDown(balloon, start, height, falls ? 1 : -1)};
        const float seconds = static_cast<float>(time - birth) / 1000;
        // The outer sine makes `frequency` swings per second and is at most `amplitude` degrees to
        // each side. The inner one shifts each balloon by its own random amount, so that they
        // don't swing in step.
        balloon.angle = std::sin(seconds * 2 * std::numbers::pi_v<float> * frequency +
                                 std::sin(static_cast<float>(phase)) * amplitude) *
                        amplitude;
        return balloon;
    }

    uint8_t ChannelOf(const char* key) const { return static_cast<uint8_t>(std::lround(Value(key))); }
    LGuiColor ColorOf(const char* key) const {
        const double stored = params.GetField(key).constant;
        // NaN fails this test too. The step through int64_t keeps negative numbers defined: -1
        // becomes 0xFFFFFFFF.
        const bool isColor = std::abs(stored) < 0x1p32;  // otherwise the file is damaged
        return LGuiColor::FromRGB(isColor ? static_cast<uint32_t>(static_cast<int64_t>(stored)) : 0);
    }
    bool IsSet(const char* key) const { return params.GetField(key).constant != 0; }

    const float amplitude = Value("wa"), frequency = Value("wf");
    const bool falls = IsSet("ftb"), randomSize = IsSet("randsize"), oneColor = IsSet("usedefaultcolor");
    const LGuiColor ownColor = {ChannelOf("r"), ChannelOf("g"), ChannelOf("b")};
    const LGuiColor colors[6] = {ColorOf("c0"), ColorOf("c1"), ColorOf("c2"),
                                 ColorOf("c3"), ColorOf("c4"), ColorOf("c5")};
};

// Particles that fall. The smaller they are, the farther away they seem.
struct Falling : Kind {
    using Kind::Kind;

    int64_t LongestLife() const {
        // With a scale of 0.5, a deviation of 0.25 and a life of 4000 ms the smallest size is
        // 0.25, which gives 16000 ms. If sizes can reach 0, the result is the limit that LifeOf
        // uses as well.
        const float smallest = scale - deviation;
        return smallest > 0 ? LifeOf(life, smallest) : std::numeric_limits<int>::max();
    }
    // Returns nothing if the particle is so far away that it never arrives.
    std::optional<MVParticle> MakeAt(int64_t birth, float size, bool deviates, int across, LSize sprite) const {
        if (deviates && !(size > 0)) return {};
        MVParticle particle = {.scale = size, .opacity = opacity, .birth = birth};
        // The size changes the life only if sizes deviate; otherwise the setting is used as it is.
        particle.life = deviates ? LifeOf(life, size) : static_cast<int64_t>(life);
        if (birth + particle.life <= time) return {};
        const int height = static_cast<int>(static_cast<float>(sprite.height) * size);
        particle.place = {PlaceAcross(across), PlaceDown(particle, -(height / 2), height)};
        return particle;
    }

    const float deviation = Value("dv");
};

struct Snowflakes : Falling {
    static constexpr uint32_t kSeed = 2424432;
    static constexpr int kNumbers = 7;
    using Falling::Falling;

    std::optional<MVParticle> Make(RandomNumbers& random, int64_t birth, const std::vector<LSize>& sprites) const {
        const int sizeNumber = random.Next(), flake = random.Next(), across = random.Next(), phase = random.Next(),
                  direction = random.Next(), spinNumber = random.Next(), spinSign = random.Next();
        const float largest = scale + deviation, smallest = std::max(scale - deviation, 0.0f);
        const float size = smallest + RandomNumbers::ToPart(sizeNumber) * (largest - smallest);
        // The smaller a flake is compared with the largest, the more blurred its image: at the
        // largest size this gives 0, at half of it 1. A size of 0 would give 3, which is why the
        // index below is clamped to 2.
        const int blur = largest > 0 ? static_cast<int>((1 - size / largest) * kSharpnesses) : 0;
        const int flakes = std::max(1, static_cast<int>(sprites.size()) / kSharpnesses);
        // With 33 sprites there are 11 flakes. Number 25 picks flake 3, whose images start at
        // index 9, and a blur of 1 leads to sprite 10.
        const int sprite = flake % flakes * kSharpnesses + std::clamp(blur, 0, kSharpnesses - 1);

        auto made = MakeAt(birth, size, deviation != 0, across, sprites[sprite]);
        if (!made) return {};
        made->sprite = sprite;
        made->color = {255, 250, 250};
        const auto age = static_cast<float>(time - birth), start = static_cast<float>(made->place.x);
        // `start` is both the middle of the sway and its phase, so flakes at different places sway
        // differently. `swayFrequency` counts radians per second, as the age is in milliseconds.
        made->place.x = static_cast<int>(std::sin(age * 0.001f * swayFrequency + start) * swayAmplitude + start);
        // A spin of 0.5 without deviation turns the flake by 100 degrees in a second.
        const float turn =
            age * 0.2f *
            (spin + RandomNumbers::ToPart(spinNumber) * (spinSign % 2 == 0 ? -spinDeviation : spinDeviation));
        made->angle = std::sin(static_cast<float>(phase)) + (direction % 2 == 0 ? turn : -turn);
        return made;
    }

    const float swayFrequency = Value("sf"), swayAmplitude = Value("sa"), spin = Value("ss"),
                spinDeviation = Value("ssv");
};

struct Snow : Falling {
    static constexpr uint32_t kSeed = 357212312;
    static constexpr int kNumbers = 3;
    using Falling::Falling;

    std::optional<MVParticle> Make(RandomNumbers& random, int64_t birth, const std::vector<LSize>& sprites) const {
        const int sizeNumber = random.Next(), across = random.Next();
        // This number isn't used, but drawing it keeps the count at kNumbers.
        random.Next();
        // Even numbers make the particle smaller, odd ones larger. At a deviation of 0.5 the
        // change stays between -0.5 and 0.5.
        const float difference = deviation * RandomNumbers::ToPart(sizeNumber) * (sizeNumber % 2 == 0 ? -1.0f : 1.0f);
        return MakeAt(birth, std::max(scale + difference, 0.0f), difference != 0, across, sprites[0]);
    }
};

// The times at which particles are born: at equal distances, but in whole milliseconds.
struct Births {
    double distance;

    int64_t TimeOf(int64_t number) const { return static_cast<int64_t>(distance * static_cast<double>(number)); }
    int64_t CountUntil(int64_t time) const {  // includes births at that time
        if (time < 0) return 0;
        // The division is only an estimate, because TimeOf cuts off fractions; the loops correct
        // it. At 30 births per second they fall on 0, 33 and 66 ms: for time 66 the estimate is 2
        // and the result 3.
        auto number = static_cast<int64_t>(static_cast<double>(time + 1) / distance);
        while (number > 0 && TimeOf(number - 1) > time) --number;
        while (TimeOf(number) <= time) ++number;
        return number;
    }
};

template <class Kind>
std::vector<MVParticle> EmitAll(const Kind& kind, const std::vector<LSize>& sprites, int64_t duration) {
    // The rate is read as a constant, not at the time of the frame. If it varied, birth i would
    // move from frame to frame.
    const double perSecond = std::min(kind.params.GetField("pf").constant, 1.0 * std::numeric_limits<int>::max());
    std::vector<MVParticle> particles;
    // Written this way, the first test also rejects NaN.
    if (!(perSecond >= 1) || sprites.empty() || kind.life <= 0) return particles;

    // For particles that have already disappeared only the random numbers are skipped.
    const Births births = {1000 / perSecond};
    const int64_t end = births.CountUntil(std::min(kind.time, duration - 1));
    // Uses the same limit as Make, where a particle is gone once birth + life <= time. With 10
    // balloons per second, a life of 4000 ms and time 10000, `end` is 101 and `gone` is 61, so 40
    // are made.
    const int64_t gone = births.CountUntil(std::min(kind.time - kind.LongestLife(), duration - 1));
    const int64_t first = std::max(gone, end - kMostCandidates);
    RandomNumbers random(Kind::kSeed);
    random.Skip(static_cast<uint64_t>(first) * Kind::kNumbers);
    for (int64_t i = first; i < end; ++i) {
        if (auto particle = kind.Make(random, births.TimeOf(i), sprites)) particles.push_back(*particle);
    }
    return particles;
}

}  // namespace

std::vector<MVParticle> MVParticleEmitter::Regenerate(int64_t time) const {
    switch (params_.EffectId()) {
        case EffectBalloons: return EmitAll(Balloons(params_, frame_, time), sprites_, duration_);
        case EffectSnowflakes: return EmitAll(Snowflakes(params_, frame_, time), sprites_, duration_);
        default: return EmitAll(Snow(params_, frame_, time), sprites_, duration_);
    }
}

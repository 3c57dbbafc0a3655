// A night by a lake: lights over the mountains, and all of it once more in the water.
#include "samples/source/scenes.h"
#include "samples/source/stage.h"

namespace {

constexpr int64_t kDuration = 12'000;
constexpr double kEdge = 16.0 / 9 / 2;  // half the width
constexpr double kShore = 0.17;         // where the water begins

// The same every time, from 0 to 1.
double Scatter(int i, int what) {
    // `what` selects a separate series for the same i, so that place, size and brightness don't
    // depend on each other visibly. Taking off the floor works for negative values as well: -0.3
    // gives 0.7.
    const double value = std::sin(i * 12.9898 + what * 78.233) * 43758.5453;
    return value - std::floor(value);
}

void AddStars(MVSourceComposition& scene) {
    for (int i = 0; i < 44; ++i) {
        const MVPoint place = {(Scatter(i, 1) * 2 - 1) * kEdge, -0.5 + 0.5 * Scatter(i, 2)};
        // The product of two numbers below 1 is mostly small, so there are many faint stars and
        // few large ones.
        const double size = 0.0008 + 0.0018 * Scatter(i, 3) * Scatter(i, 4);
        auto& star = AddEllipse(scene, "Звезда", place, size, size);
        Fill(star, i % 5 ? 0xDDEBFF : 0xFFE9C9);
        MVNumberParameter& opacity = star.GetTransform().GetOpacity();
        opacity.constant = 0.35 + 0.5 * Scatter(i, 5);
        if (i % 6) continue;
        Animate twinkle(opacity, 0, 0.9);
        // Every sixth star goes between 0.9 and 0.15. The last key, at 12000, is the sixth and
        // gives 0.9 again, so the end of the scene meets its beginning.
        for (int time = 2000; time <= kDuration; time += 2000) twinkle.To(time, time / 2000 % 2 ? 0.15 : 0.9);
    }
}

void AddShootingStar(MVSourceComposition& scene) {
    // A needle with its head at the origin and its tail to the left, so the position below is that
    // of the head.
    auto& star = AddShape(scene, "Падающая звезда", {}, Polygon({{0, 0}, {-0.16, 0.0009}, {-0.16, -0.0009}}));
    Fill(star, 0xEAF6FF);
    MVTransform& transform = star.GetTransform();
    StartAt(star, 5200);
    // Set after StartAt, which would otherwise leave the star there until the end of the scene.
    // The keys below count from the start of the star, not of the scene.
    star.duration = 700;
    // The direction of the flight: from {0.1, -0.42} to {-0.36, -0.175} is 152 degrees. If one of
    // the points changes, this must too.
    transform.GetRotation().constant = 152;
    Animate(transform.GetPosition(), 0, {0.1, -0.42}).To(700, {-0.36, -0.175}, kEven);
    Animate(transform.GetScale(), 0, {0.1, 1}).To(300, {1, 1}).To(700, {0.2, 1});
    Animate(transform.GetOpacity(), 0, 0).To(200, 0.9).To(700, 0);
}

// Rays side by side, from the west to the east. Where two meet they are brighter.
void AddCurtain(MVSourceComposition& scene, double height, double bend, uint32_t low, uint32_t high) {
    constexpr int kRays = 22;
    for (int i = 0; i < kRays; ++i) {
        // The rays stand about 0.093 apart but are 0.1 wide at the foot and 0.14 at the top, so
        // neighbours overlap. The factor 2.3 carries them past both edges of the picture.
        const double part = (i + 0.5) / kRays, x = (part * 2.3 - 1.15) * kEdge;
        const double y = height + 0.07 * std::sin(part * 7 + bend) + 0.03 * std::sin(part * 17 + bend * 2);
        // `bend` also serves as the seed: 0.4 gives series 4 and 2.1 gives 21, so the two curtains
        // have different lengths.
        const double length = 0.28 + 0.2 * Scatter(i, static_cast<int>(bend * 10));
        auto& ray = AddShape(scene, "Луч", {x, y}, Polygon({{-0.07, -length}, {0.07, -length}, {0.05, 0}, {-0.05, 0}}));
        // Black adds nothing in Screen mode, so the rays fade out at both ends without any
        // transparency.
        FillLinear(ray, {0, high, low, low, 0}, {0.5, 0}, {0.5, 1});
        Blend(ray, LBlendMode::Screen);
        const auto brightness = [&](double time) {
            // Stays between 0.04 and 0.84. Over kDuration the phase moves by 4 pi, two whole
            // waves, so the last key equals the first. The wave wanders towards greater x.
            return 0.44 + 0.4 * std::sin(part * 9 - time / kDuration * 4 * kPi + bend);
        };
        Animate shimmer(ray.GetTransform().GetOpacity(), 0, brightness(0));
        for (int time = 1500; time <= kDuration; time += 1500) shimmer.To(time, brightness(time), kEven);
    }
}

MVObjectShape& AddRidge(MVSourceComposition& scene, const char* name, std::vector<MVPoint> peaks,
                        const std::vector<uint32_t>& colors) {
    // The peaks come from left to right, so the outline is closed by the lower right corner and
    // then the lower left one. The other order would cross the shape. `peaks` is a copy, so the
    // caller's points stay as they are.
    peaks.push_back({kEdge + 0.1, kShore});
    peaks.push_back({-kEdge - 0.1, kShore});
    auto& ridge = AddShape(scene, name, {}, Polygon(peaks));
    FillLinear(ridge, colors, {0.5, 0}, {0.5, 1});
    return ridge;
}

// One outline for all of them.
void AddForest(MVSourceComposition& scene, double from, double to, double tallest, int seed, uint32_t color) {
    constexpr int kTiers = 4;
    std::vector<MVPoint> edge = {{from, kShore}};
    double x = from;
    for (int i = 0; x < to; ++i) {
        // A tree is between half of `tallest` and all of it. `seed` is used for the heights and
        // seed + 1 for the gaps, which is why the calls take seeds two apart.
        const double height = tallest * (0.5 + 0.5 * Scatter(i, seed)), half = height * 0.19;
        const auto branch = [&](int tier, double reach, double rise) {
            // A point at one side of the trunk, with tier 0 at the bottom. `reach` 1 is the end of
            // a branch and 0.45 the notch above it; higher tiers are narrower, the fourth about a
            // third as wide as the first.
            return MVPoint{reach * half * (1 - tier / (kTiers + 0.4)), kShore - height * (tier + 0.4 + rise) / kTiers};
        };
        const double middle = x + half;
        // The outline climbs the left side, passes the top and comes down the right side with
        // tiers and points in reverse order, so that it doesn't cross itself within a tree.
        for (int tier = 0; tier < kTiers; ++tier) {
            for (const MVPoint point : {branch(tier, 1, 0), branch(tier, 0.45, 0.95)}) {
                edge.push_back({middle - point.x, point.y});
            }
        }
        edge.push_back({middle, kShore - height * 1.3});
        for (int tier = kTiers; tier-- > 0;) {
            for (const MVPoint point : {branch(tier, 0.45, 0.95), branch(tier, 1, 0)}) {
                edge.push_back({middle + point.x, point.y});
            }
        }
        // The next tree begins 0.9 to 1.6 half widths further on. A tree is two of them wide, so
        // the crowns overlap and the forest has no gaps.
        x += half * (0.9 + 0.7 * Scatter(i, seed + 1));
    }
    edge.push_back({x + 0.02, kShore});
    Fill(AddShape(scene, "Лес", {}, Polygon(edge)), color);
}

void AddTent(MVSourceComposition& scene, MVPoint place) {
    // The glow is added before the tent to shine from behind it.
    auto& glow = AddEllipse(scene, "Свет", place, 0.1, 0.06);
    Fill(glow, 0xFF9A3C);
    Blur(glow, 90);
    Animate flicker(glow.GetTransform().GetOpacity(), 0, 0.3);
    for (int time = 1500; time <= kDuration; time += 1500) flicker.To(time, time / 1500 % 2 ? 0.45 : 0.3);
    auto& tent = AddShape(scene, "Палатка", place, Polygon({{0, -0.042}, {0.044, 0}, {-0.044, 0}}));
    FillLinear(tent, {0xF9803A, 0xFFD98A}, {0.5, 0}, {0.5, 1});
    Fill(AddShape(scene, "Вход", place, Polygon({{0, -0.042}, {0.011, 0}, {-0.008, 0}})), 0x7A2E1C);
}

void FillShore(MVSourceComposition& scene, MVSourceComposition& lights) {
    const auto rectangle = [](double top, double bottom) {
        return Polygon({{-kEdge, top}, {kEdge, top}, {kEdge, bottom}, {-kEdge, bottom}});
    };
    // Nothing here reaches far below kShore, and the composition has no background. That leaves
    // the lower part clear for the reflection, over which MakeNorthernLights lays this one.
    auto& sky = AddShape(scene, "Небо", {}, rectangle(-0.5, kShore));
    FillLinear(sky, {0x030818, 0x07162F, 0x0D2C4A, 0x1E5567}, {0.5, 0}, {0.5, 1});
    AddStars(scene);
    AddShootingStar(scene);
    // The lights come after the sky and the stars, which they brighten, and before the mountains,
    // which hide their lower parts.
    auto& glow = AddComposition(scene, lights);
    Blend(glow, LBlendMode::Screen);
    Blur(glow, 7);
    MVTransform& transform = glow.GetTransform();
    transform.GetScale().constant = transform.GetScale().constant * 1.15;  // its soft edges stay outside
    // Back to the first place at the end, so that the scene can repeat.
    Animate(transform.GetPosition(), 0, {-0.05, 0}).To(kDuration / 2, {0.05, -0.02}).To(kDuration, {-0.05, 0});

    AddRidge(scene, "Дальние горы",
             {{-1, 0.02},
              {-0.8, -0.03},
              {-0.7, 0.01},
              {-0.52, -0.09},
              {-0.42, -0.03},
              {-0.33, -0.06},
              {-0.16, 0.05},
              {0.02, -0.02},
              {0.12, 0.02},
              {0.33, -0.14},
              {0.43, -0.07},
              {0.5, -0.1},
              {0.68, 0.03},
              {0.85, -0.03},
              {1, 0.03}},
             {0x2B4E66, 0x1B3850});
    AddRidge(scene, "Ближние горы",
             {{-1, 0.06},
              {-0.78, 0.02},
              {-0.6, 0.08},
              {-0.4, 0.05},
              {-0.2, 0.11},
              {0.05, 0.08},
              {0.22, 0.12},
              {0.5, 0.04},
              {0.66, 0.07},
              {0.8, 0.02},
              {1, 0.06}},
             {0x12283C, 0x0C1C2E});
    AddForest(scene, -0.95, -0.2, 0.09, 1, 0x0A1828);
    AddForest(scene, 0.34, 0.95, 0.1, 3, 0x0A1828);
    Fill(AddShape(scene, "Берег", {}, rectangle(kShore - 0.006, kShore + 0.002)), 0x050D18);
    AddForest(scene, -0.95, -0.42, 0.13, 5, 0x050D18);
    AddForest(scene, 0.55, 0.95, 0.15, 7, 0x050D18);
    AddTent(scene, {0.13, kShore - 0.005});
}

// Light on the water below the tent.
void AddRipples(MVSourceComposition& scene) {
    for (int i = 0; i < 5; ++i) {
        // 0.13 is the x of the tent in FillShore; move both together. Each ripple lies 0.013 lower
        // than the one before and is a little narrower.
        const MVPoint place = {0.13 + 0.05 * (Scatter(i, 11) - 0.5), kShore + 0.018 + 0.013 * i};
        auto& ripple = AddEllipse(scene, "Рябь", place, 0.03 - 0.002 * i, 0.0011);
        Fill(ripple, 0xFFC27A);
        MVTransform& transform = ripple.GetTransform();
        Animate opacity(transform.GetOpacity(), 0, 0.1);
        Animate width(transform.GetScale(), 0, {0.6, 1});
        for (int time = 1500; time <= kDuration; time += 1500) {
            // Adding i puts neighbours in opposite phases: while one is bright and wide, the next
            // is dim and narrow.
            const bool isBright = (time / 1500 + i) % 2;
            opacity.To(time, isBright ? 0.5 - 0.05 * i : 0.08);
            width.To(time, {isBright ? 1.2 : 0.6, 1});
        }
    }
}

}  // namespace

void MakeNorthernLights(MVProject& project) {
    MVSourceComposition& scene = AddScene(project, "Северное сияние", kDuration);
    MVSourceComposition& shore = AddScene(project, "Берег", kDuration);
    MVSourceComposition& lights = AddScene(project, "Сполохи", kDuration);
    AddCurtain(lights, -0.08, 0.4, 0x2BE58B, 0x2A4FA8);
    AddCurtain(lights, -0.16, 2.1, 0x1FBF9A, 0x8A3FC4);
    FillShore(shore, lights);

    scene.background = MVSourceComposition::Solid;
    scene.backgroundColor = Rgb(0x050C18);
    auto& mirrored = AddComposition(scene, shore, "Отражение");
    MVTransform& mirror = mirrored.GetTransform();
    // Flipping turns y into -y and this moves it to 2 * kShore - y, so the shore line stays where
    // it is. The lower edge of the picture, 0.5, shows what is at -0.16.
    mirror.GetPosition().constant = {0, 2 * kShore};
    mirror.GetScale().constant.x *= 1.04;  // its soft edges stay outside
    mirror.GetScale().constant.y *= -1;
    mirror.GetOpacity().constant = 0.6;
    Blur(mirrored, 2);
    // The upright shore goes over the mirrored one and covers the part of it above the water. The
    // ripples follow, to lie on the reflection.
    AddComposition(scene, shore);
    AddRipples(scene);

    auto& title = AddText(scene, "Северное сияние", {0, 0.31}, {.face = "Inter Light", .size = 13}, 0xF2FBFF);
    FadeIn(title, 1800);
    auto& place =
        AddText(scene, "Териберка  ·  69° северной широты", {0, 0.41}, {.face = "Inter", .size = 4}, 0x9CD8D0);
    StartAt(place, 900);
    FadeIn(place, 1800);
    // Both lines of text are fully visible by then: the second starts at 900 and fades in for
    // 1800, until 2700.
    scene.currentTime = 4000;
    project.activeComposition = scene.Serial();
}

// A poster that moves: the sun rises behind a cup of coffee.
#include "samples/source/scenes.h"
#include "samples/source/stage.h"

namespace {

constexpr int64_t kDuration = 8000;
constexpr uint32_t kCream = 0xFFF1DC, kBrown = 0x4B2A1C, kOrange = 0xF28C38, kRed = 0xE2512F;
// The middle of the rim, not of the whole cup. The steam, the shadow, the saucer and the sun take
// their places from it too.
constexpr MVPoint kCup = {0.42, 0.17};

// Drawn once at a large size; the scene shows it six times, scaled down, so a change here reaches
// all of them.
MVSourceComposition& MakeBean(MVProject& project) {
    MVSourceComposition& bean = AddScene(project, "Зерно", kDuration, {1, 1});
    FillLinear(AddEllipse(bean, "Зерно", {}, 0.3, 0.42), {0x8A5235, 0x5A3120}, {0, 0}, {1, 1});
    AddLine(bean, "Бороздка", {}, Curve({{0.03, -0.41}, {-0.06, -0.18}, {0.06, 0.14}, {-0.03, 0.41}}), 0.045, 0x3A1D12);
    return bean;
}

void AddSun(MVSourceComposition& scene, MVPoint place) {
    auto& rays = AddNull(scene, "Лучи", place);
    // Rays stand 22.5 degrees apart, so 45 degrees moves each onto the place of the second next,
    // and the last frame matches the first.
    Animate(rays.GetTransform().GetRotation(), 0, 0).To(kDuration, 45, kEven);
    for (int i = 0; i < 16; ++i) {
        // The tip lies at 0, 0, the point that the ray turns around, so sixteen angles make a full
        // star.
        auto& ray = AddShape(scene, "Луч", {}, Polygon({{0, 0}, {-0.09, -1.1}, {0.09, -1.1}}));
        // The outer end takes the color of the background, which lets the ray melt into it.
        FillLinear(ray, {0xFFE3B8, 0xFFE3B8, kCream}, {0.5, 1}, {0.5, 0});
        ray.GetTransform().LinkParent(&rays.GetTransform());
        ray.GetTransform().GetRotation().constant = i * 22.5;
        FadeIn(ray, 1500);
    }
    auto& sun = AddEllipse(scene, "Солнце", place, 0.33, 0.33);
    FillLinear(sun, {0xFFC95C, kOrange}, {0.5, 0}, {0.5, 1});
    // Comes up from below the table, which is added later and covers it on the way.
    SlideIn(sun, {place.x, 0.9}, 1600);
}

// Around the middle of its rim.
void AddCup(MVSourceComposition& scene) {
    auto& cup = AddNull(scene, "Чашка", kCup);
    StartAt(cup, 500);
    Animate(cup.GetTransform().GetPosition(), 0, {kCup.x, -0.8}).To(550, kCup, kLeave).Stay(kDuration);
    // Keeps its shape until it lands at 550, is squashed wide and flat at 660, then springs back.
    // These times must follow the fall above.
    Animate(cup.GetTransform().GetScale(), 0, {1, 1})
        .To(550, {1, 1}, kEven)
        .To(660, {1.08, 0.86})
        .To(1100, {1, 1}, kSpring);
    // Every part hangs on the null object, so the fall and the squash move the cup as one. Places
    // are therefore counted from the middle of the rim, and the start is the same as that of the
    // cup.
    const auto part = [&](MVObjectShape& shape, uint32_t color) -> MVObjectShape& {
        Fill(shape, color);
        shape.GetTransform().LinkParent(&cup.GetTransform());
        StartAt(shape, 500);
        return shape;
    };
    part(AddLine(scene, "Ручка", {0.17, 0.07}, Curve({{0, -0.05}, {0.075, -0.045}, {0.08, 0.03}, {-0.02, 0.065}}),
                 0.026, 0xEAD2BA),
         0);
    // Begins and ends at 0.19 to either side, exactly the radius of the rim, which hides the open
    // top. The bottom is 0.215 lower, at 0.385 in the scene, where the saucer lies at 0.388.
    auto& body = part(AddShape(scene, "Стенка", {},
                               {{{-0.19, 0}, {-0.19, 0}, {-0.185, 0.13}},
                                {{-0.13, 0.215}, {-0.075, 0.215}, {-0.075, 0.215}},
                                {{0.075, 0.215}, {0.075, 0.215}, {0.13, 0.215}},
                                {{0.185, 0.13}, {0.19, 0}, {0.19, 0}}}),
                      0);
    FillLinear(body, {0xFFFFFF, 0xFFFBF4, 0xEBD6BF}, {0, 0.5}, {1, 0.5});
    part(AddEllipse(scene, "Край", {}, 0.19, 0.042), 0xFFFFFF);
    // A little smaller than the rim, so that a white edge is left around the coffee.
    part(AddEllipse(scene, "Кофе", {0, 0.003}, 0.174, 0.034), 0x6B3A22);
    const MVVertices heart = {{{0, 0.02}, {0, 0.028}, {-0.03, 0.012}},
                              {{-0.075, 0}, {-0.06, -0.014}, {-0.04, -0.026}},
                              {{-0.008, -0.02}, {0, -0.008}, {0.008, -0.02}},
                              {{0.04, -0.026}, {0.06, -0.014}, {0.075, 0}}};
    part(AddShape(scene, "Сердце", {0, 0.003}, heart), 0xF3D9B8);
}

void AddSteam(MVSourceComposition& scene) {
    for (int i = 0; i < 3; ++i) {
        const auto wisp = [&](double phase) {
            std::vector<MVPoint> points;
            // Six points one above another, pushed sideways by a sine. Adding `i` gives each wisp
            // a bend of its own.
            for (int j = 0; j < 6; ++j) points.push_back({0.02 * std::sin(j * 1.3 + phase + i), -0.045 * j});
            return Curve(points);
        };
        auto& steam = AddLine(scene, "Пар", {kCup.x + 0.07 * (i - 1), kCup.y - 0.01}, wisp(0), 0.018, 0xFFFFFF);
        StartAt(steam, 1700 + 200 * i);
        // A key every 600, up to 7200. The falling phase lets the waves climb, and six steps of a
        // third of pi make a whole turn, so the shape repeats every 3600. Each key has the same
        // number of points, so one can flow into the next.
        for (int step = 0; step <= 12; ++step) steam.GetVertexPath().SetKeyAtTime(wisp(-step * kPi / 3), step * 600);
        Blur(steam, 12);
        FadeIn(steam, 1200, 0.75);
    }
}

void AddWords(MVSourceComposition& scene) {
    const LFontDescription large = {.face = "Inter Display Black", .size = 25};
    int64_t start = 1300;
    for (const auto& [word, y] : {std::pair("Доброе", -0.2), std::pair("утро!", 0.02)}) {
        auto& line = AddText(scene, word, {-0.76, y}, large, kBrown);
        AlignLeft(line);
        // Adds before it is used: the lines start at 1550 and 1800.
        StartAt(line, start += 250);
        SlideIn(line, {-0.8, y}, 900);
        WipeIn(line, 700);
    }
    auto& offer = AddText(scene, "Кофе и круассан", {-0.76, 0.2}, {.face = "Inter Medium", .size = 7}, kBrown);
    AlignLeft(offer);
    StartAt(offer, 2300);
    FadeIn(offer, 600);
    auto& hours = AddText(scene, "каждый день до одиннадцати", {-0.76, 0.28}, {.face = "Inter", .size = 4.6}, 0x9A6A4E);
    AlignLeft(hours);
    StartAt(hours, 2500);
    FadeIn(hours, 600);

    // Carries the tilt and the pop for both the disc and the price, which sit at its middle.
    auto& tag = AddNull(scene, "Цена", {-0.14, 0.2});
    StartAt(tag, 2900);
    tag.GetTransform().GetRotation().constant = -8;
    PopIn(tag, 500);
    auto& disc = AddEllipse(scene, "Кружок", {}, 0.095, 0.095);
    Fill(disc, kRed);
    auto& price = AddText(scene, "290 ₽", {}, {.face = "Inter Display Black", .size = 7.5}, 0xFFFFFF);
    // A shape and a text have different types, and the list needs one, so both are cast to their
    // common base.
    for (MVObject* object : {static_cast<MVObject*>(&disc), static_cast<MVObject*>(&price)}) {
        object->GetTransform().LinkParent(&tag.GetTransform());
        StartAt(*object, 2900);
    }
}

}  // namespace

void MakeGoodMorning(MVProject& project) {
    MVSourceComposition& scene = AddScene(project, "Доброе утро", kDuration);
    MVSourceComposition& bean = MakeBean(project);
    scene.background = MVSourceComposition::Solid;
    scene.backgroundColor = Rgb(kCream);
    // Things are added from back to front: the sun has to come before the table, and the table
    // before the cup.
    AddSun(scene, {kCup.x, 0.02});

    auto& table = AddShape(scene, "Стол", {0, 0.45}, Polygon({{-0.9, -0.07}, {0.9, -0.07}, {0.9, 0.06}, {-0.9, 0.06}}));
    Fill(table, 0xD9703A);
    auto& shadow = AddEllipse(scene, "Тень", {kCup.x, 0.4}, 0.24, 0.02);
    Fill(shadow, 0x7A3414);
    Blur(shadow, 30);
    StartAt(shadow, 800);
    FadeIn(shadow, 300, 0.7);
    Fill(AddEllipse(scene, "Блюдце", {kCup.x, 0.388}, 0.2, 0.022), 0xF7E8D6);
    AddCup(scene);
    AddSteam(scene);

    int i = 0;
    for (const MVPoint place :
         {MVPoint{-0.83, -0.42}, {-0.35, -0.44}, {0.02, -0.36}, {-0.5, 0.42}, {0.8, 0.41}, {0.04, 0.42}}) {
        auto& shown = AddComposition(scene, bean);
        MVTransform& transform = shown.GetTransform();
        // Three sizes in turn: 0.07, 0.09 and 0.11.
        const double size = 0.07 + 0.02 * (i % 3);
        transform.GetPosition().constant = place;
        transform.GetScale().constant = {size, size};
        // The beans pop in one after another, from 1500 to 2100.
        StartAt(shown, 1500 + 120 * i);
        PopIn(shown, 500);
        // Neighbours turn in opposite directions: the first goes from 0 to -60, the second from 50
        // to 110.
        Animate(transform.GetRotation(), 0, 50 * i).To(kDuration, 50 * i + 60 * (i % 2 ? 1 : -1), kEven);
        ++i;
    }
    AddWords(scene);
    // By then everything has arrived, the price tag last, at about 3400, so the scene opens on the
    // complete poster.
    scene.currentTime = 5000;
    project.activeComposition = scene.Serial();
}

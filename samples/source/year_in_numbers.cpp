// Charts that draw themselves: what a library lent in a year.
#include "corelib/text/format.h"
#include "samples/source/scenes.h"
#include "samples/source/stage.h"

namespace {

constexpr int64_t kDuration = 9000;
constexpr uint32_t kGround = 0x14132B, kCard = 0x201E42, kWhite = 0xF5F3FF, kGrey = 0x9A97C4, kMint = 0x5EE6B5,
                   kViolet = 0x7C6CF2, kCoral = 0xFF7A6B;
constexpr char kFace[] = "Inter", kBoldFace[] = "Inter Extra Bold";

// `start` counts from the beginning of the scene, the fade from the start of the layer: with 1500
// the object is fully visible at 2000.
void Appear(MVObject& object, int64_t start) {
    StartAt(object, start);
    FadeIn(object, 500);
}

MVObjectText& AddLabel(MVSourceComposition& scene, const std::string& text, MVPoint place, double size, uint32_t color,
                       const char* face = kFace) {
    auto& label = AddText(scene, text, place, {.face = face, .size = size}, color);
    AlignLeft(label);
    return label;
}

// y runs down, so the card rises by 0.08 to its middle. The fade ends after 400 ms and the slide
// after 700, so the card still moves when it has finished fading in.
void AddCard(MVSourceComposition& scene, const char* name, MVPoint middle, double width, double height, int64_t start) {
    auto& card = AddShape(scene, name, middle, RoundedRectangle(width, height, 0.03));
    FillLinear(card, {0x29264F, kCard}, {0, 0}, {0.4, 1});
    StartAt(card, start);
    SlideIn(card, {middle.x, middle.y + 0.08}, 700);
    FadeIn(card, 400);
}

// 48200 becomes 48 200 with a space that doesn't break the line, and %03d keeps the zeros of 48
// 005. Only one group is split off, so this suits numbers below a million.
std::string Grouped(int number) {
    return number < 1000 ? FormatString("%d", number) : FormatString("%d\u00A0%03d", number / 1000, number % 1000);
}

// Fast at first, then slower and slower.
double Progress(double part) { return 1 - std::pow(1 - part, 3); }
constexpr int kSteps = 24;

// The keys are evenly spaced in time while the values follow Progress: halfway through 2200 ms the
// text shows 48200 * 0.875 = 42 175. In the last step `part` is exactly 1, so the count ends on
// `number` itself.
void CountUp(MVObjectText& text, int number, double milliseconds, const char* unit = "") {
    for (int step = 0; step <= kSteps; ++step) {
        const double part = static_cast<double>(step) / kSteps;
        MVString shown;
        shown.SetText(Grouped(static_cast<int>(std::lround(number * Progress(part)))) + unit);
        text.GetText().SetKeyAtTime(shown, part * milliseconds);
    }
}

void AddMonths(MVSourceComposition& scene, MVPoint corner, double width, double height) {
    constexpr std::string_view kMonths[] = {"Я", "Ф", "М", "А", "М", "И", "И", "А", "С", "О", "Н", "Д"};
    constexpr double kLent[] = {0.62, 0.58, 0.66, 0.6, 0.47, 0.4, 0.44, 0.52, 0.78, 0.86, 1, 0.9};
    const double step = width / 12;
    for (int i = 0; i < 12; ++i) {
        const MVPoint foot = {corner.x + step * (i + 0.5), corner.y};
        const double tall = height * kLent[i], wide = step * 0.62;
        // Moved up by half its height, the outline stands on its place. The scale works around
        // that place, so the bar grows upwards from the base line.
        const MVVertices outline = Moved(RoundedRectangle(wide, tall, wide * 0.3), {0, -tall / 2});
        auto& bar = AddShape(scene, "Месяц", foot, outline);
        const bool isBest = kLent[i] == 1;
        FillLinear(bar, {isBest ? kCoral : kViolet, isBest ? 0xFFB199u : 0x4C3FB0u}, {0.5, 0}, {0.5, 1});
        StartAt(bar, 1300 + 70 * i);
        Animate(bar.GetTransform().GetScale(), 0, {1, 0}).To(900, {1, 1}, kSpring);
        auto& letter = AddText(scene, std::string(kMonths[i]), {foot.x, foot.y + 0.035}, {.face = kFace, .size = 3.4},
                               isBest ? kCoral : kGrey);
        Appear(letter, 1300 + 70 * i);
    }
}

void AddRing(MVSourceComposition& scene, MVPoint middle, double radius, int percent) {
    auto& track = AddEllipse(scene, "Дорожка", middle, radius, radius);
    track.fillKind = MVObjectShape::None;
    track.GetStrokeWidth().constant = 0.035;
    track.GetStrokeColor().constant = Rgb(0x34316A);
    Appear(track, 1500);

    auto& ring = AddLine(scene, "Кольцо", middle, Arc(radius, 0, 1), 0.035, kMint);
    StartAt(ring, 1700);
    for (int step = 0; step <= kSteps; ++step) {
        const double part = static_cast<double>(step) / kSteps;
        // One percent is 3.6 degrees, so 64 ends at 1 + 230.4 = 231.4 degrees. The extra degree
        // gives the line a length at the first key, where Progress is 0.
        ring.GetVertexPath().SetKeyAtTime(Arc(radius, 0, 1 + 3.6 * percent * Progress(part)), 1800 * part);
    }
    auto& number = AddText(scene, Grouped(percent) + " %", middle, {.face = kBoldFace, .size = 7.5}, kWhite);
    Appear(number, 1700);
    CountUp(number, percent, 1800, " %");
}

void AddGenres(MVSourceComposition& scene, MVPoint corner, double width) {
    struct Genre {
        const char* name;
        int percent;
        uint32_t color;
    };
    int i = 0;
    for (const Genre& genre : {Genre{"Фантастика", 31, kMint}, {"Детективы", 24, kViolet}, {"Поэзия", 12, kCoral}}) {
        const double y = corner.y + 0.085 * i;
        // `i` is advanced here, after `y` has used it. The rows start at 2200, 2380 and 2560.
        const int64_t start = 2200 + 180 * i++;
        Appear(AddLabel(scene, genre.name, {corner.x, y}, 4.2, kWhite), start);
        auto& number = AddText(scene, Grouped(genre.percent) + " %", {corner.x + width, y},
                               {.face = kBoldFace, .size = 4.2}, genre.color);
        // With its anchor at the right edge of the text, the number ends at the right border of
        // the column however wide it is.
        number.GetTransform().GetAnchor().constant.x = number.GetBoundsAtTime(0).right;
        Appear(number, start);

        // 31 is the largest share in the list and gets the full width; 12 gets 0.46 * 12 / 31,
        // about 0.18. It has to change together with the list.
        const double length = width * genre.percent / 31;
        const MVVertices outline = Moved(RoundedRectangle(length, 0.014, 0.007), {length / 2, 0});
        auto& bar = AddShape(scene, genre.name, {corner.x, y + 0.036}, outline);
        Fill(bar, genre.color);
        StartAt(bar, start);
        Animate(bar.GetTransform().GetScale(), 0, {0, 1}).To(1100, {1, 1}, kArrive);
    }
}

}  // namespace

// New layers lie in front, so the order of the calls matters: the lights first, then each card
// before the text and charts on it.
void MakeYearInNumbers(MVProject& project) {
    MVSourceComposition& scene = AddScene(project, "Год в цифрах", kDuration);
    scene.background = MVSourceComposition::Solid;
    scene.backgroundColor = Rgb(kGround);

    // Slow lights behind the cards.
    for (const auto& [place, color] :
         {std::pair(MVPoint{-0.7, -0.4}, 0x4A3BD1u), std::pair(MVPoint{0.75, 0.4}, 0x147A66u)}) {
        auto& light = AddEllipse(scene, "Свет", place, 0.4, 0.35);
        Fill(light, color);
        Blur(light, 100);
        light.GetTransform().GetOpacity().constant = 0.55;
        Animate(light.GetTransform().GetPosition(), 0, place)
            .To(kDuration / 2, {place.x * 0.7, place.y * 0.8})
            .To(kDuration, {place.x * 0.8, place.y * 1.1});
    }

    // The left edge of the first card as well: -0.31 - 0.94 / 2 = -0.78.
    constexpr double kLeft = -0.78;
    auto& title = AddLabel(scene, "Год в цифрах", {kLeft, -0.36}, 13, kWhite, kBoldFace);
    SlideIn(title, {kLeft - 0.05, -0.36}, 900);
    WipeIn(title, 800);
    auto& library = AddLabel(scene, "Городская библиотека имени Чехова", {kLeft, -0.265}, 4.6, kGrey);
    Appear(library, 500);

    AddCard(scene, "Книги", {-0.31, 0.125}, 0.94, 0.59, 700);
    auto& books = AddLabel(scene, "48\u00A0200", {kLeft + 0.05, -0.085}, 14, kWhite, kBoldFace);
    Appear(books, 1000);
    CountUp(books, 48'200, 2200);
    Appear(AddLabel(scene, "книг ушли домой вместе с читателями", {kLeft + 0.05, -0.005}, 4.2, kGrey), 1200);
    AddMonths(scene, {kLeft + 0.04, 0.34}, 0.86, 0.27);

    AddCard(scene, "Читатели", {0.5, -0.1975}, 0.56, 0.395, 900);
    AddRing(scene, {0.395, -0.1975}, 0.107, 64);
    Appear(AddLabel(scene, "читателей\nмоложе\n35 лет", {0.56, -0.1975}, 4.8, kWhite), 1900);

    AddCard(scene, "Жанры", {0.5, 0.24}, 0.56, 0.36, 1100);
    AddGenres(scene, {0.27, 0.143}, 0.46);

    // By now every entrance is over, the last being the bar that starts at 2560 and takes 1100, so
    // the current frame shows the finished charts.
    scene.currentTime = 6000;
    project.activeComposition = scene.Serial();
}

// A floor of tiles that turn to a beat: few small compositions, shown many times, each at a speed and a moment of its
// own.
#include "samples/source/music.h"
#include "samples/source/scenes.h"
#include "samples/source/stage.h"

namespace {

constexpr int64_t kBeat = 2000, kDuration = 4 * kBeat;
// A tile at double speed uses up 16000 of its time in a scene of 8000; two more beats leave room
// for its shifted start.
constexpr int64_t kTileDuration = 2 * kDuration + 2 * kBeat;  // for those that are played twice as fast, or later
constexpr int kColumns = 9, kRows = 5;
constexpr double kSeam = 0.004;  // tiles overlap by it, or the ground shines through between them
constexpr double kTile = 1.0 / kRows;

constexpr uint32_t kCream = 0xF6ECD9, kInk = 0x1F2140, kRed = 0xE8523A, kYellow = 0xF6B93B, kTeal = 0x1F9E8F,
                   kSky = 0x8CC7D6, kPink = 0xF4A9A0;

// A quarter with each beat.
void TurnToBeat(MVObject& object) {
    Animate turn(object.GetTransform().GetRotation(), 0, 0);
    // Ten turns, each 900 long and then still until the next beat. The angles go on growing, so it
    // never swings back: the fourth turn runs from 270 to 360 between 6000 and 6900. Four beats
    // make a full circle, so a tile at normal speed ends the scene as it began.
    for (int beat = 0; beat * kBeat < kTileDuration; ++beat) {
        turn.To(static_cast<double>(beat * kBeat) + 900, (beat + 1) * 90, {0.7, 0, 0.2, 1});
        turn.Stay(static_cast<double>((beat + 1) * kBeat));
    }
}

// The corner of a circle as large as the tile.
MVVertices QuarterDisc(double radius) {
    MVVertices outline = Moved(Arc(radius, 90, 180), {-0.5, -0.5});
    // The outer handles are drawn in to their points, so that the two sides that run to the corner
    // are straight.
    outline.front().before = outline.front().point;
    outline.back().after = outline.back().point;
    // The corner comes last; AddLeaf relies on that when it takes it off.
    outline.push_back({{-0.5, -0.5}, {-0.5, -0.5}, {-0.5, -0.5}});
    return outline;
}

MVSourceComposition& AddTile(MVProject& project, const char* name, uint32_t ground) {
    MVSourceComposition& tile = AddScene(project, name, kTileDuration, {1, 1});
    // Slightly larger than the tile, so that its edges don't show.
    Fill(AddShape(tile, "Фон", {}, RoundedRectangle(1.01, 1.01, 0)), ground);
    return tile;
}

MVSourceComposition& AddFan(MVProject& project, uint32_t ground, std::initializer_list<uint32_t> colors) {
    MVSourceComposition& tile = AddTile(project, "Веер", ground);
    double radius = 1;
    for (const uint32_t color : colors) {
        auto& disc = AddShape(tile, "Четверть", {}, QuarterDisc(radius));
        Fill(disc, color);
        TurnToBeat(disc);
        // Spreads the radii evenly and stops short of zero: three colors give 1, 0.75 and 0.5.
        // Each disc is smaller than the one before, which stays visible as a ring around it.
        radius -= 1.0 / static_cast<double>(colors.size() + 1);
    }
    return tile;
}

MVSourceComposition& AddLeaf(MVProject& project, uint32_t ground, uint32_t color) {
    MVSourceComposition& tile = AddTile(project, "Лист", ground);
    MVVertices outline = QuarterDisc(1);
    // Without the corner only the arc is left, from one corner of the tile to the opposite one.
    outline.pop_back();
    MVVertices other = outline;
    // Half a turn around the middle of the tile. It puts each end of the arc on the other, so the
    // copy begins where the arc stops, and its first vertex is left out below.
    for (MVPathVertex& vertex : other) vertex = vertex * -1;
    outline.insert(outline.end(), other.begin() + 1, other.end());
    auto& leaf = AddShape(tile, "Лист", {}, outline);
    Fill(leaf, color);
    TurnToBeat(leaf);
    return tile;
}

MVSourceComposition& AddEye(MVProject& project, uint32_t ground, uint32_t white, uint32_t iris) {
    MVSourceComposition& tile = AddTile(project, "Глаз", ground);
    Fill(AddEllipse(tile, "Белок", {}, 0.5, 0.5), white);
    auto& pupil = AddEllipse(tile, "Зрачок", {}, 0.25, 0.25);
    Fill(pupil, iris);
    MVTransform& transform = pupil.GetTransform();
    // The pupil turns around a point 0.22 away from its middle, and so it circles in the eye
    // instead of spinning in place. With its radius of 0.25 it reaches 0.47, still inside the
    // white of 0.5.
    transform.GetAnchor().constant = {0, 0.22};
    TurnToBeat(pupil);
    return tile;
}

// The halves are whole numbers, so column 4 of row 2 lies exactly at the middle of the scene and
// column 0 at -0.8. Both counts need to be odd for that.
MVPoint PlaceOf(int column, int row) { return {(column - kColumns / 2) * kTile, (row - kRows / 2) * kTile}; }

void AddFloor(MVSourceComposition& scene, std::span<MVSourceComposition* const> tiles) {
    constexpr int kWord = -1;
    // Numbers are places in `tiles`, in the order MakeDance lists them. The five gaps in the
    // middle row are where AddWord puts its letters.
    constexpr int kPattern[kRows][kColumns] = {
        {0, 3, 1, 4, 2, 5, 0, 1, 3}, {4, 2, 5, 0, 3, 1, 4, 5, 2}, {1, 5, kWord, kWord, kWord, kWord, kWord, 3, 0},
        {3, 0, 4, 2, 5, 3, 1, 2, 4}, {5, 1, 3, 0, 4, 2, 5, 0, 1},
    };
    for (int row = 0; row < kRows; ++row) {
        for (int column = 0; column < kColumns; ++column) {
            if (kPattern[row][column] == kWord) continue;
            auto& tile = AddComposition(scene, *tiles[static_cast<size_t>(kPattern[row][column])]);
            tile.GetTransform().GetPosition().constant = PlaceOf(column, row);
            tile.GetTransform().GetScale().constant = {kTile + kSeam, kTile + kSeam};
            // Row plus column runs from 0 to 12: 1, 4, 7 and 10 get -1, while 3 and 10 get 2. On a
            // sum of 10 both calls are made, in this order.
            if ((row + column) % 3 == 1) tile.ChangeSpeed(-1);
            if ((row + column) % 7 == 3) tile.ChangeSpeed(2);
            // The beat runs from the middle to the edges.
            const int64_t later = 90 * (std::abs(row - kRows / 2) + std::abs(column - kColumns / 2));
            // Each tile begins almost a beat before the scene, so that the delay leaves no hole at
            // the start: in a corner `later` is 540, the origin is -1460 and the in point 1460,
            // which brings the first visible moment back to 0. As the turns repeat with each beat,
            // the early start only shifts their phase.
            tile.origin = later - kBeat;
            tile.inPoint = -tile.origin;
            tile.duration = kDuration;
        }
    }
}

void AddWord(MVSourceComposition& scene) {
    struct Letter {
        const char* text;
        uint32_t color;
    };
    // The first gap in the middle row of kPattern. Five letters fill columns 2 to 6, so a longer
    // word needs a wider gap.
    int column = 2;
    double later = 0;
    for (const Letter& letter :
         {Letter{"Т", 0xE8523A}, {"А", 0xE59A13}, {"Н", 0x1F9E8F}, {"Е", 0x2F6FB5}, {"Ц", 0xC43D6B}}) {
        const MVPoint place = PlaceOf(column++, kRows / 2);
        Fill(AddShape(scene, "Плитка", place, RoundedRectangle(kTile + kSeam, kTile + kSeam, 0)), kCream);
        auto& text = AddText(scene, letter.text, place, {.face = "Inter Black", .size = 20}, kInk);
        Animate jump(text.GetTransform().GetScale(), 0, {1, 1});
        Animate color(text.GetFillColor(), 0, Rgb(kInk));
        for (int64_t beat = 0; beat < kDuration; beat += kBeat) {
            const double start = static_cast<double>(beat) + later;
            // Each letter follows the one before by 120, so the word ripples. The last key of the
            // last letter is at 6000 + 480 + 1300 = 7780, still within the scene, and each beat's
            // keys end before those of the next begin.
            jump.Stay(start + 150).To(start + 350, {1.25, 0.75}).To(start + 900, {1, 1}, kSpring);
            color.Stay(start + 150).To(start + 250, Rgb(letter.color)).To(start + 1300, Rgb(kInk), kLeave);
        }
        later += 120;
    }
}

}  // namespace

void MakeDance(MVProject& project, const std::string& music) {
    MVSourceComposition& scene = AddScene(project, "Танец", kDuration);
    scene.background = MVSourceComposition::Solid;
    scene.backgroundColor = Rgb(kInk);
    // The order is what kPattern counts by: moving an entry changes the floor.
    MVSourceComposition* const tiles[] = {
        &AddFan(project, kCream, {kRed, kYellow, kInk}),
        &AddLeaf(project, kTeal, kCream),
        &AddEye(project, kYellow, kCream, kInk),
        &AddFan(project, kInk, {kSky}),
        &AddLeaf(project, kPink, kRed),
        &AddFan(project, kSky, {kInk, kCream}),
    };
    AddFloor(scene, tiles);
    AddWord(scene);
    // Widened before multiplying, so that the number of samples can't overflow an int.
    const MVAudioSource sound(music, kMusicRate, 2, int64_t{kMusicRate} * kMusicSeconds);
    scene.AppendChild(std::make_unique<MVObjectSound>(sound)).SetName("Музыка");  // below all pictures
    scene.currentTime = 500;
    project.activeComposition = scene.Serial();
}

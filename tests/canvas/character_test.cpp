// The character wizard: the outlines of its figures, and the objects that it makes from them.
#include <map>

#include "canvas/character/character_drawings.h"
#include "canvas/character/character_layout.h"
#include "canvas/character/character_objects.h"
#include "canvas/character/character_view.h"
#include "canvas/character/character_wizard.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "paint/image_painter.h"
#include "tests/dialogs/dialogs_test.h"
#include "tests/editor/editor_test.h"

using testing::ElementsAre;

namespace {

constexpr LCharacterBody kBodies[] = {LCharacterBody::Man, LCharacterBody::Woman, LCharacterBody::Robot,
                                      LCharacterBody::Croupier};

// The positions of a slider's two ends.
struct Slider {
    LProportion proportion;
    // How many slider steps make up a change of 1 in the proportion. The ends lie 50 steps from
    // the middle, so 300 gives a range from 0.83 to 1.17 and 70 one from 0.29 to 1.71.
    double steps;
};
constexpr Slider kSliders[] = {
    {LProportion::HeadSize, 300},     {LProportion::MouthSize, 75},     {LProportion::MouthPosition, 400},
    {LProportion::NoseSize, 70},      {LProportion::NosePosition, 200}, {LProportion::EyeSize, 100},
    {LProportion::EyePosition, 150},  {LProportion::EyeSpacing, 200},   {LProportion::BrowSize, 100},
    {LProportion::BrowPosition, 200}, {LProportion::BrowSpacing, 150},  {LProportion::BodyFullness, 300},
    {LProportion::BodyHeight, 800},   {LProportion::ArmsFullness, 300}, {LProportion::ArmsLength, 350},
    {LProportion::LegsFullness, 300}, {LProportion::LegsLength, 650},
};

// Returns the unchanged figure and two more for each slider, 1 + 2 * 17 = 35 in all. One slider is
// moved at a time, so combinations of extreme values aren't covered.
std::vector<LCharacter> ListVariants(LCharacterBody body) {
    std::vector<LCharacter> variants = {LCharacter(body)};
    for (const Slider& slider : kSliders) {
        for (const int end : {-50, 50}) variants.emplace_back(body).Set(slider.proportion, 1 + end / slider.steps);
    }
    return variants;
}

// Joins the outline's points with straight lines and closes it, so that it can be asked whether a
// point lies inside.
LPathBuilder MakePath(const LPlacedPart& part) {
    LPathBuilder path;
    path.AddPolyline(part.outline);
    path.Close();
    return path;
}

class CharacterObjects : public EditorSessionTest {
protected:
    // Returns the first object of that name in the current composition. If there is none, the test
    // is marked as failed but goes on with object 0, because a reference has to be returned.
    MVObject& Find(const std::string& name) {
        for (MVObject& each : Composition().Objects()) {
            if (each.GetName() == name) return each;
        }
        ADD_FAILURE() << name;
        return Object(0);
    }
    // Climbs from parent to parent and joins the names with slashes, the outermost first. An
    // object without a parent yields its bare name.
    std::string PathOf(const MVObject& object) {
        const MVObject* const parent = Composition().FindParentObject(object);
        return parent ? PathOf(*parent) + "/" + object.GetName() : object.GetName();
    }
};

// Runs the wizard by its command, while the script acts as the user in the modal window. The
// session starts without a composition, so a test can tell whether the wizard has added anything.
class CharacterWizard : public DialogsTest {
protected:
    void Run(const std::function<void(platform::Driver&)>& script) {
        Drive([&] { ListCharacterCommands(owner).front().run(session, 0); }, script);
    }
    MVEditorSession session;
};

}  // namespace

TEST(CharacterColors, FollowOneAnother) {
    using enum LCharacterColor;
    constexpr LGuiColor kOrange{255, 128, 0};
    LCharacter man(LCharacterBody::Man), woman(LCharacterBody::Woman);
    // Read before any colour is set, to compare with later.
    const LGuiColor blond = woman.GetColor(BackHair);
    for (LCharacter* const character : {&man, &woman}) {
        for (const LCharacterColor color : {Shirt, Hair}) character->SetColor(color, kOrange);
        // The shade follows the shirt at half of each component, rounded down: 255, 128, 0 becomes
        // 127, 64, 0.
        EXPECT_EQ(character->GetColor(ShirtShade), (LGuiColor{127, 64, 0}));
    }
    // The man's back hair takes the colour of his hair, whereas the woman's keeps its own.
    EXPECT_EQ(man.GetColor(BackHair), kOrange);
    EXPECT_EQ(woman.GetColor(BackHair), blond);
}

// Where one part rotates inside another, both must cover the joint. Otherwise a gap would open.
TEST(CharacterLayout, JointsLieInBothParts) {
    using enum LCharacterPart;
    for (const LCharacterBody body : kBodies) {
        for (const LCharacter& character : ListVariants(body)) {
            std::map<LCharacterPart, LPlacedPart> parts;
            for (const LPlacedPart& part : LayOutCharacter(character)) parts.emplace(part.part, part);
            for (const LCharacterPart part : {LeftArm, LeftElbow, LeftPalm, RightArm, RightElbow, RightPalm, LeftThigh,
                                              LeftShin, RightThigh, RightShin}) {
                const auto found = parts.find(part);
                // Not every body has all these parts, so one that wasn't laid out is skipped.
                if (found == parts.end()) continue;
                const LPlacedPart& placed = found->second;
                const std::string where = std::string(character.GetName()) + ", " + GetPartInfo(part).name;
                EXPECT_TRUE(MakePath(placed).HitTestFill(placed.joint)) << where;
                // A part that hangs on no other has just its own outline to cover the joint.
                if (placed.carrier) {
                    EXPECT_TRUE(MakePath(parts.at(*placed.carrier)).HitTestFill(placed.joint)) << where;
                }
            }
        }
    }
}

TEST(CharacterLayout, NothingShowsBesideWhatCarriesIt) {
    using enum LCharacterPart;
    for (const LCharacterBody body : kBodies) {
        for (const LCharacter& character : ListVariants(body)) {
            std::map<LCharacterPart, LPathBuilder> paths;
            const std::vector<LPlacedPart> parts = LayOutCharacter(character);
            for (const LPlacedPart& part : parts) paths.emplace(part.part, MakePath(part));
            // Checks every third point of a part's outline against the shape around it. Since y
            // grows downwards, points above the line given by below are left out.
            const auto expectInside = [&](const LPlacedPart& part, LCharacterPart around, double below = 0) {
                for (size_t i = 0; i < part.outline.size(); i += 3) {
                    const platform::Point point = part.outline[i];
                    if (point.y < below) continue;
                    EXPECT_TRUE(paths.at(around).HitTestFill(point))
                        << character.GetName() << ", " << GetPartInfo(part.part).name << ": " << point.x << ", "
                        << point.y;
                }
            };
            for (const LPlacedPart& part : parts) {
                // The hair on top and the robot's ears may stick out of the face that carries
                // them, so they are exempt.
                const bool isBeside = part.part == HairTop || (part.part == EarTop && body == LCharacterBody::Robot);
                if (part.carrier == Face && !isBeside) expectInside(part, Face);
                // The body may show in the top 70 units of the shirt. If the shirt starts at y =
                // 100, points are checked from y = 170 on. Figures without a shirt are skipped.
                if (part.part == UpperBody && paths.contains(Shirt))
                    expectInside(part, Shirt, paths.at(Shirt).GetBounds().top + 70);
            }
        }
    }
}

TEST_F(CharacterObjects, StandAsInThePreview) {
    for (const LCharacterBody body : kBodies) {
        LCharacter character(body);
        // Proportions other than 1 make sure that the objects are built from the changed figure
        // and not from the plain drawings.
        character.Set(LProportion::BodyFullness, 1.1);
        character.Set(LProportion::LegsLength, 0.93);
        const size_t before = Composition().ListObjects().size();
        AddCharacter(session, character);

        const std::vector<LPlacedPart> parts = LayOutCharacter(character);
        const std::vector<MVObject*> objects =
            Composition().ListObjects();  // from front to back; the figure itself is the last one
        ASSERT_EQ(objects.size(), before + parts.size() + 1);
        double scale = 0;
        for (size_t i = 0; i < parts.size(); ++i) {
            // The layout runs from back to front, but the object list from front to back. Part 0
            // is therefore found at index parts.size(), and the last part at index 1.
            const MVObjectShape& shape = *As<MVObjectShape>(objects[parts.size() - i]);
            EXPECT_EQ(shape.GetName(), GetPartInfo(parts[i].part).name);
            const platform::Bounds drawn = MakePath(parts[i]).GetBounds();
            const MVRectangle bounds = shape.GetBoundsAtTime(0);
            const MVPoint from = shape.LocalToWorld({bounds.left, bounds.top}, 0);
            const MVPoint to = shape.LocalToWorld({bounds.right, bounds.bottom}, 0);
            // The scale is taken from the first part, and all others are then measured with it. A
            // part that was scaled differently would fail the checks below.
            if (scale == 0) scale = (to.x - from.x) / drawn.width();
            EXPECT_NEAR(from.x, drawn.left * scale, 1e-6) << shape.GetName();
            // The drawing's x = 0 comes to the middle of the composition, and so does half the
            // height of the ground, which centres the figure vertically.
            EXPECT_NEAR(from.y, (drawn.top - kCharacterGround / 2) * scale, 1e-6) << shape.GetName();
            EXPECT_NEAR(to.y, (drawn.bottom - kCharacterGround / 2) * scale, 1e-6) << shape.GetName();
        }
        // One step takes back the whole figure. It also has to go before the next body is added,
        // because a second figure would get a composition of its own.
        session.Undo();
        EXPECT_EQ(Composition().ListObjects().size(), before);
    }
}

TEST_F(CharacterObjects, HangTogether) {
    // The name equals that of one of the figure's parts. The parts must still hang on their own
    // head and not on this object.
    Object(0).SetName("Голова");  // renamed by the user
    AddCharacter(session, LCharacter());
    // The two objects that were there before stay unselected.
    EXPECT_EQ(Composition().GetSelectedObjects().size(), Composition().ListObjects().size() - 2) << "the whole figure";
    EXPECT_EQ(PathOf(*Composition().ListObjects().back()), "правый");
    EXPECT_EQ(PathOf(*Composition().ListObjects().end()[-2]), "Голова");
    EXPECT_EQ(PathOf(Find("Палец левой руки")),
              "Мужчина/Верхняя часть тела/Левое плечо/Левая рука/Левый локоть/Левая ладонь/Палец левой руки");
    EXPECT_EQ(PathOf(Find("Левый шнурок_1")),
              "Мужчина/Нижняя часть тела/Левое бедро/Левая голень/Левый ботинок/Левый шнурок_1");
    EXPECT_EQ(PathOf(Find("Волосы слева")), "Мужчина/Верхняя часть тела/Голова/Лицо/Волосы на макушке/Волосы слева");

    // When the arm is raised, the hand moves to the other side of the shoulder, at the same distance.
    MVObject &shoulder = Find("Левое плечо"), &finger = Find("Палец левой руки"), &other = Find("Правая ладонь");
    // The place of an object's own origin in the composition. For a limb, that is the joint around
    // which it turns.
    const auto at = [](const MVObject& object) { return object.LocalToWorld({}, 0); };
    const MVPoint joint = at(shoulder), before = at(finger) - joint, still = at(other);
    // Half a turn reverses the distance from the joint in both directions, so a hand at (dx, dy)
    // from the shoulder moves to (-dx, -dy). The places above had to be read before this.
    shoulder.GetTransform().GetRotation().constant += 180;
    EXPECT_NEAR((at(finger) - joint).x, -before.x, 1e-6);
    EXPECT_NEAR((at(finger) - joint).y, -before.y, 1e-6);
    EXPECT_EQ(at(shoulder), joint);
    EXPECT_EQ(at(other), still);

    MVObject& arm = Find("Левая рука");
    // Goes into the editing of vertices and out again without changing any, since leaving it could
    // move the anchor away from the joint.
    Composition().SelectObject(arm, MVSelectionMode::Vertices);
    Composition().ClearSelection();
    EXPECT_EQ(arm.GetTransform().GetAnchor().constant, MVPoint()) << "it turns around the shoulder after an edit, too";
}

// The first figure joins the composition that is already there, and the second opens a new one,
// which becomes current. It holds one object for each drawing and one for the figure itself.
// Undoing both steps leads back to the first composition with its two objects.
TEST_F(CharacterObjects, SecondFigureGetsItsOwnComposition) {
    AddCharacter(session, LCharacter());
    AddCharacter(session, LCharacter(LCharacterBody::Woman));
    ASSERT_EQ(session.GetProject().compositions.size(), 2U);
    EXPECT_EQ(Composition().ListObjects().size(), GetCharacterDrawings(LCharacterBody::Woman).size() + 1);
    EXPECT_THAT(UndoAll(), ElementsAre("Добавить персонажа", "Добавить персонажа"));
    EXPECT_EQ(Names(), "левый, правый");
}

TEST_F(CharacterWizard, LeadsToTheFigure) {
    Run([&](platform::Driver& user) {
        user.key("Right");   // chooses the woman
        user.key("Return");  // goes through the pages for face, body and colours
        user.key("Return");
        user.key("Return");
        // Three Returns lead to the last page. Until that is confirmed as well, nothing may have
        // been added to the session.
        EXPECT_EQ(session.GetComposition(), nullptr);
        user.key("Return");
    });
    EXPECT_EQ(session.GetComposition()->ListObjects().size(), GetCharacterDrawings(LCharacterBody::Woman).size() + 1);
    EXPECT_EQ(session.GetSelectedObjects().front()->GetName(), "Женщина");
}

TEST_F(CharacterWizard, OpensAsHighAsItWas) {
    // Opens the wizard, makes its window higher by the given amount, and cancels. The result is
    // the height at closing, so run(0) tells how high the window opened, and cancelling must keep
    // the height, too.
    const auto run = [&](double higher) {
        double height = 0;
        Run([&](platform::Driver& user) {
            user.onMain([&] {
                platform::Window& window = *platform::modalWindow();
                platform::Rect frame = window.frame();
                frame.h += higher;
                window.setFrame(frame);
                height = frame.h;
            });
            user.key("Escape");
        });
        return height;
    };
    const double height = run(50);
    EXPECT_EQ(run(0), height);
}

// Cancels on the second page, when a body has already been chosen.
TEST_F(CharacterWizard, CancelChangesNothing) {
    Run([&](platform::Driver& user) {
        user.key("Return");
        user.key("Escape");
    });
    EXPECT_EQ(session.GetComposition(), nullptr);
}

// GALLERY=folder canvas_tests --gtest_filter='*Gallery*' saves pictures of every page, and of every figure with each
// slider at both ends.
TEST_F(CharacterWizard, Gallery) {
    Run([&](platform::Driver& user) {
        for (const char* const page : {"choice", "face", "body", "style"}) {
            user.grab({}, GalleryPath(std::string("character_") + page));
            // Return on the last page would finish the wizard and add a figure, so that page is
            // left with Escape.
            if (page != std::string("style")) user.key("Return");
        }
        user.key("Escape");
    });

    // Has to come before SaveImageFile, which needs a codec to write the pictures.
    RegisterImageCodecs();
    constexpr int kWidth = 160, kHeight = 345, kColumns = 12;
    for (const LCharacterBody body : kBodies) {
        const std::vector<LCharacter> variants = ListVariants(body);
        // Rounds up, so that a last row that isn't full gets its space: 35 variants in 12 columns
        // give (35 + 11) / 12 = 3 rows.
        const int rows = (static_cast<int>(variants.size()) + kColumns - 1) / kColumns;
        LImageBuffer sheet(PixelBGRA32, kWidth * kColumns, kHeight * rows);
        LImagePainter painter(sheet);
        painter->Clear({200, 200, 200});
        for (int i = 0; i < static_cast<int>(variants.size()); ++i) {
            // Fills the sheet row by row. Variant 13, for example, goes to column 1 of row 1, at x
            // = 160 and y = 345.
            PaintCharacter(painter.Context(), variants[static_cast<size_t>(i)], LCharacterClip::Figure,
                           {1.0 * kWidth * (i % kColumns), 1.0 * kHeight * (i / kColumns), kWidth, kHeight});
        }
        // Finishes the drawing before the sheet's pixels are read for the file.
        painter.Flush();
        EXPECT_TRUE(SaveImageFile(sheet, GalleryPath("figure_" + std::to_string(static_cast<int>(body)))));
    }
}

/*
 * Runs the fill dialog on values, and then on a shape in an editing session, and checks that
 * nothing but what the user touched is changed. For values, Edit plays a script and adds the
 * closing Return itself, so a script must end with the fill dialog in front. For the shape,
 * AskForShapeFill is given a serial and reports the parameters it writes through a callback, while
 * the undo list shows how many steps were made. At turns a control of the editor into a target for
 * clicks and drags.
 */
#include "corelib/settings/variants.h"
#include "editor_dialogs/fill/fill_dialog.h"
#include "editor_dialogs/fill/fill_editor.h"
#include "editor_dialogs/fill/shape_fill.h"
#include "model/shape_object.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using platform::Point;

namespace {

// The dialog's controls are numbered from here, so a control's tag is this number plus its value
// in MVFillEditor::Control.
constexpr int kFirst = 100;

class FillTest : public DialogsTest {
protected:
    // Every test starts with the choice of no fill on offer. The variant is a stored setting, so
    // it must be set before a dialog is opened.
    FillTest() { OfferNone(true); }
    static void OfferNone(bool offers) {
        SetSplitVariant("MORVANENofillradiobtnv2on", "MORVANENofillradiobtnv2off", offers);
    }

    std::optional<MVFill> Edit(const MVFill& fill, const std::function<void(Driver&)>& script) {
        std::optional<MVFill> result;
        Drive([&] { result = RunFillDialog(&owner, fill); },
              [&](Driver& user) {
                  script(user);
                  user.key("Return");
              });
        return result;
    }
};

// Places are measured within the control. The overload below leaves the place out, for controls
// where it doesn't matter.
platform::Target At(MVFillEditor::Control control, double x, double y) {
    return {.tag = kFirst + control, .at = Point{x, y}};
}
platform::Target At(MVFillEditor::Control control) { return {.tag = kFirst + control}; }

// Values that the controls can't show exactly.
const MVFill kOdd{.kind = MVFill::Gradient,
                  .color = {1.0 / 3, 0.7, 1.25},
                  .gradient = {.stops = {{{0.123, 0.456, 0.789}, 0.9F}, {{0, 0, 0}, 0.1F}, {{1, 1, 1}, 0.1F}},
                               .fromX = 0.123F,
                               .fromY = -0.5F,
                               .toX = 1.7F,
                               .toY = 1.0F / 3,
                               .type = 2}};

}  // namespace

TEST_F(FillTest, ComesBackUntouched) {
    // A fill of kind None must also survive when the dialog doesn't offer that choice.
    for (const bool offersNone : {false, true}) {
        OfferNone(offersNone);
        for (const int32_t kind : {MVFill::Solid, MVFill::Gradient, MVFill::None}) {
            MVFill fill = kOdd;
            fill.kind = kind;
            EXPECT_EQ(Edit(fill, [](Driver&) {}), fill) << kind;
            // A gradient without stops must come back empty and not be filled up with default
            // ones.
            fill.gradient.stops.clear();
            EXPECT_EQ(Edit(fill, [](Driver&) {}), fill);
        }
    }
}

TEST_F(FillTest, KindsAndTypes) {
    // Choosing another kind changes the kind alone. The colour and the gradient stay in the fill,
    // so going back to them loses nothing.
    MVFill expected = kOdd;
    expected.kind = MVFill::None;
    EXPECT_EQ(Edit(kOdd, [](Driver& user) { user.click(At(MVFillEditor::kNone)); }), expected);
    expected.kind = MVFill::Solid;
    EXPECT_EQ(Edit(kOdd, [](Driver& user) { user.click(At(MVFillEditor::kSolid)); }), expected);
    expected = kOdd;
    // One step up from type 2 ends at type 0. The start moves from (0.123, -0.5) to the middle of
    // the left edge, (0, 0.5), while the end stays at (1.7, 1/3).
    expected.gradient.type = 0;
    expected.gradient.fromX = 0;
    expected.gradient.fromY = 0.5F;
    const auto chooseLinear = [](Driver& user) {
        user.click(At(MVFillEditor::kType));
        user.key("Up");
        user.key("Return");
    };
    EXPECT_EQ(Edit(kOdd, chooseLinear), expected) << "the end and the colours stay";
}

TEST_F(FillTest, StopsAndDirection) {
    const MVFill plain{.kind = MVFill::Gradient};
    const std::optional<MVFill> edited = Edit(plain, [](Driver& user) {
        // The square runs from 6 to 136, so 130 units stand for a share of 1. The end mark is
        // picked up at y 71, which is (71 - 6) / 130 = 0.5, and dropped at x 0, y 1.
        user.drag(At(MVFillEditor::kDirection, 136, 71), At(MVFillEditor::kDirection, 6, 136));
        // The new stop becomes the selected one, so the swatch clicked next belongs to it. It lies
        // between the two default stops and therefore has index 1 below.
        user.click(At(MVFillEditor::kStops, 10, 73));  // adds a third stop
        user.click(At(MVFillEditor::kStopSwatch));
        user.click({.tag = 6});  // the hex field of the colour panel
        user.key("Ctrl+A");
        user.type("FF8000");
        // This closes the colour panel. The Return that Edit adds is then left for the fill
        // dialog.
        user.click({.tag = 1});
    });
    ASSERT_TRUE(edited);
    EXPECT_EQ(edited->gradient.toX, 0);
    EXPECT_EQ(edited->gradient.toY, 1);
    ASSERT_EQ(edited->gradient.stops.size(), 3U);
    EXPECT_EQ(edited->gradient.stops[1].color.ToGuiColor(), (LGuiColor{255, 128, 0}));
    // The place of a click is only as fine as the bar's units, so the middle is met nearly and not
    // exactly.
    EXPECT_NEAR(edited->gradient.stops[1].position, 0.5, 0.01);

    const std::optional<MVFill> single = Edit(plain, [](Driver& user) {
        user.click(At(MVFillEditor::kRemoveStop));
        user.click(At(MVFillEditor::kRemoveStop));  // the last stop can't be removed
    });
    EXPECT_EQ(single->gradient.stops.size(), 1U);
}

TEST_F(FillTest, OfAShapeIsOneStep) {
    MVEditorSession session;
    session.CreateProject();
    auto& shape =
        static_cast<MVObjectShape&>(session.GetComposition()->AppendChild(std::make_unique<MVObjectShape>("фигура")));
    shape.GetFillColor().SetKeyAtTime({1, 0, 0}, 0);
    const MVSerial serial = shape.Serial();  // the shape itself is replaced by undo
    // Returns how many parameters the dialog reported as written, which is not the number of undo
    // steps: a changed kind makes a step but writes no parameter.
    const auto choose = [&](MVFillEditor::Control kind) {
        std::vector<const MVModelNode*> written;
        Drive(
            [&] {
                AskForShapeFill(session, serial, &owner, "Изменить цвет",
                                [&](MVEdit&, const MVAnimationBase& parameter, const MVModelNode&) {
                                    written.push_back(&parameter);
                                });
            },
            [&](Driver& user) {
                user.click(At(kind));
                // Taking a stop away makes the gradient differ from the stored one, so more than
                // the kind has changed.
                if (kind == MVFillEditor::kGradient) user.click(At(MVFillEditor::kRemoveStop));
                user.key("Return");
            });
        return written.size();
    };
    EXPECT_EQ(choose(MVFillEditor::kSolid), 0U) << "nothing has changed";
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());
    EXPECT_EQ(choose(MVFillEditor::kNone), 0U) << "only the kind";
    EXPECT_EQ(shape.fillKind, MVObjectShape::None);
    EXPECT_EQ(session.GetComposition()->GetEditedProperty(), &shape.GetFillColor());
    EXPECT_EQ(choose(MVFillEditor::kGradient), 0U) << "the former gradient wasn't seen";
    EXPECT_EQ(shape.GetGradient().constant.stops.size(), 1U);
    // Two steps are taken back, one for None and one for the gradient. Choosing Solid, which the
    // shape had already, made none.
    session.Undo();
    session.Undo();
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());

    // Only a key would belong to the start of the slide, where a shape may not be seen yet.
    session.showsStoryboard = true;
    // The shape is looked up again because undo has replaced it, and the old reference must not be
    // used from here on.
    session.GetComposition()->ListObjects()[0]->GetTransform().GetPosition().AddKeyAtTime(0);
    session.SetCurrentTime(500);
    choose(MVFillEditor::kGradient);
    // The gradient has no keys, so changing it must leave the time at 500 and not go to the start
    // of the slide.
    EXPECT_EQ(session.GetComposition()->currentTime, 500);
}

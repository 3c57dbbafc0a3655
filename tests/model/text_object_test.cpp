/*
 * Checks how a text object turns its text, keys and animation into outlines over time. The fixture
 * holds one text of two lines; the tests change its keys, font or animationMode and then ask for
 * the layout, the bounds at a time or the extent over all times. Since layouts are reused, some
 * tests change a text after it was measured and expect new results. The last test writes the
 * object to a record and reads it back.
 */
#include "model/text_object.h"

#include <gtest/gtest.h>

#include "model/io/text_object_io.h"
#include "model/project.h"
#include "platform/loop.h"

namespace {

class TextObject : public testing::Test {
public:
    TextObject() { text.GetText().constant.SetText("Привет\nмир"); }

    // The number of outline elements grows with the letters shown, so it tells how much of the
    // text is visible without naming letters.
    size_t Figures(double time) const { return text.LayoutAtTime(time).GetOutline().elements().size(); }

private:
    // Members are built in the order of their declaration, so the app exists before the text and
    // outlives it.
    platform::App app_{"model_tests"};

public:
    MVObjectText text{"Текст"};
};

}  // namespace

TEST_F(TextObject, ChangesWithItsKeys) {
    MVString second;
    second.SetText("б");
    text.GetText().AddKeyAtTime(0);
    text.GetText().SetKeyAtTime(second, 1000);
    // Texts aren't blended: the first key holds until the very time of the next one, so 999 still
    // shows both lines and 1000 shows one letter.
    const MVRectangle first = text.GetBoundsAtTime(999);
    EXPECT_GT(first.width(), 0.3) << "in hundredths";
    EXPECT_LT(text.GetBoundsAtTime(1000).width(), first.width() / 2);
    EXPECT_EQ(text.GetExtent().right, first.right) << "of all keys";
    // The bounds at 999 were asked for before, so a layout kept from then would give the old width
    // here.
    text.font.size = 40;
    EXPECT_GT(text.GetBoundsAtTime(999).width(), first.width() * 1.5) << "laid out anew";
}

TEST_F(TextObject, IsShownWithoutItsAnimationWhileItIsEdited) {
    text.animationMode = MVTextAnimation::Typewriter;
    MVNumberParameter& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    progress.SetKeyAtTime(0, 0);
    progress.SetKeyAtTime(1, 900);
    progress.SetKeyAtTime(0, 2000);  // disappears again
    MVString second;
    second.SetText("б");
    text.GetText().AddKeyAtTime(0);
    text.GetText().SetKeyAtTime(second, 500);
    // Without the lock, the typewriter would show nothing at time 0, where its progress is 0.
    text.layoutTimeLock = true;
    EXPECT_GT(Figures(0), Figures(500)) << "the text itself is that of the time";
    EXPECT_GT(Figures(500), 0u);
    EXPECT_FALSE(CloneNode(text)->layoutTimeLock);

    MVProject project;
    project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"))
        ->AppendChild(CloneNode(text, MVCopy::Exact));
    // The object in the project is an exact copy of the edited one. Its private copy must follow
    // the animation again, and progress 0 leaves the layout empty.
    const auto exported = project.MakePrivateCopy();
    const auto& copy = static_cast<const MVObjectText&>(exported->compositions[0]->Objects()[0]);
    EXPECT_TRUE(copy.LayoutAtTime(0).IsEmpty()) << "exports show the animation";
}

TEST_F(TextObject, Animations) {
    MVNumberParameter& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    progress.SetKeyAtTime(0, 0);
    progress.SetKeyAtTime(1, 900);
    // Measured before a mode is chosen, so the keys of the progress have no effect yet.
    const size_t whole = Figures(0);
    const MVRectangle rest = text.GetBoundsAtTime(0);

    text.animationMode = MVTextAnimation::Typewriter;
    EXPECT_EQ(Figures(0), 0u);
    // 500 lies a little past the middle between the keys at 0 and 900, so about half of the
    // letters are there. The wide limits allow for letters with different numbers of elements.
    EXPECT_GT(Figures(500), whole / 4);
    EXPECT_LT(Figures(500), whole * 3 / 4);
    EXPECT_GE(Figures(900), whole);
    EXPECT_NEAR(text.GetBoundsAtTime(900).right, rest.right, 1e-3);

    text.animationMode = MVTextAnimation::Wave;
    EXPECT_NEAR(text.GetBoundsAtTime(0).top, rest.top, 1e-3);
    // Soon after the start a letter has risen above the resting text; at both ends of the progress
    // the wave is flat.
    EXPECT_LT(text.GetBoundsAtTime(50).top, rest.top - 0.03);
    EXPECT_NEAR(text.GetBoundsAtTime(900).top, rest.top, 1e-3);

    text.animationMode = MVTextAnimation::Motion;
    text.GetTextAnimParam(MVPropertyId::TextMotionEnd).constant = 100;
    // 450 is halfway between the keys, and the shift expected there is 8/9, half of 16/9.
    EXPECT_NEAR(text.GetBoundsAtTime(450).left - text.GetBoundsAtTime(0).left, 8.0 / 9, 1e-9);
}

TEST_F(TextObject, ExtentHoldsAllThatItEverShows) {
    const MVRectangle whole = text.GetBoundsAtTime(0);
    text.animationMode = MVTextAnimation::Typewriter;
    auto& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    progress.AddKeyAtTime(0).value = 0;
    progress.AddKeyAtTime(1000).value = 1;
    EXPECT_NEAR(text.GetExtent().right, whole.right, 1e-3);
    text.animationMode = MVTextAnimation::Wave;
    for (int time = 0; time <= 1000; time += 50) {
        EXPECT_GE(text.GetBoundsAtTime(time).top, text.GetExtent().top) << time;
    }
    // The same two keys count or not depending on the mode, though they stay in the parameter.
    EXPECT_EQ(CollectKeys(text).size(), 2u);
    text.animationMode = MVTextAnimation::None;
    EXPECT_TRUE(CollectKeys(text).empty()) << "they do nothing";
}

TEST_F(TextObject, UndoLaysOutOnlyChangedTexts) {
    MVProject project;
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
    auto& same = composition.AppendChild(CloneNode(text));
    auto& typed = composition.AppendChild(CloneNode(text));
    const auto undone = project.MakePrivateCopy();
    typed.GetText().constant.SetText("П");
    // The address of the elements serves as the identity of the layout: if it is the same after
    // the undo, this text wasn't laid out again.
    const auto* const outline = same.LayoutAtTime(0).GetOutline().elements().data();
    // This makes a layout of the changed text, which must not survive the undo.
    typed.LayoutAtTime(0);

    project.ReplaceWith(*undone);
    // The objects are looked up in the project again, as ReplaceWith may have put others in their
    // place.
    const auto shown = [&](size_t i) -> const platform::Path& {
        return static_cast<MVObjectText&>(project.compositions[0]->Objects()[i]).LayoutAtTime(0).GetOutline();
    };
    EXPECT_EQ(shown(0).elements().data(), outline);
    EXPECT_EQ(shown(1).elements().size(), shown(0).elements().size());
}

TEST_F(TextObject, MovesWithTheKeysOfItsAnimation) {
    text.GetTextAnimParam(MVPropertyId::TextMotionStart).AddKeyAtTime(0);
    EXPECT_FALSE(text.IsAnimated());
    text.animationMode = MVTextAnimation::Motion;
    EXPECT_TRUE(text.IsAnimated());
}

TEST_F(TextObject, LettersMoveWithTheirAccents) {
    text.GetText().constant.SetText("и\xCC\x86");  // "й" as two characters, as some file systems store it
    const MVRectangle still = text.GetBoundsAtTime(0);
    text.animationMode = MVTextAnimation::Wave;
    // The breve is the highest part of the letter, so the top would change if the wave moved it as
    // a letter of its own.
    EXPECT_NEAR(text.GetBoundsAtTime(0).top, still.top, 1e-3);
}

TEST_F(TextObject, ComesBackFromItsRecord) {
    text.SetName("Заголовок");
    text.font = {.face = "Times", .size = 12.5, .bold = true, .underline = true};
    text.alignment = MVTextAlign::Right;
    text.alignedEdge = 12.5;
    text.furtherLayout[2] = 7;
    text.GetStrokeWidth().SetKeyAtTime(1, 2);
    const auto record = [](const MVObjectText& object) {
        LChunkFile file(25, 4);
        MVModelWriter writer{file};
        WriteTextFields(writer, object);
        return file.Finish();
    };
    for (const auto mode :
         {MVTextAnimation::None, MVTextAnimation::Motion, MVTextAnimation::Typewriter, MVTextAnimation::Wave}) {
        text.animationMode = mode;
        // The values run from 62.5 to 64.5 in steps of a half, so two parameters that change
        // places are noticed.
        for (int id = 125; id <= 129; ++id) text.GetTextAnimParam(MVPropertyId{id}).constant = id / 2.0;
        LChunkReader chunks;
        ASSERT_TRUE(chunks.Open(record(text), 25));
        MVModelReader reader;
        MVObjectText read;
        for (const LChunk& field : chunks.Root()) EXPECT_TRUE(ReadTextField(reader, field, read)) << field.tag;
        EXPECT_EQ(read.font, text.font);
        // Equal bytes cover the fields that aren't compared one by one, such as the alignment, the
        // name and the stroke width.
        EXPECT_EQ(record(read), record(text)) << mode;
    }
}

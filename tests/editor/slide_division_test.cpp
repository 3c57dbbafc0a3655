// What copied slides share, and what is changed, deleted or copied on the current one alone
#include <functional>
#include <map>
#include <set>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_parts.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "effects/records/object_effects.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// Three slides share the text "a", and the second one gets a "b" of its own. The letters are then
// read by time rather than by object, so the check holds whichever part lies on a slide.
TEST_F(SlidesTest, CopiesGetATextOfTheirOwn) {
    session.showsStoryboard = true;
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    MVString shown;
    shown.SetText("a");
    text.GetText().constant = shown;
    text.duration = Composition().duration;
    // The first call makes a slide of what is there already, and the others add one each: three
    // calls give three slides of 1000 ms, beginning at 0, 1000 and 2000.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1500);
    {
        MVEdit edit(session, "");
        // The text is cut down to the current slide, 1000 to 2000, before it is written. The
        // object behind the reference is the part that stays here; the other slides get parts of
        // their own.
        edit.KeepOnSlide(text);
        shown.SetText("b");
        WriteValue(edit, Composition(), text, text.GetText(), shown);
    }
    session.SetCurrentTime(0);
    for (MVObject& each : Composition().Objects()) {
        // Leaves out what reaches beyond the first slide, so just the part on the first one is
        // moved.
        if (each.GetEnd() > 1000) continue;
        MVPointParameter& place = each.GetTransform().GetPosition();
        {
            MVEdit edit(session, "");
            WriteValue(edit, Composition(), each, place, MVPoint{0.3, 0});
        }
        EXPECT_EQ(place.GetValueAtTime(0).x, 0.3);
        // A drawing shared by slides glides to its place on the next one. Here another text
        // follows, so the place at the last millisecond has to be the same as at the first.
        EXPECT_EQ(place.GetValueAtTime(999).x, 0.3) << "the next slide has another text";
    }
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    // Joins the letters of all texts that are there at that time. A text lying there twice would
    // be read as "aa", and a gap as an empty string, so both show up in the comparison.
    const auto read = [&](int64_t time) {
        std::string all;
        for (MVObject& object : Composition().Objects()) {
            auto* const seen = As<MVObjectText>(&object);
            if (seen && Composition().IsObjectThere(object, time)) all += seen->GetText().GetValueAtTime(0).GetText();
        }
        return all;
    };
    // The rewritten slide is now the first: "b" up to 999, and "a" from 1000 to the last
    // millisecond of the third slide.
    for (const auto& [time, letter] : {std::pair(0, "b"), {999, "b"}, {1000, "a"}, {2999, "a"}})
        EXPECT_EQ(read(time), letter) << time;
    // The reference still means the part with the "b", which came to the front with its slide.
    // Deleting it empties that slide, while the parts with "a" stay on the two behind it.
    DeleteObjects(session, {text.Serial()}, "");
    for (const auto& [time, letter] : {std::pair(0, ""), {1000, "a"}, {2000, "a"}})
        EXPECT_EQ(read(time), letter) << time;
}

// A label stands at 0 on the first slide and at 0.3 on the second, where it also gets another
// text. The division makes two objects of it, but the first must still arrive at 0.3 just before
// the second begins.
TEST_F(SlidesTest, ALabelMovesOnWithItsFigureThoughItIsRewrittenThere) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& label = Composition().AppendChild(std::make_unique<MVObjectText>());
    label.duration = Composition().duration;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const double next = starts().at(1);
    session.SetCurrentTime(RoundToInteger(next));
    {
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), label, label.GetTransform().GetPosition(), MVPoint{0.3, 0});
    }
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(label);
        label.GetText().constant.SetText("5 км");
    }
    // The reference "label" stays with the current slide, the second one. What is seen at 0 is
    // therefore another object, which the next line makes sure of.
    const MVObject& before = *Composition().GetVisibleObjectsAt(0).at(0);
    EXPECT_NE(&before, &label);
    // The same move twice brings the two slides back into their order. The way is measured before
    // that and once after it, so it must be rebuilt when the parts are neighbours again.
    for (const bool hasMoved : {false, true}) {
        EXPECT_NEAR(before.GetTransform().GetPosition().GetValueAtTime(next - 1).x, 0.3, 0.01) << hasMoved;
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    }
    {
        MVEdit edit(session, "");  // its anchor is dragged
        MVTransform& transform = edit.Change(*Composition().GetVisibleObjectsAt(0).at(0)).GetTransform();
        // Anchor and position get the same offset, so the label's origin stays at 0 in the world:
        // 0.1 - 0.1. That is why the last check uses LocalToWorld, as the position alone would
        // also contain the anchor.
        for (MVPointParameter* const each : {&transform.GetAnchor(), &transform.GetPosition()})
            each->SetValueAtTime({0.1, 0}, 0);
    }
    EXPECT_NEAR(before.LocalToWorld({}, next - 1).x, 0.3, 0.01);
}

// Emptying takes three forms here: a text without letters, a shape without vertices, and a text
// beside photos. In each case the object goes, but the slide keeps its place and its length.
TEST_F(SlidesTest, StayWhenWhatIsOnThemIsEmptied) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    text.GetText().constant.SetText("a");
    text.duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    // Text mode is needed for what follows: ending that mode is the step after which the emptied
    // text is gone. WriteValue alone just leaves it without letters.
    Composition().SelectObject(text, MVSelectionMode::Text);
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(text);
        WriteValue(edit, Composition(), text, text.GetText(), MVString());
    }
    EndEditMode(session);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_TRUE(Composition().GetVisibleObjectsAt(1000).empty());

    auto shape = std::make_unique<MVObjectShape>("форма");
    shape->GetVertexPath().SetRectangle(0, 0, 1, 1);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::move(shape));
    }
    // The copy lies beside its original, at 1000 and 2000, so the show now has four slides. Which
    // of the two is edited next depends on what find returns, and the check further down doesn't
    // care.
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    Composition().SelectObject(*find("форма"), MVSelectionMode::Vertices);
    // With all vertices selected, RemoveSelected takes away the whole outline. The shape then
    // disappears from one of the two slides and stays on the other, so together they show exactly
    // one object.
    Composition().GetEditedShape()->GetVertexPath().SelectAllVertices(true);
    RemoveSelected(session);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    EXPECT_EQ(Composition().GetVisibleObjectsAt(1000).size() + Composition().GetVisibleObjectsAt(2000).size(), 1U);

    // Beside photos, too
    AddPhoto();
    session.SetCurrentTime(0);
    // The cast relies on the first slide showing nothing but the text "a", which has been there
    // since the beginning.
    auto& title = static_cast<MVObjectText&>(*Composition().GetVisibleObjectsAt(0).at(0));
    Composition().SelectObject(title, MVSelectionMode::Text);
    title.GetText().constant = MVString();
    // The length is noted after the text was emptied and before the mode ends, since that last
    // step could close the slide.
    const int64_t duration = Composition().duration;
    EndEditMode(session);
    EXPECT_TRUE(Composition().GetVisibleObjectsAt(0).empty());
    EXPECT_EQ(Composition().duration, duration);
}

// Four ways to change masks or effects on the middle one of three slides. After each, the object
// seen there must begin at 1000, the slides on both sides must look as before, and one Undo must
// bring back the two objects.
TEST_F(SlidesTest, CopiesGetMasksAndPastedEffectsOfTheirOwn) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Object(0).GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, ""));
    Object(1).GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    // Copies just the effect of the right object. This happens before there are slides, so the
    // clipboard is the same for all the changes below.
    Composition().SelectPart(Object(1), MVSelectionMode::Effects);
    session.commands.Run(session, kCmdCopy);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Parts get a number behind their name, so the beginning of the name is compared. The result
    // of the search is used unchecked: the left object has to be visible at that time.
    const auto getMasked = [&](int64_t time) -> MVObject& {
        const std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(time);
        return **std::ranges::find_if(seen, [](const MVObject* each) { return each->GetName().starts_with("левый"); });
    };
    // Sums up an object by its number of effects and the left edge of its first mask. Without a
    // mask the edge is given as 0, which differs from the -1 of the rectangle made above.
    const auto look = [&](int64_t time) {
        const auto masks = getMasked(time).GetMasks().Masks();
        return FormatString("%d effects, masked at %g",
                            static_cast<int>(getMasked(time).GetEffects().GetChildren().size()),
                            masks.empty() ? 0 : masks[0].GetVertexPath().GetBoxAtTime(0).left);
    };
    const std::string before = look(0);
    using Change = void (*)(MVEditorSession & session, MVObject & object, MVMask & mask);
    const Change changes[] = {
        [](MVEditorSession& in, MVObject& object, MVMask&) {
            in.GetComposition()->SelectObject(object);
            in.commands.Run(in, kCmdPaste);
        },
        [](MVEditorSession& in, MVObject& object, MVMask& mask) {
            MVEdit edit(in, "");
            // Has to come before the outline is changed directly. It takes the place of WriteValue
            // here, since SetRectangle writes into the mask without going through the edit.
            StartWriting(edit, *in.GetComposition(), object, mask.GetVertexPath());
            mask.GetVertexPath().SetRectangle(0, 0, 1, 1);
        },
        [](MVEditorSession& in, MVObject& object, MVMask& mask) {
            in.GetComposition()->SelectObject(object, MVSelectionMode::Masks);
            mask.selected = true;
            RemoveSelected(in);
        },
        [](MVEditorSession& in, MVObject& object, MVMask& mask) {
            in.GetComposition()->SelectObject(object, MVSelectionMode::Masks);
            mask.selected = true;
            // With a vertex selected as well, RemoveSelected is asked to delete a point of the
            // mask and not the mask as a whole.
            mask.GetVertexPath().SelectVertex(0);
            RemoveSelected(in);
        },
    };
    for (const Change& change : changes) {
        session.SetCurrentTime(1000);
        change(session, getMasked(1000), getMasked(1000).GetMasks().Masks()[0]);
        EXPECT_EQ(getMasked(1000).GetStart(), 1000) << &change - changes;
        for (const int64_t time : {0, 2000}) EXPECT_EQ(look(time), before) << &change - changes;
        session.Undo();
        // Two objects again means that the division and the change were undone together. It also
        // gives the next change an undivided drawing to start from.
        EXPECT_EQ(Composition().ListObjects().size(), 2U) << "it was a single step";
    }
}

TEST_F(SlidesTest, CopiesGetAnOrderOfTheirOwn) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Visible objects are listed from back to front, so the last one lies in front. At the
    // beginning that is the left object.
    const auto isRightInFront = [&](int64_t time) {
        return Composition().GetVisibleObjectsAt(time).back()->GetName().starts_with("правый");
    };
    // With two objects, all four commands lead to the same picture: the right one goes up or the
    // left one goes down. It may do so on the slide at 1000 and nowhere else.
    for (const auto& [command, selected] :
         {std::pair(kCmdMoveForward, 1), {kCmdBringToFront, 1}, {kCmdMoveBackward, 0}, {kCmdSendToBack, 0}}) {
        session.SetCurrentTime(1000);
        Composition().SelectObject(Object(static_cast<size_t>(selected)));
        session.commands.Run(session, command);
        for (const int64_t time : {0, 1000, 2000})
            EXPECT_EQ(isRightInFront(time), time == 1000) << command << " at " << time;
        session.Undo();
    }
}

// A drag selects a key, and a click on a slide or in a row keeps the object selected.
TEST_F(SlidesTest, CopiesOfWhatWasChangedComeToTheCurrentOneAlone) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Three states of the selection from which one may copy: after a place was written, after
    // KeepObjects, and with the opacity selected as a part. The pasted result must be the same in
    // all three.
    const std::function<void(MVObject & object)> changes[] = {
        [&](MVObject& object) {
            Composition().SelectObject(object);
            MVEdit edit(session, "");
            WriteValue(edit, Composition(), object, object.GetTransform().GetPosition(), MVPoint{0.3, 0});
        },
        [&](MVObject& object) {
            Composition().SelectObject(object);
            Composition().KeepObjects();
        },
        [&](MVObject& object) {
            Composition().SelectPart(object, MVSelectionMode::Object, &object.GetTransform().GetOpacity());
        },
    };
    for (const auto& change : changes) {
        session.SetCurrentTime(1000);
        change(Object(0));
        for (const int command : {kCmdCopy, kCmdPaste}) session.commands.Run(session, command);
        // The pasted object covers the current slide, 1000 to 2000, while the original still
        // covers all three. Undo then takes the copy away, so the next case finds two objects
        // again.
        EXPECT_EQ(times(), "левый 1000-2000 левый 0-3000 правый 0-3000 ") << &change - changes;
        session.Undo();
    }
}

TEST_F(SlidesTest, CopiesStayAsTheyAreThoughSomethingElsewhereIsChangedToo) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The left object now ends with the first slide and isn't on the second one. Asked to keep
    // both objects on the slide, the edit has to leave the left one alone and divide just the
    // right one.
    Object(0).duration = 1000;
    MVEdit(session, "").KeepOnSlide(Composition().ListObjects());
    // Shows how parts are named: the object that stays on the current slide keeps its name, and
    // the part for the rest gets a number behind it.
    EXPECT_EQ(times(), "левый 0-1000 правый 1 0-1000 правый 1000-2000 ");
}

// Pasted into a part of it, the sound would change from slide to slide.
TEST_F(SlidesTest, ShareAPastedSoundEffect) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // A sound effect, unlike the blur in the test with masks. Pasting it onto the left object must
    // leave that in one piece over both slides, with the effect in it.
    Object(1).GetEffects().AppendChild(CloneEffectParams(EffectAmplify));
    Composition().SelectPart(Object(1), MVSelectionMode::Effects);
    session.commands.Run(session, kCmdCopy);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), "левый 0-2000 правый 0-2000 ");
    EXPECT_EQ(Object(0).GetEffects().GetChildren().size(), 1U);
}

// A text over three drawn slides is divided while two photos follow them. Its parts must then stay
// with their slides when another text is added and a slide gets longer.
TEST_F(SlidesTest, CopiesGetATextOfTheirOwnBesidePhotos) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("a"));
    text.duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 2; ++i) AddPhoto();
    session.SetCurrentTime(0);
    MVEdit edit(session, "");
    edit.KeepOnSlide(text);
    // The current slide is the first one, so the text itself shrinks to 0 to 1000, and the rest
    // goes on as "a 1" from 1000.
    EXPECT_EQ(GetTimeSpan(text), (MVTimeSpan{0, 1000}));

    // They stay on their slides when the next one gets another text.
    session.SetCurrentTime(1000);
    AddObject(session, edit, std::make_unique<MVObjectText>("b"));
    EXPECT_EQ(SetSlideLength(task, session, 1, 2000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(text), (MVTimeSpan{0, 1000}));
    // The second slide grows from 1000 to 2000 ms. The part that covered 1000 to 3000 is on that
    // slide and the one behind it, so it now ends at 4000.
    EXPECT_EQ(GetTimeSpan(*find("a 1")), (MVTimeSpan{1000, 4000}));
}

// A heading without letters lies over all the photos when its editing ends on the second one. It
// isn't divided to go from that slide alone: the whole object disappears, though it has a key, and
// the show is as before.
TEST_F(SlideShow, AnEmptiedHeadingGoesFromAllSlides) {
    session.showsStoryboard = true;
    const std::string before = times();
    auto& heading = Composition().AppendChild(std::make_unique<MVObjectText>());
    heading.duration = Composition().duration;
    heading.GetText().constant = MVString();
    heading.GetTransform().GetPosition().AddKeyAtTime(0);
    session.SetCurrentTime(5000);
    Composition().SelectObject(heading, MVSelectionMode::Text);
    EndEditMode(session);
    EXPECT_EQ(times(), before);
}

// A sketch isn't shared by slides as a drawing is: three slides have three of them. Deleting one
// empties its slide, and the show keeps its 3000 ms.
TEST_F(SlideShow, CopiesGetASketchOfTheirOwn) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(photo_.CreateObject()).isSketch = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().GetChildren().size(), 3U);
    // The count that should be left also gives the index: first Object(1) of three is deleted,
    // then Object(0) of two, which leaves one.
    for (const size_t left : {2U, 1U}) {
        DeleteObjects(session, {Object(left - 1).Serial()}, "");
        EXPECT_EQ(Composition().GetChildren().size(), left);
        EXPECT_EQ(Composition().duration, 3000) << "the slide stays for another one";
    }

    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("Дом", 0, 5000);  // over it
    Composition().AppendChild(photo_.CreateObject()).isSketch = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Two slides with two objects each: the text over the sketch is copied along with it and
    // doesn't reach over both slides.
    EXPECT_EQ(Composition().GetChildren().size(), 4U);
}

TEST_F(SlideShow, ADrawingIsDeletedAndCopiedOnTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // One digit for each of the four slides, the number of objects on it. "1011" means that the
    // second slide is empty and the others show their drawing.
    const auto count = [&] {
        std::string seen;
        for (const int64_t time : {0, 1000, 2000, 3000})
            seen += std::to_string(Composition().GetVisibleObjectsAt(time).size());
        return seen;
    };
    // Deleting and cutting empty the second slide, copying doesn't. Pasting happens on the last
    // one, where the copy comes on top of what is there: 1 becomes 2. A null stands for a case
    // without pasting.
    const struct {
        int command;
        const char *after, *pasted;
    } cases[] = {{kCmdDelete, "1011", nullptr}, {kCmdCut, "1011", "1012"}, {kCmdCopy, "1111", "1112"}};
    for (const auto& [command, after, pasted] : cases) {
        TellTale(4);
        DeleteObjects(session, {find("d")->Serial()}, "");
        Composition().SelectObject(*find("лиса"));
        session.SetCurrentTime(1000);
        session.commands.Run(session, command);
        EXPECT_EQ(count(), after);
        // An emptied slide must not close, or the later ones would move forward and the digits
        // would belong to other slides.
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
        if (!pasted) continue;
        session.SetCurrentTime(3000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(count(), pasted);
    }
}

// Slides with a photo behind a drawing lose that photo, one after the other. As the drawing is
// left, neither the number of slides nor their starts may change.
TEST_F(SlideShow, ADrawnSlideStaysWithoutItsBackground) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(photo_.CreateObject());
    Add<MVObjectShape>("лиса", 0, 5000);
    find("лиса")->GetTransform().GetScale().AddKeyAtTime(0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // A key at 0, 5000, 10 000 and 15 000 gives the fox another place each time, so it moves from
    // slide to slide.
    for (int i = 0; i < 4; ++i) find("лиса")->GetTransform().GetPosition().SetKeyAtTime({0.1 * i, 0}, 5000 * i);
    const std::vector<double> before = starts();
    ASSERT_EQ(before.size(), 4U);
    const auto deleteBackground = [&](size_t slide) {
        session.SetCurrentTime(static_cast<int64_t>(before[slide]));
        // The first of the visible objects is the rearmost one, which is the background.
        DeleteObjects(session, {Composition().GetVisibleObjectsAt(Composition().currentTime).front()->Serial()}, "");
    };
    for (const size_t slide : {1, 2}) {
        deleteBackground(slide);
        EXPECT_EQ(starts(), before);
    }
    // Takes back both deletions, so the last part begins with all backgrounds in place.
    for (int i = 0; i < 2; ++i) session.Undo();
    PlaceNewPhoto();  // then the background is a photo of several slides
    Composition().InsertChild(0, std::move(added_[0]));
    deleteBackground(1);
    // Photo and fox are both still seen at the beginning, though a background was deleted on the
    // second slide.
    EXPECT_EQ(Composition().GetVisibleObjectsAt(0).size(), 2U);
}

// WriteValue divides the fox by itself when a colour is written in the storyboard. The times 999
// and 1999 check that the colour neither starts early nor blends into that of the neighbour.
TEST_F(SlideShow, AColorIsForTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    TellTale(3);
    session.SetCurrentTime(1000);
    auto& fox = static_cast<MVObjectShape&>(*find("лиса"));
    const MVColor before = fox.GetFillColor().GetValueAtTime(0), green{0, 1, 0};
    {
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), fox, fox.GetFillColor(), green);
    }
    for (const int64_t time : {0, 999, 1000, 1999, 2000}) {
        const auto& seen = static_cast<MVObjectShape&>(*Composition().GetVisibleObjectsAt(time).front());
        const MVColor color = seen.GetFillColor().GetValueAtTime(seen.GetLocalTime(time));
        EXPECT_EQ(color, time >= 1000 && time < 2000 ? green : before) << time;
    }
}

// In contrast to a fox without colour keys, one whose colour has a key on each slide isn't divided
// when a colour is written. The new colour becomes one more step of its animation.
TEST_F(SlideShow, AColorThatWasAnimatedInTheTimelineGoesOnChangingBetweenSlides) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("лиса", 0, 4000);
    Composition().duration = 4000;
    auto& fox = static_cast<MVObjectShape&>(*find("лиса"));
    for (int i = 0; i < 4; ++i) {
        fox.GetTransform().GetPosition().SetKeyAtTime({0.1 * i, 0}, 1000 * i);
        fox.GetFillColor().SetKeyAtTime({0.2 * i, 0, 0}, 1000 * i);
    }
    // Moves the second slide to the end and back again. Afterwards the way must have its old
    // places, and on the last slide the fox has to stay at 0.3, the value of its key at 3000.
    for (const auto& [from, to] : {std::pair(1, 3), {3, 1}})
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
    EXPECT_NEAR(fox.GetTransform().GetPosition().GetValueAtTime(3900).x, 0.3, 0.001)
        << "nothing follows the last slide";
    session.SetCurrentTime(2000);
    {
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), fox, fox.GetFillColor(), MVColor{0, 1, 0});
    }
    EXPECT_EQ(times(), "лиса 0-4000 ");
    // Halfway between the key at 1000, without green, and the new one at 2000, all green: 0.5.
    EXPECT_NEAR(fox.GetFillColor().GetValueAtTime(1500).green, 0.5, 0.01);
}

// It ends with the show, where no other slide begins to which it could lead.
TEST_F(SlideShow, TheLastMovementOfAnAnimationGoesAlongWithItsSlide) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("лиса", 0, 6000);
    Composition().duration = 6000;
    MVPointParameter& place = find("лиса")->GetTransform().GetPosition();
    // The fox moves on the first slide, rests on the second at 0.1, and moves from 0.1 to 0.5 on
    // the last, between 4000 and 6000.
    for (const auto& [time, x] : {std::pair(0, 0.0), {2000, 0.1}, {4000, 0.1}, {6000, 0.5}})
        place.SetKeyAtTime({x, 0}, time);
    // The last slide is moved into the middle, where its movement is half done at 3000, and back
    // again, where that is so at 5000. Halfway from 0.1 to 0.5 is 0.3.
    for (const auto& [from, to, time] : {std::tuple(1, 2, 3000), {2, 1, 5000}}) {
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
        EXPECT_NEAR(place.GetValueAtTime(time).x, 0.3, 0.05) << "half-way";
        EXPECT_THAT(starts(), ElementsAre(0, 2000, 4000));
    }
    // Back at the end of the show, the movement must end exactly with it, and not a moment earlier
    // as it would before another slide.
    EXPECT_EQ(place.Keys().back().time, 6000);
}

// An arrow that grows in two steps makes three starts out of one drawn slide. Copying and deleting
// have to treat these three as one slide.
TEST_F(SlideShow, TheCopyOfADrawnSlideRepeatsWhatIsAnimatedThere) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectShape>("рыцарь", 0, 5000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    Add<MVObjectShape>("стрелка", 0, 4000);
    for (const double time : {1000, 2000}) find("стрелка")->GetTransform().GetScale().SetKeyAtTime({time, 1}, time);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // The first slide lasts 4000 ms and is divided at 1000 and 2000 by the keys of the arrow. Its
    // copy repeats that from 4000: at 5000 and 6000. The second slide is moved on to 8000.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 4000, 5000, 6000, 8000));
    for (const int64_t time : {3900, 7900}) {  // it doesn't shrink again before the copy
        MVObject& arrow = *Composition().GetVisibleObjectsAt(time).front();
        EXPECT_EQ(arrow.GetTransform().GetScale().GetValueAtTime(arrow.GetLocalTime(time)).x, 2000) << time;
    }
    // The first deletion at index 3 removes the whole copy with its three starts. After that,
    // index 3 is the other drawn slide, which goes next.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre()) << "it was a single one with its arrow";
}

// The end key of a movement is dragged in the timeline and thereby makes a start of its own.
// Moving slides afterwards must keep the place that was reached there.
TEST_F(SlideShow, TheEndOfAMovementThatWasDraggedInTheTimelineStaysWhenSlidesMove) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("лиса", 0, 6000);
    Composition().duration = 6000;
    MVPointParameter& place = find("лиса")->GetTransform().GetPosition();
    for (const auto& [time, x] : {std::pair(0, 0.0), {2000, 0.1}, {4000, 0.1}, {6000, 0.5}})
        place.SetKeyAtTime({x, 0}, time);
    EXPECT_EQ(MoveSlide(task, session, 2, 1), LResult::Done);
    // With a slide behind it the movement ends one millisecond before that begins, at 3999, so the
    // key of the next slide can lie at 4000.
    ASSERT_EQ(place.Keys()[2].time, 3999);
    place.RetimeKey(place.Keys()[2], 3000);
    // The end of the movement now lies at 3000 and divides the slide from 2000 to 4000 into one
    // that moves and one that rests.
    EXPECT_THAT(starts(), ElementsAre(0, 2000, 3000, 4000));
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    // The resting part has come before the moving one. It shows the fox at 0.5, where the movement
    // had led, and not at 0.1, where it began.
    EXPECT_NEAR(place.GetValueAtTime(2000).x, 0.5, 0.01);
}

// Three commands run on the fox on the second slide: an effect, a mask and a blending mode. All of
// them must end up on the same part, from 1000 up to 1999, with nothing on the slides beside it.
TEST_F(SlideShow, EffectsMasksAndBlendingAreForTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    session.commands.Add(ListObjectCommands());
    // Takes the requests to show the values of a part and does nothing with them. The connection
    // has to live as long as the commands run.
    const LConnection taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    TellTale(3);
    session.SetCurrentTime(1000);
    Composition().SelectObject(*find("лиса"));
    for (const int command : {int{kCmdFirstVideoEffect}, int{kCmdNewMask}, kCmdFirstBlending + 1})
        session.commands.Run(session, command);
    for (const int64_t time : {0, 999, 1000, 1999, 2000}) {
        MVObject& seen = *Composition().GetVisibleObjectsAt(time).front();
        const bool isChanged = time >= 1000 && time < 2000;
        EXPECT_EQ(seen.GetEffects().GetChildren().size(), isChanged ? 1 : 0) << time;
        EXPECT_EQ(seen.GetMasks().GetChildren().size(), isChanged ? 1 : 0) << time;
        EXPECT_EQ(seen.blendMode, isChanged ? 1 : 0) << time;
    }
}

// A key in the middle of the second drawn slide makes two starts of it, so there are five slides
// but four pages: three drawn ones and the photo. Adding a parent must not turn that slide into
// two pages.
TEST_F(SlideShow, ANewParentDividesNoSlideOnWhichSomethingMoves) {
    session.commands.Add(ListObjectCommands());
    TellTale(3).SetKeyAtTime({0.5, 0}, 1500);
    const auto countPages = [this] { return ListPages(Composition(), ListSlides(Composition())).size(); };
    EXPECT_EQ(countPages(), 4U);
    EXPECT_EQ(starts().size(), 5U);
    session.showsStoryboard = true;
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdParentObject);
    EXPECT_EQ(countPages(), 4U);
}

// The effect is on the fox before it is divided, and so on all three slides. Deleting it on the
// second one has to divide the fox first, and the other two parts keep their effect.
TEST_F(SlideShow, DeletedEffectsStayOnOtherSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3);
    MVObject& fox = *find("лиса");
    fox.GetEffects().AppendChild(CloneEffectParams(EffectSepia)).selected = true;
    session.SetCurrentTime(1000);
    Composition().SelectObject(fox, MVSelectionMode::Effects);
    session.commands.Run(session, kCmdDelete);
    for (const int64_t time : {0, 1000, 2000}) {
        const MVObject& seen = *Composition().GetVisibleObjectsAt(time).front();
        EXPECT_EQ(seen.GetEffects().GetChildren().size(), time == 1000 ? 0 : 1) << time;
    }
}

// A size is copied from the caption and pasted onto two texts from 8000 to 16 000, while the slide
// at 5000 is shown. As neither is on that slide, they take the size over their whole length.
TEST_F(SlideShow, PastedLooksAreForAllSlidesOfWhatIsElsewhere) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"вопрос", "ответ"}) Add<MVObjectText>(name, 8000, 16'000);
    for (const double time : {0, 4000}) find("ответ")->GetTransform().GetScale().SetKeyAtTime({1.1, 1.1}, time);
    // This key lies between two equal ones, so its value may differ from 1.1 in the last digits.
    // Such a difference must not count as an animation.
    find("ответ")->GetTransform().GetScale().AddKeyAtTime(2600);  // differs by rounding
    MVObject& caption = *find("подпись");
    caption.GetTransform().GetScale().SetKeyAtTime({2, 2}, 0);
    // The caption shrinks from 2 to 1 by its end, but that belongs to the way to the next slide.
    // What is pasted has to be the size 2 alone, without this movement.
    caption.GetTransform().GetScale().SetKeyAtTime({1, 1}, 3000).flags |= kLeadsOn;  // to the next slide
    Composition().SelectPart(caption, MVSelectionMode::Object, &caption.GetTransform().GetScale());
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCopy);
    Select("вопрос, ответ");
    session.commands.Run(session, kCmdPaste);
    for (const char* name : {"вопрос", "ответ"}) {
        for (const double time : {100, 3900, 7900})
            EXPECT_EQ(find(name)->GetTransform().GetScale().GetValueAtTime(time).x, 2) << name << time;
    }
}

// The only selected object lies behind the current slide and really changes in size, from 1 to
// 4001. The pasted size must be seen from its first moment.
TEST_F(SlideShow, APastedLookIsSeenThoughItsOnlyObjectIsElsewhereAndChanges) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("ответ", 8000, 16'000);
    MVPointParameter& scale = find("ответ")->GetTransform().GetScale();
    for (const double time : {0, 4000}) scale.SetKeyAtTime({1 + time, 1}, time);
    find("подпись")->GetTransform().GetScale().constant = {2, 2};
    Composition().SelectPart(*find("подпись"), MVSelectionMode::Object, &find("подпись")->GetTransform().GetScale());
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCopy);
    Select("ответ");
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("ответ")->GetTransform().GetScale().GetValueAtTime(0).x, 2);
}

// In the storyboard a copy leaves out the way to the next slide; here the storyboard is switched
// off before copying, so the way comes along.
TEST_F(SlideShow, InTheTimelineAWayToTheNextSlideIsCopied) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(2);
    Add<MVObjectShape>("волк", 0, 3000);
    session.SetCurrentTime(0);
    MVEdit(session, "").KeepOnSlide({find("лиса")});
    session.showsStoryboard = false;
    MVPointParameter& way = find("лиса")->GetTransform().GetPosition();
    Composition().SelectPart(*find("лиса"), MVSelectionMode::Object, &way);
    session.commands.Run(session, kCmdCopy);
    Select("волк");
    session.commands.Run(session, kCmdPaste);
    // The fox goes from 0 to 0.1 within the first 1000 ms. The wolf has taken that over and is
    // half of it away after 500.
    EXPECT_NEAR(find("волк")->GetTransform().GetPosition().GetValueAtTime(500).x, 0.05, 1e-6);
}

// Pasting a slide has to put its texts into the right layer again. The caption must lie in front
// of the photo and of the title, even though the slide is pasted where other photos are.
TEST_F(SlideShow, ANameOnABarOverAllPhotosIsStillSeenOnAPastedSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"титул", "подпись"}) Composition().MoveInOrder({find(name)}, Object(0), false);
    CopyWholeSlide(session, SlideOf("b"));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    // Looks 2000 ms into the pasted slide, which is the current one. It should show three objects:
    // the photo, the title and the caption, the last of them in front.
    const std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(Composition().currentTime + 2000);
    ASSERT_EQ(seen.size(), 3) << times();
    EXPECT_TRUE(seen.back()->GetName().starts_with("подпись")) << times();
}

// The caption belongs to a sign that lies behind a bar, while the caption itself lies in front of
// the bar. Pasting must not put it next to its parent, where the bar would cover it.
TEST_F(SlideShow, ANameOnABarIsStillSeenOnAPastedSlideIfItBelongsToAPictureBehindThat) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("знак", 4500, 7500);
    Add<MVObjectShape>("полоса", 0, 16'000);
    // The names are brought to the front one after the other, so the last one ends up foremost.
    // This is the same order as in the string that is expected at the end.
    for (const char* name : {"титул", "знак", "полоса", "подпись"})
        Composition().MoveInOrder({find(name)}, Object(0), false);
    find("подпись")->GetTransform().SetParent(&find("знак")->GetTransform(), 0);
    CopyWholeSlide(session, SlideOf("b"));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    std::string seen;
    for (const MVObject* const each : Composition().GetVisibleObjectsAt(Composition().currentTime + 2000))
        seen += each->GetName() + ' ';
    EXPECT_EQ(seen, "b титул знак полоса подпись ");
}

// The last slide goes from 15 967 to 16 000, which is 33 ms or about one frame. Both objects end
// with the show, so they have to grow with this slide.
TEST_F(SlideShow, WhatEndsWithTheShowIsOnItsLastSlideThoughThatLastsForAFrame) {
    Composition().RemoveChildren();
    Add<MVObjectShape>("луна", 0, 16'000);
    Add<MVObjectShape>("звезда", 8000, 16'000);
    MVPointParameter& way = find("луна")->GetTransform().GetPosition();
    for (const double time : {0, 8000, 15'967}) way.SetKeyAtTime({time / 16'000, 0}, time);
    EXPECT_EQ(SetSlideLength(task, session, 2, 4000), LResult::Done);
    // The last slide gets 4000 ms instead of 33, so the show ends at 15 967 + 4000 = 19 967.
    EXPECT_EQ(times(), "луна 0-19967 звезда 8000-19967 ");
}

// Commands on a selection apply to the current slide in the storyboard. After "select all" they
// have to apply to the objects as a whole, for copying as well as for deleting.
TEST_F(SlideShow, WhoChoosesAllMeansAllSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    Add<MVObjectShape>("дом", 0, 3000);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdCopy);
    session.showsStoryboard = false;
    session.commands.Run(session, kCmdPaste);
    // The pasted object has the full 3000 ms, though the slide at 1000 was the current one when it
    // was copied.
    EXPECT_EQ(Object(0).duration, 3000);
    session.showsStoryboard = true;
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdDelete);
    EXPECT_TRUE(Composition().GetChildren().empty());

    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    // The only object is selected before the command is run, so the selection itself doesn't
    // change. The command must still make a difference for the deletion that follows.
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdDelete);
    EXPECT_TRUE(Composition().GetChildren().empty()) << "also if the only object was selected already";
}

// The sun goes from 0 to 1, and room for a photo is made on its way. Whatever is moved or added
// below it, the sun must not go back at any step.
TEST_F(SlideShow, ADrawingGlidesOnOverPhotosThatAreMovedOrAdded) {
    for (const double last : {8000, 12'000}) {  // where a slide begins, on which it still is, or no longer
        MVObject& sun = Composition().InsertChild(0, std::make_unique<MVObjectShape>("солнце"));
        SetTimeSpan(sun, 0, 12'000);
        MVPointParameter& place = sun.GetTransform().GetPosition();
        for (const double time : {0.0, last}) place.SetKeyAtTime({time / last, 0}, time);
        if (last == 12'000) EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
        PlaceNewPhoto(SlideOf("b"));
        // Compares each second with the next one. The show was 16 000 ms long, and the new photo
        // takes 5000 more; the sun with its 12 000 ms ends at 17 000.
        for (double time = 0; time < 17'000; time += 1000)
            EXPECT_LE(place.GetValueAtTime(time).x, place.GetValueAtTime(time + 1000).x) << last << ", " << time;
        EXPECT_EQ(place.GetValueAtTime(17'000).x, 1);
        Composition().DeleteObject(sun);
    }
}

// The title moves evenly from 0 to 1 over the whole show and is deleted on the third photo. What
// is left before and behind that must be where it would have been anyway, so x is time / 16 000.
TEST_F(SlideShow, ADrawingMovesAsBeforeUntilTheSlideOnWhichItIsDeleted) {
    session.showsStoryboard = true;
    for (const double time : {0.0, 16'000.0})
        find("титул")->GetTransform().GetPosition().SetKeyAtTime({time / 16'000, 0}, time);
    session.SetCurrentTime(8000);
    DeleteObjects(session, {find("титул")->Serial()}, "");
    for (const int64_t time : {2000, 7999, 12'000, 15'000}) {
        // Before 8000 and from 12 000 on, the title consists of different objects. The frontmost
        // one is taken at each time, and its own clock is used for its keys.
        const MVObject& title = *Composition().GetVisibleObjectsAt(time).back();
        const double x = title.GetTransform().GetPosition().GetValueAtTime(title.GetLocalTime(time)).x;
        EXPECT_NEAR(x, static_cast<double>(time) / 16'000, 0.001) << time;
    }
}

// A heading is over all photos and over a slide added behind them. Rewriting it right after adding
// that slide concerns the new slide alone, and two objects result; on a photo it stays a single
// one.
TEST_F(SlideShow, AHeadingOverAllIsRewrittenOnANewSlideAlone) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Add<MVObjectText>("Зима", 0, 16'000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Goes to a slide, asks to keep the heading there, and counts the objects whose names begin
    // with "Зима". One means that nothing was divided.
    const auto countParts = [&](int64_t time) {
        session.SetCurrentTime(time);
        MVEdit(session, "x").KeepOnSlide(*find("Зима"));
        return std::ranges::count_if(Composition().Objects(),
                                     [](const MVObject& each) { return each.GetName().starts_with("Зима"); });
    };
    EXPECT_EQ(countParts(16'000), 2);
    session.Undo();
    // Undo must bring back more than the objects: the slide still counts as the new one, so the
    // second try divides the heading like the first.
    EXPECT_EQ(countParts(16'000), 2) << "typed again";
    UndoAll();
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(countParts(0), 1) << "on the others, it is corrected as a whole";
    // The step to time 0 in between makes the difference. Once another slide was shown, the added
    // one is no longer special, and the heading is corrected there as a whole, too.
    EXPECT_EQ(countParts(16'000), 1) << "another slide was shown";
}

// A drawn slide and its copy are separated by a photo, and the title stands elsewhere on the copy.
// When the photo is deleted they become neighbours, but the title must not begin to glide towards
// the copy.
TEST_F(SlideShow, ACopiedTitleStandsStillWhenThePhotosBetweenGo) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    Add<MVObjectText>("Янв", 0, kNewDuration);
    for (int i = 0; i < 2; ++i) AddPhoto();
    EXPECT_EQ(DuplicateSlide(task, session, 0, 2), LResult::Done);
    {
        MVEdit edit(session, "x");
        MVObject& copy = edit.Change(*find("Янв 1"));
        // The key belongs at the beginning of the copy in its own time, which is its inPoint and
        // not 0.
        copy.GetTransform().GetPosition().SetKeyAtTime({0.5, 0}, static_cast<double>(copy.inPoint));
    }
    DeleteObjects(session, {Composition().GetVisibleObjectsAt(5000).at(0)->Serial()}, "");
    // Makes sure that nothing lies between the two titles any more; otherwise the check for rest
    // below would say little.
    EXPECT_EQ(find("Янв")->GetEnd(), find("Янв 1")->GetStart());
    EXPECT_EQ(find("Янв")->GetTransform().GetPosition().GetValueAtTime(4999).x, 0);
}

// Two drawn slides lie behind a photo, and the fox is divided between them. A copy of the first is
// put at the very front, away from the second, and must not take the movement away from the
// original.
TEST_F(SlideShow, AFigureStillRunsToItsNextPoseThoughItsSlideWasCopiedToTheFront) {
    session.showsStoryboard = true;
    TellTale(2, 0.3);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);  // the photo
    session.SetCurrentTime(RoundToInteger(starts().at(1)));
    MVEdit(session, "").KeepOnSlide(*find("лиса"));  // with a colour of its own, for example
    EXPECT_EQ(DuplicateSlide(task, session, 1, 0), LResult::Done);
    // The order is now copy, photo, first drawn slide, second drawn slide. The start at index 2 is
    // therefore the original, where the fox should be half of its 0.3 away after 500 ms.
    const int64_t middle = RoundToInteger(starts().at(2)) + 500;
    const MVObject& fox = *Composition().GetVisibleObjectsAt(middle).at(0);
    EXPECT_NEAR(fox.GetTransform().GetPosition().GetValueAtTime(fox.GetLocalTime(middle)).x, 0.15, 0.01) << times();
}

// The way from one part of the fox to the next is changed by hand in the timeline. A later change
// in the storyboard, of the photo's length, must keep what was set there.
TEST_F(SlideShow, AFigureMovesToTheNextSlideAsItWasSetInTheTimeline) {
    session.showsStoryboard = true;
    const auto getPlaceAfter = [&](const std::function<void(MVPointParameter & place)>& change) {
        TellTale(2, 0.3);
        // At 0 the fox is cut down to the first slide, so find returns the part whose way leads on
        // to the second.
        session.SetCurrentTime(0);
        MVEdit(session, "").KeepOnSlide(*find("лиса"));
        session.showsStoryboard = false;
        MVPointParameter& place = find("лиса")->GetTransform().GetPosition();
        {
            MVEdit edit(session, "");
            edit.ChangeComposition(MVChange::Object);
            change(place);
        }
        session.showsStoryboard = true;
        EXPECT_EQ(SetSlideLength(task, session, 2, 3000), LResult::Done);
        return find("лиса")->GetTransform().GetPosition().GetValueAtTime(900).x;
    };
    // Untouched, the fox would be on its way to 0.3 at 900. With the second key removed, set to 0,
    // or all keys gone, it has to stay at 0.
    EXPECT_EQ(getPlaceAfter([](auto& place) { place.RemoveKey(place.Keys()[1]); }), 0);
    EXPECT_EQ(getPlaceAfter([](auto& place) { place.SetKeyAtTime({0, 0}, 1000); }), 0);
    EXPECT_EQ(getPlaceAfter([](auto& place) { place.RemoveKeys(); }), 0);
    // The arrival is moved from 1000 to 600, so at 900 the fox has been at 0.3 for a while.
    EXPECT_EQ(getPlaceAfter([](auto& place) { place.RetimeKey(place.Keys()[1], 600); }), 0.3);
}

TEST_F(SlideShow, AFigureRunsOnSlidesThatAreCopiedOneByOne) {
    session.showsStoryboard = true;
    TellTale(2, 0.3);
    // Copies go to the end: of slides 0 and 1 they become 3 and 4 behind the photo at 2, and
    // copies of those become 5 and 6. So there are three pairs between which the fox runs.
    for (const size_t slide : {0, 1, 3, 4}) {  // the first two, and then their copies behind the photo
        EXPECT_EQ(DuplicateSlide(task, session, slide, starts().size()), LResult::Done);
        MVEdit(session, "").ChangeComposition();
    }
    // Looks at the first slide of each pair: 0, 3 and 5. In the middle of it, the fox has done
    // half of its 0.3.
    for (const double slide : {starts()[0], starts()[3], starts()[5]}) {
        const int64_t middle = RoundToInteger(slide) + 500;
        const MVObject& fox = *Composition().GetVisibleObjectsAt(middle).at(0);
        EXPECT_NEAR(fox.GetTransform().GetPosition().GetValueAtTime(fox.GetLocalTime(middle)).x, 0.15, 0.01) << slide;
    }
}

// A hat is attached to the fox, and both are divided and copied together. Where the copied fox
// stands still, the hat must do so as well and not keep a movement from the slides it came from.
TEST_F(SlideShow, AHatStaysOnAFigureThatRestsOnACopiedSlide) {
    session.showsStoryboard = true;
    TellTale(2, 0.3);
    MVObject& fox = *Composition().GetVisibleObjectsAt(500).at(0);
    MVObject& hat = Composition().InsertChild(0, std::make_unique<MVObjectShape>("шляпа"));
    // The hat gets the same span and the same clock as the fox, so both are divided at the same
    // places.
    hat.inPoint = fox.inPoint;
    hat.origin = fox.origin;
    hat.duration = fox.duration;
    hat.GetTransform().LinkParent(&fox.GetTransform());
    session.SetCurrentTime(RoundToInteger(starts().at(1)));
    MVEdit(session, "").KeepOnSlide({&fox, &hat});
    for (const size_t slide : {0, 1}) {
        EXPECT_EQ(DuplicateSlide(task, session, slide, starts().size()), LResult::Done);
        for (MVObject* const copy : Composition().GetVisibleObjectsAt(RoundToInteger(starts().back()))) {
            // Just the fox is placed anew, at x 0.2 on the first copy and 0.5 on the second. The
            // hat has to follow by itself.
            if (copy->GetName().starts_with("шляпа")) continue;
            copy->GetTransform().GetPosition().RemoveKeys();
            copy->GetTransform().GetPosition().constant = {0.2 + 0.3 * static_cast<double>(slide), 0.7};
        }
        MVEdit(session, "").ChangeComposition();
    }
    // The start at index 3 is the first copy, behind two drawn slides and a photo. Fox and hat are
    // both compared with themselves half a second later.
    for (const MVObject* const copy : Composition().GetVisibleObjectsAt(RoundToInteger(starts().at(3)))) {
        const MVPointParameter& place = copy->GetTransform().GetPosition();
        const auto start = static_cast<double>(copy->inPoint);
        EXPECT_EQ(place.GetValueAtTime(start), place.GetValueAtTime(start + 500)) << copy->GetName();
    }
}

// The photo lies between two drawn slides when the film is copied. When it is deleted in the copy,
// the fox must find its way again, both for its place and for its outline.
TEST_F(SlideShow, FiguresMoveOnInACopyOfTheFilmWhenThePhotosBetweenGo) {
    session.showsStoryboard = true;
    TellTale(2, 0.3);
    MVVertexPath& outline = As<MVObjectShape>(find("лиса"))->GetVertexPath();
    outline.SetRectangle(0, 0, 1, 1);
    for (const double time : {0, 1000}) outline.AddKeyAtTime(time);
    // The outline of the second slide lies lower by 1. Halfway, the first vertex should therefore
    // have gone from 0 to 0.5.
    for (MVPathVertex& vertex : outline.Keys()[1].value) vertex.point.y += 1;
    EXPECT_EQ(MoveSlide(task, session, 2, 1), LResult::Done);
    CopyComposition(session);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    MVObject& fox = *Composition().GetVisibleObjectsAt(500).at(0);
    EXPECT_NEAR(fox.GetTransform().GetPosition().GetValueAtTime(fox.GetLocalTime(500)).x, 0.15, 0.01);
    EXPECT_NEAR(As<MVObjectShape>(&fox)->GetVertexPath().GetValueAtTime(fox.GetLocalTime(500))[0].point.y, 0.5, 0.1);
}

TEST_F(SlidesTest, AHatGlidesOnWithItsHeadThoughItIsAttachedOnOneSlideAlone) {
    session.showsStoryboard = true;
    // The hat is attached once on the first slide and once on the second, so its parent changes in
    // one of the two parts alone. On the screen it must keep to the head in both cases.
    for (const size_t attachedOn : {0, 1}) {
        Composition().RemoveChildren();
        auto& head = Composition().AppendChild(std::make_unique<MVObjectShape>("голова"));
        auto& hat = Composition().AppendChild(std::make_unique<MVObjectShape>("шляпа"));
        for (MVObject* const each : {&head, &hat}) each->duration = Composition().duration;
        for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        const double next = starts().at(1);
        for (MVObject* const each : {&head, &hat}) {
            each->GetTransform().GetPosition().SetKeyAtTime({0.4, 0.2}, next);
            each->GetTransform().GetRotation().SetKeyAtTime(90, next);
        }
        MVEdit(session, "").KeepOnSlide(hat);
        session.SetCurrentTime(RoundToInteger(starts().at(attachedOn)));
        {
            MVEdit edit(session, "");
            // The visible object at index 0 is the rearmost, which is the hat, as it was appended
            // last. The head was not divided and is therefore a valid parent on both slides.
            AttachObject(session, edit, edit.Change(*Composition().GetVisibleObjectsAt(Composition().currentTime)[0]),
                         &head.GetTransform());
        }
        // Probes the beginning, the way and the time shortly before the change, and with 1.1 also
        // the second slide.
        for (const double part : {0.0, 0.3, 0.9, 1.1}) {
            const int64_t time = RoundToInteger(part * next);
            const auto find = [&](size_t index, MVPoint point) {
                const MVObject& object = *Composition().GetVisibleObjectsAt(time).at(index);
                return object.LocalToWorld(point, object.GetLocalTime(time));
            };
            // The origin alone would not show a wrong rotation. The second point lies one unit
            // beside it, so hat and head must also have turned by the same angle.
            for (const MVPoint point : {MVPoint(), MVPoint{1, 0}}) {
                const MVPoint offset = find(1, point) - find(0, point);
                EXPECT_LT(std::hypot(offset.x, offset.y), 0.01) << attachedOn << ", " << part;
            }
        }
    }
}

// The house is twice as large, so places relative to it differ from places in the world. Attaching
// the middle part of the fox to it must convert its keys, and those leading to the neighbours,
// without a visible jump.
TEST_F(SlidesTest, AFigureStaysOnItsWayWhenItIsAttachedToSomethingThatRests) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& figure = Composition().AppendChild(std::make_unique<MVObjectShape>("лиса"));
    auto& house = Composition().AppendChild(std::make_unique<MVObjectShape>("дом"));
    for (MVObject* const each : {&figure, &house}) each->duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    house.GetTransform().GetScale().MapValues([](MVPoint) { return MVPoint(2, 2); }, [](MVPoint way) { return way; });
    // The places are 0, 0.1 and 0.4, unequal steps, so the fox has another speed on each slide and
    // a way that was merely stretched would be noticed.
    for (const int slide : {1, 2})
        figure.GetTransform().GetPosition().SetKeyAtTime({0.1 * slide * slide, 0}, starts().at(slide));
    session.SetCurrentTime(RoundToInteger(starts().at(1)));
    MVEdit(session, "").KeepOnSlide(figure);
    const auto getWay = [&] {
        std::vector<double> way;
        for (int64_t time = 0; time < Composition().duration; time += 100) {
            const MVObject& seen = *Composition().GetVisibleObjectsAt(time).back();
            // Rounded to millionths, so the two lists can be compared for equality in spite of
            // small errors in the conversion.
            way.push_back(std::round(1e6 * seen.LocalToWorld({}, seen.GetLocalTime(time)).x));
        }
        return way;
    };
    const std::vector<double> before = getWay();
    {
        MVEdit edit(session, "");
        AttachObject(session, edit, edit.Change(figure), &house.GetTransform());
    }
    EXPECT_EQ(getWay(), before);
}

// On the second slide, anchor and position are both moved by 0.5, which cancels out on the screen.
// If the first part glided to the new position alone, the leaf would creep, so its place in the
// world is checked.
TEST_F(SlidesTest, AFigureRestsThoughItsAnchorIsElsewhereOnTheNextSlide) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("лист"));
    shape.duration = Composition().duration;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(RoundToInteger(starts().at(1)));
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(shape);
        MVTransform& transform = shape.GetTransform();
        for (MVPointParameter* const each : {&transform.GetAnchor(), &transform.GetPosition()})
            each->SetKeyAtTime({0.5, 0}, static_cast<double>(shape.inPoint));
    }
    const MVObject& first = *Composition().GetVisibleObjectsAt(0).at(0);
    for (const int64_t time : {0, 500, 999})
        EXPECT_NEAR(first.LocalToWorld({0, 0}, first.GetLocalTime(time)).x, 0, 1e-9);
}

// The part with the shifted anchor is first and is then moved to the end. With no slide behind it,
// it must rest from its first to its last millisecond.
TEST_F(SlidesTest, AFigureWithAnotherAnchorRestsOnTheLastSlide) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("лист"));
    shape.duration = Composition().duration;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVTransform& transform = shape.GetTransform();
    for (MVPointParameter* const each : {&transform.GetAnchor(), &transform.GetPosition()})
        each->SetKeyAtTime({0.5, 0}, 0);
    session.SetCurrentTime(0);
    MVEdit(session, "").KeepOnSlide(shape);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    for (const int64_t time : {1000, 1500, 1999})
        EXPECT_NEAR(shape.LocalToWorld({0, 0}, shape.GetLocalTime(time)).x, 0, 1e-9) << time;
}

// A fox is deleted on the second slide and then pasted there from the first. At its last
// millisecond it must still be at 0.5, without a leftover movement towards anything else.
TEST_F(SlidesTest, AFigureRestsWhereItIsPastedThoughItWasDeletedThere) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const int command : {kCmdCopy, kCmdCut}) {
        Composition().RemoveChildren();
        auto& figure = Composition().AppendChild(std::make_unique<MVObjectShape>("лиса"));
        auto& house = Composition().AppendChild(std::make_unique<MVObjectShape>("дом"));
        figure.duration = house.duration = Composition().duration;
        for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        figure.GetTransform().GetPosition().SetKeyAtTime({0.5, 0}, 0);
        const int64_t next = RoundToInteger(starts().at(1));
        session.SetCurrentTime(next);
        DeleteObjects(session, {figure.Serial()}, "");
        session.SetCurrentTime(0);
        // The fox seen at 0 is fetched anew: the object that was deleted is the one the reference
        // "figure" meant, so that must not be used any more.
        Composition().SelectObject(*Composition().GetVisibleObjectsAt(0).back());
        session.commands.Run(session, command);
        session.SetCurrentTime(next);
        session.commands.Run(session, kCmdPaste);
        const MVObject& pasted = *Composition().GetVisibleObjectsAt(next).back();
        // The last moment of the pasted object in its own time, where a movement to another place
        // would have gone furthest.
        const double end = pasted.GetLocalTime(pasted.GetEnd() - 1);
        EXPECT_EQ(pasted.GetTransform().GetPosition().GetValueAtTime(end).x, 0.5) << command;
    }
}

// The fox has been deleted on the second slide, which is empty then, and a photo is added. On the
// first slide the fox must stay at 0.5 up to the end.
TEST_F(SlidesTest, AFigureRestsWhenAPhotoComesWhereItWasDeleted) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& figure = Composition().AppendChild(std::make_unique<MVObjectShape>("лиса"));
    figure.duration = Composition().duration;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    figure.GetTransform().GetPosition().SetKeyAtTime({0.5, 0}, 0);
    session.SetCurrentTime(1000);
    DeleteObjects(session, {figure.Serial()}, "");
    AddPhoto();
    const MVObject& left = *Composition().GetVisibleObjectsAt(0).at(0);
    EXPECT_EQ(left.GetTransform().GetPosition().GetValueAtTime(999).x, 0.5);
}

// The show is cut down from five slides to two, the text is divided on the first, and the old
// length comes back. The slides that were cut off must return with exactly one text each.
TEST_F(SlidesTest, ComeBackWithTheirTextThoughItWasRewrittenWhileTheShowWasShort) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("дом"));
    text.duration = Composition().duration;
    for (int i = 0; i < 5; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const std::vector<double> all = starts();
    const int64_t length = Composition().duration;
    // Ends the show where the third slide began, so the first two remain.
    SetShowDuration(session.GetProject(), Composition(), RoundToInteger(all[2]));
    session.SetCurrentTime(0);
    MVEdit(session, "").KeepOnSlide(text);
    SetShowDuration(session.GetProject(), Composition(), length);
    EXPECT_EQ(starts(), all);
    for (const double start : all)
        EXPECT_EQ(Composition().GetVisibleObjectsAt(RoundToInteger(start)).size(), 1U) << start;
}

// Here the last visible slide of a shortened show is changed, in place and text. When the length
// is restored, this must stay on that slide and not spread to the ones that come back.
TEST_F(SlidesTest, ComeBackAsTheyWereThoughTheLastOneWasChanged) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("дом"));
    text.duration = Composition().duration;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const std::vector<double> all = starts();
    const int64_t length = Composition().duration;
    SetShowDuration(session.GetProject(), Composition(), RoundToInteger(all[2]));
    session.SetCurrentTime(RoundToInteger(all[1]));
    {
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), text, text.GetTransform().GetPosition(), MVPoint{0.3, 0});
    }
    // As long as the show is short, no slide follows, so the text has to be at 0.3 up to the last
    // millisecond.
    EXPECT_EQ(text.GetTransform().GetPosition().GetValueAtTime(all[2] - 1).x, 0.3) << "it rests on the last slide";
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(text);
        text.GetText().constant.SetText("5 км");
    }
    SetShowDuration(session.GetProject(), Composition(), length);
    EXPECT_EQ(starts(), all);
    for (const double start : all) {
        const std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(RoundToInteger(start));
        ASSERT_EQ(seen.size(), 1U) << start;
        // "дом" is the name of the object and not what it says: its text is empty. So the slides
        // that weren't changed are expected with an empty string.
        EXPECT_EQ(As<MVObjectText>(seen[0])->GetText().constant.GetText(), start == all[1] ? "5 км" : "") << start;
        // The slide's start in the object's own time, as a fraction, for reading the keys.
        const double time = start - static_cast<double>(seen[0]->origin);
        EXPECT_EQ(seen[0]->GetTransform().GetPosition().GetValueAtTime(time).x, start == all[1] ? 0.3 : 0) << start;
    }
}

// On the second slide the leaf gets a fifth vertex. The part on the first one must keep its four
// at the beginning, in the middle and at the end, even though the next outline has more.
TEST_F(SlidesTest, AnOutlineKeepsItsVerticesThoughTheNextSlideHasOthers) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("лист"));
    shape.GetVertexPath().SetRectangle(0, 0, 1, 1);
    shape.duration = Composition().duration;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(RoundToInteger(starts().at(1)));
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(shape);
        shape.GetVertexPath().InsertVertex({0.5, 0}, 0, 0);
    }
    for (const MVObject& each : Composition().Objects()) {
        const MVVertexPath& path = static_cast<const MVObjectShape&>(each).GetVertexPath();
        // The reference "shape" stays with the current slide and has 5 vertices; the other part
        // has 4.
        for (const double time : {0, 500, 999})
            EXPECT_EQ(path.GetValueAtTime(static_cast<double>(each.inPoint) + time).size(), &each == &shape ? 5U : 4U);
    }
}

// An owl turns into a cloud, and back.
TEST_F(SlidesTest, AFigureThatLosesAVertexOnOneOnlyTurnsIntoWhatIsOnOthers) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& owl = Composition().AppendChild(std::make_unique<MVObjectShape>("сова"));
    MVVertices cloud;
    // Owl and cloud have six vertices each, in matching order, so one can turn into the other
    // point by point. Vertex 3 is the lowest: at y 4 for the owl and at 2 for the cloud.
    for (const MVPoint point : {MVPoint{0, -3}, {2, -4}, {2, 0}, {0, 4}, {-2, 0}, {-2, -4}})
        owl.GetVertexPath().constant.push_back(MakeCorner(point));
    for (const MVPoint point : {MVPoint{0, -3}, {4, -1}, {4, 1}, {0, 2}, {-4, 1}, {-4, -1}})
        cloud.push_back(MakeCorner(point));
    owl.duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    owl.GetVertexPath().SetKeyAtTime(cloud, 1000);
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(owl);
        edit.Change(owl).GetTransform();
        // The cloud loses its lowest vertex on the second slide and has five left. Between its
        // neighbours (4, 1) and (-4, 1) there is now a straight edge, at y 1.
        owl.GetVertexPath().RemoveVertex(3);
    }
    const auto getOutline = [&](int64_t time) {
        const auto& part = static_cast<const MVObjectShape&>(*Composition().GetVisibleObjectsAt(time).at(0));
        return part.GetVertexPath().GetValueAtTime(part.GetLocalTime(time));
    };
    // The part on the first slide still has all six vertices. The one that is missing later has to
    // sink onto the edge, and at half time it is at (4 + 1) / 2 = 2.5.
    ASSERT_EQ(getOutline(500).size(), 6U);
    EXPECT_NEAR(getOutline(500)[3].point.x, 0, 0.1);  // from 4 to the edge that is left, at 1
    EXPECT_NEAR(getOutline(500)[3].point.y, 2.5, 0.1);
    // On the second slide the outline has one vertex less than the owl behind it, so it can't turn
    // into that and keeps its shape.
    EXPECT_EQ(getOutline(1900), getOutline(1000)) << "half an owl";
}

TEST_F(SlidesTest, TheRoofThatWasDeletedOnOneSinksStraightDown) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    auto& house = Composition().AppendChild(std::make_unique<MVObjectShape>("дом"));
    // A house with the walls from y 1 to 2 and the roof at (0.5, 0). The handles lie 0.01 to the
    // left and right of each point, so they are level.
    for (const MVPoint point : {MVPoint{0, 1}, {0.5, 0}, {1, 1}, {1, 2}, {0, 2}})  // as they are after clicks
        house.GetVertexPath().constant.push_back({point - MVPoint{0.01, 0}, point, point + MVPoint{0.01, 0}});
    house.duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Edits one slide alone: goes there, divides the house, and then applies the action to the
    // part that is visible. The part is looked up each time, since earlier divisions have made new
    // objects.
    const auto change = [&](int64_t time, const std::function<void(MVVertexPath & path)>& action) {
        session.SetCurrentTime(time);
        auto& part = static_cast<MVObjectShape&>(*Composition().GetVisibleObjectsAt(time)[0]);
        MVEdit edit(session, "");
        edit.KeepOnSlide(part);
        edit.Change(part);
        action(part.GetVertexPath());
    };
    const auto getOutline = [&](int64_t time) {
        const auto& part = static_cast<const MVObjectShape&>(*Composition().GetVisibleObjectsAt(time)[0]);
        return part.GetVertexPath().GetValueAtTime(part.GetLocalTime(time));
    };
    // Without the roof, the edge between the walls lies at y 1. On the slide before, the roof
    // should sink there from 0, so it is at 0.5 when half of the time is over.
    change(1000, [](MVVertexPath& path) { path.RemoveVertex(1); });
    const MVVertices sinking = getOutline(500);
    ASSERT_EQ(sinking.size(), 5U);
    EXPECT_NEAR(sinking[1].point.x, 0.5, 0.01);
    EXPECT_NEAR(sinking[1].point.y, 0.5, 0.01);
    // The handles have to stay level on the way; if they were turned, the outline would bend while
    // the roof sinks.
    for (const MVPathVertex& vertex : sinking) EXPECT_NEAR(vertex.after.y, vertex.point.y, 0.02) << "it got round";
    EXPECT_EQ(getOutline(1500), getOutline(1000)) << "it can't grow again without its vertex";
    // On the third one, the roof hardly rises over the right wall.
    change(2000, [](MVVertexPath& path) {
        // Moves are relative: the roof goes from (0.5, 0) to (1, 1.69), and the top of the right
        // wall from (1, 1) to (1, 1.7). Both are nearly at the same point, which makes it hard to
        // tell them apart.
        path.SelectVertex(1);
        path.MoveSelectedVertices({0.5, 1.69}, 2000);
        path.SelectAllVertices(false);
        path.SelectVertex(2);
        path.MoveSelectedVertices({0, 0.7}, 2000);
    });
    // On the second slide, vertex 1 is the top of the right wall, as the roof is missing there. It
    // has to find its counterpart at 1.7 on the third slide.
    EXPECT_NEAR(getOutline(1999)[1].point.y, 1.7, 0.01) << "the wall moves there, and not the roof";
}

// It was divided before, for example by another colour.
TEST_F(SlidesTest, OutlinesStillTurnIntoEachOtherThoughOneHasLostAVertexOrWasClosed) {
    session.showsStoryboard = true;
    // After either change the two outlines no longer match: one has a vertex less, or one is
    // closed and the other open. The first slide must still turn into the second.
    const std::function<void(MVVertexPath & path)> changes[] = {
        [](MVVertexPath& path) { path.RemoveVertex(2); },
        [](MVVertexPath& path) { path.openPath = false; },
    };
    for (const auto& change : changes) {
        Composition().RemoveChildren();
        Composition().duration = 3000;
        auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("лист"));
        shape.GetVertexPath().SetRectangle(0, 0, 1, 1);
        shape.GetVertexPath().openPath = true;
        shape.duration = Composition().duration;
        for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        session.SetCurrentTime(RoundToInteger(starts().at(1)));
        const auto edit = [&](const std::function<void(MVVertexPath & path)>& action) {
            MVEdit edited(session, "");
            edited.KeepOnSlide(shape);
            action(static_cast<MVObjectShape&>(edited.Change(shape)).GetVertexPath());
        };
        // The first edit divides the shape and moves its outline by 2 on the second slide. The
        // second edit then finds two parts that are already connected.
        edit([](MVVertexPath& path) { path.Transform({.tx = 2}); });
        edit(change);
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(500)) {
            const auto& path = static_cast<const MVObjectShape*>(each)->GetVertexPath();
            // The left edge goes from 0 to 2, so it is at 1 after half of the slide.
            EXPECT_NEAR(path.GetBoxAtTime(each->GetLocalTime(500)).left, 1, 0.1) << &change - changes;
        }
    }
}

// The fox is deleted on the third of four drawn slides. The part before it keeps its movement to
// where the third slide would have it, and loses it once a photo follows or the slide itself is
// gone.
TEST_F(SlideShow, ADrawingRestsOnlyIfItsNextSlideIsGone) {
    session.showsStoryboard = true;
    TellTale(4);
    session.SetCurrentTime(2000);
    DeleteObjects(session, {find("лиса")->Serial()}, "");
    const MVObject& before = *Composition().GetVisibleObjectsAt(1000).front();
    const MVPointParameter& place = before.GetTransform().GetPosition();
    // The fox moves by 0.1 from slide to slide, so shortly before the third one it is at 0.2,
    // though it is no longer there to arrive.
    EXPECT_NEAR(place.GetValueAtTime(before.GetLocalTime(1999)).x, 0.2, 0.001) << "together with the rest of a figure";
    EXPECT_NE(place.GetValueAtTime(before.GetLocalTime(0)), place.GetValueAtTime(before.GetLocalTime(1000)));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 2), LResult::Done);
    // With the photo behind it the second slide has no successor to move to, and the fox stays at
    // its own 0.1.
    EXPECT_NEAR(place.GetValueAtTime(before.GetLocalTime(1999)).x, 0.1, 0.001) << "a photo follows now";

    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    const MVPointParameter& rest = find("лиса")->GetTransform().GetPosition();
    EXPECT_EQ(rest.GetValueAtTime(1999), rest.GetValueAtTime(1000)) << "its next slide is gone";
}

// The slide on which the text stands at 0.1 comes first after the move, with the one where it
// stands at 0 behind it. The text rests there and must go on resting when it is divided.
TEST_F(SlidesTest, ATextThatRestsOnASlideStillDoesSoWithAColourOfItsOwn) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().AppendChild(std::make_unique<MVObjectText>("x"));
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    position(0).SetKeyAtTime({0.1, 0}, 1000);
    AddPhoto();
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    session.SetCurrentTime(0);
    // The first pass checks the text in one piece and then divides it; the second pass finds the
    // part that came out of that.
    for (const bool isDivided : {false, true}) {
        MVObject& text = *Composition().GetVisibleObjectsAt(0).front();
        EXPECT_EQ(text.GetTransform().GetPosition().GetValueAtTime(text.GetLocalTime(500)).x, 0.1) << isDivided;
        MVEdit(session, "").KeepOnSlide(text);
    }
}

// Boxes that fade in one after the other, and stay, are divided once their slides change places.
TEST_F(SlidesTest, ALabelHangsOnEachPartOfItsBox) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 9000;
    // Each box appears later than the one before and stays until the end, and its label is
    // attached to it. When slides are moved, boxes and labels are cut into parts, and a label must
    // get the part of the box beside it.
    for (const int start : {2000, 4000, 6000}) {
        MVObject& box = Composition().AppendChild(std::make_unique<MVObjectShape>("box"));
        MVObject& label = Composition().InsertChild(0, std::make_unique<MVObjectText>("label"));
        for (MVObject* const each : {&box, &label}) SetTimeSpan(*each, start, 9000);
        box.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        box.GetTransform().GetOpacity().SetKeyAtTime(1, 500);
        label.GetTransform().SetParent(&box.GetTransform(), 0);
    }
    EXPECT_EQ(SetSlideLength(task, session, 5, 4000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    for (const int64_t time : {2300, 3000, 5000, 8000}) {
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(time)) {
            const MVObject* const box = Composition().FindParentObject(*each);
            // An object without a parent is fine. One that has a parent must be visible together
            // with it; a link to a part elsewhere in the show would fail here.
            EXPECT_TRUE(!box || Composition().IsObjectThere(*box, time)) << time << ": " << each->GetName();
        }
    }
}

TEST_F(SlidesTest, WhatAMaskHasOpenedIsOpenOnALaterSlideThatIsMovedOrLeftAlone) {
    session.showsStoryboard = true;
    Composition().duration = 6000;
    SetTimeSpan(Object(0), 0, 6000);
    // The keys of the left object make the slides, while the box comes in at 2000 and opens its
    // mask within 1000 ms, so it is fully open from 3000 on.
    for (const double time : {0, 1000, 4000, 5000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    MVObject& box = Object(1);
    SetTimeSpan(box, 2000, 6000);
    MVNumberParameter& feather = box.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "")).GetFeather();
    for (const double time : {0, 1000}) feather.SetKeyAtTime(time / 100, time);
    for (const bool isMoved : {true, false}) {
        // Two ways to bring a later slide to 1000: moving it there, or deleting the one in front
        // of it. Both times the feather has to be 10, the value of its last key, and must not grow
        // again.
        EXPECT_EQ(isMoved ? MoveSlide(task, session, 3, 1) : DeleteSlide(task, session, 1), LResult::Done);
        MVObject& seen = *Composition().GetVisibleObjectsAt(1100).front();
        ASSERT_TRUE(seen.GetName().starts_with("правый")) << times();
        EXPECT_EQ(seen.GetMasks().Masks()[0].GetFeather().GetValueAtTime(seen.GetLocalTime(1100)), 10);
        session.Undo();
    }
}

// The right object fades in when the second slide begins. Moving slides forth and back must not
// leave a part of it on the slide before, where it would be seen too early.
TEST_F(SlidesTest, WhatHadFadedInOnAnotherSlideDoesntDoSoOverTheOneThatComesBeforeIt) {
    session.showsStoryboard = true;
    for (const double time : {0, 2000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    SetTimeSpan(Object(1), 1000, 3000);
    for (const double time : {0, 500}) Object(1).GetTransform().GetOpacity().SetKeyAtTime(time / 500, time);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    // The start at 1500 comes from the fade, which begins at 1000 and lasts 500 ms.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 1500, 2000));
    EXPECT_EQ(Composition().GetVisibleObjectsAt(900).size(), 1U) << times();
}

// The box is longer than the show and has feather keys at 4000 and 7000, both behind the end at
// 3000. Moving a slide must not pull them in: during the show the feather stays at 40, the value
// of the first key.
TEST_F(SlidesTest, WhatChangesBehindTheEndOfTheShowStaysThere) {
    session.showsStoryboard = true;
    for (const double time : {0, 1000, 2000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    MVObject& box = Object(1);
    SetTimeSpan(box, 0, 9000);
    MVNumberParameter& feather = box.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "")).GetFeather();
    for (const double time : {4000, 7000}) feather.SetKeyAtTime(time / 100, time);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    for (const int64_t time : {0, 1500, 2900}) EXPECT_EQ(feather.GetValueAtTime(box.GetLocalTime(time)), 40) << time;
}

// A nested composition runs through three slides. When the first is deleted, what remains has to
// begin 1000 ms into it, so that each slide shows the same scene as before, and it ends with the
// show at 2000.
TEST_F(SlidesTest, AFigureDoesOnEachSlideWhatItDidThereOnceTheFirstOneIsDeleted) {
    session.showsStoryboard = true;
    for (const double time : {0, 1000, 2000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    MVSourceComposition walker("", LAspectRatio{16, 9}, 3000);
    const MVObject& figure = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&walker));
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(figure.GetLocalTime(0), 1000);
    EXPECT_EQ(figure.GetEnd(), 2000);
}

// The drawing lasts for three slides, yet its duration is reported as 1000, that of the current
// slide. Setting it to 400 must shorten it there and leave the other two slides as they were.
TEST_F(SlidesTest, TheDurationOfADrawingIsForTheCurrentOne) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    EXPECT_EQ(GetObjectDuration(session, Object(0)), 1000);
    SetObjectDuration(session, Object(0).Serial(), 400);
    // The drawing has become three parts. The numbered ones lie on the slides before and behind,
    // and the one with the plain name ends at 1400.
    EXPECT_EQ(times(), "левый 1 0-1000 левый 2 2000-3000 левый 1000-1400 правый 0-3000 ");
}

// The drawing is divided on the second of four slides, and then the show is shortened and restored
// again and again. Neither the spans of the parts nor the starts of the slides may differ
// afterwards.
TEST_F(SlidesTest, OfADividedDrawingReturnWhenTheShowGetsLongerAgain) {
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    MVEdit(session, "").KeepOnSlide(Object(0));
    const std::string before = times();
    // The lengths end a show between two slides as well as in the middle of one; with 500 not even
    // the first slide is complete.
    for (const int64_t shorter : {3000, 2500, 2000, 1500, 1000, 500}) {
        for (const int64_t duration : {shorter, int64_t{4000}})
            SetShowDuration(session.GetProject(), Composition(), duration);
        EXPECT_EQ(times(), before) << shorter;
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000)) << shorter;
    }
}

// Texts are added while the slides are made, and one is taken away from the middle slide. Names
// and spans have to survive each shortening, in steps of 500 ms.
TEST_F(SlidesTest, WithTextsReturnWhenTheShowGetsLongerAgain) {
    session.showsStoryboard = true;
    for (const int64_t slide : {0, 1, 2}) {
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        session.SetCurrentTime(1000 * slide);
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("a"));
    }
    session.SetCurrentTime(1000);
    DeleteObjects(session, {Object(1).Serial()}, "");
    const std::string before = times();
    for (int64_t shorter = 500; shorter < 3000; shorter += 500) {
        for (const int64_t duration : {shorter, int64_t{3000}})
            SetShowDuration(session.GetProject(), Composition(), duration);
        EXPECT_EQ(times(), before) << shorter;
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000)) << shorter;
    }
}

// A drawing that was recoloured on one of them still glides to the next one, but not to one that isn't there.
TEST_F(SlidesTest, RestWhereAnotherOneFollows) {
    // The left object stands at 0, 1 and 2 on three slides and is divided on the second. Then that
    // slide is duplicated, and it is the copy that now has the third slide behind it.
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int slide : {1, 2}) {
        session.SetCurrentTime(1000 * slide);
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), Object(0), position(0), MVPoint{1.0 * slide, 0});
    }
    session.SetCurrentTime(1000);
    MVEdit(session, "").KeepOnSlide(Object(0));
    // The x of the left object at that time, whichever part of it is visible. -1 stands for none
    // and is far from all values that are expected.
    const auto getX = [&](int64_t time) {
        for (MVObject* const each : Composition().GetVisibleObjectsAt(time)) {
            if (each->GetName().starts_with("левый"))
                return each->GetTransform().GetPosition().GetValueAtTime(each->GetLocalTime(time)).x;
        }
        return -1.0;
    };
    EXPECT_NEAR(getX(1500), 1.5, 0.1);
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    // An equal slide follows now, so the original rests at 1. Its copy, from 2000 on, takes over
    // the way from 1 to 2 and is at 1.5 in its middle.
    EXPECT_NEAR(getX(1500), 1, 0.1);
    EXPECT_NEAR(getX(2500), 1.5, 0.1);
}

// A figure would fall apart if only some of its shapes moved on to the next slide.
TEST_F(SlidesTest, ShareWhatWasAddedLater) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("шляпа"));
    }
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The hat came onto the second slide alone, and a slide was added behind that. The hat goes on
    // there in one piece, like the two objects that have been there from the beginning.
    EXPECT_EQ(times(), "шляпа 1000-3000 левый 0-3000 правый 0-3000 ");
    // Writes a new place on the current slide and returns where the object is on the slide before
    // it. A value well above 0 means that it is already on its way there.
    const auto getX = [&](MVObject& object) {
        MVPointParameter& place = object.GetTransform().GetPosition();
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), object, place, MVPoint{1, 0});
        return place.GetValueAtTime(object.GetLocalTime(1500)).x;
    };
    // Both the hat and an older object are tested, as they have to set off together.
    EXPECT_GT(getX(*find("шляпа")), 0.3);
    EXPECT_GT(getX(*find("правый")), 0.3);
}

// The same if some of it was recoloured on a slide
TEST_F(SlidesTest, AFigureStaysTogether) {
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    // Just the left object is divided, so from here on the two halves of the figure consist of
    // different numbers of objects and still have to move as one.
    MVEdit(session, "").KeepOnSlide(*find("левый"));
    // Writes the same x to whatever is visible, in a single edit.
    const auto move = [&](int64_t time, double x) {
        session.SetCurrentTime(time);
        MVEdit edit(session, "");
        for (MVObject* const each : Composition().GetVisibleObjectsAt(time))
            WriteValue(edit, Composition(), *each, each->GetTransform().GetPosition(), MVPoint{x, 0});
    };
    // True if exactly two objects are visible, at the same x, and near the expected one. The first
    // condition also finds a part that is missing or lies there twice.
    const auto areTogether = [&](int64_t time, double about) {
        std::vector<double> places;
        for (MVObject* const each : Composition().GetVisibleObjectsAt(time))
            places.push_back(each->GetTransform().GetPosition().GetValueAtTime(each->GetLocalTime(time)).x);
        return places.size() == 2 && IsSame(places[0], places[1]) && std::abs(places[0] - about) < 0.1;
    };
    // The figure stands at 0, 1, 2 and 3, so in the middle of each slide but the last it is half a
    // unit further.
    for (const int slide : {0, 1, 2, 3}) move(1000 * slide, slide);
    for (const int slide : {0, 1, 2}) EXPECT_TRUE(areTogether(1000 * slide + 500, slide + 0.5)) << slide;
    move(3000, 5);
    // The last slide has the figure at 5 now, so from 2 it comes to (2 + 5) / 2 = 3.5 at half
    // time.
    EXPECT_TRUE(areTogether(2500, 3.5));
    EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    // With the last slide deleted there is nothing to move to, and the figure stays at 2.
    EXPECT_TRUE(areTogether(2500, 2));

    session.commands.Add(ListEditCommands());
    move(1000, 3);
    for (const bool isEdited : {false, true}) {
        CopyWholeSlide(session, 2);
        // The second pass puts an edit in the timeline between copying and pasting; the result of
        // pasting must not depend on it.
        if (isEdited) EditInTimeline();
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdPaste);
        EXPECT_TRUE(areTogether(500, 0.85)) << "it moves on to the next slide";
        session.Undo();
    }
}

// Though one of these slides shows another colour
TEST_F(SlidesTest, AWayThatWasDrawnInTheTimelineStaysWhenSlidesChange) {
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int slide : {1, 2, 3}) position(0).SetKeyAtTime({1.0 * slide, 0}, 1000 * slide);
    session.SetCurrentTime(2000);
    MVEdit(session, "").KeepOnSlide(Object(0));
    // Lists the place of the left object every 250 ms in the world, across its parts. Compared
    // before and after a change of slides, this shows any difference in the way.
    const auto listPlaces = [&] {
        std::vector<MVPoint> places;
        for (int64_t time = 0; time < 4000; time += 250) {
            for (MVObject* const each : Composition().GetVisibleObjectsAt(time)) {
                if (each->GetName().starts_with("левый"))
                    places.push_back(each->LocalToWorld({}, each->GetLocalTime(time)));
            }
        }
        return places;
    };
    // The part in front of the current slide, from 0 to 2000. It contains the way that is bent by
    // hand below.
    MVObject& first = *find("левый 1");
    MVPointParameter& way = first.GetTransform().GetPosition();
    for (const bool isEased : {false, true}) {
        session.showsStoryboard = false;
        {
            MVEdit edit(session, "");
            edit.Change(first);
            // The first pass adds a key away from the straight line, the second one changes the
            // handles of the last key. Both are edits that go beyond moving a figure from slide to
            // slide.
            isEased ? way.SetEaseHandles(way.Keys().back()) : way.UpdateKeyHandles(way.SetKeyAtTime({0, 2}, 1000));
        }
        const std::vector<MVPoint> drawn = listPlaces();
        session.showsStoryboard = true;
        // Changes the last slide alone, which begins at 3000 and stays longer than 1000 ms, so
        // nothing within the 4000 ms that are listed should look different.
        EXPECT_EQ(SetSlideLength(task, session, 3, isEased ? 2000 : 3000), LResult::Done);
        EXPECT_EQ(listPlaces(), drawn) << isEased;
    }
}

TEST_F(SlidesTest, AFigureStaysTogetherWhereverItsSlidesAreMoved) {
    session.showsStoryboard = true;
    // Divides the given number of objects on a slide, beginning with the rearmost. With 1 just one
    // half of the figure is divided, with 2 both.
    const auto recolour = [&](int64_t time, size_t parts) {
        session.SetCurrentTime(time);
        std::vector<MVObject*> objects = Composition().GetVisibleObjectsAt(time);
        objects.resize(parts);
        MVEdit(session, "").KeepOnSlide(objects);
    };
    for (int i = 0; i < 5; ++i) {
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        MVEdit edit(session, "");
        for (MVObject* const each : Composition().GetVisibleObjectsAt(1000 * i))
            WriteValue(edit, Composition(), *each, each->GetTransform().GetPosition(), MVPoint{1.0 * i, 0});
        if (i == 3) recolour(3000, 2);
    }
    {
        MVEdit edit(session, "");
        std::unique_ptr<MVObject> photo[] = {
            MVImageSource("/a.png", LImageFormat(PixelBGRA32, 1280, 720)).CreateObject()};
        // The photo comes in front of the last drawn slide. After a slide is duplicated further
        // on, it begins at 5000, which is where the comparison below ends.
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), photo, 4);
        Composition().InsertChild(place, std::move(photo[0]));
    }
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    recolour(2000, 1);
    const auto expectTogether = [&](const char* when) {
        for (int64_t time = 500; time < 5000; time += 1000) {
            std::vector<double> places;
            for (MVObject* const each : Composition().GetVisibleObjectsAt(time))
                places.push_back(each->GetTransform().GetPosition().GetValueAtTime(each->GetLocalTime(time)).x);
            // Also fails if there are more or fewer than two objects. The first place is compared
            // with itself, so the check is really about the second.
            EXPECT_THAT(places, ElementsAre(places[0], testing::DoubleNear(places[0], 0.001))) << when << time;
        }
    };
    for (const auto& [from, to] : {std::pair(2, 1), {4, 3}})
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
    expectTogether("");
    session.commands.Add(ListEditCommands());
    for (const bool isEdited : {false, true}) {
        EXPECT_EQ(CutWholeSlide(task, session, 3), LResult::Done);
        // Another edit between cutting and pasting, for the second pass. The two halves have to
        // stay together although the pasted slide is no longer put back right after it was cut.
        if (isEdited) EditInTimeline();
        session.SetCurrentTime(1000);
        session.commands.Run(session, kCmdPaste);
        expectTogether(isEdited ? "cut, edited and pasted " : "cut and pasted ");
    }
}

TEST_F(SlidesTest, GoOnGlidingWhenTheyAreCutAndPastedAfterAnotherEdit) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), Object(0), position(0), MVPoint{1.0 * i, 0});
    }
    // Writes the places of the left object into a string, one for every half second. One decimal
    // is enough, as it moves by 0.5 in that time.
    const auto getPlaces = [&] {
        std::string places;
        for (int64_t time = 0; time < 4000; time += 500) {
            for (MVObject* const each : Composition().GetVisibleObjectsAt(time)) {
                if (each->GetName().starts_with("левый"))
                    places += FormatString("%.1f ", each->LocalToWorld({}, each->GetLocalTime(time)).x);
            }
        }
        return places;
    };
    const std::string before = getPlaces();
    // Takes a slide from the middle, the first one and the last one. Each is pasted at the time
    // where it had begun, so the whole way has to be as before.
    for (const int slide : {1, 0, 3}) {
        EXPECT_EQ(CutWholeSlide(task, session, slide), LResult::Done);
        EditInTimeline();
        session.SetCurrentTime(1000 * slide);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(getPlaces(), before) << slide;
    }
}

// Before the photo came between them, one of its parts went on to an equal place.
TEST_F(SlidesTest, AFigureStaysTogetherWhenAPhotoFollows) {
    session.showsStoryboard = true;
    // Both halves begin at the same place. They stand at 0 on the first two slides and at 1 on the
    // third and on its copy.
    for (MVObject& part : Composition().Objects()) part.GetTransform().GetPosition().constant = {};
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(2000);
    for (const char* name : {"левый", "правый"}) {
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), *find(name), find(name)->GetTransform().GetPosition(), MVPoint{1, 0});
    }
    EXPECT_EQ(DuplicateSlide(task, session, 2), LResult::Done);
    session.SetCurrentTime(3000);
    MVEdit(session, "").KeepOnSlide(*find("левый"));
    std::unique_ptr<MVObject> photo[] = {MVImageSource("/a.png", kPhoto).CreateObject()};
    // Makes room for a photo between the third slide and its copy. The left half was divided on
    // that copy and the right one wasn't, yet both have to be on the same way at 1300.
    PlaceOnSlides(MVEdit(session, "").ChangeProject(), Composition(), photo, 3);
    std::vector<double> places;
    for (MVObject* const each : Composition().GetVisibleObjectsAt(1300))
        places.push_back(each->GetTransform().GetPosition().GetValueAtTime(each->GetLocalTime(1300)).x);
    EXPECT_THAT(places, ElementsAre(places[0], testing::DoubleNear(places[0], 0.001)));
}

TEST_F(SlidesTest, OnlyTheFigureItselfMovesOnToItsNextSlide) {
    session.commands.Add(ListEditCommands());
    // A copy of the fox from the first slide is pasted, once in the storyboard onto the third
    // slide and once in the timeline onto the first. The fox itself goes on moving to 1, and the
    // copy must not disturb that.
    for (const bool isOnSlide : {true, false}) {
        session.CreateProject();
        session.showsStoryboard = true;
        Composition().AppendChild(std::make_unique<MVObjectShape>("лиса"));
        for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        session.SetCurrentTime(1000);
        {
            MVEdit edit(session, "");
            edit.KeepOnSlide(*find("лиса"));
            WriteValue(edit, Composition(), *find("лиса"), find("лиса")->GetTransform().GetPosition(), MVPoint{1, 0});
        }
        MVObject& first = *Composition().GetVisibleObjectsAt(0)[0];
        Composition().SelectObject(first);
        session.showsStoryboard = isOnSlide;
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdCopy);
        session.SetCurrentTime(isOnSlide ? 2000 : 0);
        session.commands.Run(session, kCmdPaste);
        session.showsStoryboard = true;
        MVObject& copy = *session.GetSelectedObjects()[0];
        // An edit that touches the copy without setting a value, to see that the ways stay as they
        // are afterwards.
        MVEdit(session, "").Change(copy);
        EXPECT_NEAR(first.GetTransform().GetPosition().GetValueAtTime(500).x, 0.5, 0.1) << isOnSlide;
        // The copy rests at the place it was copied from until the show ends; it hasn't taken over
        // the way to 1.
        if (isOnSlide) EXPECT_EQ(copy.GetTransform().GetPosition().GetValueAtTime(copy.GetLocalTime(2999)).x, 0);
    }
}

// The third of four slides is shown when the drawing is slowed down. Its part there begins at
// 2000, and the slides before it keep their starts and both of their objects.
TEST_F(SlidesTest, TheSpeedOfADrawingIsForTheCurrentOne) {
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(2000);
    SetObjectSpeed(session, find("левый")->Serial(), 0.5);
    EXPECT_EQ(GetTimeSpan(*find("левый")).start, 2000);
    // Just the starts up to the current slide are compared; how the slower drawing changes those
    // behind it is left open.
    EXPECT_THAT(starts(), testing::IsSupersetOf({0.0, 1000.0, 2000.0}));
    for (const int64_t time : {0, 1000, 2000}) EXPECT_EQ(Composition().GetVisibleObjectsAt(time).size(), 2U) << time;
}

TEST_F(SlideShow, ATitleIsDeletedOnTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9000);
    DeleteObjects(session, {find("титул")->Serial(), find("подпись")->Serial()}, "");
    std::string seen;
    for (const int64_t time : {0, 5000, 9000, 13'000})
        seen += FormatString("%d ", Composition().GetVisibleObjectsAt(time).size());
    // One number for each photo. On the third the photo is alone, and on the others something is
    // still in front of it.
    EXPECT_EQ(seen, "2 2 1 2 ");
}

// In the timeline, their ends were set by eye.
TEST_F(SlideShow, ATitleIsDeletedOnlyWhereItReachesOntoTheCurrentSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // The photos change at 4000, 8000 and 12 000. The caption reaches 300 ms into the third one,
    // and the title ends 1900 ms into the fourth, so neither ends at a border.
    SetTimeSpan(*find("подпись"), 4500, 8300);
    find("титул")->duration = 13'900;
    for (const int command : {kCmdDelete, kCmdCut}) {
        // Deleting on the slide where an object ends cuts it off at the start of that slide: the
        // title keeps 0 to 12 000, the caption 4500 to 8000.
        for (const auto& [name, time, left] :
             {std::tuple("титул", 12'000, MVTimeSpan{0, 12'000}), {"подпись", 8000, {4500, 8000}}}) {
            session.SetCurrentTime(time);
            Composition().SelectObject(*find(name));
            session.commands.Run(session, command);
            const MVObject* const rest = find(std::string(name) + " 1");
            // The object with the plain name was the piece on the current slide and is gone. What
            // is left of it has a number.
            ASSERT_TRUE(rest && !find(name)) << command;
            EXPECT_EQ(GetTimeSpan(*rest), left) << command;
            session.Undo();
        }
    }
}

TEST_F(SlideShow, APhotoIsDeletedAsAWholeThoughItReachesBehindTheNextOne) {
    session.showsStoryboard = true;
    // The photo now lasts from 8000 to 13 000 and overlaps the next one, as for a transition.
    // Unlike a title, it must not be cut at 12 000 and leave its first part behind.
    find("c")->duration = 5000;
    session.SetCurrentTime(12'000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    EXPECT_EQ(Names().find("c"), std::string::npos) << Names();
}

// The title is deleted on the first drawn slide, in front of a photo of 5000 ms. When slides are
// moved, the gap has to go along with that drawn slide.
TEST_F(SlideShow, ATitleStaysAwayFromTheDrawnSlideOnWhichItWasDeleted) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectShape>("лиса", 0, 5000);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const size_t place = PlaceNewPhoto(1);
    Composition().InsertChild(place, std::move(added_[0]));
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("титул")), 0, Composition().duration);
    session.SetCurrentTime(0);
    DeleteObjects(session, {Object(0).Serial()}, "");
    const auto isThere = [&](int64_t time) {
        const std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(time);
        return std::ranges::any_of(seen, [](const MVObject* each) { return each->GetName().starts_with("титул"); });
    };
    // Moving the photo back leaves the drawn slide in front, so the title is missing at 500.
    // Moving that slide behind the photo puts it at 5000 to 6000, so it is missing at 5500.
    for (const auto& [from, to, without] : {std::tuple(1, 2, 500), {0, 1, 5500}}) {
        EXPECT_EQ(MoveSlide(task, session, static_cast<size_t>(from), static_cast<size_t>(to)), LResult::Done);
        for (const int64_t time : {500, 1500, 5500, 7500}) EXPECT_EQ(isThere(time), time != without) << times();
        session.Undo();
    }
}

// Between the others, and at the end
TEST_F(SlideShow, ATitleThatWasDeletedOnOneSlideIsOnNewPhotos) {
    session.showsStoryboard = true;
    // The title is deleted on the first photo or on the second one. Three photos are then added:
    // right behind the gap, in front of "d", and at the end.
    for (const int64_t deleted : {0, 5000}) {
        session.SetCurrentTime(deleted);
        DeleteObjects(session, {find("титул")->Serial()}, "Удалить");
        session.SetCurrentTime(0);
        for (const char* const next : {deleted == 0 ? "b" : "c", "d", ""}) {
            const size_t place = PlaceNewPhoto(*next ? std::optional(SlideOf(next)) : std::nullopt);
            Composition().InsertChild(place, std::move(added_[0]));
        }
        std::string seen;
        // With three photos of 5000 ms the show is 31 000 ms long, which gives eight samples. Each
        // writes a T for a title and a space, so two titles would show as TT, and a gap as a space
        // without a letter.
        for (int64_t time = 2000; time < Composition().duration; time += 4000) {
            for (const MVObject* const object : Composition().GetVisibleObjectsAt(time))
                seen += object->GetName().starts_with("титул") ? "T" : "";
            seen += ' ';
        }
        // The one gap lies where the title was deleted, in the first or in the second sample; the
        // new photos have the title.
        EXPECT_EQ(seen, deleted == 0 ? " T T T T T T T " : "T  T T T T T T ");
        UndoAll();
    }
}

// What is known about the deleted part has to be copied with the show. The objects go to a new
// composition by way of the clipboard, and a photo added there must get the title as well.
TEST_F(SlideShow, ATitleThatWasDeletedOnOneSlideIsOnNewPhotosInACopyOfTheShow) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    session.SetCurrentTime(4000);
    DeleteObjects(session, {find("титул")->Serial()}, "");
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    const size_t place = PlaceNewPhoto(SlideOf("d"));
    const int64_t time = Composition().InsertChild(place, std::move(added_[0])).GetStart() + 2000;
    // The title has to be the frontmost object in the middle of the new photo, which also means
    // that it isn't hidden behind it.
    EXPECT_TRUE(Composition().GetVisibleObjectsAt(time).back()->GetName().starts_with("титул")) << times();
}

TEST_F(SlideShow, TitlesEndInOtherFilmsWhereTheirOwnEnded) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3);
    DeleteObjects(session, {find("d")->Serial()}, "");
    // The name reaches 5000 ms beyond the end of its show, which is at 3000. Pasted in front of a
    // photo, it would lie over that one, too, if it weren't cut.
    Add<MVObjectText>("имя", 1000, 8000);  // dragged there in the timeline
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    AddPhoto();
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    // The name ends at 3000 as the pasted show did, and the photo has been moved on to 3000.
    EXPECT_EQ(times(), "лиса 0-3000 имя 1000-3000 photo 3000-8000 ");
}

// Two of them would lie on each other.
TEST_F(SlideShow, ATitleThatWasDeletedOnOneSlideIsOnceOnNewPhotos) {
    session.showsStoryboard = true;
    session.SetCurrentTime(4000);
    DeleteObjects(session, {find("титул")->Serial()}, "");
    // The title was missing on "b". With the order now b, c, a, d, its parts from the first photo
    // and from the last two lie around the place for the new one.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    const size_t place = PlaceNewPhoto(SlideOf("d"));
    const int64_t time = Composition().InsertChild(place, std::move(added_[0])).GetStart() + 2000;
    const auto isTitle = [](const MVObject* seen) { return seen->GetName().starts_with("титул"); };
    // Either part could be extended over the new photo. Exactly one of them should be.
    EXPECT_EQ(std::ranges::count_if(Composition().GetVisibleObjectsAt(time), isTitle), 1) << times();
}

// The skater crosses the whole show and turns round shortly after 9000, on photo "c". When that
// photo goes to the front, the turn must stay with the way across the show, at 9000, and not go
// along with the photo.
TEST_F(SlideShow, WhoGlidesOverAllPhotosStillTurnsRoundOnTheWay) {
    Add<MVObjectShape>("конькобежец", 0, 16'000);
    MVTransform& skater = find("конькобежец")->GetTransform();
    skater.GetPosition().SetKeyAtTime({-1, 0}, 0);
    skater.GetPosition().SetKeyAtTime({1, 0}, 16'000);
    for (const double time : {9000, 9100}) skater.GetScale().SetKeyAtTime({time == 9000 ? 1.0 : -1.0, 1}, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(skater.GetScale().Keys()[0].time + static_cast<double>(find("конькобежец")->origin), 9000);
}

// The mask opens evenly from the first to the last moment of the show. Moving a photo may not
// leave keys at the borders of the slides, which would make it open at changing speeds.
TEST_F(SlideShow, AMaskThatOpensOverAllPhotosStillDoesSoAtOnePace) {
    Add<MVObjectShape>("след", 0, 16'000);
    find("след")->GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, ""));
    MVNumberParameter& expansion = find("след")->GetMasks().Masks()[0].GetExpansion();
    for (const double time : {0, 16'000}) expansion.SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_THAT(expansion.CopyKeyTimes(), testing::ElementsAre(0, 16'000));
}

// It flies over "b" and "c", rests there, and goes out.
TEST_F(SlideShow, AMeteorStaysWithItsTrailOnAShorterShow) {
    for (const char* name : {"метеор", "след"}) Add<MVObjectShape>(name, 5000, 12'000);
    const auto get = [&](const char* name) -> MVTransform& { return find(name)->GetTransform(); };
    // The meteor arrives 5700 ms after its start and then fades out until 7000. The trail is fully
    // grown at the same moment, so three keys in two objects belong together.
    for (const double time : {0, 5700}) get("метеор").GetPosition().SetKeyAtTime({time / 5700, 0}, time);
    for (const double time : {5700, 7000}) get("метеор").GetOpacity().SetKeyAtTime(time > 5700 ? 0 : 1, time);
    for (const double time : {0, 5700, 7000})
        get("след").GetScale().SetKeyAtTime({std::min(time / 5700, 1.0), 1}, time);
    const auto expectTogether = [&] {
        const double arrival = get("след").GetScale().Keys()[1].time;
        EXPECT_EQ(get("метеор").GetPosition().Keys()[1].time, arrival) << times();
        EXPECT_EQ(get("метеор").GetOpacity().Keys()[0].time, arrival) << times();
    };
    // The time lies one millisecond behind the arrival at 10 700, so the slide that contains what
    // follows it is found. It is made much shorter, to 400 ms.
    EXPECT_EQ(SetSlideLength(task, session, FindSlideAtTime(ListSlides(Composition()), 10'701), 400), LResult::Done);
    expectTogether();
    session.Undo();
    // The same with a whole photo less. The keys may move, but the arrival, the end of the trail
    // and the beginning of the fade must still coincide.
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    expectTogether();
}

// A callout comes in and goes out on photo "b", by growing and shrinking or by flying. When the
// photo gets longer, the beginning keeps its times, and the going out is moved to the new end.
TEST_F(SlideShow, CalloutsGoOutAtTheEndOfALongerPhoto) {
    session.showsStoryboard = true;
    for (const bool shrinks : {false, true}) {
        Add<MVObjectShape>("сноска", 4000, 8000);
        As<MVObjectShape>(find("сноска"))->GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
        const auto getTimes = [&] {
            MVTransform& transform = find("сноска")->GetTransform();
            return (shrinks ? transform.GetScale() : transform.GetPosition()).CopyKeyTimes();
        };
        for (const auto& [time, size] : {std::pair(0, 0.0), {700, 1}, {3300, 1}, {4000, 0}}) {
            MVTransform& transform = find("сноска")->GetTransform();
            if (shrinks)
                transform.GetScale().SetKeyAtTime({size, 1}, time);
            else
                transform.GetPosition().SetKeyAtTime({2 - 2 * size, 0}, time);
        }
        SetObjectDuration(session, find("b")->Serial(), 9000);
        // The photo grows from 4000 to 9000 ms. The last two keys are 5000 later, 3300 becoming
        // 8300 and 4000 becoming 9000.
        EXPECT_THAT(getTimes(), testing::ElementsAre(0, 700, 8300, 9000)) << shrinks;
        Composition().DeleteObject(*find("сноска"));
        UndoAll();
    }
}

TEST_F(SlideShow, CaptionsStillFadeOutWhileTheNextPhotoFadesInAfterALongerOne) {
    session.showsStoryboard = true;
    find("b")->duration = 5000;
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    for (const double time : {0, 1000}) fade.SetKeyAtTime(time / 1000, time);
    // The name covers photo "b" from 4000 to 9000 and fades out while "c" fades in over it from
    // 8000. Its end belongs to "b", although another photo begins before that.
    Add<MVObjectText>("имя", 4000, 9000);
    for (const auto& [time, opacity] : {std::pair(0, 0), {500, 1}, {4500, 1}, {5000, 0}})
        find("имя")->GetTransform().GetOpacity().SetKeyAtTime(opacity, time);
    // First longer, then back to the length it had. The way back has to give the original keys
    // again: 4500 and 5000.
    for (const int length : {8000, 5000}) {
        SetObjectDuration(session, find("b")->Serial(), length);
        EXPECT_EQ(find("имя")->duration, length);
        EXPECT_THAT(find("имя")->GetTransform().GetOpacity().CopyKeyTimes(),
                    testing::ElementsAre(0, 500, length - 500, length));
    }
}

// The photos overlap by 1000 ms, in which the next one fades in, and "b" gets blurred during its
// last 1500. The blur has to move to the new end and keep its length.
TEST_F(SlideShow, PhotosThatFadeInStillGetBlurredAtTheirEnd) {
    session.showsStoryboard = true;
    find("b")->duration = 5000;
    for (const char* const photo : {"b", "c"}) {
        for (const double time : {0, 1000}) find(photo)->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    MVEffect& blur = find("b")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (const double time : {3500, 5000}) radius.SetKeyAtTime(time > 3500, time);
    SetObjectDuration(session, find("b")->Serial(), 8000);
    // The photo has 3000 ms more, so 3500 and 5000 become 6500 and 8000.
    EXPECT_THAT(radius.CopyKeyTimes(), testing::ElementsAre(6500, 8000));
    EXPECT_EQ(radius.GetValueAtTime(8000), 1);
}

// The heading is sharp except for half a second at each end. With another photo at the front these
// ends must stay at the ends of the heading, measured from its inPoint, and not move with a photo.
TEST_F(SlideShow, AHeadingThatGetsBlurredInAndOutStillDoesSoOnOtherPhotos) {
    Add<MVObjectShape>("заголовок", 0, 16'000);
    MVEffect& blur = find("заголовок")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (const auto& [time, value] : {std::pair(0, 1), {500, 0}, {15'500, 0}, {16'000, 1}})
        radius.SetKeyAtTime(value, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    const auto start = static_cast<double>(find("заголовок")->inPoint);
    const double end = start + static_cast<double>(find("заголовок")->duration);
    EXPECT_THAT(radius.CopyKeyTimes(), testing::ElementsAre(start, start + 500, end - 500, end));
}

TEST_F(SlideShow, WhatIsBlurredOnOnePhotoIsSharpOnALongerOneBeforeThat) {
    Add<MVObjectShape>("знак", 0, 16'000);
    MVEffect& blur = find("знак")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    // The jump takes one frame, from 3967 to 4000, where photo "b" begins. It belongs to the cut
    // between the photos, so it has to stay that short and go with it.
    for (const double time : {0, 3967, 4000}) radius.SetKeyAtTime(time == 4000, time);  // from one frame to the next
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 7000), LResult::Done);
    // The first photo is 3000 ms longer, and the cut lies at 7000 now. Shortly before it the sign
    // must still be sharp.
    for (const double time : {5000, 6960, 7000}) EXPECT_EQ(radius.GetValueAtTime(time), time == 7000) << time;
}

// The heading begins 500 ms after "b" and ends 500 ms before "c" does. On a copy of either photo,
// these gaps must not appear again in the middle of it.
TEST_F(SlideShow, AHeadingThatComesShortlyAfterItsPhotoDoesntBlinkOnACopyOfThat) {
    Composition().DeleteObject(*find("слова"));
    Add<MVObjectText>("глава", 4500, 11'500);  // over "b" and "c"
    for (const char* const photo : {"b", "c"}) {
        EXPECT_EQ(DuplicateSlide(task, session, SlideOf(photo)), LResult::Done);
        // One photo of 4000 ms more lies under the heading, so it ends at 15 500 instead of 11
        // 500, in one piece.
        EXPECT_EQ(GetTimeSpan(*find("глава")), (MVTimeSpan{4500, 15'500})) << photo;
        UndoAll();
    }
}

// The logo ends 500 ms before the show and fades out just before that. The last photo gets 2000 ms
// shorter, and the logo has to keep its distance from the end.
TEST_F(SlideShow, ALogoThatEndsShortlyBeforeTheShowStillFadesOutThere) {
    session.showsStoryboard = true;
    Add<MVObjectShape>("логотип", 500, 15'500);
    for (const auto& [time, opacity] : {std::pair(0, 0), {500, 1}, {14'500, 1}, {15'000, 0}})
        find("логотип")->GetTransform().GetOpacity().SetKeyAtTime(opacity, time);
    SetObjectDuration(session, find("d")->Serial(), 2000);
    EXPECT_EQ(find("логотип")->GetEnd(), 13'500);
    // The fade moves by the same 2000 ms, from 14 500 and 15 000 to 12 500 and 13 000. Fading in
    // isn't affected.
    EXPECT_THAT(find("логотип")->GetTransform().GetOpacity().CopyKeyTimes(),
                testing::ElementsAre(0, 500, 12'500, 13'000));
}

// It moves while photo "c" follows "b", and its mask opens.
TEST_F(SlideShow, AWayOverACutIsMadeOnThePhotoBehindThat) {
    Add<MVObjectShape>("метка", 0, 16'000);
    find("метка")->GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, ""));
    const auto place = [&]() -> MVPointParameter& { return find("метка")->GetTransform().GetPosition(); };
    const auto mask = [&]() -> MVNumberParameter& { return find("метка")->GetMasks().Masks()[0].GetExpansion(); };
    // The way from 0 to 1 begins 1000 ms before the cut between "b" and "c" and ends 1000 ms after
    // it. Once the two are separated, it can't run over that cut any more.
    for (const double time : {7000, 9000}) {
        place().SetKeyAtTime({time > 7000 ? 1.0 : 0, 0}, time);
        mask().SetKeyAtTime(time > 7000 ? 1.0 : 0, time);
    }
    const auto getPlaces = [&](std::initializer_list<double> times) {
        std::string text;
        for (const double time : times) {
            text += FormatString("%.2f ", place().GetValueAtTime(time).x);
            // The mask has the same values as the way, so it must have been treated alike at each
            // of these times.
            EXPECT_DOUBLE_EQ(mask().GetValueAtTime(time), place().GetValueAtTime(time).x) << time;
        }
        return text;
    };
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // Photo "c" lies at 4000 now. The mark is at 0 when it begins and reaches 1 by 5000. On "b",
    // from 8000, it stays at 0, and on "d" it is at 1.
    EXPECT_EQ(getPlaces({3900, 4000, 5000, 7900, 8000, 11'900, 12'000}), "0.00 0.00 1.00 1.00 0.00 0.00 1.00 ");
    UndoAll();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(getPlaces({3900, 4000, 5000}), "0.00 0.00 1.00 ");
}

// The bird turns by 45 degrees while it flies away on the last photo. When that photo is deleted,
// neither may be squeezed onto the end of the one before.
TEST_F(SlideShow, AFigureDoesntTurnWhereItNoLongerFliesAway) {
    Add<MVObjectShape>("птица", 0, 16'000);
    MVTransform& bird = find("птица")->GetTransform();
    for (const auto& [x, time] : {std::pair(0, 3000), {1, 5000}, {1, 14'000}, {2, 15'500}})
        bird.GetPosition().SetKeyAtTime({static_cast<double>(x), 0}, time);
    for (const double time : {14'000, 15'500}) bird.GetRotation().SetKeyAtTime(time > 14'000 ? 45 : 0, time);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    // The show ends at 12 000 now. Shortly before that the bird must not have begun to turn.
    EXPECT_EQ(bird.GetRotation().GetValueAtTime(11'900), 0);
}

TEST_F(SlideShow, WhatRestsOnAPhotoDoesSoWhereverThatIsMoved) {
    // Where the badge is at a given time after the beginning of a photo, wherever that lies now.
    // If no badge is there, the result is infinite and equals none of the expected places.
    const auto getPlace = [&](const char* photo, double seen) {
        const int64_t time = find(photo)->GetStart() + static_cast<int64_t>(seen);
        const auto visible = Composition().GetVisibleObjectsAt(time);
        const auto isBadge = [](const MVObject* each) { return each->GetName().starts_with("значок"); };
        const auto badge = std::ranges::find_if(visible, isBadge);
        return badge == visible.end() ? HUGE_VAL : (*badge)->LocalToWorld({0, 0}, (*badge)->GetLocalTime(time)).x;
    };
    // The badge moves from 0 to 1 within photo "b", from 5500 to 7900 or from 4500 to 6900. It
    // therefore rests at 1 on "c", and that has to be so wherever "c" goes.
    for (const auto& [start, from] : {std::pair{0, 5500.0}, std::pair{4000, 4500.0}}) {  // over all; only on b and c
        Add<MVObjectShape>("значок", start, start > 0 ? 12'000 : 16'000);
        As<MVObjectShape>(find("значок"))->GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
        MVPointParameter& place = find("значок")->GetTransform().GetPosition();
        place.SetKeyAtTime({0, 0}, from - start);
        place.SetKeyAtTime({1, 0}, from + 2400 - start);  // it moves on b
        for (const char* const target : {"a", "d"}) {
            EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf(target)), LResult::Done);
            for (const double seen : {100, 2000, 3900}) EXPECT_EQ(getPlace("c", seen), 1) << target << seen;
            // Photo "b" keeps the movement itself, so the badge begins there at 0 and has arrived
            // 50 ms before its end.
            EXPECT_EQ(getPlace("b", 100), 0);
            EXPECT_EQ(getPlace("b", 3950), 1);
            session.Undo();
        }
        for (const char* const next : {"a", "b"}) {
            // A badge that begins with "b" isn't on a photo placed before it, so this part is just
            // for the one that lies over the whole show.
            if (start > 0) continue;
            const size_t index = PlaceNewPhoto(SlideOf(next));
            Composition().InsertChild(index, std::move(added_[0])).SetName("new");
            for (const double seen : {100, 2000, 3900}) EXPECT_EQ(getPlace("new", seen), 0) << next << seen;
            // Cutting the way into pieces must not leave tiny slides behind: a badge's key close
            // to a cut could otherwise make one of a few milliseconds.
            for (const MVSlide& slide : ListSlides(Composition())) EXPECT_GE(slide.GetLength(), 100) << next;
            EXPECT_EQ(DeleteSlide(task, session, SlideOf("new")), LResult::Done);
        }
        const auto move = [&](const char* photo, const char* target) {
            EXPECT_EQ(MoveSlide(task, session, SlideOf(photo), SlideOf(target)), LResult::Done);
            return find("значок")->GetTransform().GetPosition().Keys().size();
        };
        size_t count = 0;
        for (int round = 0; round < 4; ++round) {
            // Four moves that lead back to the same order of photos: a, b, c, d. The sum of the
            // key counts is taken over all of them.
            const size_t keys = move("c", "a") + move("a", "d") + move("b", "c") + move("a", "b");
            // The first two rounds compare the count with itself, as the keys may still settle
            // there. From the third on, it has to equal that of the round before.
            EXPECT_EQ(round > 1 ? count : keys, keys);  // it gets no more of them each time
            count = keys;
        }
        Composition().DeleteObject(*find("значок"));
    }
}

// A nested composition begins with the second drawn slide, and this is made longer. The object
// must stay whole and grow with the slide, whether its source is long enough or not.
TEST_F(SlidesTest, ANestedCompositionBehindDrawnSlidesGoesOnOrStandsStillWhenOneGetsLonger) {
    MVSourceComposition stars("звёзды", {16, 9}, 9000);
    for (const int64_t length : {9000, 4000}) {
        stars.duration = length;
        Composition().RemoveChildren();
        Composition().duration = 6000;
        MVObject& dot = Composition().AppendChild(std::make_unique<MVObjectShape>("точка"));
        dot.duration = 6000;
        for (const double time : {0, 2000, 4000}) dot.GetTransform().GetPosition().SetKeyAtTime({time / 6000, 0}, time);
        SetTimeSpan(Composition().AppendChild(std::make_unique<MVObjectComposition>(&stars)), 2000, 6000);
        EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
        EXPECT_EQ(Composition().ListObjects().size(), 2) << times();
        EXPECT_EQ(GetTimeSpan(Object(1)), (MVTimeSpan{2000, 7000}));
        // It needs 5000 ms after the change. A source of 9000 goes on playing; one of 4000 has to
        // hold its last picture from 4000 on.
        EXPECT_EQ(Object(1).stillFrom, length == 4000 ? 4000 : 0);
    }
}

// Three scenes of 2000 ms play over two slides, and the border between these lies in the middle of
// the second scene. When the first slide gets another length, the second must still show the same
// moments.
TEST_F(SlidesTest, ScenesOfACartoonKeepTheirTimesOnTheNextSlide) {
    MVSourceComposition jump("прыжок", {16, 9}, 2000);
    for (const double length : {5000, 2500}) {
        Composition().RemoveChildren();
        Composition().duration = 6000;
        MVObject& dot = Composition().AppendChild(std::make_unique<MVObjectShape>("точка"));
        dot.duration = 6000;
        for (const double time : {0, 3000}) dot.GetTransform().GetPosition().SetKeyAtTime({time / 6000, 0}, time);
        for (const int64_t start : {0, 2000, 4000}) {
            MVObject& scene = Composition().AppendChild(std::make_unique<MVObjectComposition>(&jump));
            SetTimeSpan(scene, start, start + 2000);
        }
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        for (int64_t time = 0; time < 3000; time += 500) {  // on the second slide, which began in the middle of one
            const auto start = static_cast<int64_t>(length);
            std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(start + time);
            // Removes the dot, which has no source that plays, so that just the scene is left.
            std::erase_if(seen, [](const MVObject* each) { return each->GetSourceDuration() == 0; });
            ASSERT_EQ(seen.size(), 1) << length << ", " << time;
            // The second slide began at 3000, which is 1000 ms into a scene. Wherever it begins
            // now, the scene must be that far at its start, and the next one follows 1000 ms
            // later.
            EXPECT_EQ(static_cast<int64_t>(seen[0]->GetLocalTime(start + time)) % 2000, (time + 1000) % 2000);
        }
    }
}

// The logo flies in late on photo "a", which is then moved to the end. The flight belongs to the
// show and not to that photo: it must still take place on whichever photo comes first.
TEST_F(SlideShow, ALogoThatFliesInLateIsThereOnAllLaterPhotosInAnyOrder) {
    Add<MVObjectShape>("логотип", 0, 16'000);
    As<MVObjectShape>(find("логотип"))->GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
    MVPointParameter& place = find("логотип")->GetTransform().GetPosition();
    place.SetKeyAtTime({2, 0}, 2400);  // outside the frame
    place.SetKeyAtTime({0.5, 0}, 2900);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    const MVObject& logo = *find("логотип");
    EXPECT_EQ(place.GetValueAtTime(logo.GetLocalTime(1000)).x, 2);
    // From 2900 on the logo is at its place, so it has to be there on each of the photos,
    // including "a" in its new position.
    for (const int64_t time : {3000, 8000, 13'000, 15'000})
        EXPECT_EQ(place.GetValueAtTime(logo.GetLocalTime(time)).x, 0.5) << time;
}

// The axis has keys for 8000 ms, but its own bar ends after 4000. The arrow attached to it is seen
// longer and goes on turning, so the axis matters beyond its end.
TEST_F(SlideShow, AFigureGoesOnTurningThoughTheBarOfItsParentIsShorter) {
    Add<MVObjectNull>("ось", 4000, 8000);
    Add<MVObjectShape>("стрелка", 4000, 12'000);
    MVTransform& axis = find("ось")->GetTransform();
    for (const double time : {0, 8000}) axis.GetRotation().SetKeyAtTime(time / 8000, time);
    find("стрелка")->GetTransform().LinkParent(&axis);
    const auto getTip = [&](const char* photo) {
        const int64_t time = find(photo)->GetStart() + 3000;
        const auto seen = Composition().GetVisibleObjectsAt(time);
        const auto isArrow = [](const MVObject* each) { return each->GetName().starts_with("стрелка"); };
        const auto arrow = std::ranges::find_if(seen, isArrow);
        return arrow == seen.end() ? MVPoint() : (*arrow)->LocalToWorld({1, 0}, (*arrow)->GetLocalTime(time));
    };
    // The tip of the arrow is noted in the middle of its turn on both photos. After "b" has moved
    // to the front, each photo must show the arrow at the same angle as before.
    const MVPoint before[] = {getTip("b"), getTip("c")};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_NEAR(getTip("b").y, before[0].y, 1e-6);
    EXPECT_NEAR(getTip("c").y, before[1].y, 1e-6);
}

TEST_F(SlideShow, AFigureWalksWithItsParentsToTheEndOfItsSlide) {
    Add<MVObjectNull>("тело", 0, 16'000);  // its last key lies where the next slide begins
    Add<MVObjectNull>("бёдра", 0, 16'000);
    Add<MVObjectShape>("голова", 4000, 8000);
    MVPointParameter& way = find("тело")->GetTransform().GetPosition();
    // The body goes from 1 to 2 while "b" is seen, and its last key lies exactly on the cut to the
    // next photo. The head hangs on it through the hips, which have no keys of their own.
    for (const double time : {4000, 8000}) way.SetKeyAtTime({time / 4000, 0}, time);
    find("бёдра")->GetTransform().LinkParent(&find("тело")->GetTransform());
    find("голова")->GetTransform().LinkParent(&find("бёдра")->GetTransform());
    const auto getHeadAtEnd = [&] {
        const int64_t time = find("b")->GetStart() + 3900;
        return find("голова")->LocalToWorld({0, 0}, find("голова")->GetLocalTime(time)).x;
    };
    const double before = getHeadAtEnd();
    // Puts "a" behind "b", so the walk is now at the very beginning. Its end must still be
    // reached, though another photo now follows at the cut.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 1), LResult::Done);
    EXPECT_NEAR(getHeadAtEnd(), before, 1e-6);
}

// The user has selected both, and they will be changed.
TEST_F(SlideShow, WhatWasCutOffFromAPhotoIsStillThereWhenAFigureIsDivided) {
    session.showsStoryboard = true;
    TellTale(3);
    PlaceNewPhoto();
    MVObject& next = Composition().InsertChild(0, std::move(added_[0]));
    for (const double x : {0, 1}) next.GetTransform().GetOpacity().SetKeyAtTime(x, 1000 * x);
    MVObject& photo = *Composition().ListObjects()[1];
    // The serial number is kept rather than a reference, since the last check is whether the
    // object can still be found at all.
    const MVSerial end = Composition().InsertChild(1, CloneNode(photo)).Serial();
    photo.duration += 500;
    // Photo and copy have the same clock, so an inPoint at the end of the photo makes the copy
    // continue it without a gap for another 500 ms.
    Composition().FindObject(end)->inPoint = photo.inPoint + photo.duration;
    Composition().FindObject(end)->duration = 500;
    session.SetCurrentTime(1500);
    MVEdit edit(session, "");
    // The remnant lies behind the current slide. Dividing the fox together with it must not remove
    // it while the user still has it selected.
    edit.KeepOnSlide({find("лиса"), Composition().FindObject(end)});
    EXPECT_NE(Composition().FindObject(end), nullptr);
}

// Two objects have gaps on neighbouring photos: the sign on "a" and the title on "b". A photo
// added behind both must get each of them, as one gap must not be taken for that of the other.
TEST_F(SlideShow, ABadgeKeepsNoTitleFromNewPhotos) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 0, 16'000);
    for (const auto& [time, name] : {std::pair(0, "знак"), {4000, "титул"}}) {
        session.SetCurrentTime(time);
        DeleteObjects(session, {find(name)->Serial()}, "");
    }
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    const int64_t time = Composition().InsertChild(place, std::move(added_[0])).GetStart() + 2000;
    std::set<std::string> seen;
    for (const MVObject* const object : Composition().GetVisibleObjectsAt(time))
        seen.insert(object->GetName().substr(0, object->GetName().find(' ')));
    EXPECT_TRUE(seen.contains("титул") && seen.contains("знак")) << times();
}

// A bird of 2000 ms is on a slide of 1000. Instead of playing on across the copies of that slide,
// it gets an object of its own on each, beginning with its first picture.
TEST_F(SlidesTest, EachBeginANestedCompositionAnew) {
    session.showsStoryboard = true;
    auto& compositions = session.GetProject().compositions;
    MVSourceComposition& bird =
        *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 2000, 30));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectComposition>(&bird)).SetName("птица");
    }
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::set<int64_t> seen;
    for (const MVObject& each : Composition().Objects()) {
        if (!each.GetName().starts_with("птица")) continue;
        seen.insert(each.GetStart());
        // An inPoint of 0 means that the bird begins anew and isn't continued where the slide
        // before has left it.
        EXPECT_EQ(each.inPoint, 0);
    }
    EXPECT_THAT(seen, ElementsAre(0, 1000, 2000, 3000, 4000));
    for (const int64_t length : {3000, 1500}) {  // the bird stands still when it has landed after 2 s
        EXPECT_EQ(SetSlideLength(task, session, 0, static_cast<double>(length)), LResult::Done);
        EXPECT_EQ(find("птица")->GetEnd(), length);
        // On a slide of 3000 ms, it stands still from 2000 on. On one of 1500 it is simply cut
        // off, and no standing picture is needed.
        EXPECT_EQ(find("птица")->stillFrom, length > 2000 ? 2000 : 0);
    }
}

TEST_F(SlidesTest, ANestedCompositionThatIsShorterThanItsDrawnSlideGlidesToItsNextPlace) {
    session.showsStoryboard = true;
    MVSourceComposition bird("птица", {16, 9}, 1500);
    // The bird comes onto the slide either before the first division into slides or onto an
    // existing slide of 4000 ms. Both ways have to end in the same spans.
    for (const bool isFirst : {true, false}) {  // or it comes onto a slide that is already there
        Composition().RemoveChildren();
        Composition().duration = 4000;
        Composition().AppendChild(std::make_unique<MVObjectShape>("небо")).duration = 4000;
        if (!isFirst) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        if (!isFirst) EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
        {
            MVEdit edit(session, "");
            AddObject(session, edit, bird.CreateObject());
        }
        if (isFirst) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        {
            MVEdit edit(session, "");
            // On the second slide the bird is elsewhere, at 0.4. The first one must then glide
            // there during the whole slide, also while its picture stands still.
            edit.Change(*find("птица 1")).GetTransform().GetPosition().constant = {0.4, 0};
        }
        EXPECT_EQ(GetTimeSpan(*find("птица")), (MVTimeSpan{0, 4000}));
        EXPECT_EQ(GetTimeSpan(*find("птица 1")), (MVTimeSpan{4000, 8000}));
        // The source has 1500 ms and the slide 4000, so the last picture is held for the rest.
        for (const char* const name : {"птица", "птица 1"}) EXPECT_EQ(find(name)->stillFrom, 1500);
        // Halfway through the slide of 4000 ms, half of the 0.4 is done.
        EXPECT_NEAR(find("птица")->GetTransform().GetPosition().GetValueAtTime(2000).x, 0.2, 0.01);
    }
}

// Another one follows it, or the user has cut its end off.
TEST_F(SlidesTest, ANestedCompositionThatEndsOnPurposeDoesSoOnACopiedSlide) {
    session.showsStoryboard = true;
    MVSourceComposition door("дверь", {16, 9}, 1500), guest("гость", {16, 9}, 2500);
    // Two cases in which a nested composition must not be extended to the end of its slide: when
    // another one takes over from it at 1500, and when it was cut down to 1000 before its source
    // ended.
    for (const bool isFollowed : {true, false}) {
        Composition().RemoveChildren();
        Composition().duration = 5000;
        Composition().AppendChild(std::make_unique<MVObjectShape>("дом")).duration = 5000;
        MVObject& first = Composition().AppendChild(door.CreateObject());
        if (!isFollowed) first.duration = 1000;
        if (isFollowed) Composition().AppendChild(guest.CreateObject()).origin = 1500;
        for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(find("дверь")->duration, isFollowed ? 1500 : 1000);
    }
}

// The letter differs from slide to slide by keys within one text. A copied slide gets a letter of
// its own and is then made longer; the added time has to show that letter, too.
TEST_F(SlidesTest, ANewLetterOnACopiedSlideStaysThereWhenThatGetsLonger) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const auto say = [](const char* letter) {
        MVString text;
        text.SetText(letter);
        return text;
    };
    MVObjectText& letters = Composition().AppendChild(std::make_unique<MVObjectText>("буквы"));
    SetTimeSpan(letters, 0, Composition().duration);
    for (const MVSlide& slide : ListSlides(Composition()))
        letters.GetText().SetKeyAtTime(say(slide.start == 0 ? "а" : "б"), slide.start);
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    const MVSlide copy = ListSlides(Composition())[2];
    session.SetCurrentTime(std::llround(copy.start));
    MVObjectText& own = letters;
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(own);
        // The key must lie at the start of the copy in the time of the text, so the origin is
        // subtracted.
        edit.Change(own).GetText().SetKeyAtTime(say("в"), copy.start - static_cast<double>(own.origin));
    }
    EXPECT_EQ(SetSlideLength(task, session, 2, copy.GetLength() + 1000), LResult::Done);
    // Lies 500 ms behind the former end of the slide, in the middle of the second that was added.
    const double last = copy.end + 500 - static_cast<double>(own.origin);
    EXPECT_EQ(own.GetText().GetValueAtTime(last).GetText(), "в") << times();
}

// The nested composition gets an object on each slide, so what is attached to it can't stay in one
// piece: each part has to be linked to the parent on its own slide.
TEST_F(SlidesTest, WhatIsAttachedToANestedCompositionGoesAlongOnEachSlide) {
    session.showsStoryboard = true;
    MVSourceComposition camel("верблюд", LAspectRatio{16, 9}, 20'000);
    MVObject& nested = Composition().AppendChild(camel.CreateObject());
    find("левый")->GetTransform().LinkParent(&nested.GetTransform());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    int count = 0;
    for (const MVObject& each : Composition().Objects()) {
        const MVTransform* const parent = each.GetTransform().GetParentTransform();
        if (!parent) continue;
        EXPECT_EQ(each.GetStart(), static_cast<const MVObject&>(*parent->Parent()).GetStart());
        ++count;
    }
    // Three slides with one attached part each. Without this count, the loop would also pass if
    // the links had been lost.
    EXPECT_EQ(count, 3) << times();
}

// A small video counts as something on a slide and not as the photo that makes one. Each copy of
// the slide shows it from the beginning, like a nested composition.
TEST_F(SlidesTest, EachBeginASmallVideoAnew) {
    session.showsStoryboard = true;
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    MVObject& video = Composition().AppendChild(MVVideoSource("/a.mp4", format, 4000).CreateObject());
    video.GetTransform().GetScale().constant = {0.2, 0.2};
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The first slide is shorter than the video then, and the ones added afterwards have the same
    // 1500 ms. Continuing the video would give inPoints of 1500 and 3000 instead of 0.
    EXPECT_EQ(SetSlideLength(task, session, 0, 1500), LResult::Done);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::map<int64_t, int64_t> inPoints;
    for (const MVObject& each : Composition().Objects()) {
        if (IsPicture(each)) inPoints[each.GetStart()] = each.inPoint;
    }
    EXPECT_THAT(inPoints, ElementsAre(testing::Pair(0, 0), testing::Pair(1500, 0), testing::Pair(3000, 0)));
}

// It has a slide of its own, but is seen only at its start.
TEST_F(SlidesTest, KeepWhatTheyShareBesideAShortVideo) {
    session.showsStoryboard = true;
    // The slides are ten times as long as the video on them, so it leaves them early. The drawing
    // must be divided at the borders of the slide and not where the video ends.
    Composition().duration = Object(0).duration = Object(1).duration = 30'000;
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    MVObject& video = Composition().AppendChild(MVVideoSource("/a.mp4", format, 3000).CreateObject());
    video.GetTransform().GetScale().constant = {0.2, 0.2};
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    AddPhoto();
    const MVSlide second = ListSlides(Composition())[1];
    session.SetCurrentTime(std::llround(second.start));
    MVObject& drawing = *find("левый");
    MVEdit(session, "").KeepOnSlide(drawing);
    EXPECT_EQ(GetTimeSpan(drawing), second);
}

// Each of five slides shows a background and two drawings. Deleting all of them on the first and
// then on the third slide empties just these two, and both remain as slides.
TEST_F(SlidesTest, AreEmptiedOneByOneWithTheirBackground) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()).duration = Composition().duration;
    for (int i = 0; i < 5; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::string seen;
    for (const int64_t time : {0, 2000}) {
        session.SetCurrentTime(time);
        std::vector<MVSerial> all;
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(time)) all.push_back(each->Serial());
        // The serials are collected before this call, since it may divide objects and thereby
        // change what is visible.
        DeleteObjects(session, all, "");
        for (const double start : starts())
            seen += FormatString("%d ", Composition().GetVisibleObjectsAt(std::llround(start)).size());
        seen += "| ";
    }
    EXPECT_EQ(seen, "0 3 3 3 3 | 0 3 0 3 3 | ") << "the other ones keep all";
}

TEST_F(SlidesTest, StayApartOnABackgroundWhenAPhotoIsAdded) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()).SetName("луг");
    find("луг")->duration = Composition().duration;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(2000);
    // Both references are taken before the first deletion, as the indices may be different after
    // it.
    for (MVObject* const drawing : {&Object(0), &Object(1)}) {
        MVObject& own = *drawing;
        DeleteObjects(session, {own.Serial()}, "");
    }
    AddPhoto();
    const auto look = [&] {
        std::string seen;
        for (const double start : starts())
            seen += FormatString("%d ", Composition().GetVisibleObjectsAt(std::llround(start)).size());
        return seen;
    };
    // The third slide has nothing but the meadow, and the last one is the photo that was added.
    // Both show a single picture and must still count as separate slides.
    EXPECT_EQ(look(), "3 3 1 1 ");
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(look(), "3 3 1 ");
    session.Undo();
    session.SetCurrentTime(0);
    DeleteObjects(session, {find("луг")->Serial()}, "");
    // After Undo the background of the first slide is deleted. Its two drawings stay, and the
    // slide doesn't close or join the next one.
    EXPECT_EQ(look(), "2 3 1 1 ");
}

// It was there before the first slide: nothing has marked it yet.
TEST_F(SlidesTest, OfADrawingInTheTimelineStayOnTheirBackground) {
    MVObject& meadow = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
    meadow.duration = Composition().duration;
    // Here the slides come from keys that were set in the timeline, at 0, 1000 and 2000, over one
    // picture. The first change in the storyboard has to divide that picture properly.
    for (const int time : {0, 1000, 2000}) position(0).SetKeyAtTime({0.001 * time, 0}, time);
    session.showsStoryboard = true;
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    session.Undo();
    for (const int time : {0, 2000}) {  // slides without their background are no photos that close
        session.SetCurrentTime(time);
        std::vector<MVSerial> all;
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(time)) all.push_back(each->Serial());
        DeleteObjects(session, all, "");
    }
    // Two slides have lost all they showed, yet each keeps its place and length.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
}

// It was laid over all of them in the timeline: nobody has copied it from slide to slide.
TEST_F(SlidesTest, LieOnOnePaperAlsoAfterOneWasMoved) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& paper = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
    paper.duration = Composition().duration;
    // The paper counts as one object over all slides. Neither moving a slide nor its own changes
    // may divide it, which the number of objects and the span at the end confirm.
    const size_t count = Composition().Objects().size();
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    session.SetCurrentTime(1500);
    MoveObjectInStack(session, paper.Serial(), false, false);
    {
        MVEdit edit(session, "");
        // Even the request to keep it on one slide leaves the paper whole, so the place that is
        // written then applies to the whole show.
        edit.KeepOnSlide(paper);
        WriteValue(edit, Composition(), paper, paper.GetTransform().GetPosition(), MVPoint{0.1, 0});
    }
    EXPECT_EQ(Composition().Objects().size(), count);
    for (const double time : {0, 1500, 2500}) EXPECT_EQ(paper.GetTransform().GetPosition().GetValueAtTime(time).x, 0.1);
    EXPECT_EQ(GetTimeSpan(paper), (MVTimeSpan{0, 3000}));
}

// Two pictures lie on each slide, and one of them is deleted on the first two slides. The other
// one must still hold these slides open, and a slide added at the end copies both.
TEST_F(SlidesTest, KeepTheirBackgroundWhatsoeverLiesOnIt) {
    session.showsStoryboard = true;
    for (const char* name : {"луг", "рамка"}) {
        MVObject& picture = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
        picture.SetName(name);
        picture.duration = Composition().duration;
    }
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int64_t time : {0, 1000}) {
        session.SetCurrentTime(time);
        for (MVObject* const seen : Composition().GetVisibleObjectsAt(time)) {
            if (seen->GetName().starts_with("рамка")) DeleteObjects(session, {seen->Serial()}, "");
        }
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    std::string seen;
    for (const int64_t time : {0, 1000, 2000, 3000})
        seen += FormatString("%d ", Composition().GetVisibleObjectsAt(time).size());
    // Two drawings and the meadow make three; the slides that also have the frame show four.
    EXPECT_EQ(seen, "3 3 4 4 ");

    session.SetCurrentTime(1000);
    MVObject& text = *find("левый");
    MVEdit(session, "").KeepOnSlide({&text});
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, 4200).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words);
    // The sound lasts 4200 ms and begins on the current slide, which has to grow with it. The text
    // on that slide then goes from 1000 to 5200.
    EXPECT_EQ(GetTimeSpan(text), (MVTimeSpan{1000, 5200}));
}

// Who clicks a figure in the object list chooses it with all its parts.
TEST_F(SlidesTest, AFigureIsDeletedOnTheCurrentOneThoughItsPartsDiffer) {
    session.showsStoryboard = true;
    MVObject& figure = Composition().InsertChild(0, std::make_unique<MVObjectNull>("Лиса"));
    figure.duration = Composition().duration;
    // Both drawings hang on the figure, which itself has no picture. One of them is divided before
    // the deletion, so the parts of the figure no longer have the same spans.
    for (size_t i : {1, 2}) Object(i).GetTransform().LinkParent(&figure.GetTransform());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    MVEdit(session, "").KeepOnSlide(Object(1));
    const std::vector<MVObject*> chosen = ListWithAttached(session, figure);
    // Selects the figure together with what is attached to it, as a click in the object list would
    // do.
    Composition().SelectObjects([&](const MVObject& each) { return std::ranges::count(chosen, &each) > 0; });
    DeleteSelectedObjects(session, "");
    std::vector<size_t> seen;
    for (const int64_t time : {0, 1000, 2000}) seen.push_back(Composition().GetVisibleObjectsAt(time).size());
    // The second slide must be empty, with nothing of the figure left over, and the two others
    // still show all three objects.
    EXPECT_THAT(seen, ElementsAre(3, 0, 3));
}

// The right object is attached to the left one. When the parent is divided, the child has to be
// divided with it, so that each part can follow the parent on its own slide.
TEST_F(SlidesTest, WhatIsAttachedFollowsAParentThatDiffersOnOneOfThem) {
    session.showsStoryboard = true;
    Object(1).GetTransform().SetParent(&Object(0).GetTransform(), 0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 3; ++i) position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    const auto look = [&] {
        std::string places;
        for (const int64_t time : {0, 500, 1000, 2000}) {
            for (const MVObject* each : Composition().GetVisibleObjectsAt(time))
                places += FormatString(" %.2f", each->LocalToWorld({0, 0}, each->GetLocalTime(time)).x);
        }
        return places;
    };
    const std::string before = look();
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        edit.KeepOnSlide(Object(0));
    }
    // Three parts of each of the two objects. As nothing was changed yet, the places in the world
    // have to be the same as before.
    EXPECT_EQ(Composition().ListObjects().size(), 6U);
    EXPECT_EQ(look(), before);
}

// A text over two photos is cut when one of them is moved away. When its parts touch again they
// have to become one object, but just if they come from the same text and are still alike.
TEST_F(SlidesTest, PartsOfATextBecomeOneWhenTheyTouchAgain) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (int i = 0; i < 4; ++i) AddPhoto();
    const int64_t length = Composition().duration / 4;
    const auto addCity = [&](int64_t start) {
        SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("Париж")), start, start + 2 * length);
    };
    // Does the moves and returns the number of objects: four photos and one text make 5, and each
    // further part or text adds one.
    const auto moveAll = [&](const std::vector<std::pair<size_t, size_t>>& moves) {
        for (const auto& [from, to] : moves) EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
        return Composition().ListObjects().size();
    };
    addCity(0);
    const std::string before = times();
    EXPECT_EQ(moveAll({{0, 3}}), 6U);
    EXPECT_EQ(moveAll({{3, 0}}), 5U);
    EXPECT_EQ(times(), before);
    // Both photos of the text go to the end, one after the other, so it lies over the last two
    // photos in one piece again.
    EXPECT_EQ(moveAll({{0, 3}, {0, 3}}), 5U);
    EXPECT_EQ(find("Париж")->GetStart(), 2 * length);

    addCity(0);
    // Two texts with the same name and look now meet in the middle of the show. They don't come
    // from one object, so they stay two, and the count stays 6.
    EXPECT_EQ(moveAll({{0, 1}}), 6U) << "another text that only looks the same";
    EXPECT_EQ(moveAll({{0, 3}}), 7U);
    find("Париж")->GetTransform().GetOpacity().constant = 0.5;
    // One of the parts has become half transparent in the meantime. Joining them would lose that,
    // so they have to stay apart although they touch.
    EXPECT_EQ(moveAll({{3, 0}}), 7U) << "a part that was changed";
}

TEST_F(SlidesTest, PartsOfADateOverDrawnSlidesAndPhotosBecomeOneAgain) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 2; ++i) AddPhoto();
    const int64_t end = Composition().duration;
    AddPhoto();
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("1 мая")), 0, end);
    const std::string before = times();
    // Takes the drawn slide and then each of the two photos under the date to the end and back.
    // The date has to be one object with its old span every time.
    for (const size_t slide : {0, 1, 2}) {
        EXPECT_EQ(MoveSlide(task, session, slide, 3), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 3, slide), LResult::Done);
        EXPECT_EQ(times(), before) << slide;
    }
    EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
    {
        MVEdit edit(session, "Переместить");
        // While the parts are separated, one of them gets another place. When they are neighbours
        // again, this difference must not be turned into a movement from one to the other.
        edit.Change(*find("1 мая 1")).GetTransform().GetPosition().constant = {0.5, 0};
    }
    EXPECT_EQ(MoveSlide(task, session, 3, 1), LResult::Done);
    EXPECT_FALSE(find("1 мая")->GetTransform().GetPosition().HasKeys()) << "it doesn't creep there over the photos";
}

// The sun moves over two photos that are separated and brought together again. Its parts must show
// the same stretch of the way as before, and the joined object has just its two original keys.
TEST_F(SlidesTest, PartsOfAMovingDrawingBecomeOneAgain) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (int i = 0; i < 3; ++i) AddPhoto();
    MVObject& sun = Composition().InsertChild(0, std::make_unique<MVObjectShape>("Солнце"));
    SetTimeSpan(sun, 1000, 10'000);
    MVPointParameter& position = sun.GetTransform().GetPosition();
    position.SetKeyAtTime({-0.5, 0}, 0);
    position.SetKeyAtTime({0.5, 0}, 9000);
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    {
        MVEdit edit(session, "");  // of all parts
        MVObjectShape& part = *As<MVObjectShape>(find("Солнце 1"));
        // A colour that is written to one part applies to the others, too. As they stay alike,
        // they can be joined later.
        WriteValue(edit, Composition(), part, part.GetFillColor(), MVColor{1, 0, 0});
    }
    // The way goes from -0.5 to 0.5 in 9000 ms. 1/9 is its value after 5500 ms, and -3/9 that
    // after 1500.
    for (const auto& [name, time, x] : {std::tuple{"Солнце", 1500, 1.0 / 9}, {"Солнце 1", 7500, -3.0 / 9}}) {
        const auto& part = *As<MVObjectShape>(find(name));
        EXPECT_NEAR(part.GetTransform().GetPosition().GetValueAtTime(part.GetLocalTime(time)).x, x, 1e-9) << name;
        EXPECT_EQ(part.GetFillColor().constant.red, 1) << name;
    }
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(times(), before);
    EXPECT_THAT(find("Солнце")->GetTransform().GetPosition().CopyKeyTimes(), ElementsAre(0, 9000));
}

// A photo is put between others under a sun that moves from beginning to end. The way has to be
// stretched as a whole, without a stop on the new photo.
TEST_F(SlidesTest, ADrawingMovesEvenlyOverANewPhoto) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (int i = 0; i < 3; ++i) AddPhoto();
    MVObject& sun = Composition().InsertChild(0, std::make_unique<MVObjectShape>("Солнце"));
    SetTimeSpan(sun, 0, 10'000);
    MVPointParameter& position = sun.GetTransform().GetPosition();
    for (const int time : {0, 10'000}) position.UpdateKeyHandles(position.SetKeyAtTime({time / 10'000.0, 0}, time));
    std::unique_ptr<MVObject> photo[] = {MVImageSource("/photo.png", kPhoto).CreateObject()};
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), photo, 1);
    Composition().InsertChild(place, std::move(photo[0]));
    EXPECT_EQ(sun.GetEnd(), 15'000);
    // The way takes 15 000 ms instead of 10 000, so after 3000 it has done 3000 / 15 000 = 0.2.
    EXPECT_NEAR(position.GetValueAtTime(3000).x, 0.2, 1e-9);
}

// The sun turns by 90 degrees with eased ends, so its speed changes all the time. When its second
// half is deleted, the first must turn exactly as before and not be eased again towards its new
// end.
TEST_F(SlidesTest, ADrawingMovesOnAsBeforeUntilItIsDeleted) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (int i = 0; i < 3; ++i) AddPhoto();
    MVObject& sun = Composition().InsertChild(0, std::make_unique<MVObjectShape>("Солнце"));
    SetTimeSpan(sun, 0, 10'000);
    MVNumberParameter& rotation = sun.GetTransform().GetRotation();
    for (const int time : {0, 10'000}) rotation.SetKeyAtTime(0.009 * time, time);
    for (const auto& key : rotation.Keys()) rotation.SetEaseHandles(key);
    const double before = rotation.GetValueAtTime(2500);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {sun.Serial()}, "");  // on the second slide
    const MVObject& left = *find("Солнце 1");
    EXPECT_EQ(left.GetEnd(), 5000);
    EXPECT_NEAR(left.GetTransform().GetRotation().GetValueAtTime(2500), before, 1e-9);
}

// Room for a photo is made in the middle of drawn slides, and then the photo is deleted. One
// object moves from slide to slide and another turns through them; both have to be as they were.
TEST_F(SlidesTest, DrawnOnesMoveOnAfterAPhotoHasComeAndGone) {
    session.showsStoryboard = true;
    for (const double time : {0, 1000, 2000}) position(1).SetKeyAtTime({time / 1000, 0}, time);
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    rotation.SetKeyAtTime(0, 0);
    rotation.SetKeyAtTime(30, 3000);
    const std::string before = times();
    std::unique_ptr<MVObject> photo[] = {MVImageSource("/photo.png", kPhoto).CreateObject()};
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), photo, 1);
    Composition().InsertChild(place, std::move(photo[0]));
    EXPECT_EQ(starts().size(), 4);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(times(), before);
    // From 0 to 30 degrees in 3000 ms gives 15 at half time, without a trace of the photo in
    // between.
    EXPECT_EQ(find("левый")->GetTransform().GetRotation().GetValueAtTime(1500), 15);
}

// A parent without a picture is shared by new slides like the drawing that hangs on it. It stays
// one object over all of them.
TEST_F(SlidesTest, AParentIsOnAllSlidesOfWhatFollowsIt) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& parent = Composition().InsertChild(0, std::make_unique<MVObjectNull>("Родитель"));
    parent.duration = Composition().duration;
    Object(1).GetTransform().LinkParent(&parent.GetTransform());
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "Родитель 0-3000 левый 0-3000 правый 0-3000 ");
}

// A parent that was just added in the storyboard is moved on the second slide. It keeps its full
// length, and the slides around the current one still have it at 0.
TEST_F(SlidesTest, ANewParentIsMovedOnTheCurrentOneAlone) {
    session.commands.Add(ListObjectCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const bool hasPhoto : {false, true}) {
        if (hasPhoto) AddPhoto();
        session.SetCurrentTime(1000);
        session.commands.Run(session, kCmdParentObject);
        MVPointParameter& place = Object(0).GetTransform().GetPosition();
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), Object(0), place, MVPoint{0.3, 0});
        // Each slide is probed at its first moment. 0.3 on the second, and 0 before and behind,
        // means that the place was set for that slide alone.
        for (const double time : {0, 1000, 2000})
            EXPECT_EQ(place.GetValueAtTime(time).x, time == 1000 ? 0.3 : 0) << time << ", " << hasPhoto;
        EXPECT_EQ(Object(0).GetEnd(), 3000);
    }
}

// A child that is just on the second slide has a parent that was moved there. It has no later
// place to go to, so the parent must keep its 0.3 until shortly before the slide ends.
TEST_F(SlidesTest, WhatIsOnOneSlideStandsStillThereThoughItsParentWasMoved) {
    session.commands.Add(ListObjectCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdParentObject);
    MVTransform& parent = Object(0).GetTransform();
    SetTimeSpan(*find("левый"), 1000, 2000);
    find("левый")->GetTransform().LinkParent(&parent);
    {
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), Object(0), parent.GetPosition(), MVPoint{0.3, 0});
    }
    EXPECT_NEAR(parent.GetPosition().GetValueAtTime(1900).x, 0.3, 1e-9);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    // The slide is the first one now, and the time is converted, as the parent may have got
    // another origin.
    EXPECT_NEAR(parent.GetPosition().GetValueAtTime(Object(0).GetLocalTime(900)).x, 0.3, 1e-9);
}

TEST_F(SlidesTest, WhatIsCutAndPastedLaterStandsWhereItsParentHadPutIt) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& parent = Composition().InsertChild(0, std::make_unique<MVObjectNull>("Родитель"));
    parent.duration = 3000;
    // Marks the keys of the parent as places for single slides, so 0.3 belongs to the second slide
    // alone.
    parent.flags |= kHasPoses;
    for (const double time : {0, 1000, 2000})
        parent.GetTransform().GetPosition().SetKeyAtTime({time == 1000 ? 0.3 : 0, 0}, time);
    SetTimeSpan(*find("левый"), 1000, 2000);
    find("левый")->GetTransform().LinkParent(&parent.GetTransform());
    // The parent has put the child at this place in the world. It is noted before cutting, and
    // must be the same after pasting.
    const double place = find("левый")->LocalToWorld({}, 0).x;
    const auto cutAndPaste = [&] {
        EXPECT_EQ(CutWholeSlide(task, session, 1), LResult::Done);
        // Without this, pasting could put the slide back as it was cut. Here it has to be built
        // from what was copied, including the effect of the parent.
        session.ForgetCut();  // as after another edit
        session.SetCurrentTime(1000);
        session.commands.Run(session, kCmdPaste);
    };
    cutAndPaste();
    EXPECT_EQ(find("левый")->GetStart(), 1000);
    EXPECT_NEAR(find("левый")->LocalToWorld({}, find("левый")->GetLocalTime(1000)).x, place, 1e-9);
    const std::string before = times();
    cutAndPaste();
    // The second round must not leave another parent behind, as each further one would do so
    // again.
    EXPECT_EQ(times(), before) << "no more parents are left";
}

// The first slide begins with the second frame.
TEST_F(SlidesTest, WhatIsThereFromTheFirstFrameStaysSoWhenItIsDeletedOnALaterSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const double time : {33, 1000, 2000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    session.SetCurrentTime(2500);
    Composition().SelectObject(Object(1));
    session.commands.Run(session, kCmdDelete);
    // The first key lies at 33, but what is left of the right object begins at 0 like the object
    // itself. Beginning with the slide would lose the first frame.
    EXPECT_EQ(times(), "левый 0-3000 правый 1 0-2000 ");
}

// An arrow that grows on the last slide makes three of it.
TEST_F(SlidesTest, ATextOnAnAnimatedSlideIsOneAgainWhenAllOfThatHasMoved) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 1000;
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("шаг"));
    text.duration = 1000;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(SetSlideLength(task, session, i, 10'000), LResult::Done);
    session.SetCurrentTime(20'000);
    {
        // Gives the last slide a text of its own, so the text consists of two parts before the
        // arrow divides that slide further.
        MVEdit edit(session, "");
        edit.KeepOnSlide(text);
        text.GetText().constant.SetText("3");
    }
    MVObject& arrow = Composition().AppendChild(std::make_unique<MVObjectShape>("стрелка"));
    SetTimeSpan(arrow, 21'000, 30'000);
    for (const double time : {0, 2000}) arrow.GetTransform().GetScale().SetKeyAtTime({1 + time, 1}, time);
    // The last slide consists of three starts, at 20 000, 21 000 and 23 000. Each is moved in
    // front of the second slide in turn, which brings them to the indices 1, 2 and 3.
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(MoveSlide(task, session, 2 + i, 1 + i), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 10'000, 11'000, 13'000, 20'000));
    // On the way, the text was on slides that lay apart. When the last of the three has arrived,
    // it has to be one object again, from 10 000 to 20 000.
    EXPECT_EQ(GetTimeSpan(text), (MVTimeSpan{10'000, 20'000})) << times();
}

// Each part also has the marks of the slides that followed it, or came before it, where it was.
TEST_F(SlidesTest, StayWholeWhenATextOverThemMeetsAnotherPartOfIt) {
    Composition().RemoveChildren();
    Composition().duration = 6000;
    MVObject& first = Composition().AppendChild(std::make_unique<MVObjectText>("урок"));
    MVObject& next = Composition().AppendChild(std::make_unique<MVObjectText>("урок"));
    SetTimeSpan(first, 0, 4000);
    // The second text has the same clock as the first and begins where that ends, so together they
    // are like one text of 6000 ms that was cut at 4000.
    next.inPoint = 4000;
    next.duration = 2000;
    // Sets a key that marks the start of a drawn slide and says that it belongs to another part.
    const auto mark = [](MVObject& part, double time) {
        part.GetTransform().GetAnchor().AddKeyAtTime(time).flags |= kBeginsDrawnPage | kOfOtherPart;
    };
    // The mark at 5000 lies behind the end of the first part, the one at 2000 before the start of
    // the next. Neither may become a start when both are joined.
    for (const double time : {0, 5000}) mark(first, time);
    for (const double time : {2000, 4000}) mark(next, time);
    // The parts have to be known as such before they are joined; looking the same isn't enough.
    RememberParts({&first, &next});
    JoinParts(Composition());
    EXPECT_EQ(times(), "урок 0-6000 ");
    EXPECT_THAT(starts(), ElementsAre(0, 4000));
}

// One drawn slide is left, and a sign that grows until 500 divides it into two starts. A slide
// added to it repeats both, at 1000 and 1500.
TEST_F(SlideShow, TheCopyOfTheOnlyDrawnSlideIsOneThoughSomethingGrowsThere) {
    TellTale(3);
    for (size_t i = 3; i > 0; --i) EXPECT_EQ(DeleteSlide(task, session, i), LResult::Done);
    Add<MVObjectShape>("знак", 0, 1000);
    for (const double time : {0, 500}) find("знак")->GetTransform().GetScale().SetKeyAtTime({1 + time, 1}, time);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 500, 1000, 1500));
    // Index 3 is just the second half of the copy, but both halves go, and the original keeps its
    // own two.
    EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 500)) << "it goes with both of its parts";
}

TEST_F(SlideShow, DrawnSlidesStayWholeWhenAHeadingOverTheLastOnesIsOneAgain) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 6000;
    Add<MVObjectShape>("дом", 0, 6000);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The slides now last 2000, 1000 and 2000 ms, so they can be told apart by their lengths. The
    // heading lies over the last two.
    for (const size_t slide : {0, 2}) EXPECT_EQ(SetSlideLength(task, session, slide, 2000), LResult::Done);
    Add<MVObjectText>("урок", 2000, 5000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // Separates the two slides of the heading and then puts the shorter one behind the longer one.
    // The heading is whole again, but in another order than it was made.
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, 3), LResult::Done);
    EXPECT_EQ(times(), "дом 0-7000 урок 4000-7000 ");
    // The starts have to stand for 2000, 2000, 2000 and 1000 ms. Joining the heading must neither
    // remove the border at 6000 nor add one.
    EXPECT_THAT(starts(), ElementsAre(0, 2000, 4000, 6000));
}

}  // namespace

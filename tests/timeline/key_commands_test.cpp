/*
 * Covers the commands that go from key to key, toggle a key, step by frames and act on a property
 * line's menu or buttons. Most tests set keys directly, which makes no undo step, then run the
 * command and compare key times, selection and current time. Frames last a thirtieth of a second
 * here, and their beginnings are cut to whole milliseconds. With the storyboard shown, the tests
 * also check which slide a change belongs to.
 */
#include "timeline/keys/key_commands.h"

#include "editor/command_ids.h"
#include "editor/commands/time_commands.h"
#include "editor/slides/slides.h"
#include "tests/editor/editor_test.h"
#include "tests/support/choose_item.h"
#include "timeline/rows/row_commands.h"

class KeyCommands : public EditorSessionTest {
protected:
    MVNumberParameter& Rotation() { return Object(0).GetTransform().GetRotation(); }
    MVTimelineLine Line() { return {{Object(0).Serial()}, 2, "", MVPropertyEditor::Rotation, Rotation().Serial()}; }
};

TEST_F(KeyCommands, ButtonsCountInFrames) {
    Rotation().SetKeyAtTime(10, 500);
    Rotation().SetKeyAtTime(20, 1234);  // in frame 37, which begins at 1233
    Rotation().SetKeyAtTime(30, 1240);
    GoToKey(session, Line(), true);
    EXPECT_EQ(Composition().currentTime, 500);
    GoToKey(session, Line(), true);
    EXPECT_EQ(Composition().currentTime, 1233);
    // 1234 and 1240 are both in the frame of the current time, so neither counts as a next key.
    GoToKey(session, Line(), true);
    EXPECT_EQ(Composition().currentTime, 1233) << "there is none behind";
    EXPECT_TRUE(Rotation().Keys()[1].Has(MVKey::Selected)) << "Delete is for the key that was reached";
    Rotation().SetKeyAtTime(40, Composition().duration + 500);
    GoToKey(session, Line(), true);
    EXPECT_EQ(Composition().currentTime, 1233) << "the next one lies after the end of the composition";
    Rotation().RemoveKey(Rotation().Keys().back());

    // Frame 37 begins at 1233.33, so the current time of 1233 is a little short of it and a plain
    // division would give frame 36. The toggle still has to find both keys of frame 37.
    ToggleKey(session, Line());
    EXPECT_THAT(Rotation().CopyKeyTimes(), testing::ElementsAre(500)) << "both lay in the frame";
    ToggleKey(session, Line());
    EXPECT_THAT(Rotation().CopyKeyTimes(), testing::ElementsAre(500, 1233));
    EXPECT_TRUE(Rotation().Keys()[1].Has(MVKey::Selected));
    // Only the two toggles are steps; going to a key and selecting it is not undone.
    EXPECT_EQ(UndoAll().size(), 2U);

    Composition().format.frameRate = 650;  // of a damaged project
    session.SetCurrentTime(600);
    GoToKey(session, Line(), true);
    // From 600 the key at 1233 is still reached exactly, in spite of the odd frame rate.
    EXPECT_EQ(Composition().currentTime, 1233);
}

TEST_F(KeyCommands, ANewKeyLeavesAWayThatWasDrawnByHandAsItIs) {
    MVPointParameter& position = Object(0).GetTransform().GetPosition();
    for (const double time : {0, 1000}) position.SetKeyAtTime({time / 1000, 0}, time).Set(MVKey::Automatic, false);
    // Both keys have y = 0, so a y other than 0 at 250 can come only from this handle. The key
    // added at 500 divides the curve, and the first half has to keep its shape.
    position.Keys()[0].next = {300, {0, 0.5}};
    const MVPoint before = position.GetValueAtTime(250);
    session.SetCurrentTime(500);
    ToggleKey(session, {{Object(0).Serial()}, 2, "", MVPropertyEditor::Point, position.Serial()});
    EXPECT_EQ(position.Keys().size(), 3U);
    EXPECT_NEAR(position.GetValueAtTime(250).y, before.y, 0.0001);
}

// While slides are shown, other changes are made where the slide begins.
TEST_F(KeyCommands, TheKeyAtTheCurrentTimeIsDeletedOnASlide) {
    session.showsStoryboard = true;
    for (const double time : {0, 1234}) Rotation().SetKeyAtTime(time, time);
    GoToKey(session, Line(), true);
    // The toggle has to take the key at 1234, in the frame just reached. Working at the first
    // key's time instead would remove the key at 0 and leave this one.
    ToggleKey(session, Line());
    EXPECT_THAT(Rotation().CopyKeyTimes(), testing::ElementsAre(0));
}

TEST_F(KeyCommands, AMaskIsAnimatedOnTheCurrentSlideAlone) {
    session.showsStoryboard = true;
    MVMask& mask = Object(0).GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, "Маска"));
    LPlainTaskContext task;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1500);
    const MVRowId row{Object(0).Serial(), MVRowId::Mask, mask.Serial()};
    ToggleKey(session, {row, 3, "", MVPropertyEditor::Percent, mask.GetOpacity().Serial()});
    // The toggle before this has to leave the other slides with their own opacity. Otherwise the 0
    // written here could spread to them.
    mask.GetOpacity().SetKeyAtTime(0, 1500);
    for (const int64_t time : {0, 1500, 2000}) {
        for (MVObject* const object : Composition().GetVisibleObjectsAt(time)) {
            // The comparison turns into a number: 0 is expected at 1500, and 1 at the other times.
            for (const MVMask& seen : object->GetMasks().Masks())
                EXPECT_EQ(seen.GetOpacity().GetValueAtTime(object->GetLocalTime(time)), time != 1500) << time;
        }
    }
}

TEST_F(KeyCommands, TheWayFromKeyToKeyEndsAtTheLast) {
    Rotation().SetKeyAtTime(10, 1234);  // between two frames, where the current time can't be
    Rotation().SetKeyAtTime(10, 1999);  // holds this value until it changes at once
    Rotation().SetKeyAtTime(20, 2000);
    const std::vector<MVCommand> commands = ListTimeCommands();
    Composition().SelectObject(Object(0));
    // The current time starts before the first key. 1999 and 2000 make one stop, so the way leads
    // from 1233 straight to 2000. Another step forward stays there, whereas a step back from the
    // first key at 1233 comes round to 2000.
    for (const auto& [command, time] :
         {std::pair(kCmdNextKey, 1233), std::pair(kCmdNextKey, 2000), std::pair(kCmdNextKey, 2000),
          std::pair(kCmdPreviousKey, 1233), std::pair(kCmdPreviousKey, 2000)}) {
        std::ranges::find(commands, command, &MVCommand::id)->run(session, 0);
        EXPECT_EQ(Composition().currentTime, time);
        EXPECT_EQ(Rotation().Keys()[0].Has(MVKey::Selected), time == 1233);
        EXPECT_EQ(Rotation().Keys()[2].Has(MVKey::Selected), time == 2000);
    }
    // The key at 2000 was still selected after the loop. Choosing another object and asking for
    // its next key must not leave that selection behind.
    Composition().SelectObject(Object(1));
    std::ranges::find(commands, kCmdNextKey, &MVCommand::id)->run(session, 0);
    EXPECT_FALSE(Composition().HasSelectedKeys()) << "Delete takes the selected object";
}

TEST_F(KeyCommands, AStepLeadsInItsDirection) {
    Composition().duration = 20'000;
    // The objects end long before the current time, which must not pull the step back to their
    // end.
    for (MVObject& object : Composition().Objects()) object.duration = 5000;
    session.SetCurrentTime(18'000);
    // 18000 is frame 540, and frame 541 begins at 18033.3. A hundred more would pass the end and
    // stop at 20000, which is frame 600, and frame 599 begins at 19966.7.
    StepFrames(session, 1);
    EXPECT_EQ(Composition().currentTime, 18'033);
    StepFrames(session, 100);
    EXPECT_EQ(Composition().currentTime, 20'000);
    StepFrames(session, -1);
    EXPECT_EQ(Composition().currentTime, 19'966);
}

TEST_F(KeyCommands, TheMenuAddsWhereItWasOpenedAndClears) {
    Object(0).origin = 2000;
    Rotation().constant = 45;
    // The menu gets a time of the composition: 3000 less the origin of 2000 is 1000 in the object.
    // The current time follows to 3000.
    ChooseItem(MakePropertyMenu(session, Line(), 3000), "Добавить новый ключ анимации");
    EXPECT_THAT(Rotation().CopyKeyTimes(), testing::ElementsAre(1000));
    EXPECT_EQ(Composition().currentTime, 3000);
    Rotation().SetKeyAtTime(90, 2000);
    ChooseItem(MakeKeyMenu(session, Line()), "Очистить анимацию");
    EXPECT_FALSE(Rotation().HasKeys());
    // 45 is the value at the current time, where the first key is. The 90 of the later key is not
    // taken over.
    EXPECT_EQ(Rotation().constant, 45) << "it looks as it did";
}

TEST_F(KeyCommands, WhatALineDoesNotShowTakesNoClick) {
    // The spot is passed in directly, so PressLineButton itself has to refuse what the line does
    // not offer. The last press shows that an offered one works.
    PressLineButton(session, {{Object(0).Serial()}}, MVLineSpot::SoundToggle);
    EXPECT_FALSE(Object(0).Has(MVObject::Muted)) << "it has no sound";
    Rotation().allowsKeys = false;
    PressLineButton(session, Line(), MVLineSpot::ToggleKey);
    EXPECT_FALSE(Rotation().HasKeys());
    PressLineButton(session, {{Object(0).Serial()}}, MVLineSpot::VisibilityToggle);
    EXPECT_TRUE(Object(0).Has(MVObject::Hidden));
}

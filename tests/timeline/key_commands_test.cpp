#include "timeline/keys/key_commands.h"

#include "editor/command_ids.h"
#include "editor/commands/time_commands.h"
#include "tests/editor/editor_test.h"
#include "timeline/rows/row_commands.h"

class KeyCommands : public EditorSessionTest {
protected:
    MVNumberParameter& rotation() { return object(0).GetTransform().GetRotation(); }
    MVTimelineLine line() { return {{object(0).Serial()}, 2, "", MVPropertyEditor::Rotation, rotation().Serial()}; }
};

TEST_F(KeyCommands, ButtonsCountInFrames) {
    rotation().SetKeyAtTime(10, 500);
    rotation().SetKeyAtTime(20, 1234);  // frame 37 of 30 a second, which begins at 1233
    rotation().SetKeyAtTime(30, 1240);
    GoToKey(session, line(), true);
    EXPECT_EQ(scene().currentTime, 500);
    GoToKey(session, line(), true);
    EXPECT_EQ(scene().currentTime, 1233);
    GoToKey(session, line(), true);
    EXPECT_EQ(scene().currentTime, 1233) << "there is none behind";

    ToggleKey(session, line());
    EXPECT_THAT(rotation().CopyKeyTimes(), testing::ElementsAre(500)) << "both lay in the frame";
    ToggleKey(session, line());
    EXPECT_THAT(rotation().CopyKeyTimes(), testing::ElementsAre(500, 1233));
    EXPECT_TRUE(rotation().Keys()[1].Has(MVKey::Selected));
    EXPECT_EQ(undoAll().size(), 2U);
}

TEST_F(KeyCommands, TheWayFromKeyToKeyEndsAtTheLast) {
    rotation().SetKeyAtTime(10, 1234);  // between two frames: the current time can't be there
    rotation().SetKeyAtTime(20, 2000);
    const std::vector<MVCommand> commands = ListTimeCommands();
    for (const auto& [command, time] :
         {std::pair(kCmdNextKey, 1233), std::pair(kCmdNextKey, 2000), std::pair(kCmdNextKey, 2000),
          std::pair(kCmdPreviousKey, 1233), std::pair(kCmdPreviousKey, 2000)}) {
        std::ranges::find(commands, command, &MVCommand::id)->run(session, 0);
        EXPECT_EQ(scene().currentTime, time);
        EXPECT_EQ(rotation().Keys()[0].Has(MVKey::Selected), time == 1233);
        EXPECT_EQ(rotation().Keys()[1].Has(MVKey::Selected), time == 2000);
    }
}

TEST_F(KeyCommands, TheMenuAddsWhereItWasOpenedAndClears) {
    object(0).origin = 2000;
    rotation().constant = 45;
    RunKeyMenuCommand(session, line(), 3000, MVKeyCommand::Add);
    EXPECT_THAT(rotation().CopyKeyTimes(), testing::ElementsAre(1000));
    EXPECT_EQ(scene().currentTime, 3000);
    rotation().SetKeyAtTime(90, 2000);
    RunKeyMenuCommand(session, line(), 0, MVKeyCommand::Clear);
    EXPECT_FALSE(rotation().HasKeys());
    EXPECT_EQ(rotation().constant, 45) << "it looks as it did";
}

TEST_F(KeyCommands, WhatALineDoesNotShowTakesNoClick) {
    PressLineButton(session, {{object(0).Serial()}}, MVLineSpot::SoundToggle);
    EXPECT_FALSE(object(0).Has(MVObject::Muted)) << "it has no sound";
    rotation().allowsKeys = false;
    PressLineButton(session, line(), MVLineSpot::ToggleKey);
    EXPECT_FALSE(rotation().HasKeys());
    PressLineButton(session, {{object(0).Serial()}}, MVLineSpot::VisibilityToggle);
    EXPECT_TRUE(object(0).Has(MVObject::Hidden));
}

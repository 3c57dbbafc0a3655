/*
 * Runs the commands behind timeline rows, such as clicks, key presses on a track, line buttons,
 * renaming and deletion, and checks what they leave selected, edited or deleted. Rows and
 * properties are named by serials, packed into an MVRowId or an MVTimelineLine and handed to a
 * command with the session. The tests prepare the model directly and then run the command, so
 * UndoAll(), which lists the undone steps newest first, shows the steps of the commands alone.
 */
#include "timeline/rows/row_commands.h"

#include <random>

#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/time_commands.h"
#include "editor/messages.h"
#include "effects/records/object_effects.h"
#include "model/text_object.h"
#include "tests/editor/editor_test.h"
#include "timeline/keys/key_commands.h"
#include "timeline/rows/line_buttons.h"

using testing::ElementsAre;

// The two masks let a test tell one mask from the whole group. They are appended to the model
// itself, which leaves no undo step.
class RowCommands : public EditorSessionTest {
protected:
    RowCommands() {
        for (const char* name : {"Маска 1", "Маска 2"}) {
            Object(0).GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, name));
        }
    }
    void Click(const MVRowId& row) { ClickLine(session, {row}, {}); }
    MVMask& Mask(size_t index) { return Object(0).GetMasks().Masks()[static_cast<std::ptrdiff_t>(index)]; }
    MVRowId RowOf(MVRowId::Kind kind) { return {Object(0).Serial(), kind}; }
    MVRowId RowOf(const MVMask& mask) { return {Object(0).Serial(), MVRowId::Mask, mask.Serial()}; }
};

// Five clicks make four undo steps: the second click on the same mask finds it selected and
// changes nothing.
TEST_F(RowCommands, AClickSelectsOneMaskOrAllOfThem) {
    Click(RowOf(Mask(1)));
    EXPECT_TRUE(!Mask(0).selected && Mask(1).selected);
    EXPECT_TRUE(IsRowSelected(Composition(), RowOf(Mask(1))) && !IsRowSelected(Composition(), RowOf(MVRowId::Masks)));
    Click(RowOf(Mask(1)));
    Mask(1).GetVertexPath().SelectAllVertices(true);
    Click(RowOf(Mask(1)));
    EXPECT_FALSE(Mask(1).GetVertexPath().HasSelectedVertices());
    Click(RowOf(MVRowId::Masks));
    EXPECT_TRUE(Mask(0).selected && Mask(1).selected);
    Click(RowOf(MVRowId::Object));
    EXPECT_TRUE(Object(0).selected && Composition().GetSelectionMode() == MVSelectionMode::Object)
        << "back from its masks";
    EXPECT_THAT(UndoAll(), ElementsAre("Выбрать объект", "Выбрать маски", "Снять выделение вершины", "Выбрать маску"));
}

// SelectForEdit makes the property the edited one but leaves the object as what Copy takes, while
// ClickLine on the same line makes the property itself the thing to copy. A click on the object's
// row turns that back.
TEST_F(RowCommands, OnlyAClickOnItsNameChoosesAPropertyForCopy) {
    const MVTimelineLine position{.row = {Object(0).Serial()},
                                  .editor = MVPropertyEditor::Point,
                                  .parameter = Object(0).GetTransform().GetPosition().Serial()};
    SelectForEdit(session, position);
    EXPECT_EQ(session.GetClipboard().GetCopyNoun(&Composition()), "объект");
    EXPECT_EQ(Composition().GetEditedProperty(), &Object(0).GetTransform().GetPosition()) << "for the curve editor";
    ClickLine(session, position, {});
    EXPECT_EQ(session.GetClipboard().GetCopyNoun(&Composition()), "свойство");
    Click(RowOf(MVRowId::Object));
    EXPECT_EQ(session.GetClipboard().GetCopyNoun(&Composition()), "объект");
}

// Otherwise Delete would take the object once that part is gone.
TEST_F(RowCommands, AClickInsideAnObjectSelectsItOnlyInPassing) {
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    const MVTimelineLine line{
        .row = {Object(0).Serial()}, .editor = MVPropertyEditor::Rotation, .parameter = rotation.Serial()};
    // Each way starts from a click on the object's row, which switches KeepsObjects() off, and has
    // to switch it on. The entries share one rotation, so their order matters.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"a property", [&] { ClickLine(session, line, {}); }},
        {"a value", [&] { SelectForEdit(session, line); }},
        {"a new key", [&] { ToggleKey(session, line); }},
        {"a key", [&] { SelectKey(session, Object(0), rotation, *rotation.KeyList().begin(), {}); }},
        {"beside a name", [&] { ClickBesideName(session); }},
        {"the arrow to the next key",
         [&] {
             rotation.InsertKey(0, 1000);
             PressLineButton(session, line, MVLineSpot::NextKey);
         }},
    };
    for (const auto& [name, click] : ways) {
        SCOPED_TRACE(name);
        Click(RowOf(MVRowId::Object));
        EXPECT_TRUE(Object(0).selected && !Composition().KeepsObjects());
        click();
        // Without selected keys the object alone is left selected, so KeepsObjects() has to tell
        // this state from a click on its row.
        Composition().DeselectAllKeys();
        EXPECT_TRUE(Object(0).selected && Composition().KeepsObjects());
    }
}

// Plays 300 random rounds: click the object, then something inside it, run up to three commands
// and press Delete twice. Whatever was deleted on the way, the object has to remain.
TEST_F(RowCommands, DeleteNeverGoesOnFromAPartToItsObject) {
    RegisterEffects();
    for (const auto& group : {ListEditCommands(), ListTimeCommands()}) session.commands.Add(group);
    const LConnection hinting = session.requests.Take<editor::ShowCommandHint>([](const auto&) {});
    for (const int id : {EffectSepia, EffectPixelate}) Object(0).GetEffects().AppendChild(CloneEffectParams(id));
    Object(0).GetTransform().GetRotation().SetKeyAtTime(1, 1000);
    const MVSerial object = Object(0).Serial();
    constexpr int kCommands[] = {kCmdCopy,      kCmdPaste,   kCmdCut,     kCmdDelete,     kCmdPreviousKey,
                                 kCmdGoToStart, kCmdNextKey, kCmdGoToEnd, kCmdMoveForward};
    // The fixed seed repeats the same rounds on each run, and `way` collects the caption and
    // command ids to describe a round that fails.
    std::mt19937 random(1);
    const auto any = [&](size_t count) { return random() % count; };
    for (int i = 0; i < 300; ++i) {
        MVUnfoldedRows unfolded{{object}, {object, MVRowId::Effects}, {object, MVRowId::Masks}};
        for (const MVEffect& each : Object(0).GetEffects().Effects()) {
            unfolded.insert({object, MVRowId::Effect, each.Serial()});
        }
        for (const MVMask& each : Object(0).GetMasks().Masks()) unfolded.insert({object, MVRowId::Mask, each.Serial()});
        std::vector<MVTimelineLine> lines = ListTimelineLines(Composition(), unfolded);
        // A click on an object's own row does mean the object, and Delete may take it then.
        std::erase_if(lines, &MVTimelineLine::IsObjectRow);
        const MVTimelineLine& line = lines[any(lines.size())];
        std::string way = line.caption;
        Click({object});
        // A line that is a row is just clicked. For the others any(4) yields 0 to 3, and 3 falls
        // to the default.
        switch (line.IsRow() ? 0 : any(4)) {
            case 0: ClickLine(session, line, {}, false); break;
            case 1: SelectForEdit(session, line); break;
            case 2: ClickBesideName(session); break;
            default: PressLineButton(session, line, MVLineSpot::ToggleKey);
        }
        for (size_t left = any(4); left > 0; --left) {
            const int command = kCommands[any(std::size(kCommands))];
            way += ", " + std::to_string(command);
            session.commands.Run(session, command);
        }
        // The first Delete may take the part; the second is the one that could go on to the
        // object.
        for (int press = 0; press < 2; ++press) session.commands.Run(session, kCmdDelete);
        ASSERT_TRUE(session.FindObject(object)) << way;
        UndoAll();
    }
}

// A click on the Sound row selects the object in both rounds. The song is nothing but sound, so
// Delete removes it; the film has a picture as well and stays.
TEST_F(RowCommands, DeleteTakesNoFilmForItsSound) {
    MVVideoSource film("film.mp4", {}, 5000, 44100, 2, 220'500);
    MVAudioSource song("song.wav", 44100, 2, 220'500);
    for (MVMediaSource* source : {static_cast<MVMediaSource*>(&film), static_cast<MVMediaSource*>(&song)}) {
        Composition().InsertChild(0, source->CreateObject());
        Click(RowOf(MVRowId::Sound));
        EXPECT_TRUE(Object(0).selected);
        RemoveSelected(session);
    }
    EXPECT_EQ(Names(), "film, левый, правый");
}

// RemoveEffects goes by the row it is given, not by the selection: an effect's row removes that
// one, the group's row removes the rest, and the selected rotation key survives both.
TEST_F(RowCommands, AnEffectGoesWhateverElseIsSelected) {
    RegisterEffects();
    for (const int id : {EffectSepia, EffectPixelate}) Object(0).GetEffects().AppendChild(CloneEffectParams(id));
    Object(0).GetTransform().GetRotation().InsertKey(1, 0).Set(MVKey::Selected);
    RemoveEffects(session, {Object(0).Serial(), MVRowId::Effect, Object(0).GetEffects().GetChildren()[0]->Serial()});
    ASSERT_EQ(Object(0).GetEffects().GetChildren().size(), 1U);
    EXPECT_EQ(Object(0).GetEffects().Effects()[0].effectId, EffectPixelate);
    EXPECT_TRUE(Object(0).GetEffects().Effects()[0].selected) << "otherwise Delete would take all that remain";
    RemoveEffects(session, RowOf(MVRowId::Effects));
    EXPECT_TRUE(Object(0).GetEffects().GetChildren().empty());
    EXPECT_TRUE(Object(0).GetTransform().GetRotation().HasKeys());
    EXPECT_THAT(UndoAll(), ElementsAre("Удалить эффекты", "Удалить эффект"));
}

TEST_F(RowCommands, MasksAndObjectsAreRenamed) {
    RenameRow(session, RowOf(Mask(1)), "Окно");
    RenameRow(session, RowOf(MVRowId::Object), "Дом");
    // A serial that fits no mask: nothing is renamed, and the list below has no step for it.
    RenameRow(session, {Object(0).Serial(), MVRowId::Mask, 7}, "?");
    EXPECT_EQ(Mask(1).name, "Окно");
    EXPECT_EQ(Object(0).GetName(), "Дом");
    EXPECT_THAT(UndoAll(), ElementsAre("Переименовать объект", "Переименовать маску"));
}

TEST_F(RowCommands, OfTwoNearKeysTheNearestIsTaken) {
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    for (const double time : {2000, 2100}) rotation.InsertKey(0, time);
    const MVTimelineLine line{
        .row = {Object(0).Serial()}, .editor = MVPropertyEditor::Integer, .parameter = rotation.Serial()};
    // With 400 pixels for 10'000 ms, a millisecond takes 0.04 pixels, which puts the keys at 80
    // and 84. At 81 the first is nearer, at 82 both are 2 away and the later one wins, and at 90
    // even the nearer is 6 away, too far for a hit.
    const MVTimeScale scale{.width = 400, .start = 0, .end = 10'000, .extent = 10'000};
    const double origin = scale.ToX(static_cast<double>(Object(0).origin));
    const auto press = [&](double x) {
        Composition().ClearSelection();
        if (!SelectKeyAt(session, line, scale, origin + x, {})) return -1;
        return rotation.Keys()[0].Has(MVKey::Selected) ? 0 : 1;
    };
    EXPECT_EQ(press(81), 0);
    EXPECT_EQ(press(82), 1) << "painted on top";
    EXPECT_EQ(press(84), 1);
    EXPECT_EQ(press(90), -1);
    // Moves the first key to 83.96. At 81 it is still nearer by a hair, 2.96 against 3, but the
    // later key is painted over it and takes the press.
    rotation.RetimeKey(rotation.Keys()[0], 2099);
    EXPECT_EQ(press(81), 1) << "the only one to be seen";
}

// A key at time 0 sits on the left edge of the track, so part of its mark lies at negative x.
// There -3 hits the mark, while -7 is beyond it.
TEST_F(RowCommands, TheMarkOfTheFirstKeyCoversTheCaptions) {
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    const MVTimelineLine line{
        .row = {Object(0).Serial()}, .editor = MVPropertyEditor::Integer, .parameter = rotation.Serial()};
    const MVTimeScale scale{.width = 400, .start = 0, .end = 10'000, .extent = 10'000};
    EXPECT_FALSE(IsOnKey(session, line, scale, -3));
    rotation.InsertKey(0, 0);
    EXPECT_TRUE(IsOnKey(session, line, scale, -3));
    EXPECT_FALSE(IsOnKey(session, line, scale, -7)) << "the value is edited there";
}

// A press on one of three selected keys has to keep them all, since a drag may follow. Reducing
// the selection to one key waits for the finished click without a modifier.
TEST_F(RowCommands, AClickOnOneOfSeveralKeysLeavesIt) {
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    for (const double time : {0, 1000, 2000}) rotation.InsertKey(0, time).Set(MVKey::Selected);
    const auto count = [&](uint32_t modifiers, bool isClicked) {
        SelectKey(session, Object(0), rotation, rotation.Keys()[1], {.modifiers = modifiers}, isClicked);
        return std::ranges::count_if(rotation.Keys(), [](const MVKey& key) { return key.Has(MVKey::Selected); });
    };
    EXPECT_EQ(count(0, false), 3) << "all can be dragged";
    EXPECT_EQ(count(LKey::Command, true), 3);
    EXPECT_EQ(count(0, true), 1);
    EXPECT_TRUE(rotation.Keys()[1].Has(MVKey::Selected));
}

// SelectKey can't stop at finding the key selected already: it still has to leave Text mode, so
// that the Delete after it takes the key.
TEST_F(RowCommands, AClickOnTheKeyOfATextEndsTyping) {
    MVObjectText& text = Composition().AppendChild(std::make_unique<MVObjectText>("Титр"));
    text.GetText().SetKeyAtTime({}, 0);
    Composition().SelectObject(text, MVSelectionMode::Text);
    MVKey& key = text.GetText().Keys()[0];
    key.Set(MVKey::Selected);  // as typing leaves it
    SelectKey(session, text, text.GetText(), key, {});
    EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Object);
    RemoveSelected(session);
    EXPECT_FALSE(text.GetText().HasKeys());
}

TEST_F(RowCommands, WhatAnotherOnesSoloHidesCantBeHidden) {
    const MVTimelineLine first{{Object(0).Serial()}}, second{{Object(1).Serial()}};
    PressLineButton(session, first, MVLineSpot::SoloToggle);
    PressLineButton(session, second, MVLineSpot::VisibilityToggle);
    EXPECT_FALSE(Object(1).Has(MVObject::Hidden));
    // Hiding the solo object itself works, but it also ends the solo, and while the object is
    // hidden its solo button is disabled.
    PressLineButton(session, first, MVLineSpot::VisibilityToggle);
    EXPECT_TRUE(Object(0).Has(MVObject::Hidden));
    EXPECT_FALSE(Object(0).Has(MVObject::Solo)) << "or nothing would be left";
    EXPECT_FALSE(IsButtonEnabled(Composition(), first, MVLineSpot::SoloToggle));
}

TEST_F(RowCommands, LockedObjectsLeaveTheSelection) {
    Composition().SelectObject(Object(0), MVSelectionMode::Fill);
    Object(0).GetTransform().GetOpacity().SetKeyAtTime(1, 0).Set(MVKey::Selected);
    PressLineButton(session, {{Object(0).Serial()}}, MVLineSpot::LockToggle);
    EXPECT_FALSE(Composition().HasSelectedKeys());
    EXPECT_FALSE(Composition().GetEditedObject());
}

// DeselectHiddenParts gets the lines that are shown and deselects parts that can be seen neither
// there nor in the curve editor or on the canvas. The object itself stays selected.
TEST_F(RowCommands, DeleteTakesNothingUnseen) {
    const MVRowId object{Object(0).Serial()}, effects = RowOf(MVRowId::Effects);
    Object(0).GetEffects().AppendChild(CloneEffectParams(EffectSepia)).selected = true;
    Composition().SelectObject(Object(0), MVSelectionMode::Effects);
    MVTransform& transform = Object(0).GetTransform();
    transform.GetOpacity().SetKeyAtTime(1, 0).Set(MVKey::Selected);
    const auto deselect = [&](const MVUnfoldedRows& unfolded, bool areTracksCovered = false) {
        DeselectHiddenParts(session, ListTimelineLines(Composition(), unfolded), areTracksCovered);
    };
    deselect({object, effects});
    EXPECT_TRUE(transform.GetOpacity().HasSelectedKeys());
    EXPECT_TRUE(Composition().GetEditedPart());
    deselect({object});
    EXPECT_FALSE(Composition().GetEditedPart());
    EXPECT_TRUE(Object(0).selected);

    Composition().SetEditedProperty(&transform.GetOpacity());
    deselect({}, true);
    EXPECT_TRUE(transform.GetOpacity().HasSelectedKeys()) << "the curve editor shows it";
    // With the storyboard shown, being the edited property no longer saves the key, even though
    // its line is unfolded.
    session.showsStoryboard = true;
    deselect({object}, true);
    EXPECT_FALSE(transform.GetOpacity().HasSelectedKeys());

    // The canvas shows the positions, but an object hides its own one.
    transform.GetPosition().SetKeyAtTime({}, 0).Set(MVKey::Selected);
    transform.GetPosition().SetKeyAtTime({1, 0}, 1000);
    transform.GetRotation().SetKeyAtTime(90, 0).Set(MVKey::Selected);
    // At 1000 the object stands at {1, 0}, away from the selected position key at 0, so that key
    // can be seen.
    Composition().currentTime = 1000;
    deselect({});
    EXPECT_TRUE(transform.GetPosition().HasSelectedKeys());
    EXPECT_TRUE(transform.GetRotation().HasSelectedKeys()) << "it was selected together with the position";
    // Back at 0 the object stands on that very key and hides it, and the rotation key, which had
    // stayed for its sake, goes too.
    Composition().currentTime = 0;
    deselect({});
    EXPECT_FALSE(Composition().HasSelectedKeys());
}

TEST_F(RowCommands, CaughtKeysBringUpTheirProperty) {
    MVTransform& transform = Object(0).GetTransform();
    transform.GetRotation().InsertKey(1, 0);
    transform.GetOpacity().InsertKey(1, 0);
    const std::vector<MVTimelineLine> lines = ListTimelineLines(Composition(), {{Object(0).Serial()}});
    std::vector<double> tops;
    // Has one entry more than there are lines, so tops[i + 1] is the lower edge of line i even for
    // the last.
    for (size_t i = 0; i <= lines.size(); ++i) tops.push_back(static_cast<double>(i) * kTimelineLineHeight);
    MVTimeScale scale{.width = 500};
    scale.SetDuration(1000, 25);
    const auto catchLines = [&](size_t first, size_t end) {
        SelectKeysIn(session, lines, tops, scale, {0, tops[first], 1000, tops[end] - tops[first]});
        return Composition().GetEditedProperty();
    };
    const auto place = std::ranges::find(lines, transform.GetRotation().Serial(), &MVTimelineLine::parameter);
    const auto rotation = static_cast<size_t>(place - lines.begin());
    EXPECT_EQ(catchLines(rotation, rotation + 1), &transform.GetRotation());
    EXPECT_EQ(catchLines(0, lines.size()), nullptr) << "of two properties";
}

TEST_F(RowCommands, KeysBeforeTheShownTimeArentHit) {
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    for (const double time : {980, 2000}) rotation.InsertKey(1, time);
    const std::vector<MVTimelineLine> lines = ListTimelineLines(Composition(), {{Object(0).Serial()}});
    const auto line = std::ranges::find(lines, rotation.Serial(), &MVTimelineLine::parameter);
    // With 500 pixels for 5000 ms, the key at 980 lies at -2 and the one at 2000 at 100. A press
    // at 0 is only 2 pixels from the first, which would be a hit if that key weren't before the
    // shown time.
    const MVTimeScale scale{.width = 500, .start = 1000, .end = 6000};
    EXPECT_FALSE(SelectKeyAt(session, *line, scale, 0, {}));
    const std::vector<double> tops = {0, kTimelineLineHeight};
    SelectKeysIn(session, std::span(&*line, 1), tops, scale, {0, 0, 500, kTimelineLineHeight});
    EXPECT_FALSE(rotation.Keys()[0].Has(MVKey::Selected));
    EXPECT_TRUE(rotation.Keys()[1].Has(MVKey::Selected));
}

TEST_F(RowCommands, AClickBesideANameSelectsNoProperty) {
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    rotation.InsertKey(1, 0).Set(MVKey::Selected);
    Composition().SetEditedProperty(&rotation);
    // The key and the edited property were set on the model, so the one undo step belongs to this
    // call, which clears both.
    ClickBesideName(session);
    EXPECT_FALSE(Composition().HasSelectedKeys());
    EXPECT_EQ(Composition().GetEditedProperty(), nullptr);
    EXPECT_THAT(UndoAll(), ElementsAre("Удалить выделение ключа анимации"));
}

/*
 * Drives a real canvas window with simulated clicks and keys and checks what they do to the
 * session's composition. Editor stands in for the main window and owns the session and the canvas,
 * and the fixture shows it before each test. A script passed to Drive acts as the user, while
 * changes to the session that no control makes mostly go through onMain, followed by settle where
 * the window has to catch up first. The tests cover the bar under the canvas view, dropped files,
 * and above all text typing, where the text editor's own undo has to agree with the session's undo
 * steps.
 */
#include "canvas/canvas_window.h"

#include <thread>

#include <gmock/gmock.h>

#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"

using platform::Driver;
using testing::UnorderedElementsAre;

namespace {

// The tests find controls by these numbers, so they must equal the ids that the canvas gives to
// its controls. Entries without a value count on from the one before: kQuality is 1001, kGrid 1005
// and kZoomSlider 1009.
enum ControlId {
    kDisplay = 100,
    kAspect = 1000,
    kQuality,
    kTimecode = 1004,
    kGrid,
    kZoomText = 1008,
    kZoomSlider,
    kDuration = 1013,
    kFrameRate = 1015,
};

// Replaces the main window.
struct Editor : LWindow {
    // The canvas member already exists when the project is created here, but its window is made
    // later, in Build.
    Editor() { session.CreateProject(); }
    void Build() override { canvas.CreateAndFit(*this); }
    void TearDown() override { canvas.DestroyWindow(); }
    void OnSize(platform::Size size) override { canvas.MoveWindow({0, 0, size.w, size.h}); }
    // Asks the session on each call, so a test that calls this again after an undo gets the
    // composition that is current then.
    MVSourceComposition& Composition() { return *session.GetComposition(); }
    // Relies on the bar being the last child of the canvas's view. A view added after it would be
    // taken for the bar.
    LWindow& Bar() { return *GetWindowOfView(canvas.GetView()->children().back()); }
    std::string LastStep() const { return session.GetUndoSteps().GetUndoCaption(); }
    void Refresh() {  // lets the event loop run once
        session.Notify({MVChange::View});
        // Goes on until a pass handles nothing, so that messages which the notification causes in
        // turn are dealt with before the test looks at the controls.
        while (platform::runOnce(0) == platform::Pass::Handled) {
        }
    }

    // Members are initialized in the order of their declaration, so this setting is made before
    // the session and the canvas are constructed.
    const bool areTimesTyped = [] {
        SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", true);
        return true;
    }();
    // Has to stay above canvas, which is constructed with a reference to it and must be destroyed
    // first.
    MVEditorSession session;
    MVCanvas canvas{session};
};

// Gives each test a fresh project in a visible window. The app is declared before the editor, so
// it exists before the native window is created and outlives it.
class CanvasWindow : public testing::Test {
protected:
    CanvasWindow() {
        editor.CreateNativeWindow({1700, 500}, platform::Window::Titled);
        editor.ShowModeless(nullptr, LPlacement::OnScreen);
    }
    void Drive(const std::function<void(Driver&)>& script) { DriveWindow(editor, script); }
    // A key's text holds until the next key: at 1000 the value is still "Раз", and at 3000 it is
    // "Два".
    MVObjectText& AddSubtitles() {  // "Раз", and "Два" from 2 s on
        auto& object = editor.Composition().AppendChild(std::make_unique<MVObjectText>("Титры"));
        MVString text;
        text.SetText("Раз");
        object.GetText().SetKeyAtTime(text, 0);
        text.SetText("Два");
        object.GetText().SetKeyAtTime(text, 2000);
        return object;
    }
    // Looks the text up by its serial each time, so that no reference to the object has to be kept
    // across an undo or redo.
    MVTextParameter& FindText(MVSerial serial) {
        return As<MVObjectText>(editor.session.FindObject(serial))->GetText();
    }
    // The time is set before the object is selected, so the editor opens with the text of that
    // moment. The notification tells the window about the selection, and settle lets the editor
    // appear before it gets the End key.
    void EditText(Driver& user, MVObject& object, double time) {  // the caret is at its end
        user.onMain([&] {
            editor.session.SetCurrentTime(time);
            editor.Composition().SelectObject(object, MVSelectionMode::Text);
            editor.session.Notify({MVChange::Selection});
        });
        user.settle();
        user.key("End");
    }

    const platform::App app{"canvas_tests"};
    Editor editor;
};

}  // namespace

// The text has three digits below 100% and is cut, not rounded: 1.129 is 112.9% and shows as 112%.
// The slider has stops, with zoom 1 at position 7 and zoom 2 at position 8, and 1.129 is shown at
// the upper one.
TEST_F(CanvasWindow, ItsBarShowsTheZoom) {
    const struct {
        double zoom;
        const char* text;
        int position;
    } cases[] = {{1, "100%", 7},      {0.333, "33.3%", 5}, {0.2, "20.0%", 4},
                 {0.015, "1.50%", 0}, {1.129, "112%", 8},  {100, "10000%", 14}};
    for (const auto& c : cases) {
        editor.Composition().viewZoom = c.zoom;
        editor.Refresh();
        EXPECT_EQ(editor.Bar().GetLabelText(kZoomText), c.text);
        EXPECT_EQ(editor.Bar().GetTrackBarPos(kZoomSlider), c.position) << c.zoom;
    }
    editor.Composition().currentTime = 61'500;
    editor.Composition().format.frameRate = 25;
    editor.Composition().previewQuality = 0.3;  // an old value that the bar no longer offers
    editor.Refresh();
    // 61'500 ms are one minute, one second and a half. At 25 frames per second the half is 12.5
    // frames, which shows as frame 13.
    EXPECT_EQ(editor.Bar().GetEditText(kTimecode), "00:01:01.13");
    EXPECT_EQ(editor.Bar().GetLabelText(kQuality), "Полный Качество");
    // Refreshing the bar also writes to the composition: a quality that isn't on the list is
    // replaced by full quality, so the label and the preview agree.
    EXPECT_EQ(editor.Composition().previewQuality, 1);
    EXPECT_EQ(editor.Bar().GetLabelText(kAspect), "16 : 9");
}

TEST_F(CanvasWindow, ItsBarChangesTheView) {
    Drive([&](Driver& user) {
        user.click({.tag = kQuality});
        user.pick("Половина Качество");
        EXPECT_EQ(editor.Composition().previewQuality, 0.5);
        EXPECT_EQ(editor.LastStep(), "Отменить: Изменить качество предварительного просмотра композиции");
        user.click({.tag = kAspect});
        user.pick("4 : 3");
        EXPECT_EQ(editor.Composition().aspect, (LAspectRatio{4, 3}));
        user.click({.tag = kAspect});
        user.pick("4 : 3");
        EXPECT_EQ(editor.LastStep(), "Отменить: Изменить соотношение сторон композиции");

        editor.Composition().viewOffset = {30, 30};
        user.click({.tag = kZoomSlider});
        user.key("Right");
        EXPECT_EQ(editor.Composition().viewZoom, 1) << "keys belong to the canvas after a click";
        // With the focus set by hand, the same key now reaches the slider and moves it by one
        // stop, from zoom 1 to zoom 2. The offset of {30, 30} is gone by then, so the composition
        // is centred again.
        user.onMain([&] { editor.Bar().SetDefaultControl(kZoomSlider); });
        user.key("Right");
        EXPECT_EQ(editor.Composition().viewZoom, 2);
        EXPECT_EQ(editor.Composition().viewOffset, MVPoint());
        user.click({.tag = kGrid});
        // The last argument is the opposite of what is expected, so the check fails if the click
        // didn't store the setting.
        EXPECT_TRUE(ReadSettingBool("Settings", "EnableCanvasGrid", false));
        user.click({.tag = kGrid});
        EXPECT_FALSE(ReadSettingBool("Settings", "EnableCanvasGrid", true));
    });
}

TEST_F(CanvasWindow, TimesAreTypedIntoItsBar) {
    MVSourceComposition& composition = editor.Composition();
    // At 30 frames per second a frame lasts 33.3 ms, so this lies between the frames at 20'000 and
    // 20'033. Undo must bring back exactly this value, not the nearest frame.
    composition.duration = 20'010;  // between two frames
    auto& object = composition.AppendChild(std::make_unique<MVObjectNull>("долгий"));
    object.duration = 15'000;
    editor.Refresh();
    // Selecting everything first makes the typed text replace the field's content instead of
    // adding to it.
    const auto type = [](Driver& user, int field, const char* text) {
        user.click({.tag = field});
        user.key("Ctrl+A");
        user.type(text);
    };
    Drive([&](Driver& user) {
        type(user, kDuration, "1");
        EXPECT_EQ(object.duration, 1000);
        user.type("2");
        // Each keystroke applies at once, but starts from the durations before the typing. "1"
        // cuts the object from 15'000 to 1000, and "12" then gives the smaller of 15'000 and
        // 12'000. Starting from the cut object would leave it at 1000.
        EXPECT_EQ(object.duration, 12'000);
        EXPECT_EQ(composition.duration, 12'000);
        user.key("Return");
        EXPECT_EQ(editor.Bar().GetEditText(kDuration), "00:00:12.00");
        type(user, kTimecode, "3");
        EXPECT_EQ(composition.currentTime, 3000);
        user.key("Return");
        type(user, kFrameRate, "60.5");
        user.key("Return");
        EXPECT_EQ(composition.format.frameRate, 30) << "it was refused";
        type(user, kFrameRate, "60");
        user.key("Return");
        EXPECT_EQ(composition.format.frameRate, 60);
    });
    // One step is the frame rate, the other the whole typing of the duration. Moving the current
    // time and the refused frame rate left no steps, or two wouldn't be enough.
    editor.session.Undo();
    editor.session.Undo();
    EXPECT_EQ(editor.Composition().duration, 20'010);
    EXPECT_EQ(editor.Composition().ListObjects().front()->duration, 15'000);
}

// Position and scale are keyed here, so the fit has to change the keys as well. Afterwards the
// ellipse, twice as wide as high, fills the composition's height of 1 and touches its left edge.
TEST_F(CanvasWindow, TheCompositionIsFittedToItsObjects) {
    auto& circle = editor.Composition().AppendChild(std::make_unique<MVObjectShape>("круг"));
    circle.GetVertexPath().SetEllipse({0, 0}, 0.2, 0.1);
    circle.GetTransform().GetPosition().SetKeyAtTime({0.3, 0.2}, 0);
    circle.GetTransform().GetScale().SetKeyAtTime({1, 1}, 0);
    auto& child = editor.Composition().AppendChild(std::make_unique<MVObjectNull>("дитя"));
    child.GetTransform().SetParent(&circle.GetTransform(), 0);
    const MVPoint place = child.GetTransform().GetPosition().constant;
    FitCompositionToObjects(editor.session);
    const MVRectangle extent = ComputeObjectsExtent(editor.Composition(), 0);
    EXPECT_NEAR(extent.height(), 1, 1e-6);
    EXPECT_NEAR(extent.left, -editor.Composition().GetAspect() / 2, 1e-3);
    // The child's position is relative to the circle and follows it anyway. If the fit changed it
    // too, the child would be moved twice.
    EXPECT_EQ(child.GetTransform().GetPosition().constant, place);
}

TEST_F(CanvasWindow, TakesFiles) {
    // Declared before the connection, because the handler writes to it and must not outlive it.
    std::vector<std::string> paths;
    const LConnection taken =
        editor.session.requests.Take<editor::AddFiles>([&](const editor::AddFiles& files) { paths = files.paths; });
    Drive([&](Driver& user) {
        user.dropFiles({.tag = kDisplay}, {"/б.png", "/a.png"});
        EXPECT_THAT(paths, UnorderedElementsAre("/a.png", "/б.png"));
    });
}

TEST_F(CanvasWindow, TextsAreTypedBesideIt) {
    // Tells an edited text that is empty, "", from no edited text at all, "none". The undo checks
    // below depend on that difference.
    const auto text = [&] {
        const auto* const object = As<MVObjectText>(editor.Composition().GetEditedObject());
        return object ? object->GetText().GetValueAtTime(0).GetText() : "none";
    };
    editor.session.commands.Add(ListEditCommands());
    MVSourceComposition& composition = editor.Composition();
    // An object that is selected before the typing starts. Undoing the typing must not leave it
    // selected, as checked below.
    composition.SelectObject(composition.AppendChild(std::make_unique<MVObjectNull>("прежний")));
    Drive([&](Driver& user) {
        user.onMain([&] { editor.session.SetTool(MVTool::Text); });
        user.click({.tag = kDisplay});
        user.settle();
        user.type("a");
        EXPECT_EQ(text(), "a");
        user.onMain([&] {
            // Ends the step that collects the typing, so that the renaming becomes a step of its
            // own. The first undo then takes back the name, the second the typed "a".
            editor.session.EndMerging();
            MVEdit(editor.session, "другое").ChangeComposition().name = "другая";
            editor.session.Undo();
            editor.session.Undo();
        });
        user.settle();
        user.type("b");
        EXPECT_EQ(text(), "b") << "what was undone doesn't come back";
        std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // later, Ctrl+Z still belongs to the typed text
        user.key("Ctrl+Z");
        EXPECT_EQ(text(), "");
        user.key("Ctrl+Z");
        EXPECT_EQ(text(), "none") << "steps before the typing are undone, too";
        EXPECT_TRUE(editor.Composition().GetSelectedObjects().empty()) << "the next Backspace would delete them";
        user.onMain([&] { editor.session.Redo(); });
        user.settle();
        user.key("Ctrl+Shift+Z");
        EXPECT_EQ(text(), "b") << "typed text can be redone after the editor was closed";
    });
}

// While a text is edited, the general commands act on its characters instead of on objects. Undo
// goes back by a word, so "один два" becomes "один ", and cut, paste and delete leave the object
// itself alone.
TEST_F(CanvasWindow, EditingCommandsApplyToTypedText) {
    editor.session.commands.Add(ListEditCommands());
    const auto text = [&] {
        const auto* const object = As<MVObjectText>(editor.Composition().GetEditedObject());
        return object ? object->GetText().GetValueAtTime(0).GetText() : "none";
    };
    std::string saved;
    // Notes the text at the moment of saving, to show that what is still being typed is already in
    // the composition when Ctrl+S runs.
    editor.session.commands.Add({{.id = kCmdSaveProject, .run = [&](MVEditorSession&) { saved = text(); }}});
    Drive([&](Driver& user) {
        const auto give = [&](std::initializer_list<int> commands) {
            // Every command gets its own call on the main thread, in the order of the list, as if
            // chosen from a menu one after the other.
            for (const int id : commands) user.onMain([&] { editor.session.commands.Run(editor.session, id); });
        };
        user.onMain([&] { editor.session.SetTool(MVTool::Text); });
        user.click({.tag = kDisplay});
        user.settle();
        user.type("один два");
        give({kCmdUndo});
        EXPECT_EQ(text(), "один ");
        user.type("три");
        EXPECT_EQ(text(), "один три");
        give({kCmdUndo, kCmdRedo, kCmdSelectAll, kCmdCut});
        EXPECT_EQ(text(), "");
        give({kCmdPaste, kCmdSelectAll, kCmdCopy});
        user.key("End");
        give({kCmdPaste});
        EXPECT_EQ(text(), "один триодин три");
        user.key("Ctrl+S");
        EXPECT_EQ(saved, "один триодин три");
        give({kCmdSelectAll, kCmdDelete});
        EXPECT_EQ(text(), "") << "not the whole object is deleted";
        user.type(" \n");
        // Changing the tool ends the typing. The text holds just a space and a line break by now,
        // so its object is removed.
        give({kCmdSelectTool});
        EXPECT_TRUE(editor.Composition().GetChildren().empty()) << "nothing is left of a text without letters";
    });
}

TEST_F(CanvasWindow, TheTextsFontFollowsUndoAndPastedText) {
    // These ids are kept out of ControlId, where 1001 already stands for kQuality.
    constexpr int kSize = 1001, kBold = 1003;
    const auto font = [&] {
        const auto* const object = As<MVObjectText>(editor.Composition().GetEditedObject());
        return object ? object->font : LFontDescription();
    };
    const auto isBold = [&] { return font().bold; };
    Drive([&](Driver& user) {
        user.onMain([&] { editor.session.SetTool(MVTool::Text); });
        user.click({.tag = kDisplay});
        user.settle();
        user.type("a");
        user.key("Ctrl+A");
        user.click({.tag = kBold});
        EXPECT_TRUE(isBold());
        user.key("Ctrl+Z");
        EXPECT_FALSE(isBold());
        user.key("Ctrl+Shift+Z");
        EXPECT_TRUE(isBold());
        user.key("Ctrl+A");
        user.click({.tag = kSize, .at = platform::Point{10, 10}});
        // The focus is in the size field now, so this selects the old number there, and the line
        // break after 40 confirms the new one. The next Ctrl+A selects the text again.
        user.key("Ctrl+A");
        user.type("40\n");
        EXPECT_EQ(font().size, 40);
        user.key("Ctrl+A");
        user.key("Ctrl+C");
        user.onMain([&] {
            MVEdit(editor.session, "").ChangeComposition().ClearSelection();
            editor.session.SetTool(MVTool::Text);
        });
        user.settle();
        user.click({.tag = kDisplay});
        user.settle();
        // The new text must start with another size. Otherwise the check after pasting would pass
        // even if the clipboard carried no font.
        EXPECT_NE(font().size, 40);
        user.key("Ctrl+V");
        EXPECT_EQ(font().size, 40);
    });
}

TEST_F(CanvasWindow, TheTextEditorFollowsTheTime) {
    MVObjectText& object = AddSubtitles();
    const MVSerial serial = object.Serial();
    const auto shown = [&](double time) { return FindText(serial).GetValueAtTime(time).GetText(); };
    Drive([&](Driver& user) {
        EditText(user, object, 2000);
        user.type("!");
        // Only the time changes here, not the selection. The editor has to load the text of the
        // new moment, or the "?" would end up in the second subtitle.
        user.onMain([&] { editor.session.SetCurrentTime(0); });
        user.key("End");
        user.type("?");
        EXPECT_EQ(shown(0), "Раз?");
        EXPECT_EQ(shown(2000), "Два!");
        user.key("Ctrl+Z");
        user.key("Ctrl+Z");
        EXPECT_EQ(shown(0), "Раз");
        user.onMain([&] { editor.session.SetCurrentTime(1000); });
        user.key("End");
        user.type("\n");
        // At 1000 there is no key, so typing there adds one that starts from the held text "Раз".
        // Undo must remove that key and not just its new character.
        EXPECT_EQ(FindText(serial).Keys().size(), 3u);
        user.key("Ctrl+Z");
        EXPECT_EQ(FindText(serial).Keys().size(), 2u);
        user.key("Ctrl+Shift+Z");
        EXPECT_EQ(shown(1000), "Раз\n");
        EXPECT_EQ(shown(0), "Раз");
        user.onMain([&] {
            MVObjectText& text = *As<MVObjectText>(editor.session.FindObject(serial));
            text.GetText().RemoveKey(*text.GetText().FindKeyAtTime(1000));
            // The key was removed behind the editor's back. Without this message it would go on
            // from its old text, "Раз" with a line break.
            editor.session.Notify({MVChange::Object, serial});
        });
        user.type("!");
        EXPECT_EQ(shown(1000), "Раз!") << "as the deleted key leaves it";
    });
}

// With the storyboard shown, typing still goes to the subtitle seen at the current time. Two
// characters are typed because the first one must not move the time, or the second would land in
// another subtitle.
TEST_F(CanvasWindow, KeyedTextsAreTypedWithinASlide) {
    MVObjectText& object = AddSubtitles();
    object.GetTransform().GetOpacity().SetKeyAtTime(1, 0);
    object.GetTransform().GetOpacity().SetKeyAtTime(1, 5000);
    editor.session.showsStoryboard = true;
    const MVSerial serial = object.Serial();
    const auto shown = [&](double time) { return FindText(serial).GetValueAtTime(time).GetText(); };
    Drive([&](Driver& user) {
        EditText(user, object, 3000);
        user.type("!?");
        EXPECT_EQ(shown(0), "Раз");
        EXPECT_EQ(shown(3000), "Два!?");
    });
}

// At the start of the slide, the title may still be invisible.
TEST_F(CanvasWindow, AMovingTitleIsTypedWhereItIsSeen) {
    auto& object = editor.Composition().AppendChild(std::make_unique<MVObjectText>("Титр"));
    object.GetText().constant.SetText("Раз");
    // The opacity is 0 at the start and 1 after two seconds, so at 1500 the title is seen at 0.75.
    // Jumping to the start of the slide would hide it while it is typed.
    for (const double time : {0, 2000}) object.GetTransform().GetOpacity().SetKeyAtTime(time / 2000, time);
    object.duration = 5000;
    editor.session.showsStoryboard = true;
    const MVSerial serial = object.Serial();
    Drive([&](Driver& user) {
        EditText(user, object, 1500);
        user.type("!");
        EXPECT_EQ(FindText(serial).constant.GetText(), "Раз!");
        EXPECT_EQ(editor.Composition().currentTime, 1500);
    });
}

TEST_F(CanvasWindow, ClicksKeepOrEndTheTyping) {
    editor.session.commands.Add(ListEditCommands());
    // The clicks below name their window by this title, and give exact points because it matters
    // what lies under them.
    editor.SetTitle("Холст");
    Drive([&](Driver& user) {
        user.onMain([&] { editor.session.SetTool(MVTool::Text); });
        user.click({"Холст", kDisplay, {{800, 200}}});
        user.type("ЖЖ");
        // This is 15 points to the right of the first click and 25 below it, on the typed text, so
        // it just moves the caret. As all letters are the same, the name is "ЖЖЖ" wherever the
        // caret lands.
        user.click({"Холст", kDisplay, {{815, 225}}});
        user.type("Ж");
        EXPECT_EQ(editor.session.GetSelectedObjects().front()->GetName(), "ЖЖЖ");
        EXPECT_EQ(editor.Composition().GetSelectionMode(), MVSelectionMode::Text);
        // A click beside the text ends the typing. It must not start a second text, so one object
        // stays selected.
        user.click({"Холст", kDisplay, {{500, 300}}});
        EXPECT_EQ(editor.Composition().GetSelectionMode(), MVSelectionMode::Object);
        EXPECT_EQ(editor.session.GetSelectedObjects().size(), 1U);
    });
}

TEST_F(CanvasWindow, TextsAreNamedAfterTheirFirstKey) {
    editor.SetTitle("Холст");
    Drive([&](Driver& user) {
        user.onMain([&] { editor.session.SetTool(MVTool::Text); });
        user.click({"Холст", kDisplay, {{800, 200}}});
        user.type("Ж");
        user.onMain([&] {
            auto& text = static_cast<MVObjectText&>(*editor.session.GetSelectedObjects().front());
            // Turns the unkeyed text into one with a key at 0. The letter typed at 1000 then adds
            // a second key with "ЖЖ", while the name stays that of the first.
            text.GetText().SetKeyAtTime(text.GetText().constant, 0);
            editor.session.SetCurrentTime(1000);
        });
        user.type("Ж");
        const auto& text = static_cast<MVObjectText&>(*editor.session.GetSelectedObjects().front());
        EXPECT_EQ(text.GetText().Keys().size(), 2U);
        EXPECT_EQ(text.GetName(), "Ж");
    });
}

// The panes of the main window, used with the mouse.
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/variants.h"
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/messages.h"
#include "editor/slides/slides.h"
#include "imaging/files/image_file.h"
#include "project/project_items.h"
#include "tests/app/editor.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Target;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Panes are addressed by tag: 1000 is the object list, 2000 the toolbar, 300 the time ruler, 320
// the rows of the timeline and 325 the storyboard. The body of Run acts as the user, so it reaches
// the project through onMain or postWait, which run on the main thread.
class PanesTest : public EditorTest {
protected:
    // Height of a row, and the middle of the first one, both in the coordinates of the object
    // list.
    static constexpr double kRow = 22, kFirstRow = 15;

    // The part tells how far down the row the point lies. Row(1) gives 15 + 22 = 37, the middle of
    // the second row, and Row(0, 0.1) gives 15 - 0.4 * 22 = 6.2, close to the upper edge of the
    // first.
    static Target Row(int row, double part = 0.5) {  // in the object list
        return {.tag = 1000, .at = platform::Point{60, kFirstRow + (row + part - 0.5) * kRow}};
    }
    // Looks the title up among the captions that are drawn now and clicks its middle, so the tests
    // don't depend on the toolbar's layout. A missing title fails the test.
    static void ClickTitle(Driver& user, const std::string& title, int count = 1) {  // a button or tab of the toolbar
        for (const platform::Caption& caption : user.read({.tag = 2000})) {
            const platform::Rect& place = caption.place;
            if (caption.text == title)
                return user.click({.at = platform::Point{place.x + place.w / 2, place.y + place.h / 2}}, 0, 0, count);
        }
        user.fail("no title " + title);
    }
    // Opens the storyboard. Each of the two objects is on a slide of its own, for two seconds.
    void ShowTwoSlides(Driver& user) {
        // The second argument is the mouse button, and 1 opens the context menu.
        user.click({.tag = 300, .at = platform::Point{200, 5}}, 1);
        user.pick("Открыть редактор раскадровки");
        user.onMain([&] {
            // The exchange hands 0 to the first object and 2000 to the second, so they fill 0 to
            // 2000 and 2000 to 4000 without a gap.
            for (int64_t start = 0; MVObject * object : editor_->GetSession().GetComposition()->ListObjects()) {
                object->origin = std::exchange(start, 2000);
                object->duration = 2000;
                object->GetTransform().GetPosition().SetKeyAtTime({}, 0);
            }
            // The fields were written directly, without a command, so the panes have to be told
            // that the structure is new.
            editor_->GetSession().Notify({MVChange::Structure});
        });
    }
    // The index is the object's place in the list at this moment, so it means another object after
    // a reorder. The result is "-" for an object without a parent.
    std::string Parent(size_t object) {
        std::string name = "-";
        platform::postWait([&] {
            const MVSourceComposition& composition = *editor_->GetProject().GetActiveComposition();
            if (const MVObject* parent = composition.FindParentObject(*composition.ListObjects().at(object))) {
                name = parent->GetName();
            }
        });
        return name;
    }
};

TEST_F(PanesTest, ObjectsAreDraggedToAnotherParentOrPlace) {
    Run({MakeProject()}, [&](Driver& user) {
        ASSERT_EQ(ObjectNames(), "квадрат, круг");
        user.drag(Row(1), Row(0));
        EXPECT_EQ(Parent(1), "квадрат");
        user.key("Ctrl+Z");
        // A drop on the middle of a row makes a child, as above. A drop near the upper edge puts
        // the object before that row and leaves it without a parent.
        user.drag(Row(1), Row(0, 0.1));
        EXPECT_EQ(ObjectNames(), "круг, квадрат");
        EXPECT_EQ(Parent(0), "-");
        user.key("Ctrl+A");  // as after an import
        // Both objects are selected, but the drag still has to move the row under the pointer.
        // That is квадрат now, so the first order comes back.
        user.drag(Row(1), Row(0, 0.1));
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
    });
}

// The list must not keep rows of deleted objects.
TEST_F(PanesTest, TheListFollowsDeletionAndUndo) {
    Run({MakeProject()}, [&](Driver& user) {
        user.click(Row(0));
        // The three commands run in one go on the main thread, so the list gets no user input
        // between them.
        user.onMain([&] {
            editor_->SendCommand(kCmdDelete);
            editor_->SendCommand(kCmdUndo);
            editor_->SendCommand(kCmdRedo);
        });
        // There is no second object any more. The pointer crosses its old place first, which would
        // touch a stale row.
        user.moveTo(Row(1));
        user.moveTo(Row(0));
        EXPECT_EQ(ObjectNames(), "круг");
        // Renaming through the first row shows that the row belongs to the object that is left.
        user.click(Row(0), 0, 0, 2);
        user.key("Ctrl+A");
        user.type("Луна");
        user.key("Return");
        EXPECT_EQ(ObjectNames(), "Луна");
    });
}

TEST_F(PanesTest, KeysAreForTheNameThatIsTyped) {
    Run({MakeProject()}, [&](Driver& user) {
        const Target name{.tag = 320, .at = platform::Point{40, 10}};  // of the first row in the timeline
        user.click(name);
        // The first click selects the object, and the double click opens its name for typing.
        user.click(name, 0, 0, 2);
        user.key("Ctrl+A");
        user.type("Дом");
        // Outside the name field, PageDown would move the object down the stack. The old name is
        // still listed, as the typed one isn't taken over until Ctrl+S.
        user.key("PageDown");
        EXPECT_EQ(ObjectNames(), "квадрат, круг") << "the selected object isn't moved in the stack";
        user.key("Ctrl+S");
        EXPECT_EQ(ObjectNames(), "Дом, круг") << "what was typed is saved";
    });
}

TEST_F(PanesTest, KeysAreForTheTimeThatIsTyped) {
    // Which variant a user gets is drawn by lot, so a test that needs the time fields fixes the
    // choice before the program runs.
    SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", true);
    Run({MakeProject()}, [&](Driver& user) {
        const auto getPlace = [&] {
            MVPoint place;
            user.onMain([&] {
                const MVObject& object = *editor_->GetProject().GetActiveComposition()->ListObjects()[0];
                place = object.GetTransform().GetPosition().constant;
            });
            return place;
        };
        user.click(Row(0));
        const MVPoint before = getPlace();
        // Shows first that the arrow does move the object while the field doesn't have the
        // keyboard. Without this, the later comparison would prove nothing.
        user.key("Up");
        const MVPoint moved = getPlace();
        EXPECT_NE(moved, before);
        user.onMain([&] { editor_->SetClientSize({1900, 1000}); });  // shows all times
        user.click({.tag = 1013});                                   // the duration
        for (const char* key : {"Up", "PageDown", "Backspace"}) user.key(key);
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        EXPECT_EQ(getPlace(), moved) << "the selected object stays";
        // Return takes the time over but leaves the keyboard in the field, so Backspace must still
        // not delete the object.
        for (const char* key : {"Return", "Backspace"}) user.key(key);
        EXPECT_EQ(ObjectNames(), "квадрат, круг") << "the time is changed once more";
    });
}

TEST_F(PanesTest, AHeldDeleteTakesOnlyWhatWasSelected) {
    Run({MakeProject()}, [&](Driver& user) {
        user.click(Row(0));
        user.onMain([&] {
            MVSourceComposition& composition = *editor_->GetSession().GetComposition();
            // Besides the object, one of its rotation keys is selected. The first Command+X takes
            // the key, and the repeat of the held shortcut must not go on to the object itself.
            composition.ListObjects()[0]->GetTransform().GetRotation().SetKeyAtTime(0, 0).Set(MVKey::Selected);
            editor_->OnKeyDown(LKey::Command | 'X');
            editor_->OnKeyRepeat(LKey::Command | 'X');
            EXPECT_FALSE(composition.HasSelectedKeys());
        });
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
    });
}

TEST_F(PanesTest, PageUpRaisesTheRowThatIsBeingClicked) {
    for (const double x : {40, 600}) {  // on the name of the second row in the timeline, and on its bar
        Run({MakeProject()}, [&](Driver& user) {
            // With both objects selected, PageUp has to mean the one under the pressed button.
            // Moving both would leave the order as it was.
            user.key("Ctrl+A");
            user.press({.tag = 320, .at = platform::Point{x, 30}});
            user.key("PageUp");
            user.releaseButton();
            EXPECT_EQ(ObjectNames(), "круг, квадрат") << x;
        });
    }
}

TEST_F(PanesTest, DeleteIsForTheRowThatIsBeingClicked) {
    Run({MakeProject()}, [&](Driver& user) {
        // The first row is selected, then the second one is pressed and not yet released. Delete
        // must already mean the second.
        user.click(Row(0));
        user.press({.tag = 320, .at = platform::Point{40, 30}});  // the second row of the timeline
        user.key("Delete");
        user.releaseButton();
        EXPECT_EQ(ObjectNames(), "квадрат");
    });
    const auto inTimeline = [](double x) { return Target{.tag = 320, .at = platform::Point{x, 30}}; };
    // Here the pressed row belongs to a selection of two, so the press alone doesn't show which
    // one is meant. The key must take just the pressed one, on its name, on its bar and in the
    // object list.
    for (const Target& oneOfSeveral : {inTimeline(40), inTimeline(600), Row(1)}) {
        Run({MakeProject()}, [&](Driver& user) {
            user.key("Ctrl+A");
            user.press(oneOfSeveral);
            user.key("Delete");
            user.releaseButton();
            EXPECT_EQ(ObjectNames(), "квадрат") << oneOfSeveral.tag;
        });
    }
}

TEST_F(PanesTest, CopyIsForWhatIsBeingClicked) {
    Run({MakeProject()}, [&](Driver& user) {
        user.key("Ctrl+A");
        user.press({.tag = 320, .at = platform::Point{600, 30}});  // the second bar in the timeline
        user.key("Ctrl+C");
        user.releaseButton();
        user.key("Ctrl+V");
        // One copy of круг was added. If the whole selection had been copied, there would be four
        // names.
        EXPECT_EQ(ObjectNames(), "круг, квадрат, круг");
    });
}

TEST_F(PanesTest, DeleteIsntForTheObjectWhoseMenuWasClosedByAClick) {
    Run({MakeProject()}, [&](Driver& user) {
        for (const char* key : {"Delete", "Ctrl+X"}) {
            // The right click opens the menu of the second row, and the left click does no more
            // than close it. The key that follows must not take the first object, which the user
            // never really clicked, nor the second.
            user.click(Row(1), 1);
            user.click(Row(0));
            user.key(key);
            EXPECT_EQ(ObjectNames(), "квадрат, круг") << key;
        }
        // Without an open menu, the same click selects and Delete works.
        user.click(Row(0));
        user.key("Delete");
        EXPECT_EQ(ObjectNames(), "круг");
    });
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        // The same with the menu of the second slide, at x = 110, closed by a click on the first
        // one, at x = 30.
        user.click({.tag = 325, .at = platform::Point{110, 50}}, 1);
        user.click({.tag = 325, .at = platform::Point{30, 50}});
        user.key("Delete");
        EXPECT_EQ(ObjectNames(), "квадрат, круг") << "nor for a slide";
    });
}

TEST_F(PanesTest, KeysPressedBeforeAQuestionDontAnswerIt) {
    Run({MakeProject()}, [&](Driver& user) {
        bool isWanted = false, isAnswered = false;
        // Send doesn't return before the question is answered, so it is posted and the driver goes
        // on meanwhile.
        platform::post([&] {
            editor_->GetSession().requests.Send(
                editor::AskUser{.text = "?", .headline = "?", .yes = "Да", .no = "Нет", .answer = &isWanted});
            isAnswered = true;
        });
        // This press comes just as the question opens and may have been meant for the window
        // below. It must be dropped, and the wait of 600 ms shows that it hasn't answered. A press
        // after that time counts.
        user.key("Space");
        EXPECT_FALSE(user.waitFor([&] { return isAnswered; }, 600));
        user.key("Space");
        EXPECT_TRUE(isAnswered && isWanted);
    });
}

TEST_F(PanesTest, AHeldPasteAddsOneCopy) {
    Run({MakeProject()}, [&](Driver& user) {
        user.click(Row(0));
        user.onMain([&] {
            editor_->OnKeyDown(LKey::Command | 'C');
            editor_->OnKeyDown(LKey::Command | 'V');
            // A held key arrives as one OnKeyDown and then repeats. The five repeats must add
            // nothing, so two objects become three and not eight.
            for (int i = 0; i < 5; ++i) editor_->OnKeyRepeat(LKey::Command | 'V');
        });
        EXPECT_EQ(ObjectNames(), "квадрат, квадрат, круг");
    });
}

TEST_F(PanesTest, ADoubleClickPastesOnce) {
    SetSplitVariant("MORVANEEdittabon", "MORVANEEdittaboff", true);
    Run({MakeProject()}, [&](Driver& user) {
        user.click(Row(0));
        user.key("Ctrl+C");
        ClickTitle(user, "Редактировать");
        // The second click of a double click belongs to the first, so one copy is pasted. The
        // separate click below is a new wish and adds another.
        ClickTitle(user, "Вставить", 2);
        EXPECT_EQ(ObjectNames(), "квадрат, квадрат, круг");
        ClickTitle(user, "Вставить");
        EXPECT_EQ(ObjectNames(), "квадрат, квадрат, квадрат, круг");
    });
}

TEST_F(PanesTest, EscapeInATimeFieldDoesntEndTheEditing) {
    SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", true);
    Run({MakeProject()}, [&](Driver& user) {
        const auto isEditing = [&] { return editor_->GetSession().GetComposition()->GetEditedShape() != nullptr; };
        user.onMain([&] {
            MVSourceComposition& composition = *editor_->GetSession().GetComposition();
            // Selecting an object by its vertices makes it the edited shape, which is the state
            // that Escape normally ends.
            composition.SelectObject(*composition.ListObjects()[0], MVSelectionMode::Vertices);
        });
        user.click({.tag = 1004});
        user.type("5");
        // The first Escape is used up by the time field. With the keyboard back outside it, the
        // second one ends the editing.
        user.key("Escape");
        EXPECT_TRUE(isEditing());
        user.key("Escape");
        EXPECT_FALSE(isEditing());
    });
}

// As after a click on the zoom, a closed dialog, or a visit to another program.
TEST_F(PanesTest, TheUserWritesOnAfterTheMainWindowHadTheKeyboard) {
    Run({MakeProject()}, [&](Driver& user) {
        user.key("T");
        user.click({.tag = 100, .at = platform::Point{100, 100}});
        user.type("Ж");
        // The text being written has the keyboard in a window of its own, so the main window not
        // being key means that typing goes to the text again.
        const auto isBack = [&] { return !editor_->GetNativeWindow()->isKey(); };
        // Gives the keyboard to the main window without any action by the user. The program has to
        // return it to the text by itself.
        user.onMain([&] { editor_->ShowWindow(true); });
        EXPECT_TRUE(user.waitFor(isBack));
        user.type("у");
        user.onMain([&] {
            editor_->GetSession().commands.Run(editor_->GetSession(), kCmdPlay);
            editor_->ShowWindow(true);
        });
        EXPECT_FALSE(user.waitFor(isBack, 200)) << "Space stops playback";
        user.key("Space");
        EXPECT_TRUE(user.waitFor(isBack));
        user.key("Space");
        EXPECT_FALSE(user.waitFor(isBack, 200)) << "Space goes on with playback";
        // The keyboard goes back to the text when playback ends, and yet the next Space must still
        // start playback instead of adding a blank.
        user.onMain([&] { editor_->GetSession().GetPlayback().Stop(); });  // as at its end
        EXPECT_TRUE(user.waitFor(isBack));
        user.key("Space");
        EXPECT_FALSE(user.waitFor(isBack, 200)) << "Space plays once more";
        user.key("Space");
        EXPECT_TRUE(user.waitFor(isBack));
        user.type("к");
        // The three letters were typed at three different moments. That they form one word shows
        // that none of the presses of Space reached the text.
        EXPECT_THAT(ObjectNames(), HasSubstr("Жук"));
    });
}

TEST_F(PanesTest, WhatIsTypedDuringPlaybackIsForTheText) {
    Run({MakeProject()}, [&](Driver& user) {
        user.key("T");
        user.click({.tag = 100, .at = platform::Point{100, 100}});
        user.type("Жук");
        const auto play = [&] {
            user.onMain([&] {
                editor_->GetSession().commands.Run(editor_->GetSession(), kCmdPlay);
                editor_->ShowWindow(true);
            });
        };
        play();
        // The letters go to the text although playback has given the main window the keyboard.
        user.type("ал");  // otherwise, these choose tools
        EXPECT_THAT(ObjectNames(), HasSubstr("Жукал"));
        play();
        // Takes the last letter, so Жукал becomes Жука. The л typed next makes it Жукал again.
        user.key("Backspace");
        EXPECT_THAT(ObjectNames(), Not(HasSubstr("Жукал")));
        user.type("л");
        play();
        user.onMain([&] { editor_->GetSession().GetPlayback().Stop(); });  // as at its end
        EXPECT_TRUE(user.waitFor([&] { return !editor_->GetNativeWindow()->isKey(); }));
        // The first blank after playback is used for playing, so "Жукал" and " о траве" join to
        // "Жукало траве". The second blank is kept.
        user.type(" о траве");  // only the first blank is for playback
        EXPECT_THAT(ObjectNames(), HasSubstr("Жукало траве"));
    });
}

TEST_F(PanesTest, BackspaceAfterALetterDeletesNothing) {
    Run({MakeProject()}, [&](Driver& user) {
        const auto before = ObjectNames();
        user.key("Ctrl+A");
        // Without a text field, these letters choose tools. A user who thinks he is writing would
        // next press Backspace to correct a letter, and that must not delete the selected objects.
        user.type("Приз 1 ");  // the pencil's panel opens, and has the keyboard now
        for (int i = 0; i < 3; ++i) user.key("Backspace");
        EXPECT_EQ(ObjectNames(), before);
        // Escape leaves the panel. After a plus sign, which isn't a letter, Backspace means the
        // selected objects again.
        for (const char* const key : {"Escape", "Ctrl+A", "+", "Backspace"}) user.key(key);
        EXPECT_NE(ObjectNames(), before);
    });
}

TEST_F(PanesTest, DeleteTakesTheSlideThatWasClickedBesideAText) {
    Run({MakeProject()}, [&](Driver& user) {
        user.click({.tag = 300, .at = platform::Point{200, 5}}, 1);
        user.pick("Открыть редактор раскадровки");
        user.click({.tag = 325, .at = platform::Point{30, 50}});  // adds the first one
        user.key("T");
        user.click({.tag = 100, .at = platform::Point{100, 100}});
        user.type("Ж");
        const auto isWriting = [&] { return !editor_->GetNativeWindow()->isKey(); };
        // A wait of 0 checks the state as it is now: the text has the keyboard before the slide is
        // clicked.
        EXPECT_TRUE(user.waitFor(isWriting, 0));
        // The text has a window of its own, so the click names the main window by its title.
        user.click({.window = Title(), .tag = 325, .at = platform::Point{30, 50}});
        user.onMain([&] { editor_->ShowWindow(true); });  // as desktops do it after a click
        // After the click on a slide, the keyboard must stay with the main window, so that Delete
        // would mean the slide. Letters still find their way into the text.
        EXPECT_FALSE(user.waitFor(isWriting, 200));
        user.type("ук");  // letters are still for the text
        EXPECT_THAT(ObjectNames(), HasSubstr("Жук"));
    });
}

// The first change goes to the start of the slide, but not to another slide.
TEST_F(PanesTest, ObjectsOfAllSlidesStaySelectedWhileTheyAreMoved) {
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        // The time lies inside the first slide, while the second object isn't visible before 2000.
        // Ctrl+A selects it all the same, and three steps to the right must move both by the same
        // distance.
        user.onMain([&] { editor_->GetSession().SetCurrentTime(1000); });
        user.key("Ctrl+A");
        for (int i = 0; i < 3; ++i) user.key("Right");
        user.onMain([&] {
            std::vector<MVPoint> places;
            for (const MVObject* object : editor_->GetSession().GetComposition()->ListObjects()) {
                places.push_back(object->GetTransform().GetPosition().GetValueAtTime(0));
            }
            // Read at time 0, where each position has its key, so this also shows that the change
            // went to the start and not to the time 1000.
            EXPECT_GT(places[0].x, 0);
            EXPECT_EQ(places[0], places[1]);
        });
    });
}

TEST_F(PanesTest, ASlideThatWasClickedIsCopiedCutAndDeleted) {
    SetSplitVariant("MORVANEEdittabon", "MORVANEEdittaboff", true);
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        // Counts the slides anew on each call. The steps below lead from two to three by pasting,
        // to two by cutting, to three and two again by pasting and deleting, and to one by the
        // last cut.
        const auto count = [&] {
            size_t slides = 0;
            user.onMain([&] { slides = ListSlides(*editor_->GetSession().GetComposition()).size(); });
            return slides;
        };
        ClickTitle(user, "Редактировать");
        user.click({.tag = 325, .at = platform::Point{30, 50}});
        ClickTitle(user, "Копировать");
        user.click({.tag = 325, .at = platform::Point{110, 50}});
        user.key("Ctrl+V");
        EXPECT_EQ(count(), 3U);
        user.key("Ctrl+X");
        EXPECT_EQ(count(), 2U);
        user.key("Ctrl+V");
        user.click({.tag = 325, .at = platform::Point{110, 50}});  // the slide that was pasted
        ClickTitle(user, "Удалить");
        EXPECT_EQ(count(), 2U);
        user.click({.tag = 325, .at = platform::Point{110, 50}});  // the next one, which is there now
        user.key("Ctrl+X");
        EXPECT_EQ(count(), 1U);
        user.key("Ctrl+Z");
        user.click({.tag = 325, .at = platform::Point{110, 50}});
        // Home goes back to the first slide and highlights it without a click, which is the case
        // that the next line needs.
        user.key("Home");
        user.click({.tag = 325, .at = platform::Point{30, 50}});  // a first click, though it is highlighted already
        user.key("Ctrl+X");
        EXPECT_EQ(count(), 1U);
        user.key("Ctrl+Z");
        // A click on an object after all the slides ends their claim on the keys, so the cut takes
        // the object and not a slide.
        user.click(Row(0));
        user.key("Ctrl+X");
        EXPECT_EQ(ObjectNames(), "круг");
    });
}

// At the end of the row, the slides before came under the pointer.
TEST_F(PanesTest, EachClickOnDeleteTakesTheNextSlide) {
    SetSplitVariant("MORVANEDelslidestorybrdon", "MORVANEDelslidestorybrdoff", true);
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        user.onMain([&] {
            LPlainTaskContext task;
            MVEditorSession& session = editor_->GetSession();
            // Two slides are there already, and ten more make twelve. Their lengths run from 1 to
            // 12 seconds, so the captions tell which slides are left.
            for (size_t i = 2; i < 12; ++i) (void)AddSlide(task, session);
            for (size_t i = 0; i < 12; ++i) (void)SetSlideLength(task, session, i, 1000.0 * static_cast<double>(i + 1));
        });
        const auto getLengths = [&] {
            std::string text;
            for (const platform::Caption& caption : user.read({.tag = 325})) text += caption.text + " ";
            return text;
        };
        ASSERT_THAT(getLengths(), EndsWith("9.000 sec 10.000 sec 11.000 sec 12.000 sec "));
        // The delete button of the slide with 10 seconds. Both clicks go to the same point, so the
        // slide with 11 seconds has to move under it after the first one.
        const Target button{.tag = 325, .at = platform::Point{269, 24}};
        for (int i = 0; i < 2; ++i) user.click(button);
        // The slides of 10 and 11 seconds are gone, and the row hasn't scrolled: it still begins
        // with 7, with room left at its end.
        EXPECT_THAT(getLengths(), StartsWith("7.000 sec 8.000 sec 9.000 sec 12.000 sec "));
        // Once the pointer has left the storyboard, the row may scroll to fill the gap, and the
        // slide of 6 seconds appears.
        user.moveTo(Row(0));
        EXPECT_THAT(getLengths(), StartsWith("6.000 sec ")) << "the row is full again";
    });
}

TEST_F(PanesTest, PasteIsForTheSlideThatIsBeingClicked) {
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        for (const double y : {50, 95}) {  // on the picture of the second slide, and on its length
            // Makes the first slide the current one again, so that a paste at 2000 can come from
            // the press alone.
            user.click({.tag = 325, .at = platform::Point{30, 50}});
            user.click(Row(0));
            user.key("Ctrl+C");
            user.press({.tag = 325, .at = platform::Point{110, y}});
            // Six points with the button down are too few for a drag, so the press still counts as
            // a click on the slide.
            user.moveTo({.tag = 325, .at = platform::Point{116, y}});  // a tremble
            user.key("Ctrl+V");
            user.releaseButton();
            user.onMain([&] { EXPECT_EQ(editor_->GetSession().GetSelectedObjects().at(0)->GetStart(), 2000) << y; });
            // Takes the pasted object away, so that the second pass starts with the same two
            // objects.
            user.key("Ctrl+Z");
        }
    });
}

TEST_F(PanesTest, DeleteAndEffectsLeaveTheSlideFromWhichPlaybackBegan) {
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        // Starts playback on the first slide, moves the time to 3000, which lies on the second
        // one, and sends the command there. All of it runs in one piece on the main thread.
        const auto playUntil = [&](int command) {
            user.onMain([&] {
                editor_->SendCommand(kCmdPlay);
                editor_->GetSession().SetCurrentTime(3000);
                editor_->SendCommand(command);
                editor_->GetSession().GetPlayback().Stop();
            });
        };
        const int effect = kCmdFirstVideoEffect + 1;
        // With kCmdPlay, the command pauses playback and the key comes afterwards. The other two
        // arrive while it is still running.
        for (const int command : {int{kCmdPlay}, int{kCmdDelete}, effect}) {  // after a pause, and without one
            user.onMain([&] { editor_->GetSession().SetCurrentTime(0); });
            user.click(Row(0));
            playUntil(command);
            // The selected object belongs to the slide that playback has left and can't be seen at
            // 3000, so neither Delete nor the effect may touch it.
            user.key("Delete");
            EXPECT_EQ(ObjectNames(), "квадрат, круг");
            user.onMain([&] {
                const MVObject& left = *editor_->GetSession().GetComposition()->ListObjects()[0];
                EXPECT_TRUE(left.GetEffects().GetChildren().empty());
            });
        }

        user.onMain([&] { editor_->GetSession().SetCurrentTime(0); });
        user.key("T");
        user.click({.tag = 100, .at = platform::Point{100, 100}});
        user.type("Ж");
        // The text ends at 2000, so it isn't visible at 3000 either. Unlike deleting, writing must
        // still reach it.
        user.onMain([&] { editor_->GetSession().GetSelectedObjects()[0]->duration = 2000; });
        playUntil(kCmdPlay);
        user.type("ук");
        EXPECT_THAT(ObjectNames(), HasSubstr("Жук")) << "the user can write on";
    });
}

// Otherwise the number would be for the time at which it is finished.
TEST_F(PanesTest, PlaybackStopsWhenANumberIsTyped) {
    Run({MakeProject()}, [&](Driver& user) {
        const auto isPlaying = [&] {
            bool is = false;
            user.onMain([&] { is = editor_->GetSession().GetPlayback().IsPlaying(); });
            return is;
        };
        user.onMain([&] {
            // Unfolds the rows of the objects, so that the timeline shows numbers that can be
            // clicked.
            editor_->GetSession().requests.Send(editor::UnfoldObjectRows{.unfold = true});
            editor_->SendCommand(kCmdPlay);
        });
        EXPECT_TRUE(isPlaying());
        user.click({.tag = 320, .at = platform::Point{253, 50}});
        EXPECT_FALSE(isPlaying());
    });
}

TEST_F(PanesTest, TheCompositionEndsWithTheSelectedObject) {
    Run({MakeProject()}, [&](Driver& user) {
        user.onMain([&] {
            // The object ends at 3000 + 2000 = 5000, and this is the length expected after the
            // command.
            MVObject& object = *editor_->GetSession().GetComposition()->ListObjects()[0];
            object.origin = 3000;
            object.duration = 2000;
        });
        user.click(Row(0));
        user.click({.tag = 300, .at = platform::Point{200, 5}}, 1);
        user.pick("Обрезать в соответствии с длиной содержимого");
        user.onMain([&] { EXPECT_EQ(editor_->GetSession().GetComposition()->duration, 5000); });
    });
}

// The key and the toolbar remove the selected file of the media bin, not the object that was selected before.
TEST_F(PanesTest, DeleteMeansWhatWasSelectedLast) {
    enum Bin { kToggleView = 500, kList = 503, kPictures };
    SetSplitVariant("MORVANEMediabinon", "MORVANEMediabinoff", true);
    SetSplitVariant("MORVANEEdittabon", "MORVANEEdittaboff", true);
    // The picture comes in as a file of the media bin and as an object named 312, so the file list
    // and the object names tell which of the two a key has removed.
    Run({JoinPath(GetResourcesFolder(), "png/312.png")}, [&](Driver& user) {
        // Puts the object on the clipboard for the paste near the end of the test.
        user.key("Ctrl+C");
        user.click({.tag = kPictures, .at = platform::Point{70, 50}});
        // The bin was clicked last, so the arrow chooses a file there. The object must stay at the
        // zero point.
        user.key("Right");
        user.onMain([&] {
            const MVObject& object = *editor_->GetSession().GetComposition()->ListObjects()[0];
            EXPECT_EQ(object.LocalToWorld({}, 0), MVPoint()) << "arrows are for the files, too";
        });
        user.click({.tag = kToggleView});
        EXPECT_TRUE(user.waitFor([&] { return user.tree({}).find("312.png") != std::string::npos; }));
        user.click({.tag = kList, .at = platform::Point{40, 36}});
        user.onMain([&] { editor_->GetSession().Notify({MVChange::Structure}); });  // as if files had changed
        user.key("Delete");
        EXPECT_THAT(user.tree({}), Not(HasSubstr("312.png")));
        EXPECT_EQ(ObjectNames(), "312");

        // Undo brings the file back but must not turn the keys over to the object. A Delete after
        // it is still for the bin.
        user.key("Ctrl+Z");
        user.key("Delete");
        EXPECT_EQ(ObjectNames(), "312") << "the file was used last";
        user.click({.tag = kList, .at = platform::Point{40, 36}});
        ClickTitle(user, "Редактировать");
        ClickTitle(user, "Удалить");
        EXPECT_THAT(user.tree({}), Not(HasSubstr("312.png")));
        EXPECT_EQ(ObjectNames(), "312");
        ClickTitle(user, "Удалить");
        EXPECT_EQ(ObjectNames(), "312") << "a second press doesn't go on to the objects";
        user.click({.tag = 300, .at = platform::Point{200, 5}});  // the time ruler takes the keyboard
        user.key("Delete");
        EXPECT_EQ(ObjectNames(), "312");

        user.key("Ctrl+Z");
        user.click({.tag = kList, .at = platform::Point{40, 36}});
        // The paste selects the new object, so the claim of the bin ends and Delete leaves the
        // file in the list.
        user.key("Ctrl+V");
        user.key("Delete");
        EXPECT_THAT(user.tree({}), HasSubstr("312.png")) << "the pasted object was selected last";
    });
}

TEST_F(PanesTest, ASlideIsPastedWhereTheLastOneWasDeleted) {
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        user.click({.tag = 325, .at = platform::Point{30, 50}});
        user.key("Ctrl+C");
        user.click({.tag = 325, .at = platform::Point{110, 50}});
        // Deleting the second slide leaves the first one alone. The paste has to go to the gap
        // after it and not before it, which shows in a current time greater than 0.
        for (const char* const key : {"Delete", "Ctrl+V"}) user.key(key);
        user.onMain([&] { EXPECT_GT(editor_->GetSession().GetComposition()->currentTime, 0); });
    });
}

TEST_F(PanesTest, DeleteLeavesWhatWasSelectedBeforeASlide) {
    const Target slide{.tag = 325, .at = platform::Point{30, 50}};
    Run({MakeProject()}, [&](Driver& user) {
        user.click({.tag = 300, .at = platform::Point{200, 5}}, 1);
        user.pick("Открыть редактор раскадровки");
        user.click(slide);  // adds the first one
        // First with the left button, then with the right one, which opens a menu as well. Both
        // ways, the slide replaces the object of the second row as the target of Delete.
        for (const int button : {0, 1}) {
            user.click(Row(1));
            user.click(slide, button);
            if (button == 1) user.key("Escape");  // closes the menu
            user.key("Left");                     // to the previous slide
            user.key("Delete");                   // takes the slide
            EXPECT_EQ(ObjectNames(), "квадрат, круг");
            user.key("Ctrl+Z");
        }
        user.click(Row(1));
        user.press(slide);
        user.key("Delete");
        user.releaseButton();
        EXPECT_EQ(ObjectNames(), "квадрат, круг") << "the slide is meant as soon as it is pressed";
        user.key("Ctrl+Z");
        // A right click on a row selects it too, and closing the menu by Escape, unlike by a click
        // elsewhere, keeps that choice.
        user.click(Row(1), 1);
        user.key("Escape");
        user.key("Delete");
        EXPECT_EQ(ObjectNames(), "квадрат") << "it was clicked itself, although with the other button";
    });
}

TEST_F(PanesTest, DeleteAndCutTakeTheSlideThatWasJustAdded) {
    const std::string photo = JoinPath(folder_, "фото.png");
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 1280, 720), photo));
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        // Files are added in the background, so the new object is awaited before the key is
        // pressed. If the key then took anything else, the names wouldn't be those of the start.
        const auto expectTaken = [&](const char* key) {
            EXPECT_TRUE(user.waitFor([&] { return ObjectNames() == "фото, квадрат, круг"; })) << key;
            user.key(key);
            EXPECT_EQ(ObjectNames(), "квадрат, круг") << key;
        };
        // Selects an object that would be deleted if the new slide didn't become the target.
        user.click(Row(0));
        user.dropFiles({.tag = 325, .at = platform::Point{110, 50}}, {photo});
        expectTaken("Delete");
        user.onMain([&] { editor_->GetSession().requests.Send(editor::AddFiles{{photo}}); });  // as from the menu
        expectTaken("Ctrl+X");
    });
}

TEST_F(PanesTest, DeleteTakesTheSlideOfACompositionThatWasJustChosen) {
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        // The copy becomes the active composition, so the slide clicked next is one of the copy.
        user.onMain([&] { CopyComposition(editor_->GetSession()); });
        user.click({.tag = 325, .at = platform::Point{30, 50}});
        user.click({.tag = 1001});
        // Up and Return choose the first composition in the list. Delete must then take a slide of
        // that one, and the copy keeps both its objects although its slide was clicked before.
        for (const char* const key : {"Up", "Return", "Delete"}) user.key(key);
        user.onMain([&] {
            const auto& compositions = editor_->GetProject().compositions;
            EXPECT_EQ(compositions[0]->ListObjects().size(), 1U);
            EXPECT_EQ(compositions[1]->ListObjects().size(), 2U);
        });
    });
}

TEST_F(PanesTest, WordsComeToTheSlideOnWhichTheyAreDropped) {
    const std::string words = JoinPath(ScratchFolder(), "слова.wav"), verse = JoinPath(ScratchFolder(), "стих.wav");
    // One sound is shorter than a slide of two seconds and the other is far longer, so both kinds
    // of placing are tried.
    RunTool("ffmpeg -v error -f lavfi -i sine=d=1 '" + words + "'");
    RunTool("ffmpeg -v error -f lavfi -i sine=d=25 '" + verse + "'");
    Run({MakeProject()}, [&](Driver& user) {
        ShowTwoSlides(user);
        for (const std::string& dropped : {words, verse}) {
            // Makes the first slide the current one. The sound must nevertheless start at 2000,
            // where the slide under the pointer begins.
            user.click({.tag = 325, .at = platform::Point{30, 50}});
            user.dropFiles({.tag = 325, .at = platform::Point{110, 50}}, {dropped});
            if (dropped == words) user.key("Return");  // sound is to be heard
            user.onMain([&] {
                const std::vector<MVObject*> objects = editor_->GetSession().GetComposition()->ListObjects();
                const auto sound = std::ranges::find_if(objects, [](const MVObject* each) { return each->HasSound(); });
                ASSERT_NE(sound, objects.end());
                EXPECT_EQ((*sound)->GetStart(), 2000) << dropped;
            });
            user.key("Ctrl+Z");
        }
    });
}

// Which panes a user has is drawn by lot. Colleagues may have others.
TEST_F(PanesTest, WhatThisUserDoesntSeeIsKeptInTheProject) {
    const std::string path = MakeProject();
    MVProject project;
    LPlainTaskContext task;
    ASSERT_EQ(LoadProject(task, path, project), LResult::Done);
    // The file doesn't have to exist. What counts is that its path survives loading and saving
    // while the media bin isn't shown.
    project.mediaBin.Add("/потом.png");
    ASSERT_TRUE(SaveProject(path, project));
    SetSplitVariant("MORVANEMediabinon", "MORVANEMediabinoff", false);
    Run({path}, [&](Driver& user) {
        user.drag(Row(1), Row(0));
        user.key("Ctrl+S");
    });
    ASSERT_EQ(LoadProject(task, path, project), LResult::Done);
    // The changed parent proves that the project was really saved again by the run. Without it,
    // the untouched file would pass the check below.
    EXPECT_NE(project.compositions[0]->FindParentObject(*project.compositions[0]->ListObjects()[1]), nullptr);
    EXPECT_THAT(project.mediaBin.GetPaths(), testing::ElementsAre("/потом.png"));
}

TEST_F(PanesTest, KeysDuringTheDragOfABookmark) {
    const std::string path = MakeProject();
    MVProject project;
    LPlainTaskContext task;
    ASSERT_EQ(LoadProject(task, path, project), LResult::Done);
    project.compositions[0]->bookmarks = {{"Начало", 0, {}}};
    project.compositions[0]->currentTime = 4000;
    // The clone has an equal bookmark at the same index, so a drag that remembered just the index
    // would change the wrong one after the switch.
    project.compositions.push_back(CloneNode(*project.compositions[0]));
    ASSERT_TRUE(SaveProject(path, project));
    const auto getTime = [&](size_t composition = 0) {
        int64_t time = -1;
        platform::postWait([&] { time = editor_->GetProject().compositions[composition]->bookmarks.at(0).time; });
        return time;
    };
    const auto atRuler = [](double x) { return Target{.tag = 300, .at = platform::Point{x, 30}}; };
    Run({path}, [&](Driver& user) {
        user.press(atRuler(1));
        user.moveTo(atRuler(100));
        EXPECT_GT(getTime(), 0);
        // Escape ends the drag and puts the bookmark back while the button is still down. A
        // finished drag, below, is taken back by one undo.
        user.key("Escape");
        EXPECT_EQ(getTime(), 0);
        user.releaseButton();
        user.drag(atRuler(1), atRuler(100));
        EXPECT_GT(getTime(), 0);
        user.key("Ctrl+Z");
        EXPECT_EQ(getTime(), 0);

        user.click(Row(0));
        user.click(atRuler(1));
        user.key("Delete");
        EXPECT_EQ(ObjectNames(), "квадрат, круг") << "the bookmark was clicked last";

        user.press(atRuler(1));
        user.moveTo(atRuler(50));
        // Switches to the other composition in the middle of the drag. The move before it stays in
        // the first composition, and the move after it must not reach the second.
        user.key("Ctrl+Tab");
        user.moveTo(atRuler(100));
        user.releaseButton();
        EXPECT_GT(getTime(), 0);
        EXPECT_EQ(getTime(1), 0) << "the same place in the list of the composition that is shown now";
    });
}

// The changed image appears in the media bin, in the object list and on the canvas.
TEST_F(PanesTest, PicturesThatOthersHaveChangedAreReadAgain) {
    SetSplitVariant("MORVANEMediabinon", "MORVANEMediabinoff", true);
    const std::string photo = JoinPath(folder_, "фото.png"), screen = JoinPath(folder_, "экран.png");
    const auto paint = [&](uint32_t color) {
        LImageBuffer image(PixelBGRA32, 400, 300);
        image.Fill(color);
        EXPECT_TRUE(SaveImageFile(image, photo));
    };
    // Takes a picture of the window and looks for pixels of exactly this color in the left quarter
    // and in the right half. Both must have it, so a pane that still shows the old image fails the
    // check.
    const auto shows = [&](Driver& user, uint32_t color) {
        EXPECT_TRUE(user.grab({}, screen));
        LImageBuffer image;
        EXPECT_TRUE(LoadImageFile(image, screen));
        bool isLeft = false, isRight = false;
        for (int y = 0; y < image.GetHeight(); ++y) {
            const std::span row(image.Row<uint32_t>(y), static_cast<size_t>(image.GetWidth()));
            isLeft |= std::ranges::count(row.first(row.size() / 4), color) > 0;
            isRight |= std::ranges::count(row.last(row.size() / 2), color) > 0;
        }
        return isLeft && isRight;
    };
    // Pure colors with full alpha, which are easy to tell apart from each other in the grabbed
    // picture.
    constexpr uint32_t red = 0xFFFF0000, blue = 0xFF0000FF, green = 0xFF00FF00;
    paint(red);
    Run({photo}, [&](Driver& user) {
        EXPECT_TRUE(user.waitFor([&] { return shows(user, red); }));
        user.onMain([&] {
            platform::app()->deactivated.Notify();
            // Written between the two notices, as by a program that the user has switched to. The
            // file is looked at again when the program becomes active.
            paint(blue);
            platform::app()->activated.Notify();
        });
        EXPECT_TRUE(user.waitFor([&] { return shows(user, blue); }));
        user.onMain([&] {
            paint(green);  // the other program changes the file again
            platform::app()->deactivated.Notify();
            platform::app()->activated.Notify();
        });
        EXPECT_TRUE(user.waitFor([&] { return shows(user, green); }));
    });
}

TEST_F(PanesTest, UndoKeepsTheSizeOfAPhotoThatOthersHaveCut) {
    const std::string folder = JoinPath(folder_, "фильм");
    std::string photo = JoinPath(folder, "фото.png");
    CreateFolderTree(folder);
    const auto save = [&](int width) {
        LImageBuffer image(PixelBGRA32, width, 300);
        image.Fill(0xFFFF0000);
        EXPECT_TRUE(SaveImageFile(image, photo));
    };
    const auto width = [&] {
        int now = 0;
        platform::postWait([&] { now = CollectMediaItems(editor_->GetProject()).at(0)->format.GetWidth(); });
        return now;
    };
    const auto scale = [&] {
        double now = 0;
        platform::postWait([&] {
            now = editor_->GetSession().GetComposition()->ListObjects().at(0)->GetTransform().GetScale().constant.x;
        });
        return now;
    };
    save(400);
    Run({photo}, [&](Driver& user) {
        ASSERT_TRUE(user.waitFor([&] { return ObjectNames() != "-"; }));
        user.click(Row(0));
        // Makes a step that can be undone and was recorded while the photo was 400 wide. The undo
        // below must take the move back without restoring that width.
        user.key("Right");
        user.onMain([&] {
            save(
                200);  // without another check before, as if the photo had come by drag and drop from the other program
            platform::app()->activated.Notify();
        });
        EXPECT_TRUE(user.waitFor([&] { return width() == 200; }));
        user.key("Ctrl+Z");
        EXPECT_EQ(width(), 200);

        user.onMain([&] {
            save(400);
            platform::app()->activated.Notify();
        });
        EXPECT_TRUE(user.waitFor([&] { return width() == 400; }));
        const double before = scale();
        // After the photo has gone from 400 to 200 and back, a move and its undo must leave the
        // scale alone, with no correction for the size applied a second time.
        user.key("Right");
        user.key("Ctrl+Z");
        EXPECT_EQ(scale(), before) << "it was cut and whole again";

        user.onMain([&] {
            EXPECT_TRUE(editor_->GetSession().SaveProject(JoinPath(folder, "фильм.apj")));
            const std::string renamed = JoinPath(folder_, "кино");
            std::filesystem::rename(folder, renamed);
            // The lambda save holds photo by reference, so the next call writes into the renamed
            // folder.
            photo = JoinPath(renamed, "фото.png");
            save(100);
            // Saving the project in the renamed folder ties it to the photo there. The width of
            // 100 shows that the new file is read and not the old path.
            EXPECT_TRUE(editor_->GetSession().SaveProject(JoinPath(renamed, "фильм.apj")));
        });
        EXPECT_TRUE(user.waitFor([&] { return width() == 100; }));
    });
}

TEST_F(PanesTest, UndoBringsBackPhotosAsOthersHaveCutThem) {
    const std::string photo = JoinPath(folder_, "фото.png");
    const auto save = [&](int width) {
        LImageBuffer image(PixelBGRA32, width, 300);
        image.Fill(0xFFFF0000);
        EXPECT_TRUE(SaveImageFile(image, photo));
    };
    // Deleted photos must come back correctly with a media bin and without one, so both variants
    // are run.
    for (const bool hasBin : {false, true}) {
        SetSplitVariant("MORVANEMediabinon", "MORVANEMediabinoff", hasBin);
        save(400);
        Run({photo}, [&](Driver& user) {
            ASSERT_TRUE(user.waitFor([&] { return ObjectNames() == "фото"; }));
            user.click(Row(0));
            user.key("Delete");
            EXPECT_EQ(ObjectNames(), "");
            user.onMain([&] {
                // The photo changes while its object is deleted and exists in the undo history.
                save(200);
                platform::app()->activated.Notify();
            });
            // A condition that never holds makes this a plain pause of 300 ms, in which the
            // program can deal with the changed file before the undo.
            user.waitFor([] { return false; }, 300);
            user.key("Ctrl+Z");
            EXPECT_TRUE(user.waitFor([&] {
                int width = 0;
                platform::postWait([&] { width = CollectMediaItems(editor_->GetProject()).at(0)->format.GetWidth(); });
                return width == 200;
            })) << hasBin;
        });
    }
}

TEST_F(PanesTest, CompositionsAreMadeCopiedAndDeleted) {
    // Lists the compositions in their order and marks the active one with a star, so one
    // comparison covers both the names and the choice.
    const auto names = [&] {
        std::string text;
        platform::postWait([&] {
            for (const auto& each : editor_->GetProject().compositions) {
                const bool isActive = each.get() == editor_->GetProject().GetActiveComposition();
                text += (isActive ? "*" : "") + each->name + " ";
            }
        });
        return text;
    };
    // Tags of the buttons, which follow one another: 1003, 1004 and 1005.
    enum Button { kCopy = 1003, kDelete, kNew };
    Run({MakeProject()}, [&](Driver& user) {
        user.click({.tag = kCopy});
        EXPECT_EQ(names(), "Сцена *Композиция 1 ");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        user.click({.tag = kNew});
        user.key("Return");
        EXPECT_EQ(names(), "Сцена Композиция 1 *Композиция 2 ");
        user.click({.tag = kDelete});  // an empty composition is deleted without a question
        EXPECT_EQ(names(), "Сцена *Композиция 1 ");
        // This composition has objects, so a question comes first, and Escape leaves it in place.
        user.click({.tag = kDelete});
        user.key("Escape");
        EXPECT_EQ(names(), "Сцена *Композиция 1 ");
    });
}

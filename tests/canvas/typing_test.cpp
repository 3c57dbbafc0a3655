// A random writer types, deletes, formats and takes steps back. Each act changes only the chosen part of the text, the
// caret is where one expects it, and the text object always has the text of the editor.
//   TYPING="7 1800" build/dev/canvas_tests --gtest_filter="Typing*"      begins with seed 7 and writes for half an hour
//   TYPING="7 1800 5000" ...                                             the same in texts that begin with 5,000
//   letters
#include <chrono>
#include <map>
#include <random>
#include <set>
#include <thread>

#include <gtest/gtest.h>

#include "canvas/text_editor.h"
#include "controls/text/edit_view.h"
#include "corelib/text/format.h"
#include "corelib/text/unicode.h"
#include "editor/command_ids.h"
#include "editor/slides/slides.h"
#include "model/text_object.h"
#include "platform/clipboard.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"

using platform::Driver;
using platform::Range;
using platform::TextStyle;

namespace {

constexpr int kActs = 200;               // in a round
constexpr size_t kMostLetters = 20'000;  // the editor refuses to paste more

// Tags of the controls in the editor panel. The three alignment buttons follow each other from
// kFirstAlign on: left, middle, right.
enum Control { kSize = 1001, kBold = 1003, kItalic, kUnderline, kFirstAlign = 1007, kText = 3000 };

// Any picks evenly, so the space that is listed twice comes twice as often. The emoji takes two
// UTF-16 units, and the last two letters are written from right to left.
constexpr const char* kLetters[] = {"а", "Ж", "x", "f", "i", " ", " ", ".", "\n", "😀", "é", "ع", "ש"};
// Keys that move the caret or select. None of them may change the text or its styles, which Move
// checks.
constexpr const char* kMoves[] = {"Left",           "Right",      "Up",
                                  "Down",           "Home",       "End",
                                  "Ctrl+Left",      "Ctrl+Right", "Ctrl+Home",
                                  "Ctrl+End",       "Shift+Left", "Shift+Down",
                                  "Shift+Right",    "Shift+Home", "Ctrl+Shift+Left",
                                  "Ctrl+Shift+End", "Ctrl+A"};

// What the user sees. Positions and styles count UTF-16 units.
struct State {
    std::u16string text;
    std::vector<TextStyle> styles;  // without those of line breaks, which belong to the next line
    Range selection;
    // The style that the next typed letter gets when nothing is selected.
    TextStyle typing;

    bool operator==(const State&) const = default;
};

// Works on a copy and is used for both texts and lists of styles. Replacing Range{1, 2} of "abcd"
// by "x" gives "axd", and an empty list just removes the part.
template <class List>
List Replaced(List list, Range part, const List& by) {
    const auto start = list.begin() + part.start;
    // Erasing returns the place behind the removed part, and that is where the new items go in.
    list.insert(list.erase(start, start + part.length), by.begin(), by.end());
    return list;
}

}  // namespace

class TypingTest : public testing::Test {
protected:
    // Update is told the window and the place but not the text, so the object has to be selected
    // in text mode before the panel is updated.
    TypingTest() {
        session_.CreateProject();
        owner_.CreateNativeWindow({300, 100}, platform::Window::Titled);
        owner_.ShowModeless(nullptr, LPlacement::OnScreen);
        MVSourceComposition& composition = *session_.GetComposition();
        MVObject& text = composition.AppendChild(std::make_unique<MVObjectText>());
        text_ = text.Serial();
        composition.SelectObject(text, MVSelectionMode::Text);
        panel_.Update(owner_, {300, 300});
    }

    LEditView& View() { return *panel_.GetEditView(kText); }

    template <class List>
    const auto& Any(const List& list) {
        return list[random_() % std::size(list)];
    }

    void Log(const std::string& act) { log_ += act + '\n'; }

    // Reads the editor on the main thread and also checks what must hold at any moment: the text
    // object has the same formatted text and alignment as the editor, and its layout is the one
    // that a fresh start would give. As the random acts look before and after they change
    // something, a text that drifts apart is noticed at the act that caused it.
    State Look(Driver& user) {
        State state;
        user.onMain([&] {
            state.text = Utf8ToUtf16(View().text());
            for (int i = 0; i < View().length(); ++i) {
                // Line breaks get a default style, so that two states can be compared without
                // regard to it.
                state.styles.push_back(state.text[static_cast<size_t>(i)] == '\n' ? TextStyle() : View().styleAt(i));
            }
            state.selection = View().selection();
            state.typing = View().GetSelectionStyle();
            const auto& object = *As<MVObjectText>(session_.FindObject(text_));
            EXPECT_TRUE(object.GetText().constant == MVString(View().GetFormattedText())) << log_;
            EXPECT_EQ(static_cast<int>(object.alignment), View().GetAlignment()) << log_;
            EXPECT_EQ(object.LayoutAtTime(0).GetBounds(),
                      LayoutLines(object.GetText().constant, object.font, object.alignment).GetBounds())
                << "lines that were kept are the same as new ones\n"
                << log_;
        });
        return state;
    }

    // Expects that `letters` have replaced a part of the text, and returns what is there now.
    State ExpectReplaced(Driver& user, const State& before, Range part, const std::u16string& letters) {
        const State now = Look(user);
        EXPECT_EQ(Utf16ToUtf8(now.text), Utf16ToUtf8(Replaced(before.text, part, letters))) << log_;
        // The caret stands behind the new letters with nothing selected. For a removal there are
        // no letters, and it stands where the part began.
        EXPECT_EQ(now.selection, (Range{part.start + static_cast<int>(letters.size()), 0})) << log_;
        return now;
    }

    // Pastes lines of random words.
    void Begin(Driver& user, int letters) {
        // By default a round begins with an empty text.
        if (!letters) return;
        copied_.clear();
        while (std::ssize(copied_) < letters) copied_ += Utf8ToUtf16(Any(kLetters));
        // copied_ keeps what the clipboard holds, so a later Ctrl+V in the same round can be
        // checked against it.
        platform::setClipboardText(Utf16ToUtf8(copied_));
        user.key("Ctrl+V");
    }

    // The letter takes the place of the selection, or goes in at the caret if the selection is
    // empty.
    void Type(Driver& user, const State& before) {
        const std::string& letter = Any(kLetters);
        Log("type " + letter);
        user.type(letter);
        const Range part = before.selection;
        const std::u16string letters = Utf8ToUtf16(letter);
        const State now = ExpectReplaced(user, before, part, letters);
        // The real style of a line break isn't recorded, so there is nothing to compare with if
        // the selection begins with one. A typed line break isn't compared for the same reason.
        const bool takesLineBreak = part.length && before.text[static_cast<size_t>(part.start)] == '\n';
        if (letter == "\n" || takesLineBreak) return;
        // A letter that replaces others looks like the first of them. Without a selection it has
        // the typing style. An emoji needs that style twice, once for each unit.
        const TextStyle& style = part.length ? before.styles[static_cast<size_t>(part.start)] : before.typing;
        const std::vector<TextStyle> typed(letters.size(), style);
        EXPECT_TRUE(now.styles == Replaced(before.styles, part, typed)) << log_;
    }

    // Removes the selection, or what is next to the caret on the side of the key.
    void Delete(Driver& user, const State& before) {
        const bool isBack = random_() % 2;
        Log(isBack ? "Backspace" : "Delete");
        user.key(isBack ? "Backspace" : "Delete");
        Range part = before.selection;
        if (!part.length) {
            // How many units a key removes depends on the letter, so the length is taken from the
            // texts before and after: 2 for an emoji, 1 for "x".
            part.length = static_cast<int>(before.text.size() - Look(user).text.size());
            EXPECT_LE(part.length, 2) << log_;
            // Nothing is removed only if Backspace is pressed at the very start or Delete at the
            // very end.
            EXPECT_EQ(part.length > 0, isBack ? part.start > 0 : part.start < std::ssize(before.text)) << log_;
            // Backspace removes what lies before the caret. With the caret at 5 behind an emoji
            // the part is {3, 2}.
            if (isBack) part.start -= part.length;
        }
        const State now = ExpectReplaced(user, before, part, {});
        EXPECT_TRUE(now.styles == Replaced(before.styles, part, {})) << log_;
    }

    // Three times in four a key is pressed, otherwise the text is clicked, at times with Shift or
    // twice. Where the caret lands isn't checked, but the text and its styles have to stay.
    void Move(Driver& user, const State& before) {
        if (random_() % 4) {
            const std::string key = Any(kMoves);
            Log(key);
            user.key(key);
        } else {
            const platform::Point place(static_cast<double>(random_() % 560 + 10),
                                        static_cast<double>(random_() % 140 + 10));
            Log(FormatString("click %g, %g", place.x, place.y));
            user.click({.tag = kText, .at = place}, 0, random_() % 4 ? 0 : platform::Shift, random_() % 5 ? 1 : 2);
        }
        const State now = Look(user);
        EXPECT_TRUE(now.text == before.text && now.styles == before.styles) << log_;
    }

    // Changes the size, a style or the alignment. The text and the selection must come through
    // this, even though the size is typed into a field of its own.
    void Format(Driver& user, const State& before) {
        const int control = Any(std::to_array<int>({kSize, kBold, kItalic, kUnderline, kFirstAlign, kFirstAlign + 1}));
        Log(FormatString("control %d", control));
        user.click({.tag = control, .at = platform::Point{10, 10}});
        if (control == kSize) {
            user.key("Ctrl+A");
            // A size from 5 to 44. The line break at the end confirms it.
            user.type(FormatString("%d\n", static_cast<int>(random_() % 40) + 5));
        }
        const State now = Look(user);
        EXPECT_EQ(Utf16ToUtf8(now.text), Utf16ToUtf8(before.text)) << log_;
        EXPECT_EQ(now.selection, before.selection) << log_;
        // Without a selection no letter may change its style. With one, the styles are free to
        // change, and how they do isn't checked here.
        EXPECT_TRUE(before.selection.length || now.styles == before.styles) << log_;
    }

    // The sixth character of the key's name, X, C or V, tells which act it is.
    void UseClipboard(Driver& user, const State& before) {
        const char* const key = Any(std::to_array({"Ctrl+X", "Ctrl+C", "Ctrl+V"}));
        const Range part = before.selection;
        // Nothing is pressed or logged if there is nothing to paste, if the text would grow beyond
        // what the editor accepts, or if there is no selection to cut or copy.
        if (key[5] == 'V' ? copied_.empty() || before.text.size() + copied_.size() > kMostLetters : !part.length)
            return;
        Log(key);
        user.key(key);
        if (key[5] == 'V') return void(ExpectReplaced(user, before, part, copied_));
        // Cut and copy both put the selected part on the clipboard.
        copied_ = before.text.substr(static_cast<size_t>(part.start), static_cast<size_t>(part.length));
        if (key[5] == 'X') return void(ExpectReplaced(user, before, part, {}));
        // Copying changes nothing at all, so the selection and the typing style are compared too.
        EXPECT_TRUE(Look(user) == before) << log_;
    }

    // The same number of steps forth as back leads to the same text, with the caret behind the last change.
    void GoBackAndForth(Driver& user, const State& before) {
        // Counts the undos that were really done, which may be fewer than wanted when the list
        // runs out. Just as many redos must then succeed.
        int steps = 0;
        const auto go = [&](bool (LEditView::*command)()) {
            bool hasGone = false;
            user.onMain([&] { hasGone = (View().*command)(); });
            return hasGone;
        };
        for (const int most = static_cast<int>(random_() % 6) + 1; steps < most && go(&LEditView::undo); ++steps) {
            const State now = Look(user);
            // Undo may lead to a text that no act began with. Its set of carets is empty then, and
            // there is nothing to compare with.
            EXPECT_TRUE(carets_[now.text].empty() || carets_[now.text].contains(now.selection.end())) << log_;
        }
        Log(FormatString("undo %d", steps));
        // One time in three the text stays undone, so that the next acts start from an earlier
        // state.
        if (random_() % 3 == 0) return;
        for (int i = 0; i < steps; ++i) EXPECT_TRUE(go(&LEditView::redo)) << log_;
        Log("redo");
        const State now = Look(user);
        EXPECT_EQ(Utf16ToUtf8(now.text), Utf16ToUtf8(before.text)) << log_;
        EXPECT_TRUE(now.styles == before.styles) << log_;
        // The caret needn't be where it was before the undo, as it may have been moved since the
        // last change. It has to be at a place where it has been in this text. If nothing was
        // undone, nothing is asked of it.
        EXPECT_TRUE(!steps || carets_[now.text].contains(now.selection.end())) << log_;
    }

    // Typing is listed four times among nine, so that the text grows faster than it is removed.
    static constexpr void (TypingTest::*kKinds[])(Driver&, const State&) = {
        &TypingTest::Type,   &TypingTest::Type,         &TypingTest::Type,
        &TypingTest::Type,   &TypingTest::Delete,       &TypingTest::Move,
        &TypingTest::Format, &TypingTest::UseClipboard, &TypingTest::GoBackAndForth};

    // Constructed before the windows and the session below and destroyed after them. Keep it
    // first.
    const platform::App app_{"canvas_tests"};
    LWindow owner_;
    MVEditorSession session_;
    // Is given the session, so it has to stay below it.
    LTextEditorPanel panel_{session_};
    // The tests look the object up by its serial each time they need it on the main thread, mostly
    // through FindObject.
    MVSerial text_ = 0;
    std::mt19937 random_;
    std::u16string copied_;
    std::map<std::u16string, std::set<int>> carets_;  // where the caret has been in each text
    // Begins with the seed and lists the acts of the round. It is printed with a failure, so that
    // the round can be run again.
    std::string log_;
};

TEST_F(TypingTest, ChangesOnlyWhatIsChosen) {
    // Without TYPING there is one round with seed 1: the end is already reached when the loop
    // first asks for the time.
    unsigned seed = 1;
    int seconds = 0, letters = 0;
    // Numbers that are left out keep their defaults, so "7 1800" still starts with empty texts.
    if (const char* const wanted = getenv("TYPING")) std::sscanf(wanted, "%u %d %d", &seed, &seconds, &letters);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    DriveWindow(owner_, [&](Driver& user) {
        do {
            random_.seed(seed);
            // Logs the seed of this round and moves on to that of the next.
            log_ = FormatString("seed %u\n", seed++);
            // What earlier rounds have left must not matter, or a seed wouldn't give the same
            // round when it is run alone.
            carets_.clear();
            copied_.clear();
            Begin(user, letters);
            // Stops at the first failure, as the acts after it would start from a state that is
            // already wrong.
            for (int i = 0; i < kActs && !HasFailure(); ++i) {
                const State before = Look(user);
                // GoBackAndForth relies on this: the caret is noted for each text before anything
                // is done to it.
                carets_[before.text].insert(before.selection.end());
                (this->*Any(kKinds))(user, before);
            }
            user.key("Ctrl+A");
            user.key("Delete");
            // Otherwise the next round could step back into the texts of this one.
            user.onMain([&] { View().forgetUndo(); });
        } while (std::chrono::steady_clock::now() < end && !HasFailure());
    });
}

// Quick users number the parts of a drawing: a click, "1", Escape, and the next text.
TEST_F(TypingTest, EndsByEscapeRightAfterALetter) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("1");
        user.key("Escape");
        user.onMain([&] { EXPECT_EQ(session_.GetComposition()->GetSelectionMode(), MVSelectionMode::Object); });
    });
}

TEST_F(TypingTest, GoesOnAfterSaving) {
    // Stands in for saving and just shows the owner window. The letter typed afterwards must still
    // reach the text.
    session_.commands.Add({{.id = kCmdSaveProject, .run = [this](MVEditorSession&) { owner_.ShowWindow(true); }}});
    DriveWindow(owner_, [&](Driver& user) {
        user.type("ab");
        user.key("Ctrl+S");
        user.type("c");
        user.onMain([&] { EXPECT_EQ(View().text(), "abc"); });
    });
}

TEST_F(TypingTest, GoesOnAfterAClickBesideTheControls) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("ab");
        // The caret is now between the two letters. The result "acb" shows that the click has cost
        // neither the focus nor the place of the caret.
        user.key("Left");
        user.click({.window = "Текстовый редактор", .at = platform::Point{1, 1}});
        user.type("c");
        user.onMain([&] { EXPECT_EQ(View().text(), "acb"); });
    });
}

TEST_F(TypingTest, LettersAreForTheTextWhileAButtonHasTheFocus) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("ab");
        user.click({.tag = kSize});
        // Moves the focus on from the size field to the next control, which takes no letters
        // itself.
        user.key("Tab");
        user.type("cd");
        user.onMain([&] { EXPECT_EQ(View().text(), "abcd"); });
    });
}

TEST_F(TypingTest, UndoOfAnEarlierStepKeepsTheCaretAndTheWindow) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("abc");
        user.key("Left");
        user.onMain([&] {
            panel_.MoveWindow({50, 60, 620, 240});
            // An edit of the session that has nothing to do with the letters. Undo takes back this
            // one, so the text stays and the caret has to stay behind the "b".
            MVEdit(session_, "").Change(*session_.FindObject(text_)).SetName("Title");
            session_.Undo();
            // The place is passed again, but it must not move a window that the user has put
            // elsewhere.
            panel_.Update(owner_, {300, 300}, true);
            EXPECT_EQ(View().selection(), (Range{2, 0}));
            EXPECT_EQ(panel_.GetWindowRect(), (platform::Rect{50, 60, 620, 240}));
        });
    });
}

TEST_F(TypingTest, GoesOnBehindWhatRedoBringsBack) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("abc");
        user.onMain([&] {
            // Undo takes the letters away and redo brings them back. The panel is updated after
            // each, and in the end the caret is behind all three letters, not at the start.
            for (void (MVEditorSession::*const step)() : {&MVEditorSession::Undo, &MVEditorSession::Redo}) {
                (session_.*step)();
                panel_.Update(owner_, {300, 300}, true);
            }
            EXPECT_EQ(View().selection(), (Range{3, 0}));
        });
    });
}

TEST_F(TypingTest, SeveralSizesAreSteppedFromTheFirstOne) {
    DriveWindow(owner_, [&](Driver& user) {
        const auto getSizes = [&] {
            std::pair<double, double> sizes;
            user.onMain([&] { sizes = {View().styleAt(0).size, View().styleAt(1).size}; });
            return sizes;
        };
        const platform::Target field = {.tag = kSize, .at = platform::Point{10, 10}};
        user.type("ab");
        // Selects the "b", so that 40 is for it alone and the "a" keeps its 20.
        user.key("Shift+Left");
        user.click(field);
        user.key("Ctrl+A");
        user.type("40\n");
        user.key("Ctrl+A");
        user.click(field);
        user.key("Up");
        // One step up from the first size, 20, gives 21 for both letters. Stepping each by itself
        // would give 21 and 41.
        EXPECT_EQ(getSizes(), std::pair(21.0, 21.0));
        // The step was one change, so a single undo brings back both sizes.
        user.key("Ctrl+Z");
        EXPECT_EQ(getSizes(), std::pair(20.0, 40.0));
    });
}

TEST_F(TypingTest, UndoIsForWhatWasDoneLast) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("abc");
        // Comes after the letters, so Ctrl+Z has to unlock the object and leave "abc" alone, even
        // though the key is pressed in the editor.
        user.onMain([&] { MVEdit(session_, "").Change(*session_.FindObject(text_)).flags = MVObject::Locked; });
        user.key("Ctrl+Z");
        user.onMain([&] {
            const auto& text = static_cast<const MVObjectText&>(*session_.FindObject(text_));
            EXPECT_EQ(text.flags, 0U);
            EXPECT_EQ(text.GetText().constant.GetText(), "abc");
        });
    });
}

TEST_F(TypingTest, UndoLeavesWhatWasTypedBeforeAPause) {
    const auto getText = [&] {
        return static_cast<const MVObjectText&>(*session_.FindObject(text_)).GetText().constant.GetText();
    };
    DriveWindow(owner_, [&](Driver& user) {
        user.onMain([&] { MVEdit(session_, "").Change(*session_.FindObject(text_)).flags = MVObject::Muted; });
        user.type("ab");
        // Long enough for the letters that follow to become a step of their own.
        std::this_thread::sleep_for(std::chrono::milliseconds(1100));
        user.type("cd");
        user.onMain([&] {
            session_.Undo();  // as after the window was closed
            EXPECT_EQ(getText(), "ab");
            // Redo and two undos show that the steps stay apart after they have been used once:
            // "abcd", "ab", and then nothing.
            session_.Redo();
            session_.Undo();
            session_.Undo();
            EXPECT_EQ(getText(), "");
            session_.Redo();
            session_.Redo();
            EXPECT_EQ(getText(), "abcd");
        });
    });
}

TEST_F(TypingTest, UndoInTheWindowGoesBackBeyondAllThatWasTyped) {
    DriveWindow(owner_, [&](Driver& user) {
        user.onMain([&] { MVEdit(session_, "").Change(*session_.FindObject(text_)).flags = MVObject::Muted; });
        user.type("a");
        std::this_thread::sleep_for(std::chrono::milliseconds(1100));
        user.type("b");
        const auto look = [&] {
            std::string state;
            user.onMain([&] {
                const auto& text = static_cast<const MVObjectText&>(*session_.FindObject(text_));
                state = text.GetText().constant.GetText() + (text.flags ? " muted" : "");
            });
            return state;
        };
        std::vector<std::string> states;
        // Ends when both the letters and the flag are gone. The limit of 9 keeps the loop from
        // running on if undo does nothing.
        while (look() != "" && states.size() < 9) {
            states.push_back(look());
            user.key("Ctrl+Z");
        }
        EXPECT_EQ(states.front(), "ab muted");
        // The last state before the end has the flag but no letters, so everything typed was
        // undone before the edit that came first.
        EXPECT_EQ(states.back(), " muted");
    });
}

TEST_F(TypingTest, KeepsTheAlignedEdgeInItsPlace) {
    DriveWindow(owner_, [&](Driver& user) {
        const auto getBox = [&] {
            MVRectangle box;
            user.onMain([&] {
                const MVObject& text = *session_.FindObject(text_);
                const MVRectangle own = text.GetBoundsAtTime(0);
                const double shift = text.LocalToWorld({}, 0).x;
                // The bounds are in the object's own coordinates. Its place in the world is added,
                // as the edge may be kept by moving the object.
                box = {own.left + shift, own.top, own.right + shift, own.bottom};
            });
            return box;
        };
        user.type("320");
        for (int align = 0; align < 3; ++align) {
            user.click({.tag = kFirstAlign + align});
            const MVRectangle before = getBox();
            for (const char* price : {"1 250", "95"}) {
                user.key("Ctrl+A");
                user.type(price);
                const MVRectangle now = getBox();
                // In the order of the buttons, so that align picks the edge that has to stay.
                const double moved[] = {now.left - before.left, now.middle().x - before.middle().x,
                                        now.right - before.right};
                EXPECT_NEAR(moved[align], 0, align ? 1e-9 : 0.01) << price;  // letters begin at different distances
            }
            user.key("Ctrl+A");
            user.type("320");
            // Typing the first text again leads back to the first place, so small shifts don't add
            // up from one change to the next.
            EXPECT_NEAR(getBox().left, before.left, 1e-9);
        }
    });
}

// Imported texts have no formatting of their own until they are edited.
TEST_F(TypingTest, ImportedTextsGrowFromTheirAlignedEdge) {
    auto& text = static_cast<MVObjectText&>(*session_.FindObject(text_));
    // Set directly in the model, past the editor, as an import would. Update then has to read it
    // anew.
    text.GetText().constant.SetText("Афиша");
    text.alignment = MVTextAlign::Right;
    panel_.Update(owner_, {300, 300}, true);
    const auto getRight = [&] { return text.LocalToWorld({text.GetBoundsAtTime(0).right, 0}, 0).x; };
    const double right = getRight(), height = text.GetBoundsAtTime(0).height();
    DriveWindow(owner_, [&](Driver& user) {
        user.key("Ctrl+A");
        user.click({.tag = kSize, .at = platform::Point{10, 10}});
        user.key("Ctrl+A");
        user.type("60\n");
    });
    // The size goes from 20 to 60, so the text gets three times as high, while its right edge
    // stays.
    EXPECT_NEAR(text.GetBoundsAtTime(0).height(), 3 * height, height / 10);
    EXPECT_NEAR(getRight(), right, 1e-9);
}

TEST_F(TypingTest, WhatKeysChangeKeepsTheAlignedEdge) {
    DriveWindow(owner_, [&](Driver& user) {
        const auto getText = [&]() -> MVObjectText& { return *As<MVObjectText>(session_.FindObject(text_)); };
        const auto getBox = [&](double time) {
            MVRectangle box;
            user.onMain([&] { box = getText().GetBoundsAtTime(time); });
            return box;
        };
        user.type("Да");
        user.click({.tag = kFirstAlign + 1});
        user.onMain([&] {
            // With a key at 0 the text can differ over time. What is typed at 2000 ms must leave
            // the text at 0 as it was, which the widths show below.
            getText().GetText().SetKeyAtTime(getText().GetText().constant, 0);
            session_.GetComposition()->currentTime = 2000;
            panel_.Update(owner_, {300, 300});
        });
        user.key("Ctrl+A");
        user.type("А как дела у тебя?");
        EXPECT_GT(getBox(2000).width(), 2 * getBox(0).width());
        EXPECT_NEAR(getBox(2000).middle().x, getBox(0).middle().x, 1e-9);

        const MVRectangle before = getBox(2000);
        user.click({.tag = kFirstAlign + 2});
        // The text at the current time stays where it is when the alignment changes. The shorter
        // one at 0 moves instead, until its right edge meets that of the longer one.
        EXPECT_NEAR(getBox(2000).left, before.left, 1e-9);
        EXPECT_NEAR(getBox(0).right, before.right, 1e-9);
    });
}

TEST_F(TypingTest, MiddleStaysAlsoIfSomethingIsAttached) {
    DriveWindow(owner_, [&](Driver& user) {
        const auto getMiddle = [&] {
            double x = 0;
            user.onMain([&] {
                const MVObject& text = *session_.FindObject(text_);
                x = text.LocalToWorld(text.GetBoundsAtTime(0).middle(), 0).x;
            });
            return x;
        };
        user.type("Мать");
        user.click({.tag = kFirstAlign + 1});
        MVObject* child = nullptr;
        user.onMain([&] {
            child = &session_.GetComposition()->AppendChild(std::make_unique<MVObjectText>());
            // Attached before the longer text is typed. Keeping the middle in place must not carry
            // the child along, so its position is compared exactly.
            child->GetTransform().SetParent(&session_.FindObject(text_)->GetTransform(), 0);
        });
        const double middle = getMiddle(), attached = child->LocalToWorld({}, 0).x;
        user.type(" и отец");
        EXPECT_NEAR(getMiddle(), middle, 1e-9);
        EXPECT_EQ(child->LocalToWorld({}, 0).x, attached);
    });
}

// Slides that were copied share the text until it is changed on one of them.
TEST_F(TypingTest, FontAndAlignmentChangeOnTheCurrentSlideAlone) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("Вопрос\nДа");
        // Writes down the alignment and size of each text visible at a time, so that slides can be
        // compared as strings.
        const auto look = [&](int64_t time) {
            std::string seen;
            user.onMain([&] {
                for (MVObject* each : session_.GetComposition()->GetVisibleObjectsAt(time)) {
                    const auto& text = static_cast<MVObjectText&>(*each);
                    seen += FormatString("%d %g ", static_cast<int>(text.alignment), text.font.size);
                }
            });
            return seen;
        };
        user.onMain([&] {
            LPlainTaskContext task;
            for (int i = 0; i < 3; ++i) (void)AddSlide(task, session_);
            session_.showsStoryboard = true;
            // The slides are looked at by 0, 1000 and 2000 ms, and the second one is the current
            // slide here.
            session_.SetCurrentTime(1000);
            panel_.Update(owner_, {300, 300});
        });
        const std::string before = look(0);
        user.click({.tag = kFirstAlign + 1});
        EXPECT_EQ(look(0), before);
        EXPECT_NE(look(1000), before);
        user.onMain([&] { session_.Undo(); });
        EXPECT_EQ(look(1000), before);
        // The undo came from the session, so the panel is updated before it is used again.
        user.onMain([&] { panel_.Update(owner_, {300, 300}); });
        user.key("Ctrl+A");
        user.click({.tag = kSize, .at = platform::Point{10, 10}});
        user.key("Ctrl+A");
        user.type("50\n");
        EXPECT_EQ(look(0), before);
        EXPECT_NE(look(1000), before);
        EXPECT_EQ(look(2000), before);
    });
}

TEST_F(TypingTest, KeyedTextsAreRewrittenOnTheCurrentSlideAlone) {
    DriveWindow(owner_, [&](Driver& user) {
        user.type("Раз");
        const auto read = [&](int64_t time) {
            std::string letters;
            user.onMain([&] {
                for (MVObject* each : session_.GetComposition()->GetVisibleObjectsAt(time)) {
                    auto& text = static_cast<MVObjectText&>(*each);
                    letters += text.GetText().GetValueAtTime(text.GetLocalTime(time)).GetText();
                }
            });
            return letters;
        };
        user.onMain([&] {
            LPlainTaskContext task;
            for (int i = 0; i < 3; ++i) (void)AddSlide(task, session_);
            auto& text = *As<MVObjectText>(session_.FindObject(text_));
            // Two keys within the first slide. A new text has to reach all the keys of the current
            // slide and none of the others.
            for (const double time : {0, 500}) text.GetText().AddKeyAtTime(time);
            session_.showsStoryboard = true;
            session_.SetCurrentTime(1000);
            panel_.Update(owner_, {300, 300});
        });
        user.key("Ctrl+End");
        user.type(", два");
        // 999 is the last millisecond before the current slide, so this also checks its border.
        EXPECT_EQ(read(999), "Раз");
        EXPECT_EQ(read(1000), "Раз, два");
        EXPECT_EQ(read(2000), "Раз");
        // Five letters, as many as were added.
        for (int i = 0; i < 5; ++i) user.key("Backspace");
        EXPECT_EQ(read(1000), "Раз");
        user.type("!");
        // The end of the slide lies behind the second key, so a change of the first key alone
        // would show here.
        EXPECT_EQ(read(1999), "Раз!");
        EXPECT_EQ(read(2000), "Раз");
    });
}

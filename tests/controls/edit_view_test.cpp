/*
 * Drives a text view with real keys, clicks and clipboard contents, then checks its text,
 * selection, styles and commands. DriveView builds a window with the view and a second field,
 * clicks into the view and hands both driver and view to the script. What the user would do goes
 * through the driver, while direct calls on the view are wrapped in onMain. Styles are mostly
 * compared through Runs, which turns them into short strings. Positions and lengths count
 * characters of the text, not bytes of the source string.
 */
#include "controls/text/edit_view.h"

#include "corelib/files/file.h"
#include "corelib/text/formatted_text.h"
#include "platform/clipboard.h"
#include "platform/desktop.h"
#include "tests/controls/controls_window.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Range;
using platform::TextBox;
using platform::TextStyle;
using platform::TextView;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kText = 1, kOther = 2;

class EditViewTest : public ControlsTest {
protected:
    // Runs the script in a window with the view and a field.
    void DriveView(const LEditFlags& flags, const std::function<void(Driver&, LEditView&)>& script) {
        // flags is copied because the closure stays in window.build after this call has returned.
        window.build = [=, this] {
            window.CreateEditView(kText, flags, {10, 10, 300, 100});
            // Gives the tests another place for the focus to go.
            window.CreateUpDownInput(kOther, {}, {10, 150, 100, 24});
        };
        Drive([&](Driver& user) {
            // The view has the focus before the script begins, so scripts can type at once.
            user.click({.tag = kText});
            script(user, *window.GetEditView(kText));
        });
    }
};

// The runs of a text as "text|family size bold".
std::vector<std::string> Runs(const LEditView& view) {
    // Each entry is the length, then b, i and u as they apply, then the size cut to a whole
    // number: "6b20" is six bold characters of size 20, and "913" is nine plain ones of size 13.
    // styleAt also writes the run it found, whose end is where the next search starts. An empty
    // text gives no entries.
    std::vector<std::string> runs;
    for (Range run; run.end() < view.length();) {
        const TextStyle style = view.styleAt(run.end(), &run);
        runs.push_back(std::to_string(run.length) + (style.bold ? "b" : "") + (style.italic ? "i" : "") +
                       (style.underline ? "u" : "") + std::to_string(static_cast<int>(style.size)));
    }
    return runs;
}

}  // namespace

// Typed and pasted text is filtered, and undo restores exactly what was there before.
TEST_F(EditViewTest, FiltersAndUndo) {
    // Each row types over the selected "text" and then pastes. With digitsOnly, "а1" leaves 1 and
    // "ab12cd" adds 12, giving 112. "62.5" gives 62 and not 625, so what follows the point is
    // dropped as well. Where nothing is accepted, the selected text stays too. A single line turns
    // the pair \r\n into one space.
    const struct {
        LEditFlags flags;
        const char *typed, *pasted, *expected;
    } rows[] = {
        {{}, "аб1", "в\nг", "аб1в\nг"},
        {{.upperCase = true}, "аб1", "вг", "АБ1ВГ"},
        {{.lowerCase = true}, "АБ1", "ВГ", "аб1вг"},
        {{.digitsOnly = true}, "а1", "ab12cd", "112"},
        {{.digitsOnly = true}, "а", "b", "text"},
        {{.digitsOnly = true}, "62.5", "", "62"},
        {{.singleLine = true}, "аб", "в\r\nг", "абв г"},
        {{.readOnly = true}, "аб", "в", "text"},
    };
    for (const auto& row : rows) {
        DriveView(row.flags, [&](Driver& user, LEditView& view) {
            user.onMain([&] {
                view.SetText("text");
                view.select({0, 4});
            });
            user.type(row.typed);
            user.onMain([&] {
                platform::setClipboardText(row.pasted);
                view.paste();
            });
            EXPECT_EQ(window.GetEditText(kText), row.expected);
            // Presses left over once all edits are undone must change nothing. SetText is no undo
            // step, so the text stops at "text" and does not become empty.
            for (int i = 0; i < 5; ++i) user.key("Ctrl+Z");
            EXPECT_EQ(window.GetEditText(kText), "text") << row.expected;
        });
    }
}

// The first undo takes back only the last word and leaves "раз " with the caret behind it. The
// second takes back a style set on the first three letters. Were the caret to move to that range,
// "!" would land after "раз" and not at the end.
TEST_F(EditViewTest, UndoKeepsTheCaretInItsPlace) {
    DriveView({.richText = true}, [&](Driver& user, LEditView& view) {
        user.type("раз два");
        user.key("Ctrl+Z");
        user.type("три");
        EXPECT_EQ(view.text(), "раз три");
        user.onMain([&] { view.asOne([&] { view.setStyle({0, 3}, TextView::Bold, {.bold = true}); }); });
        user.key("Ctrl+Z");
        user.type("!");
        EXPECT_EQ(view.text(), "раз три!");
    });
}

TEST_F(EditViewTest, OnlyAClickInsideKeepsTheSelection) {
    DriveView({.richText = true}, [&](Driver& user, LEditView& view) {
        user.type("Привет");
        user.key("Ctrl+A");
        user.click({.tag = kOther});
        // The click lies outside the selection and therefore drops it. Had it been kept, "!" would
        // have replaced the whole word.
        user.click({.tag = kText});  // behind the text
        user.type("!");
        EXPECT_EQ(view.text(), "Привет!");
    });
}

TEST_F(EditViewTest, ALengthIsNeverReached) {
    constexpr int kTooLong = 7;
    DriveView({.singleLine = true}, [&](Driver& user, LEditView& view) {
        user.onMain([&] {
            // A limit of 5 lets four characters in. The fifth is refused and sends kTooLong in
            // place of the usual kText.
            window.SetMaxTextLength(kText, 5);
            window.SetControlCommandId(kText, kTooLong, LControlEvent::TextTooLong);
        });
        user.type("абвгд");
        EXPECT_EQ(view.text(), "абвг");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kText, kText, kText, kText, kTooLong));
        user.onMain([&] {
            platform::setClipboardText(std::string(10'000, 'x'));
            view.paste();
        });
        EXPECT_EQ(view.text(), "абвг");
        user.key("Return");
        EXPECT_EQ(view.text(), "абвг");
    });
}

TEST_F(EditViewTest, ALineHasNoBreaks) {
    DriveView({.singleLine = true}, [&](Driver& user, LEditView& view) {
        user.onMain([&] {
            window.SetControlText(kText, "раз\nдва");
            // The end is inclusive: 0 to 2 covers the three letters of "раз", and the space after
            // them stays. The pasted text has 10 characters once its break is a space, and it
            // remains selected, hence {0, 10}.
            window.SelectEditText(kText, 0, 2);
            window.PasteEditText(kText, "три\nчетыре");
        });
        EXPECT_EQ(view.text(), "три четыре два");
        EXPECT_EQ(view.selection(), (Range{0, 10}));
    });
}

TEST_F(EditViewTest, StylesOfTheSelection) {
    DriveView({}, [&](Driver& user, LEditView& view) {
        user.onMain([&] {
            view.SetText("жирный и тонкий");
            view.select({0, 6});
            // The first argument names the properties to change; the others keep their values
            // whatever the struct holds.
            view.SetSelectionStyle(TextView::Bold | TextView::FontSize, {.size = 20, .bold = true});
            EXPECT_TRUE(view.IsSelectionSameCharProperties());
            view.select({0, 9});
            EXPECT_FALSE(view.IsSelectionSameCharProperties());
            // Over a mixed selection a property without a common value reads as false or 0.
            EXPECT_FALSE(view.GetSelectionStyle().bold);
            EXPECT_EQ(view.GetSelectionStyle().size, 0) << "there are two";
            // Only bold is named here, so the first six characters keep size 20 and the next three
            // keep 13.
            view.SetSelectionStyle(TextView::Bold, {.bold = true});
            EXPECT_TRUE(view.GetSelectionStyle().bold);
            EXPECT_THAT(Runs(view), ElementsAre("6b20", "3b13", "613"));
        });
        user.key("Ctrl+Z");
        EXPECT_THAT(Runs(view), ElementsAre("6b20", "913")) << "bold stays where it was before";

        user.onMain([&] {
            // Position 15 is the end of the text. A style set on an empty selection changes no
            // existing character and applies to the next one typed.
            view.select({15, 0});
            view.SetSelectionStyle(TextView::Italic, {.italic = true});
            view.SetAlignment(TextBox::Centre);
        });
        user.type("!");
        EXPECT_THAT(Runs(view), ElementsAre("6b20", "913", "1i13"));
        EXPECT_EQ(view.GetAlignment(), TextBox::Centre);
    });
}

// With no characters to carry it, the size has to be kept by the view itself, through a change of
// alignment and of selection, until the first letter is typed. "130" is one character of size 30.
TEST_F(EditViewTest, AnEmptyTextTakesAStyle) {
    DriveView({}, [&](Driver& user, LEditView& view) {
        user.onMain([&] {
            window.SelectAllText(kText);
            view.SetSelectionStyle(TextView::FontSize, {.size = 30});
            view.SetAlignment(TextBox::Centre);
            view.select({});
        });
        user.type("а");
        EXPECT_THAT(Runs(view), ElementsAre("130"));
    });
}

TEST_F(EditViewTest, RtfKeepsTextAndStyles) {
    std::vector<std::string> runs;
    DriveView({}, [&](Driver& user, LEditView& view) {
        user.onMain([&] {
            // The sample holds what is awkward in RTF: letters outside ASCII, an emoji, and
            // braces, which are the format's own group marks. The bold range runs across the line
            // break, and the second one starts at the emoji.
            view.SetText("Привет?\n{мир} 😀 12");
            view.select({2, 6});
            view.SetSelectionStyle(TextView::Bold | TextView::Underline, {.bold = true, .underline = true});
            view.select({14, 2});
            view.SetSelectionStyle(TextView::FontSize | TextView::Fore, {.size = 24, .colour = {1, 0, 0, 1}});
            const std::string text = view.text(), rtf = view.GetRtfText();
            runs = Runs(view);
            // Emptied first, so that whatever comes back can only come from the RTF.
            view.SetText("");
            EXPECT_TRUE(view.SetRtfText(rtf));
            EXPECT_EQ(view.text(), text);
            EXPECT_EQ(Runs(view), runs);
            EXPECT_EQ(view.styleAt(14).colour, (platform::Colour{1, 0, 0, 1}));
            EXPECT_EQ(view.GetRtfText(), rtf);
        });
        // Loading is no undo step, so the key must leave the loaded text alone.
        user.key("Ctrl+Z");
        EXPECT_EQ(Runs(view), runs) << "there is nothing to take back";
    });
}

TEST_F(EditViewTest, RtfKeepsTheFormsOfParagraphs) {
    const platform::ParaStyle shape{.align = TextBox::Right, .firstIndent = 12, .before = 6, .after = 4.5};
    DriveView({}, [&](Driver& user, LEditView& view) {
        user.onMain([&] {
            view.SetText("раз\nдва\nтри");
            // One character is enough to shape the whole paragraph: "два" covers positions 4 to 6,
            // and the shape is read back at 5. Positions 0 and 9 lie in its neighbours, which must
            // stay plain.
            view.setPara({4, 1}, shape);
            view.setStyle({5, 3}, TextView::Strike | TextView::Back,
                          {.strike = true, .back = platform::Colour{1, 1, 0}});
            const std::string rtf = view.GetRtfText();
            // The second copy has one more pair of braces around it. A nested group has to read
            // just like the bare text.
            for (const std::string& copy : {rtf, "{" + rtf + "}"}) {
                view.SetText("");
                EXPECT_TRUE(view.SetRtfText(copy));
                EXPECT_EQ(view.text(), "раз\nдва\nтри");
                EXPECT_EQ(view.paraAt(0), platform::ParaStyle());
                EXPECT_EQ(view.paraAt(5), shape);
                EXPECT_EQ(view.paraAt(9), platform::ParaStyle());
                EXPECT_FALSE(view.styleAt(4).strike || view.styleAt(4).back);
                EXPECT_TRUE(view.styleAt(6).strike);
                EXPECT_EQ(view.styleAt(6).back, (platform::Colour{1, 1, 0}));
            }
            EXPECT_EQ(view.GetRtfText(), rtf);
            // A text from another program: each paragraph starts with the default format.
            view.setStyle({0, 3}, TextView::Strike, {.strike = true});
            EXPECT_TRUE(view.SetRtfText("{\\rtf1\\pard\\qc one\\par\\pard two}"));
            EXPECT_EQ(view.paraAt(0).align, TextBox::Centre);
            EXPECT_EQ(view.paraAt(5).align, TextBox::Left);
            // The strike was set on the old text just before loading, and the new text must not
            // inherit it.
            EXPECT_FALSE(view.styleAt(0).strike);

            const std::string path = ScratchFolder() + "/text.rtf";
            ASSERT_TRUE(WriteWholeFile(path, rtf));
            EXPECT_TRUE(view.LoadRtfText(path));
            EXPECT_EQ(view.paraAt(5), shape);
            EXPECT_EQ(view.lineOf(5), 1);
            // A failed load returns false and leaves the text as it was, with its 11 characters.
            EXPECT_FALSE(view.LoadText(path + ".gone"));
            EXPECT_EQ(view.length(), 11);
        });
    });
}

TEST_F(EditViewTest, AddressesOpenAtAClick) {
    std::vector<std::string> opened;
    // Collects the addresses instead of opening them. The comma makes the lambda return true after
    // push_back, which returns nothing.
    platform::setUrlOpener([&](const std::string& address) { return opened.push_back(address), true; });
    DriveView({.richText = true, .detectsLinks = true}, [&](Driver& user, LEditView& view) {
        user.type("www.example.org/a");
        // An address becomes a link only when a character that cannot belong to it follows. The
        // space does that here, and the underline covers the 17 characters before it.
        EXPECT_FALSE(view.styleAt(2).underline) << "it may go on";
        user.type(" см.");
        EXPECT_THAT(Runs(view), ElementsAre("17u13", "413"));
        EXPECT_TRUE(window.IsFocusRichText());
        user.click({.tag = kText, .at = platform::Point{30, 12}});
        // This click is behind the end of the text and must open nothing, so only one address is
        // expected.
        user.click({.tag = kText, .at = platform::Point{290, 12}});
    });
    // The opener refers to the local vector, so it has to be removed before the test ends.
    platform::setUrlOpener(nullptr);
    EXPECT_THAT(opened, ElementsAre("http://www.example.org/a"));
}

TEST_F(EditViewTest, Lines) {
    DriveView({}, [&](Driver& user, LEditView& text) {
        user.onMain([&] {
            EXPECT_EQ(text.GetLineCount(), 1);
            text.SetText("раз\nдва\n");
            // The break at the end does not begin a third line, while an empty text still counts
            // as one.
            EXPECT_EQ(text.GetLineCount(), 2);
            EXPECT_EQ(text.lineStart(1), 4);
            // The argument is a position in the text, not the number of a line: 5 lies in "два",
            // which has three letters and its break.
            EXPECT_EQ(text.GetLineLength(5), 4) << "with its break";
        });
    });
}

// The selection is still there when the focus returns.
TEST_F(EditViewTest, TheSelectionOutlivesAWayOut) {
    DriveView({}, [&](Driver& user, LEditView& view) {
        user.onMain([&] { view.SetText("одно длинное слово"); });
        const platform::Target inside{.tag = kText, .at = platform::Point{50, 12}};
        user.onMain([&] { view.select({0, 12}); });
        user.click({.tag = kOther});
        // The same click has two meanings. Coming from another control it only brings the focus
        // back and keeps the selection; once the view has the focus, it places the caret and the
        // selection is gone.
        user.click(inside);
        EXPECT_EQ(view.selection(), (Range{0, 12}));
        user.click(inside);
        EXPECT_EQ(view.selection().length, 0);
    });
}

TEST_F(EditViewTest, TypingGoesOnAfterItsMenu) {
    DriveView({}, [&](Driver& user, LEditView& view) {
        user.type("а");
        // The second argument picks the right button, which opens the view's menu. After Escape
        // both focus and caret must be where they were, or "б" would be lost or misplaced.
        user.click({.tag = kText}, 1);
        user.key("Escape");
        user.type("б");
        EXPECT_EQ(view.text(), "аб");
    });
}

// Fields report clicks, too.
TEST_F(EditViewTest, ClicksAndDoubleClicks) {
    constexpr int kClick = 7, kDouble = 8;
    DriveView({}, [&](Driver& user, LEditView&) {
        for (const int id : {kText, kOther}) {
            const platform::Target start{.tag = id, .at = platform::Point{8, 12}};
            user.onMain([&] {
                window.SetControlText(id, "12345");
                window.SetControlCommandId(id, kClick, LControlEvent::Click);
                window.SetControlCommandId(id, kDouble, LControlEvent::DoubleClick);
            });
            // A drag selects text and does not count as a click, so the only kClick expected comes
            // from the click after it.
            user.drag(start, {.tag = id, .at = platform::Point{40, 12}});
            user.click(start);
            // Waits until something is in the log, so the command may come some time after the
            // click.
            user.waitFor([&] { return !window.commands.empty(); });
            EXPECT_THAT(window.TakeCommands(), ElementsAre(kClick)) << "not for what selects text";
            // The last argument asks for two clicks. They must give kDouble alone, without a
            // kClick for the first.
            user.click(start, 0, 0, 2);
            user.settle();
            EXPECT_THAT(window.TakeCommands(), ElementsAre(kDouble));
        }
    });
}

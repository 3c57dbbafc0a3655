/*
 * Tests the multi-line text view: the hooks for its owner, selection, styles, paragraphs, undo,
 * clipboard and layout. Text logs the hooks and lets a test refuse or alter replacements, hold the
 * selection or take keys. Many tests call the view directly, others drive it like a user, and
 * runs() turns the styles into a short string that can be compared before and after an undo.
 * Positions count UTF-16 units. A few tests reach through impl() to the Qt widget, for input
 * method events, rendered pictures and line measures.
 */
#include <QCoreApplication>
#include <QInputMethodEvent>
#include <QTextBlock>
#include <QTextEdit>
#include <QTextLayout>

#include <gmock/gmock.h>

#include "platform/clipboard.h"
#include "platform/textcontrols.h"
#include "platform/windows/view_impl.h"
#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

struct Text : TextView {
    explicit Text(Log& log) : TextView({10, 10, 280, 180}), log(log) { tag = 1; }

    bool accepts(Range range, std::string& replacement) override { return !filter || filter(range, replacement); }
    void changed() override { log.push_back("changed " + text()); }
    void selected() override {
        log.push_back("selected " + std::to_string(selection().start) + "+" + std::to_string(selection().length));
    }
    // Returning the former range keeps the selection where it was.
    Range selecting(Range from, Range to) override { return holds ? from : to; }
    bool command(CommandKey key) override {
        if (swallows) log.push_back("command " + std::to_string(key));
        return swallows;
    }

    Log& log;
    std::function<bool(Range, std::string&)> filter;
    bool holds = false, swallows = false;
};

class TextViews : public testing::Test {
protected:
    App app{"test"};
    Log log;
    const Ref<TestWindow> window = makeRef<TestWindow>();
    const Ref<Text> text = makeRef<Text>(log);

    void SetUp() override {
        window->content()->insert(text);
        window->show();
    }
    void drive(const std::function<void(Driver&)>& script) {
        log.clear();
        EXPECT_EQ(runDriven(script), 0);
    }
    // Lists the runs of the text, for example "0+5 bold, 5+3".
    std::string runs() const {
        std::string list;
        Range run;
        for (int at = 0; at < text->length(); at = run.end()) {
            const TextStyle style = text->styleAt(at, &run);
            list += (at ? ", " : "") + std::to_string(run.start) + "+" + std::to_string(run.length);
            if (style.bold) list += " bold";
            if (style.italic) list += " italic";
            // Sizes are listed as whole numbers, and just if they differ from 13, the size of
            // plain text here.
            if (style.size != 13) list += " " + std::to_string(static_cast<int>(style.size));
            // A run without length would keep the loop at the same place for ever, so it is
            // reported instead.
            if (run.length <= 0) return list + " endless";
        }
        return list;
    }
};

// The low eight bits, so that setStyle() takes over the whole style.
constexpr unsigned kAllParts = 255;

}  // namespace

TEST_F(TextViews, TypingGoesThroughTheOwner) {
    text->filter = [](Range, std::string& replacement) {
        replacement = upper(replacement);
        return replacement != "Ъ";
    };
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.type("даъ\n");
        for (const char* key : {"Ctrl+Alt+у", "Super+у"}) user.key(key);  // unlike Latin ones, such keys come with text
        user.key("Backspace");
        user.key("Ctrl+Backspace");
    });
    // For each edit, the new selection is logged before the new text. Backspace takes the line
    // break away, and Ctrl+Backspace the whole word, leaving the caret at 0.
    EXPECT_THAT(log, ElementsAre("selected 1+0", "changed Д", "selected 2+0", "changed ДА", "selected 3+0",
                                 "changed ДА\n", "selected 2+0", "changed ДА", "selected 0+0", "changed "));
}

TEST_F(TextViews, ReturnAndTabMayBeTaken) {
    text->swallows = true;
    drive([](Driver& user) {
        user.click({.tag = 1});
        for (const char* key : {"Return", "Tab", "Shift+Tab"}) user.key(key);
    });
    EXPECT_THAT(log, ElementsAre("command 0", "command 1", "command 2"));
    EXPECT_EQ(text->text(), "");
}

// Input methods for Chinese and Japanese compose letters in this way, and so do dead keys for accents.
TEST_F(TextViews, ComposedLettersGoThroughTheOwnerToo) {
    const auto compose = [&](const char* shown, const char* done) {
        // The first string is what is being composed, and the commit string is what enters the
        // text. sendEvent() delivers at once, so the result can be checked right after the call.
        QInputMethodEvent event(shown, {});
        event.setCommitString(done);
        QCoreApplication::sendEvent(text->impl().native, &event);
    };
    text->setText("раз два");
    text->select({4, 3});
    text->filter = [](Range, std::string& replacement) { return replacement != "か"; };
    // Composing begins by removing the selected два. Then ほん is shown while 日 is committed, 本
    // follows, and か may be composed but is refused once committed, so it leaves neither text nor
    // log entry.
    compose("に", "");
    EXPECT_EQ(text->text(), "раз ") << "what is being composed isn't there yet";
    compose("ほん", "日");
    compose("", "本");
    compose("か", "");
    compose("", "か");
    EXPECT_EQ(text->text(), "раз 日本");
    EXPECT_THAT(log, ElementsAre("selected 4+0", "changed раз ", "selected 5+0", "changed раз 日", "selected 6+0",
                                 "changed раз 日本"));
}

TEST_F(TextViews, TheOwnerMayHoldASelection) {
    text->setText("раз два три");
    text->select({4, 3});
    text->holds = true;
    drive([](Driver& user) {
        user.click({.tag = 1, .at = Point{15, 12}});
        user.key("Right");
    });
    EXPECT_EQ(text->selection(), (Range{4, 3}));
    EXPECT_THAT(log, ElementsAre());

    text->holds = false;
    drive([](Driver& user) {
        user.key("Right");
        user.key("Ctrl+A");
    });
    EXPECT_THAT(log, ElementsAre("selected 7+0", "selected 0+11"));
}

TEST_F(TextViews, ADragSelectsWithinSelectedText) {
    text->setText("раз два три");
    text->select({0, 11});
    drive([](Driver& user) {
        // The press falls on selected text, where a text widget would usually begin to move that
        // text. Here it must start a new selection, from within the first word to beyond the last,
        // which the exclamation mark then replaces.
        user.drag({.tag = 1, .at = Point{30, 12}}, {.tag = 1, .at = Point{270, 12}});
        user.type("!");
    });
    EXPECT_THAT(text->text(), AllOf(testing::StartsWith("р"), testing::EndsWith("!"), Not(testing::HasSubstr("два"))));
}

TEST_F(TextViews, TextsKeepEveryCharacterAndPosition) {
    // The emoji counts as two units and each other character as one, which makes 10. Position 2 is
    // inside the emoji.
    const std::string odd = "a😀\u00A0b\n\n\tя\n";  // with a non-breaking space and empty lines
    text->setText(odd);
    EXPECT_EQ(text->text(), odd);
    EXPECT_EQ(text->length(), 10);
    text->select({2, 1});
    EXPECT_EQ(text->selection(), (Range{1, 2})) << "never half a character";
    text->replace({1, 2}, "é");
    EXPECT_EQ(text->text(), "aé\u00A0b\n\n\tя\n");

    EXPECT_EQ(text->lineCount(false), 3) << "nothing stands in the last one";
    // Lines count from 0. After the replacement, the third one starts at 6, behind four characters
    // and two breaks; an index beyond the counted lines gives 0.
    EXPECT_EQ(text->lineStart(2), 6);
    EXPECT_EQ(text->lineStart(3), 0);
    text->setText("");
    EXPECT_EQ(text->lineCount(false), 0);
    EXPECT_EQ(text->lineCount(true), 0);
}

TEST_F(TextViews, LongLinesWrap) {
    const std::string lines = std::string(200, 'm') + " " + std::string(20, 'm');
    text->setText(lines);
    const int wrapped = text->lineCount(true);
    // A view that is in no window must wrap like the one that is shown.
    const auto unseen = makeRef<Text>(log);
    unseen->setText(lines);
    EXPECT_EQ(unseen->lineCount(true), wrapped);
    EXPECT_GT(wrapped, 5);
    text->setMargins(50, 50);
    EXPECT_GT(text->lineCount(true), wrapped);
    text->setWrap(false);
    EXPECT_EQ(text->lineCount(true), 1);
}

TEST_F(TextViews, StylesComeBackAsTheyWereGiven) {
    text->setText("один два");
    const TextStyle style{.family = "Нет такого шрифта",
                          .size = 13.4,
                          .bold = true,
                          .italic = true,
                          .underline = true,
                          .strike = true,
                          .colour = {1, 0, 0},
                          .back = Colour{0, 0, 1}};
    // The range covers один, so the run found from 2 is {0, 4}, and the letter at 5 keeps its
    // plain look.
    text->setStyle({0, 4}, kAllParts, style);
    Range run;
    EXPECT_EQ(text->styleAt(2, &run), style);
    EXPECT_EQ(run, (Range{0, 4}));
    EXPECT_EQ(text->styleAt(5).back, std::nullopt);

    // The given style is empty, so the two named parts are cleared while family, size and the rest
    // stay.
    text->setStyle({0, 4}, TextView::Back | TextView::Strike, {});
    TextStyle plainer = style;
    plainer.back = {};
    plainer.strike = false;
    EXPECT_EQ(text->styleAt(0), plainer) << "only the parts that are named";
}

TEST_F(TextViews, UndoGivesEachRunItsOwnStyleBack) {
    text->setText("один два три");
    text->setStyle({5, 3}, TextView::Bold, {.bold = true});
    // The two ranges overlap in два, which gives three runs: plain up to 5, bold at size 20 up to
    // 8, and just size 20 up to 12.
    text->setStyle({5, 7}, TextView::FontSize, {.size = 20});
    const std::string before = runs();
    EXPECT_EQ(before, "0+5, 5+3 bold 20, 8+4 20");
    // Both changes make one step, so a single undo must bring back all three runs.
    text->asOne([this] {
        text->setStyle({0, 12}, TextView::Bold, {.bold = true});
        text->setStyle({0, 12}, TextView::FontSize, {.size = 30});
    });
    EXPECT_EQ(runs(), "0+12 bold 30");
    text->undo();
    EXPECT_EQ(runs(), before);
    text->redo();
    EXPECT_EQ(runs(), "0+12 bold 30");
}

TEST_F(TextViews, UndoTakesATypedSizeBackAtOnce) {
    text->setText("один два");
    text->setStyle({0, 8}, TextView::FontSize, {.size = 20});
    text->select({5, 3});
    // Four sizes in a row for the same range are one step, as when 20 and then 34 are typed digit
    // by digit. Undo goes back to 20, not to 3.
    for (const double size : {2, 20, 3, 34}) text->setStyle({5, 3}, TextView::FontSize, {.size = size});
    EXPECT_EQ(runs(), "0+5 20, 5+3 34");
    text->undo();
    EXPECT_EQ(runs(), "0+8 20");
    text->redo();
    EXPECT_EQ(runs(), "0+5 20, 5+3 34");
    EXPECT_EQ(text->selection(), (Range{8, 0}));
}

TEST_F(TextViews, EmptyTextKeepsTheChosenStyleAfterUndo) {
    // The text is empty when the size is chosen and again after the undo, so there is no letter to
    // take the size from.
    text->setTyping(TextView::FontSize, {.size = 30});
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.type("ab");
        user.key("Ctrl+Z");
        user.type("c");
    });
    EXPECT_EQ(runs(), "0+1 30");
}

TEST_F(TextViews, TypedTextTakesTheChosenStyleThenThatBeforeIt) {
    text->setText("ab");
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.key("Ctrl+End");
        // The caret is at the end before the style is chosen. The letters c and d, the break and e
        // then make up the four bold units from 2.
        user.onMain([&] { text->setTyping(TextView::Bold, {.bold = true}); });
        EXPECT_TRUE(text->typing().bold);
        user.type("cd\ne");
        EXPECT_EQ(runs(), "0+2, 2+4 bold");
        user.key("Home");
        user.key("Ctrl+Home");
        EXPECT_FALSE(text->typing().bold);
        user.key("Ctrl+A");
        user.type("x");
        EXPECT_EQ(runs(), "0+1") << "as the first letter that it takes the place of";
    });
}

TEST_F(TextViews, DeletedTextLeavesItsStyle) {
    text->setText("один");
    text->setStyle({0, 4}, TextView::Bold | TextView::FontSize, {.size = 20, .bold = true});
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.key("Ctrl+A");
        user.key("Delete");
        // With no letter left, the view has to remember the style itself. Deleting everything at
        // once and letter by letter must both keep it.
        EXPECT_EQ(text->typing().size, 20);
        user.type("два");
        EXPECT_EQ(runs(), "0+3 bold 20");
        for (int i = 0; i < 3; ++i) user.key("Backspace");
        user.type("три");
        EXPECT_EQ(runs(), "0+3 bold 20");
    });
}

TEST_F(TextViews, ALineThatIsMovedDownLeavesItsStyle) {
    text->setText("один");
    text->setStyle({0, 4}, TextView::FontSize, {.size = 20});
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.key("Home");
        // Return before the first letter leaves an empty line above. What is typed there, до,
        // takes the size of the line that moved down: 2 + 1 + 4 units in one run.
        user.key("Return");
        user.key("Up");
        user.type("до");
        EXPECT_EQ(runs(), "0+7 20");
        // One undo takes the typed word back, the other the Return.
        user.key("Ctrl+Z");
        user.key("Ctrl+Z");
        EXPECT_EQ(text->text(), "один");
    });
}

TEST_F(TextViews, EmptyFirstLinesHaveAStyle) {
    text->setText("\nодин");
    text->setStyle({0, 5}, TextView::FontSize, {.size = 20});
    text->select({0, 0});
    EXPECT_EQ(text->typing().size, 20);
    text->undo();
    EXPECT_NE(text->typing().size, 20);
    EXPECT_NE(text->styleAt(2).size, 20) << "in one step";
}

TEST_F(TextViews, ParagraphsKeepTheirShape) {
    text->setText("раз\nдва\nтри");
    const ParaStyle shape{.align = TextBox::Right, .firstIndent = 12, .before = 3, .after = 6};
    // The second paragraph goes from 4 to 8 with its break. The range ends where the third one
    // begins and mustn't reach into it.
    text->setPara({4, 4}, shape);
    Range paragraph;
    EXPECT_EQ(text->paraAt(5, &paragraph), shape);
    EXPECT_EQ(paragraph, (Range{4, 4}));
    EXPECT_EQ(text->paraAt(0), ParaStyle{});
    EXPECT_EQ(text->paraAt(11, &paragraph), ParaStyle{}) << "the one behind it isn't touched";
    EXPECT_EQ(paragraph, (Range{8, 3}));
    text->undo();
    EXPECT_EQ(text->paraAt(5), ParaStyle{});
    text->setText("раз\n");
    text->setPara({0, 4}, shape);
    EXPECT_EQ(text->paraAt(4), shape) << "the empty line at the end belongs to the text";
}

TEST_F(TextViews, ClipboardAndMenu) {
    text->setText("раз\nдва");
    drive([&](Driver& user) {
        user.click({.tag = 1}, 1);
        user.pick("Выделить всё");
        // This click lies on selected text, so that the selection survives the menu and can be
        // cut.
        user.click({.tag = 1, .at = Point{15, 15}}, 1);
        user.pick("Вырезать");
        EXPECT_EQ(clipboardText(), "раз\nдва");
        EXPECT_EQ(text->text(), "");
        user.key("Ctrl+V");
        user.type(" три четыре");
        // The typed text falls into steps: the space, "три " and "четыре".
        user.key("Ctrl+Z");
        EXPECT_EQ(text->text(), "раз\nдва три ") << "word by word";
        user.key("Ctrl+Z");
        EXPECT_EQ(text->text(), "раз\nдва ");

        user.onMain([&] { text->setEditable(false); });
        for (const char* key : {"Ctrl+V", "Ctrl+Z", "x", "Delete"}) user.key(key);
        EXPECT_EQ(text->text(), "раз\nдва ");
    });
}

TEST_F(TextViews, UndoAndRedoBringTheCaretBack) {
    text->isRich = true;
    // The clipboard holds two letters. Pasting over {5, 5} leaves the caret at 5 + 2 = 7; undo
    // puts it at 10, the end of what was chosen, and selects nothing. Cutting {2, 8} leaves it at
    // 2, and undo brings it back to 10.
    const struct {
        Range chosen;
        void (TextView::*change)();
        int undone, redone;  // places of the caret
    } cases[] = {{{0, 0}, &TextView::paste, 0, 2},
                 {{5, 0}, &TextView::paste, 5, 7},
                 {{5, 5}, &TextView::paste, 10, 7},
                 {{2, 8}, &TextView::cut, 10, 2}};
    for (const auto& c : cases) {
        text->setText("один два\nтри");
        text->select({0, 2});
        text->copy();
        text->select(c.chosen);
        (text.get()->*c.change)();
        text->undo();
        EXPECT_EQ(text->selection(), (Range{c.undone, 0}));
        text->redo();
        EXPECT_EQ(text->selection(), (Range{c.redone, 0}));
    }
}

TEST_F(TextViews, MovedWordsKeepTheirStyles) {
    for (const bool isRich : {true, false}) {
        text->isRich = isRich;
        text->setText("один два");
        text->setStyle({0, 4}, TextView::Bold | TextView::FontSize, {.size = 20, .bold = true});
        text->setPara({0, 8}, {.align = TextBox::Centre});
        text->select({0, 4});
        text->cut();
        text->paste();
        EXPECT_EQ(text->paraAt(0).align, TextBox::Centre);
        text->select({0, 4});
        // Now один moves behind the four units of " два", so in a rich text its bold run is 4+4.
        text->cut();
        text->select({4, 0});
        text->paste();
        EXPECT_EQ(text->text(), " дваодин");
        EXPECT_EQ(runs(), isRich ? "0+4, 4+4 bold 20" : "0+8") << "a plain text takes no styles";
    }
    text->isRich = true;
    // This text comes without styles, so even the rich view shows one plain run.
    setClipboardText("три");
    text->select({0, 8});
    text->paste();
    EXPECT_EQ(runs(), "0+3") << "another program's text";
}

TEST_F(TextViews, InsideAScrollViewItScrollsItself) {
    const auto scroll = makeRef<ScrollView>(Rect{0, 0, 200, 100});
    window->content()->insert(scroll);
    scroll->setDocument(text);
    std::string lines;
    for (int i = 0; i < 100; ++i) lines += "строка\n";
    drive([&](Driver&) {});
    text->setText(lines);
    EXPECT_TRUE(scroll->scrollerShown(true));
    scroll->scrollTo({0, 400});
    EXPECT_EQ(scroll->origin().y, 400);
}

TEST_F(TextViews, SelectionsCanBeHiddenOrLookUnused) {
    text->setText("слово");
    text->select({0, 5});
    drive([&](Driver& user) {
        user.onMain([&] {
            const auto look = [&](bool isShown, bool hasKeyboard) {
                text->showSelection(isShown, hasKeyboard);
                // The view's scroll area is the QTextEdit itself, so its picture includes the
                // marked text. The three pictures must differ from one another.
                return static_cast<QTextEdit*>(text->impl().scrollArea)->grab().toImage();
            };
            const QImage shown = look(true, true), unused = look(true, false), hidden = look(false, true);
            EXPECT_NE(shown, unused);
            EXPECT_NE(shown, hidden);
            EXPECT_NE(unused, hidden);
        });
    });
}

TEST_F(TextViews, JoinEmojiAndLeaveSymbolsPlain) {
    text->setText("✔👨‍👩‍👧");
    drive([&](Driver& user) {
        user.onMain([&] {
            const auto* const widget = static_cast<QTextEdit*>(text->impl().scrollArea);
            const QTextLine line = widget->document()->firstBlock().layout()->lineAt(0);
            // The check mark is one unit, so the x of cursor position 1 is its width. What remains
            // of the line is the family of joined emoji; three separate pictures would take about
            // three times the size.
            const double symbol = line.cursorToX(1), size = text->font().spec().size;
            EXPECT_LT(symbol, size) << "emoji are wider";
            EXPECT_LT(line.naturalTextWidth() - symbol, 1.5 * size) << "one picture";
        });
    });
}

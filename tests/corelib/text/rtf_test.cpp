/*
 * Checks that LFormattedText survives being written as RTF and read again, what exactly the writer
 * puts down, and how the reader handles RTF from other programs and damaged input. RandomText
 * makes a text, Read parses RTF and checks the reported success, and Looks turns a text into a
 * list that can be compared. The fixture replaces the font catalog with two families, so that
 * results don't depend on the fonts installed.
 */
#include <algorithm>
#include <random>

#include <gmock/gmock.h>

#include "corelib/text/font_catalog.h"
#include "corelib/text/format.h"
#include "corelib/text/formatted_text.h"
#include "tests/support/scratch.h"

namespace {

class Rtf : public testing::Test {
protected:
    Rtf() {
        LFontFamilyCatalog::SetSource([] {
            return std::vector<LFontFamily>{{"Inter", {"Inter-Regular", "Inter-Bold"}}, {"Лобстер", {"Lobster"}}};
        });
    }
    // The source is global, so it is taken back before tests outside this fixture run.
    ~Rtf() override { LFontFamilyCatalog::SetSource(nullptr); }
};

LFormattedText Read(std::string_view rtf, bool whole = true) {
    LFormattedText text;
    // A false result means that the RTF was damaged, but the text still holds what was read before
    // the damage.
    EXPECT_EQ(text.ReadRtf(rtf), whole) << rtf;
    return text;
}

// Lists every character with its style: equal for texts that look the same, however their commands are arranged.
std::string Looks(const LFormattedText& text) {
    std::string result;
    LTextStyle style;
    for (LTextFormatIterator at(text, 0, text.GetText().size()); at.InRange(); at.Advance()) {
        while (const auto* command = at.Next()) style.Apply(*command);
        const auto font = static_cast<size_t>(style[LTextFormat::Font]);
        const auto color = static_cast<size_t>(style[LTextFormat::Color]);
        // The stored name is used because fonts that the machine lacks may be shown under the same
        // replacement, which would hide a mix-up.
        AppendFormat(result, "%s %s %d %06x %d%d%d\n", at.Character(), text.GetStoredFontName(font),
                     style[LTextFormat::Size], text.GetColor(color).ToColorRef(), style[LTextFormat::Bold],
                     style[LTextFormat::Italic], style[LTextFormat::Underline]);
    }
    return result;
}

LFormattedText RandomText(std::mt19937& random) {
    const auto pick = [&](size_t count) { return static_cast<size_t>(random() % count); };
    // Many of these pieces are awkward in RTF: braces and backslashes need escapes, and a question
    // mark, a digit, a minus or a blank could be taken for part of the control word before it.
    static constexpr const char* pieces[] = {"Привет", "?",  "😀",  "{",  "}",  "\\",   "42",
                                             " ",      "\t", "-7", "ё?", "\n", "日本", "abc"};
    LFormattedText text;
    for (const char* font : {"Inter", "Лобстер", "Нет такого", "Arial"}) {
        if (pick(2)) text.FindOrAddFont(font);
    }
    for (size_t i = pick(3); i > 0; --i) text.SetColor(i, LGuiColor::FromRGB(random() & 0xFFFFFF));
    for (size_t i = pick(30); i > 0; --i) {
        // Values go from 0 to 3, while the tables may be shorter: color 3 is never set, for
        // example. Such commands have to survive as well.
        if (!pick(3)) text.AddCommand(static_cast<LTextFormat>(pick(kTextFormats)), static_cast<int>(pick(4)));
        text.AppendText(pieces[pick(std::size(pieces))]);
    }
    return text;
}

}  // namespace

TEST_F(Rtf, RandomTextsSurvive) {
    const RussianLocale comma;
    std::mt19937 random(1);
    for (int i = 0; i < 2000; ++i) {
        const LFormattedText text = RandomText(random);
        const std::string rtf = text.WriteRtf();
        const LFormattedText back = Read(rtf);
        ASSERT_EQ(Looks(back), Looks(text)) << rtf;
        ASSERT_TRUE(std::all_of(rtf.begin(), rtf.end(), [](char c) { return c > 0; })) << rtf;
        ASSERT_EQ(Looks(Read(back.WriteRtf())), Looks(text)) << "a second time";
    }
}

TEST_F(Rtf, WritesTheStoredForm) {
    constexpr std::string_view header = "{\\rtf1\\ansi\\ansicpg1252\\cocoartf1348\\cocoasubrtf170\\cocoascreenfonts1";
    LFormattedText text;
    text.AppendText("A");
    text.AddCommand(LTextFormat::Bold, 1);
    text.AppendText("Б?");
    text.AddCommand(LTextFormat::Bold, 0);
    EXPECT_EQ(text.WriteRtf(), std::string(header) + " A\\b1\\uc0 \\u1041 ?}") << "nothing for the end of the text";

    text.SetFontName(1, "Inter");
    text.SetColor(0, {255, 0, 1});
    text.SetText("");
    EXPECT_EQ(text.WriteRtf(),
              std::string(header) + "{\\fonttbl{}{\\f1 Inter-Regular;}}{\\colortbl \\red255\\green0\\blue1;}}");
}

TEST_F(Rtf, LineEnds) {
    LFormattedText text;
    // \r\n and \n\r each count as one line end, a lone \r does too, and two equal ones in a row
    // leave an empty line.
    text.SetText("a\r\nb\n\rc\n\nd\r\n\r\ne\rf\n");
    EXPECT_EQ(Read(text.WriteRtf()).GetText(), "a\nb\nc\n\nd\n\ne\nf\n");
}

TEST_F(Rtf, TextsOfOtherPrograms) {
    const struct {
        const char* rtf;
        const char* text;
    } cases[] = {
        {"{\\rtf1 \\u1055?x\\u-10179?\\u-8704?}", "Пx😀"},
        {"{\\rtf1 \\uc2\\u1055\\'cf\\'d0 x{\\uc0\\u-10179 \\u-8704 ?}\\u1055xy!}", "П x😀?П!"},
        {"{\\rtf1 \\u1055\\b ?}", "П?"},
        {"{\\rtf1\\uc0 \\u55357 x}", "\uFFFDx"},
        {"{\\rtf1\\ansi\\ansicpg1251{\\fonttbl{\\f0\\fnil Calibri;}{\\f1\\fcharset0 X;}{\\f2\\fcharset128 Y;}}"
         "\\pard\\f0\\'cf\\'f0{\\f1\\'e9}\\'e8\\f2\\'93\\'fa\\par}",
         "Прéи日\n"},
        {"{\\rtf1\\'e9}", "é"},
        {"{\\rtf1\\ansicpg1251 \xcf\xf0\\'e8}", "При"},
        {"{\\rtf1{\\info{\\author Я}}{\\stylesheet{\\s0 Normal;}}{\\*\\generator X;}a{\\pict 0a0b}b}", "ab"},
        {"\\lquote a\\rquote\\~\\emdash b\\line c\\tab d\\\ne\r\nf", "‘a’\u00A0—b\nc\td\nef"},
        {"{\\rtf1 сырой\\noSuchWord-12 текст", "сыройтекст"},
    };
    for (const auto& c : cases) EXPECT_EQ(Read(c.rtf).GetText(), c.text) << c.rtf;
}

TEST_F(Rtf, StylesEndWithTheirGroup) {
    const LFormattedText text = Read("{\\b bold}\\ul\\ulnone\\fs24 x");
    using enum LTextFormat;
    // The end of the group becomes a command that turns Bold off again at 4. Commands at the same
    // place stay in the order in which they were read, even if one undoes the other.
    EXPECT_THAT(text.GetCommands(),
                testing::ElementsAre(LTextFormatCommand{0, Bold, 1}, LTextFormatCommand{4, Bold, 0},
                                     LTextFormatCommand{4, Underline, 1}, LTextFormatCommand{4, Underline, 0},
                                     LTextFormatCommand{4, Size, 24}));
}

TEST_F(Rtf, FontsThatThisMachineLacksKeepTheirNames) {
    // Face names lead to families: Inter-Bold belongs to Inter and Lobster to Лобстер. Font
    // numbers may have gaps and keep their index. For an unknown or empty name Arial is shown, but
    // the stored name is what gets written again.
    const LFormattedText text = Read(
        "{\\rtf1{\\fonttbl{\\f0 Inter-Bold;}{\\f1 TimesNewRomanPS-BoldMT;}{\\f2 \\u1051 X;}{\\f3 ;}{\\f9 Lobster;}}a}");
    const auto shown = [&](size_t i) { return text.GetFontName(i); };
    EXPECT_EQ(shown(0), "Inter");
    EXPECT_EQ(shown(1), "Times New Roman") << "has a stand-in everywhere";
    EXPECT_EQ(shown(2), "Arial");
    EXPECT_EQ(text.GetStoredFontName(2), "Л") << "the X stands in for it";
    EXPECT_EQ(shown(3), "Arial");
    EXPECT_EQ(shown(9), "Лобстер");
    EXPECT_EQ(Read(text.WriteRtf()), text);
}

TEST_F(Rtf, DamagedTextsKeepTheirStart) {
    // The damage here is a brace too many, an escape cut short or without hex digits, and a
    // control word or a number that is too long. Each ends the reading, with "ab" kept.
    for (const char* rtf :
         {"ab}", "ab\\", "ab\\'e", "ab\\'xx", "ab\\aaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", "ab\\b12345678901234567890"}) {
        EXPECT_EQ(Read(rtf, false).GetText(), "ab") << rtf;
    }
    // Font numbers far out of range don't count as damage, but the table must not grow to fit
    // them: two fonts take two entries.
    const LFormattedText text = Read("{\\fonttbl{\\f-5 A;}{\\f999999999 B;}}\\f-5\\cf99\\fs99999999999 x");
    EXPECT_EQ(text.GetFontCount(), 2u);
    EXPECT_EQ(text.GetColor(99), LGuiColor());
    // Nesting this deep has to be refused without running out of stack, although a single group
    // left open passes as whole in TextsOfOtherPrograms.
    Read(std::string(100000, '{'), false);

    constexpr std::string_view disturbing = "\\{}';-019fuc \xD0";
    std::mt19937 random(2);
    for (int i = 0; i < 20000; ++i) {
        std::string rtf = RandomText(random).WriteRtf();
        for (int changes = 1 + static_cast<int>(random() % 4); changes; --changes) {
            // rtf can't be empty, since the header is written even for an empty text, so the
            // remainder is defined. The replacements are characters with a meaning in RTF and the
            // first half of a UTF-8 letter.
            rtf[random() % rtf.size()] = disturbing[random() % disturbing.size()];
        }
        LFormattedText damaged;
        damaged.ReadRtf(rtf);
        damaged.WriteRtf();
    }
}

/*
 * Checks LFormattedText, a UTF-8 text with formatting commands at byte positions and tables of
 * fonts and colors, together with LTextFormatIterator, which walks over the characters of a range
 * and hands out the commands due at each place.
 */
#include "corelib/text/formatted_text.h"

#include <gtest/gtest.h>

TEST(FormattedText, WalkPassesOverEarlierCommands) {
    LFormattedText text;
    text.AddCommand(LTextFormat::Bold, 1);
    text.AppendText("аx");
    text.AddCommand(LTextFormat::Italic, 1);
    text.AppendText("😀b");
    text.AddCommand(LTextFormat::Underline, 1);
    text.AppendText("c");

    // Positions are bytes: "аx" takes three and "😀b" five, so the range from 3 to 8 is the middle
    // piece. Bold at 0 is passed over, Italic at 3 is handed out once, and Underline at 8 is still
    // given after the last character.
    LTextFormatIterator at(text, 3, 8);
    EXPECT_EQ(at.Character(), "😀");
    ASSERT_NE(at.Next(), nullptr);
    EXPECT_EQ(at.Next(), nullptr);
    at.Advance();
    EXPECT_EQ(at.Character(), "b");
    EXPECT_EQ(at.Next(), nullptr);
    at.Advance();
    EXPECT_FALSE(at.InRange());
    ASSERT_NE(at.Next(), nullptr);

    EXPECT_EQ(LTextFormatIterator(text, 100, 200).Next(), nullptr);
}

TEST(FormattedText, CommandsOutliveTheirText) {
    LFormattedText text;
    text.SetText("long");
    text.AddCommand(LTextFormat::Size, 10);
    // Size keeps its position 4 although the text is now one byte long. Bold is added at 1 and has
    // to be sorted in before it.
    text.SetText("x");
    text.AddCommand(LTextFormat::Bold, 1);
    ASSERT_EQ(text.GetCommands().size(), 2u);
    EXPECT_EQ(text.GetCommands()[0].position, 1u) << "in the order of their places";
    text.RemoveCommandsFrom(4);
    EXPECT_EQ(text.GetCommands().size(), 1u);
}

TEST(FormattedText, Tables) {
    LFormattedText text;
    // Setting entry 3 fills the entries before it with default colors.
    text.SetColor(3, {1, 2, 3});
    EXPECT_EQ(text.GetColorCount(), 4u);
    EXPECT_EQ(text.GetColor(0), LGuiColor());
    text.SetFontName(2, "Inter");
    // The third argument is the name shown in place of a font that is lacking. FindOrAddFont
    // compares the stored names, so "Arial" doesn't match this entry.
    text.SetFontName(0, "Lost", "Arial");
    EXPECT_EQ(text.FindOrAddFont("Inter"), 2);
    EXPECT_EQ(text.FindOrAddFont("Arial"), 3) << "not the one that only looks so";
    EXPECT_EQ(text.GetFontName(4), "");
}

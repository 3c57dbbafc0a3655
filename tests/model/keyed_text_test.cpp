/*
 * Writes keyed values as texts of names and numbers and parses them again. One part pins the exact
 * text, since stored texts depend on its names, order and number format; another sends each type
 * through writing, reading and writing again. The rest feeds the parser with incomplete, repeated
 * and absurd entries and checks what stays of the old value. Some tests run under a locale with
 * decimal commas, which must not show in the text.
 */
#include "model/values/keyed_text.h"

#include <gtest/gtest.h>

#include "tests/support/scratch.h"

namespace {

template <class T>
std::string TextOf(const MVKeyedValue<T>& keyed) {
    std::string text;
    WriteText(keyed, text);
    return text;
}

// A value with two keys whose handles, flags and user data are all set.
template <class T>
MVKeyedValue<T> WithKeys(T constant, T first, T second) {
    MVKeyedValue<T> keyed(std::move(constant));
    // Bit 63 lies outside the signed range, so a reader that goes through int64_t would lose it.
    // The 2 is the flag for automatic keys.
    keyed.userData = uint64_t{1} << 63 | 2;
    keyed.SetKeyAtTime(std::move(first), -250.5);
    keyed.SetKeyAtTime(std::move(second), 1000).flags = 5;
    // Done once both keys exist, because automatic handles are calculated from the neighbour.
    keyed.SetKeyHandleMode(keyed.Keys()[0], MVHandleMode::Automatic);
    return keyed;
}

template <class T>
void ExpectComesBack(const MVKeyedValue<T>& keyed) {
    const std::string text = TextOf(keyed);
    MVKeyedValue<T> read;
    ParseText(text, read);
    EXPECT_EQ(read.constant, keyed.constant);
    EXPECT_EQ(read.userData, keyed.userData);
    ASSERT_EQ(read.Keys().size(), keyed.Keys().size());
    EXPECT_EQ(read.Keys()[0].value, keyed.Keys()[0].value);
    // Comparing the texts covers times, flags and handles. The direct comparisons above are still
    // needed: what the writer leaves out would be missing in both texts.
    EXPECT_EQ(TextOf(read), text);
}

}  // namespace

TEST(KeyedText, AsStored) {
    const RussianLocale comma;
    MVKeyedValue<double> number(0.5);
    auto& key = number.SetKeyAtTime(2, 1000);
    key.flags = 1;
    key.previous.time = -300;
    key.next.time = 300;
    EXPECT_EQ(TextOf(number),
              "value=0.500000&userdata=0&keys=1&position0=1000.000000&value0=2.000000&userdata0=1"
              "&prevcpposition0=-300.000000&prevcpvalue0=0.000000&nextcpposition0=300.000000&nextcpvalue0=0.000000");
    EXPECT_EQ(TextOf(MVKeyedValue<MVPoint>({1, -2})), "value=1.000000%20-2.000000&userdata=0&keys=0");

    std::string text;
    // Colors are stored as whole numbers up to 255, so 0.5 becomes 127.5 and is rounded to 128.
    WriteGradientText({.stops = {{{1, 0.5, 0}, 0.25}}, .type = 1}, text);
    EXPECT_EQ(text,
              "color_b0=0&color_g0=128&color_r0=255&from_x=0.000000&from_y=0.500000&pos0=0.250000&size=1"
              "&to_x=1.000000&to_y=0.500000&type=1");
    // The string still holds the gradient here; that it starts with cn0 afterwards shows that
    // writing replaces the old content.
    WriteVertexArrayText(MVVertices(12), text);
    EXPECT_TRUE(text.starts_with("cn0=0.000000%200.000000&cn1=")) << text;
    EXPECT_LT(text.find("v10="), text.find("v2=")) << "names are sorted as texts";
}

TEST(KeyedText, EveryTypeComesBack) {
    const RussianLocale comma;
    ExpectComesBack(WithKeys<double>(0.5, -1, 12.25));
    ExpectComesBack(WithKeys<int32_t>(5, INT32_MIN, 12));
    ExpectComesBack(WithKeys<MVPoint>({1, 2}, {0.5, 0}, {-3, 1e6}));
    ExpectComesBack(WithKeys<MVColor>({1, 0, 0.5}, {0, 1, 0}, {1, 1, 1}));
    // Eleven vertices give indices with two digits, whose names are not sorted by number.
    ExpectComesBack(WithKeys<MVVertices>({}, MVVertices(11, {{0, 1}, {2, 3}, {4, 5}}), MVVertices(11)));
    // The stops are deliberately out of order, as reading must not sort them, and their colors use
    // just 0 and 1, which survive the rounding to 255ths.
    const MVGradient stripes = {.stops = {{{1, 0, 0}, 0.5}, {{0, 0, 1}, 0, 0.25f}, {{0, 1, 0}, 1}},
                                .toX = 0.5,
                                .type = 1,
                                .sideX = -0.5,
                                .sideY = 2};
    ExpectComesBack(WithKeys<MVGradient>({}, stripes, {}));
}

TEST(KeyedText, GradientsFadeAsBefore) {
    const MVGradient white{.stops = {{{1, 1, 1}, 0}}}, black{.stops = {{{0, 0, 0}, 0}}};
    // Both directions are tried because the offsets of the handles are negative when a color falls
    // and positive when it rises.
    for (const auto& fading : {WithKeys<MVGradient>({}, white, black), WithKeys<MVGradient>({}, black, white)}) {
        MVKeyedValue<MVGradient> read;
        ParseText(TextOf(fading), read);
        EXPECT_EQ(read.GetValueAtTime(100), fading.GetValueAtTime(100));
    }
}

TEST(KeyedText, ForgivesWhatIsMissing) {
    auto number = WithKeys<double>(1, 2, 3);
    const std::string before = TextOf(number);
    ParseText("", number);
    EXPECT_EQ(TextOf(number), before);

    // Names are decoded before they are compared, so %76alue0 is value0, and its 1%2B is read as 1
    // with the rest ignored. value01 doesn't count as value1, and value2 lies beyond the two keys.
    // Key 1 thus has no entries and starts from zero instead of keeping its former time and value.
    ParseText("position0=500&keys=2&value=7&value=8&%76alue0=1%2B&other3=4&=5&value01=9&value2=6", number);
    EXPECT_EQ(number.constant, 8) << "the last one holds";
    ASSERT_EQ(number.Keys().size(), 2u);
    EXPECT_EQ(number.Keys()[0].time, 500);
    EXPECT_EQ(number.Keys()[0].value, 1);
    EXPECT_EQ(number.Keys()[1].time, 0) << "keys aren't sorted";
    EXPECT_EQ(number.GetValueAtTime(2000), 0);

    MVKeyedValue<MVPoint> point;
    ParseText("value=1+2e1&keys=x", point);
    EXPECT_EQ(point.constant, (MVPoint{1, 20}));
    // Neither the 5 nor the former (1, 20) remains: the whole point falls back to its default.
    ParseText("value=nan+5", point);
    EXPECT_EQ(point.constant, MVPoint());

    MVVertices vertices(3);
    ParseVertexArrayText("size=0&v0=1+2", vertices);
    EXPECT_EQ(vertices.size(), 3u);
    MVGradient gradient;
    // Stop 1 has a color but no position and is left out, so three announced stops become two. A
    // red of 511 ends as 1.
    ParseGradientText("size=3&pos0=0.5&color_r0=511&color_r1=1&pos2=1", gradient);
    EXPECT_EQ(gradient.stops, (std::vector<MVGradientStopColor>{{{1, 0, 0}, 0.5}, {{0, 0, 0}, 1}}));
}

TEST(KeyedText, FormattedTexts) {
    MVString title;
    title.AddCommand(LTextFormat::Bold, 1);
    // Contains the characters that separate and escape entries, so they must be encoded to come
    // back.
    title.AppendText("a&b = 50%");
    MVKeyedValue<MVString> keyed(title);
    keyed.SetKeyAtTime(title, 1000);
    std::string rich, plain = TextOf(keyed);
    WriteRichText(keyed, rich);

    MVKeyedValue<MVString> read;
    ParseRichText(rich, read);
    EXPECT_EQ(read.constant.GetCommands().front(), title.GetCommands().front());
    EXPECT_EQ(read.Keys()[0].value.GetText(), title.GetText());
    EXPECT_EQ(TextOf(read), plain) << "before its first key a text is the constant";

    ParseText("value=longer%20than%20before&keys=0", read);
    EXPECT_EQ(read.constant.GetText(), "longer than before");
    // A plain text brings no formatting. Commands that remain from the old text must stand at
    // positions within its nine characters.
    for (const LTextFormatCommand& command : read.constant.GetCommands()) EXPECT_LT(command.position, 9u);
}

TEST(KeyedText, CountsAreNotTrusted) {
    MVKeyedValue<MVGradient> gradient;
    // Each count comes with an entry for its last index, so finding that name must not be reason
    // enough to allocate everything before it. The gradient inside the value repeats this one
    // level deeper, with its separators encoded.
    ParseText("keys=2000000000&position1999999999=1&value=size%3D2000000000%26pos1999999999%3D1", gradient);
    EXPECT_LT(gradient.Keys().size(), 100u);
    MVVertices vertices;
    ParseVertexArrayText("size=2000000000&v999999999=1", vertices);
    EXPECT_LT(vertices.size(), 100u);
}

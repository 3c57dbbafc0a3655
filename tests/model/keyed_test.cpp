/*
 * Exercises values that change over time through keys: first what lies between two keys, straight
 * or bent by handles, for numbers, points, texts, outlines and gradients, then the editing of the
 * keys themselves. Handles are offsets in time and value from their own key, so they depend on the
 * neighbours, and many tests check that an edit recalculates or shortens them. Small builders make
 * a value with keys at 0 and 1000, which the tests then bend, cut or paste.
 */
#include "model/values/keyed.h"

#include <random>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The keys stand at 0 and 1000, so time 500 is halfway and a time divided by 1000 is the share of
// the second value.
template <class T>
MVKeyedValue<T> Between(T first, T second) {
    MVKeyedValue<T> value;
    value.SetKeyAtTime(std::move(first), 0);
    value.SetKeyAtTime(std::move(second), 1000);
    return value;
}

// Takes its value as a copy, so a caller can go on using the straight original beside the bent
// result.
template <class T>
MVKeyedValue<T> WithHandles(MVKeyedValue<T> value) {
    for (const auto& key : value.Keys()) value.SetKeyHandleMode(key, MVHandleMode::Automatic);
    return value;
}

template <class T>
std::vector<double> Times(const MVKeyedValue<T>& value) {
    std::vector<double> result;
    for (const MVKey& key : value.Keys()) result.push_back(key.time);
    return result;
}

MVString Text(const char* characters) {
    MVString result;
    result.SetText(characters);
    return result;
}

// All stops are equal and stand at 0.5, so two such gradients differ only in their red and in the
// number of stops.
MVGradient Stripes(size_t stops, double red) {
    return {.stops = std::vector<MVGradientStopColor>(stops, {{red, 0, 0}, 0.5})};
}

}  // namespace

TEST(Keyed, NumbersOverTime) {
    EXPECT_EQ(MVKeyedValue<double>(7).GetValueAtTime(500), 7) << "without keys the constant holds";
    const auto straight = Between<double>(0, 100);
    auto eased = straight;
    // With these handles the share p of the time becomes 3p² - 2p³ of the way: at 250 that is
    // 0.1875 - 0.03125 = 0.15625, hence 15.625. Times before the first key and after the last get
    // the value of that key.
    for (const auto& key : eased.Keys()) eased.SetEaseHandles(key);
    const struct {
        double time, straight, eased;
    } cases[] = {{-1, 0, 0}, {0, 0, 0}, {250, 25, 15.625}, {500, 50, 50}, {1000, 100, 100}, {2000, 100, 100}};
    for (const auto& c : cases) {
        EXPECT_DOUBLE_EQ(straight.GetValueAtTime(c.time), c.straight) << c.time;
        EXPECT_DOUBLE_EQ(eased.GetValueAtTime(c.time), c.eased) << c.time;
    }
}

TEST(Keyed, CurvesFindTheirTime) {
    // If the value's curve equals the curve of time, the value at each time is the time itself.
    std::mt19937 random(3);
    std::uniform_real_distribution<double> part(0, 1);
    for (int round = 0; round < 2000; ++round) {
        auto value = Between<double>(0, 1000);
        const double next = part(random) * 1000, previous = part(random) * -1000;
        // Time and value get the same offset, which makes both curves identical. The handles may
        // be long enough to overlap, but each stays within the 1000 between the keys.
        value.Keys()[0].next = {next, next};
        value.Keys()[1].previous = {previous, previous};
        const double time = part(random) * 1000;
        ASSERT_NEAR(value.GetValueAtTime(time), time, 1e-9) << next << " " << previous;
    }
}

TEST(Keyed, WholeNumbersAreCut) {
    // Halfway lie 1.5 and -1.5. Both are cut towards zero; rounding down would turn -1.5 into -2.
    const auto up = Between<int32_t>(0, 3), down = Between<int32_t>(0, -3);
    EXPECT_EQ(up.GetValueAtTime(500), 1);
    EXPECT_EQ(down.GetValueAtTime(500), -1);
    // Cutting makes rounding errors visible: a blend of 5 and 5 that came out a hair below 5 would
    // give 4. The distance from INT32_MIN to INT32_MAX is 2^32 - 1, which doesn't fit into
    // int32_t, so the difference has to be taken in a wider type.
    const auto level = WithHandles(Between<int32_t>(5, 5)), wide = WithHandles(Between(INT32_MIN, INT32_MAX));
    for (double time = 0; time < 1000; time += 0.7) {
        ASSERT_EQ(level.GetValueAtTime(time), 5) << time;
        ASSERT_GE(wide.GetValueAtTime(time + 0.7), wide.GetValueAtTime(time)) << "no overflow at " << time;
    }
}

TEST(Keyed, TextsChangeAtTheirKeys) {
    // There is nothing between two texts: the earlier one holds until the time of the next key is
    // reached, and the first one also holds before its own key.
    const auto value = Between(Text("a"), Text("b"));
    for (const auto& [time, expected] : {std::pair{-5.0, "a"}, {999.0, "a"}, {1000.0, "b"}, {2000.0, "b"}}) {
        EXPECT_EQ(value.GetValueAtTime(time).GetText(), expected) << time;
    }
}

TEST(Keyed, TextsLastAsLongWhenTheyRunBackwards) {
    MVKeyedValue<MVString> value = Between(Text("a"), Text("b"));
    value.SetKeyAtTime(Text("c"), 4000);
    // Maps each time t to (t - 5000) * -1. Forwards, "b" lasts from 1000 to 4000. Moving the keys
    // alone would put "b" at 4000 and leave "c" standing from 1000 on, so each text has to start
    // where its span ends when seen forwards: "b" at 1000 and "a" at 4000.
    value.MapKeyTimes(5000, -1);
    for (const auto& [time, text] : {std::pair(500, "c"), {1500, "b"}, {3900, "b"}, {4100, "a"}, {9000, "a"}}) {
        EXPECT_EQ(value.GetValueAtTime(time), Text(text)) << time;
    }
}

TEST(Keyed, OutlinesAndGradients) {
    auto path = Between(MVVertices(4, {{0, 0}, {1, 1}, {2, 2}}), MVVertices(4, {{0, 0}, {3, 3}, {2, 2}}));
    EXPECT_EQ(path.GetValueAtTime(500), MVVertices(4, {{0, 0}, {2, 2}, {2, 2}}));
    path.SetKeyHandleMode(path.Keys()[0], MVHandleMode::Automatic);
    EXPECT_EQ(path.GetValueAtTime(500).size(), 4u) << "a handle on one side only";
    // Now the handle has offsets for two of the four vertices. The result must still have all
    // four, so a missing offset can't shorten the outline.
    path.Keys()[0].next.value.resize(2);
    EXPECT_EQ(path.GetValueAtTime(500).size(), 4u) << "a handle for some vertices";

    MVKeyedValue<MVVertices> hole;  // closes, and moves on
    const auto corner = [](double x, double y) { return MVPathVertex{{x, y}, {x, y}, {x, y}}; };
    hole.SetKeyAtTime({{{0, 1}, {0, 0}, {1, 0}}, corner(4, 0), corner(0, 4)}, 0);
    hole.SetKeyAtTime(MVVertices(3, corner(1, 1)), 1000);
    hole.SetKeyAtTime(MVVertices(3, corner(2, 1)), 2000);
    // The vertices reach (1, 1) from different places, so automatic handles worked out for each
    // vertex alone would differ and pull the closed outline apart again on its way to (2, 1).
    hole.SetKeyHandleMode(hole.Keys()[1], MVHandleMode::Automatic);
    const MVVertices closed = hole.GetValueAtTime(1300);
    // The place itself isn't prescribed. The first point found is used to demand that all three
    // vertices, with their control points, lie on it.
    EXPECT_EQ(closed, MVVertices(3, corner(closed[0].point.x, closed[0].point.y)));
}

TEST(Keyed, GradientsGetAndLoseStops) {
    const MVGradient two{.stops = {{{0, 0, 0}, 0}, {{1, 1, 1}, 1}}},
        three{.stops = {{{1, 1, 1}, 1}, {{0, 0, 0}, 0}, {{1, 0, 0}, 0.25f}}};
    const auto blended = [](const MVKeyedValue<MVGradient>& gradient) { return gradient.GetValueAtTime(500).stops; };
    // At 0.25 the gradient with two stops is grey 0.25. Halfway to red this gives (0.25 + 1) / 2 =
    // 0.625 for red and 0.25 / 2 = 0.125 for the others. The stops come out sorted by position
    // although `three` lists them unsorted, and the direction of the change doesn't matter.
    const std::vector<MVGradientStopColor> half = {{{0, 0, 0}, 0}, {{0.625, 0.125, 0.125}, 0.25f}, {{1, 1, 1}, 1}};
    for (const auto& gradient : {Between(two, three), Between(three, two)}) {
        EXPECT_EQ(blended(gradient), half);
        EXPECT_EQ(blended(WithHandles(gradient)).size(), 3u);
    }
    // Two stops share the position 0.5 to form a hard edge. Both must survive the blend: merged
    // into one, or matched to the same stop, red and blue would mix. At 999 their reds are about
    // 0.9995 and 0.0005.
    const MVGradient edge{.stops = {{{1, 0, 0}, 0}, {{1, 0, 0}, 0.5f}, {{0, 0, 1}, 0.5f}, {{0, 0, 1}, 1}}};
    const auto sharp = Between(two, edge).GetValueAtTime(999).stops;
    ASSERT_EQ(sharp.size(), 4u);
    EXPECT_GT(sharp[1].color.red, 0.99);
    EXPECT_LT(sharp[2].color.red, 0.01);
}

TEST(Keyed, EqualKeysStandStill) {
    const auto smooth = [](auto& value, auto still, auto middle) {
        for (const double time : {0, 1000, 2000}) {
            // The flag alone calculates nothing, so the handles are updated after each key, once
            // it has its place among the others.
            auto& key = value.SetKeyAtTime(time == 1000 ? middle : still, time);
            key.Set(MVKey::Automatic);
            value.UpdateKeyHandles(key);
        }
    };
    MVKeyedValue<MVGradient> gradient;
    smooth(gradient, Stripes(2, 0.5), Stripes(2, 0.5));
    EXPECT_NEAR(gradient.GetValueAtTime(300).stops[0].color.red, 0.5, 1e-9);

    MVKeyedValue<double> deleted, passed;
    smooth(deleted, 7., 9.);
    // The handles of the outer keys were calculated with the 9 between them. Removing it must
    // recalculate them, or the way from 7 to 7 would still bulge.
    deleted.RemoveKey(deleted.Keys()[1]);
    EXPECT_NEAR(deleted.GetValueAtTime(700), 7, 1e-9) << "nothing bends it any more";
    smooth(passed, 7., 9.);
    // The order becomes 7, 7, 9 at 0, 2000 and 3000, so the first key now has an equal neighbour
    // and its handle must lie flat.
    passed.RetimeKey(passed.Keys()[1], 3000);
    EXPECT_EQ(passed.Keys()[0].next.value, 0) << "the next key is its equal now";

    MVKeyedValue<MVPoint> figure;  // comes, stands and goes
    // The size is read before the key goes in, which gives the times 0, 10, 20 and 30.
    for (const double x : {-60, 10, 10, 80}) figure.InsertKey({x, 0}, 10 * figure.Keys().size());
    for (const auto& key : figure.Keys()) figure.SetKeyHandleMode(key, MVHandleMode::Automatic);
    // The new key lies between two equal ones at 10, but its interpolated x may miss 10 in the
    // last digits. An exact comparison would take it for a movement and bend the flat stretch.
    figure.UpdateKeyHandles(figure.AddKeyAtTime(13.3));  // its value differs by rounding
    for (const double time : {12, 15, 18}) EXPECT_NEAR(figure.GetValueAtTime(time).x, 10, 1e-9) << time;

    MVKeyedValue<double> resting;  // a key that is added there must be equal to both
    for (const double time : {0, 5000}) resting.SetKeyAtTime(-0.6, time);
    // Compared exactly: weighting -0.6 with two shares that add up to 1 can already differ from
    // -0.6 in the last bit.
    for (double time = 0; time < 5000; time += 7) ASSERT_EQ(resting.GetValueAtTime(time), -0.6) << time;
}

// Keys are added at random places of curves. `getNumber` tells one number of a value.
template <class T>
void ExpectSameCurve(const MVKeyedValue<T>& value, auto getNumber) {
    std::mt19937 random(7);
    MVKeyedValue<T> cut = value;
    // Behind the last key, where the value stands still, so the part beyond 1000 is covered as
    // well.
    cut.AddKeyOnCurve(1100);
    for (int i = 0; i < 9; ++i) cut.AddKeyOnCurve(static_cast<double>(random() % 1000));
    // Updating must not bend the curve either, so a key set on the curve may not leave behind
    // automatic handles that would be calculated anew. The loop runs over a copy of the keys
    // because the calls can change the originals.
    for (const MVKey& key : std::vector(cut.Keys().begin(), cut.Keys().end())) cut.UpdateKeyHandles(key);
    for (double time = 0; time <= 1200; time += 7)
        EXPECT_NEAR(getNumber(cut.GetValueAtTime(time)), getNumber(value.GetValueAtTime(time)), 1e-9) << time;
}

TEST(Keyed, AddedKeysKeepTheCurve) {
    auto bent = WithHandles(Between<MVPoint>({0, 0}, {10, 0}));
    // Set by hand after the automatic handles, and strongly bent in y although both keys have y =
    // 0. The number x + 10y shows an error in either coordinate.
    bent.Keys()[0].next = {700, {1, 9}};
    ExpectSameCurve(bent, [](MVPoint point) { return point.x + 10 * point.y; });
    ExpectSameCurve(Between<double>(1, 2), [](double number) { return number; });

    auto outline = Between(MVVertices(3, MakeCorner({0, 0})), MVVertices(3, MakeCorner({4, 1})));
    outline.SetKeyHandleMode(outline.Keys()[0], MVHandleMode::Automatic);
    // Vertex 2 loses its offset while vertex 0 keeps one. The number below adds a part of each, so
    // both cases are compared.
    outline.Keys()[0].next.value.resize(2);
    ExpectSameCurve(outline, [](const MVVertices& all) { return all[0].point.x + all[2].after.y; });
    auto colors = Between(Stripes(2, 0), Stripes(3, 1));
    colors.SetEaseHandles(colors.Keys()[1]);
    ExpectSameCurve(colors, [](const MVGradient& gradient) { return gradient.stops[1].color.red; });
}

TEST(Keyed, KeysStayInOrder) {
    MVKeyedValue<double> value;
    for (const double time : {300, 100, 200}) value.SetKeyAtTime(time, time);
    const MVKeyId moved = value.Keys()[0].id;
    // The key from 100 meets another one at 200. Moving keeps both, unlike setting a value at a
    // time that is taken.
    EXPECT_TRUE(value.RetimeKey(value.Keys()[0], 200));
    EXPECT_THAT(Times(value), ElementsAre(200, 200, 300));
    EXPECT_EQ(value.FindKey(moved), &value.Keys()[1]) << "behind the key that was there";
    EXPECT_TRUE(value.RetimeKey(value.Keys()[2], 50));
    EXPECT_THAT(Times(value), ElementsAre(50, 200, 200));

    value.Keys()[0].next.time = 7;
    // 2^-60 is far below the precision of a double near 50, so the sum is 50 and the key there
    // takes the new value.
    value.SetKeyAtTime(8, 50 + 0x1p-60);
    EXPECT_EQ(value.Keys().size(), 3u);
    EXPECT_EQ(value.Keys()[0].value, 8);
    EXPECT_EQ(value.Keys()[0].next.time, 7) << "a new value keeps the handles";

    // (50 - 500) * -2 = 900 and (200 - 500) * -2 = 600. The negative factor turns the order round,
    // so the keys have to be reversed, too.
    value.MapKeyTimes(500, -2);
    EXPECT_THAT(Times(value), ElementsAre(600, 600, 900));

    // A key that belongs to no value: each call has to look it up and report false instead of
    // changing anything.
    const MVAnimationKey<double> stranger;
    EXPECT_FALSE(value.RemoveKey(stranger) || value.RetimeKey(stranger, 1) || value.UpdateKeyHandles(stranger));
    while (value.HasKeys()) value.RemoveKey(value.Keys()[0]);
    // Removing from the front leaves the key at 900 for last. It is the one that stood at 50 and
    // was given 8.
    EXPECT_EQ(value.constant, 8) << "the last one leaves its value";
}

TEST(Keyed, AutomaticHandles) {
    MVKeyedValue<MVPoint> value;
    value.SetKeyAtTime({0, 0}, 0);
    value.SetKeyAtTime({12, 0}, 400);
    // Inserted between two existing keys and added last, so no later insertion can move it while
    // the reference is in use.
    auto& middle = value.SetKeyAtTime({5, 0}, 100);
    EXPECT_TRUE(value.SetKeyHandleMode(middle, MVHandleMode::Automatic));
    EXPECT_EQ(value.userData, 2u) << "keys to come are automatic, too";
    // In time a handle reaches a sixth of the way to its neighbour: 100 / 6 back and 300 / 6 = 50
    // forward. In value both sides get a twelfth of the distance between the neighbours, 12 / 12 =
    // 1.
    EXPECT_DOUBLE_EQ(middle.previous.time, -100.0 / 6);
    EXPECT_EQ(middle.previous.value, (MVPoint{-1, 0}));
    EXPECT_EQ(middle.next.time, 50);
    EXPECT_EQ(middle.next.value, (MVPoint{1, 0}));

    auto& first = value.Keys()[0];
    EXPECT_EQ(first.next.time, 0) << "not automatic";
    value.SetKeyHandleMode(first, MVHandleMode::Automatic);
    EXPECT_EQ(first.previous.time, 0);
    // The first key has a neighbour on one side only, so its value offset is a sixth of the 5 up
    // to that one, and its other handle stays at 0.
    EXPECT_DOUBLE_EQ(first.next.value.x, 5.0 / 6);

    value.SetKeyHandleMode(middle, MVHandleMode::Linear);
    EXPECT_EQ(middle.next.time, 0);
    EXPECT_EQ(value.userData, 0u);
}

TEST(Keyed, HandlesEndAtTheNeighbours) {
    MVKeyedValue<double> value;
    for (const double time : {0, 100, 400}) value.SetKeyAtTime(0, time);
    const auto keys = value.Keys();
    keys[0].next.time = 150;
    keys[1].previous.time = -250;
    keys[1].next.time = 350;
    keys[2].previous.time = -300.5;
    // Clamping a key also shortens the handles that its neighbours point at it: the gaps are 100
    // and 300, so 150 becomes 100 and -300.5 becomes -300.
    value.ClampKeyHandles(keys[1]);
    EXPECT_EQ(keys[0].next.time, 100);
    EXPECT_EQ(keys[1].previous.time, -100);
    EXPECT_EQ(keys[1].next.time, 300);
    EXPECT_EQ(keys[2].previous.time, -300);
    // Handles on the wrong side of their key are set back to the key itself.
    keys[1].previous.time = 5;
    keys[1].next.time = -5;
    value.ClampKeyHandles(keys[1]);
    EXPECT_EQ(keys[1].previous.time, 0);
    EXPECT_EQ(keys[1].next.time, 0);
}

TEST(Keyed, Paste) {
    auto source = Between<double>(1, 2);
    source.Keys()[1].Set(MVKey::Selected);
    source.Keys()[1].previous.time = -10;
    MVKeyedValue<double> target;
    // The second argument is added to the times of the source: 1000 + 500.
    target.PasteKeys(source, 500);
    EXPECT_THAT(Times(target), ElementsAre(1500)) << "only what is selected";
    EXPECT_EQ(target.Keys()[0].previous.time, -10);
    EXPECT_TRUE(target.Keys()[0].Has(MVKey::Selected)) << "so that Delete takes it, not the copied one";

    target.PasteKeys(MVKeyedValue<double>(9), 0);
    EXPECT_EQ(target.GetValueAtTime(0), 9) << "a constant becomes a key among keys";
    // Source and target are the same object, so the keys to paste must be picked before the first
    // one is inserted. The selected key at 1000 comes again at 1001, and its handle of -10 is cut
    // to the gap of 1.
    source.PasteKeys(source, 1);
    EXPECT_THAT(Times(source), ElementsAre(0, 1000, 1001));
    EXPECT_EQ(source.Keys()[2].previous.time, -1) << "the handle ends at the neighbour";
}

TEST(Keyed, NewKeysGetTheHandlesThatThePropertyWants) {
    MVKeyedValue<double> smooth;
    smooth.userData = MVKey::Automatic;
    // Each number serves as value and as time, which puts the keys on a straight line at 0, 12 and
    // 24.
    for (const double value : {0.0, 12.0, 24.0}) smooth.UpdateKeyHandles(smooth.InsertKey(value, value));
    EXPECT_TRUE(smooth.AddKeyAtTime(6).Has(MVKey::Automatic));
    MVKeyedValue<double> eased;
    eased.InsertKey(0, 0);
    eased.InsertKey(9, 9).Set(MVKey::Selected);
    eased.SetEaseHandles(eased.Keys()[1]);
    // The selected key arrives at 39. Its ease handle, a third of the 9 in its source, fits into
    // the gap of 15 behind 24 and is kept as it is, although new keys of this property are
    // automatic.
    smooth.PasteKeys(eased, 30);
    EXPECT_EQ(smooth.Keys().back().previous.time, -3);
    EXPECT_FALSE(smooth.Keys().back().Has(MVKey::Automatic)) << "it stays eased";
}

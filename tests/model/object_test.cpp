/*
 * Checks how objects keep their place and look while something about them changes: copying,
 * erasing, masking, linking to a parent, centring the anchor and changing the speed. Most tests
 * measure a position, matrix or curve first, make the change, and measure again at the same
 * moments. Times are in milliseconds; an object's keys count in its own local time, so a time of
 * the composition goes through GetLocalTime before a position is looked up. The last test covers
 * the bounds of shapes, with their stroke.
 */
#include "model/object.h"

#include <cmath>
#include <functional>

#include <gmock/gmock.h>

#include "corelib/settings/variants.h"
#include "model/composition.h"
#include "model/shape_object.h"
#include "model/time_math.h"

using testing::ElementsAre;

namespace {

// A clip of ten seconds.
class Clip : public MVObject {
public:
    Clip() : MVObject(MVNodeType::VideoObject, "clip") {}
    // The tests here never copy a clip, so there is nothing to return.
    std::unique_ptr<MVModelNode> Clone(MVCopy) const override { return nullptr; }
    MVRectangle GetBoundsAtTime(double) const override { return {-0.5, -0.5, 0.5, 0.5}; }
    int64_t GetSourceDuration() const override { return 10'000; }
};

// Two opposite corners describe the quad only while it isn't turned, which holds wherever this is
// used.
MVRectangle Box(const MVQuad& quad) {
    return {quad.corners[0].x, quad.corners[0].y, quad.corners[2].x, quad.corners[2].y};
}

}  // namespace

TEST(Object, Copies) {
    MVObjectNull object("a", {1, 2});
    EXPECT_EQ(object.GetTransform().GetAnchor().constant, (MVPoint{1.05, 2.05}));
    object.selected = true;
    object.AddEraserPoint({0, 0}, 5);
    object.GetVolume().SetKeyAtTime(0, 0).Set(MVKey::Selected);
    // A plain copy is a new object: it gets its own serial number and loses the selection of
    // itself and its keys, but keeps the erased discs. An exact copy keeps all of these.
    const auto copy = CloneNode(object), exact = CloneNode(object, MVCopy::Exact);
    EXPECT_TRUE(!copy->GetVolume().HasSelectedKeys() && exact->GetVolume().HasSelectedKeys());
    EXPECT_NE(copy->Serial(), object.Serial());
    EXPECT_TRUE(!copy->selected && copy->erasedDiscs.size() == 1);
    EXPECT_TRUE(exact->Serial() == object.Serial() && exact->selected && exact->erasedDiscs.size() == 1);
}

TEST(Object, ErasedAreas) {
    MVObjectNull object("a");
    for (const double x : {0.0, 0.02, 0.0201}) object.AddEraserPoint({x, 0}, 5);
    EXPECT_EQ(object.erasedDiscs.at(0).radius, 0.01);
    // Size 5 gives discs of radius 0.01, and restoring takes away those whose centre is up to two
    // radii away: 0 and 0.02 go, 0.0201 stays.
    object.RestoreEraserPoints({0, 0});
    ASSERT_EQ(object.erasedDiscs.size(), 1u);
    EXPECT_EQ(object.erasedDiscs[0].centre.x, 0.0201);
}

TEST(Object, SeenThroughItsMasks) {
    Clip clip;
    clip.GetTransform().GetScale().constant = {2, 2};
    EXPECT_EQ(Box(clip.GetQuadAtTime(0)), (MVRectangle{-1, -1, 1, 1}));
    clip.GetMasks().AppendChild(MVMask::CreateRectangular({0.1, 0.1, 0.2, 9}, ""));
    clip.GetMasks().AppendChild(std::make_unique<MVMask>());  // an empty mask doesn't count
    // The mask is cut off at the clip's bounds before the scale applies: 0.1 to 0.2 across and 0.1
    // to 0.5 down, then everything doubled.
    EXPECT_EQ(Box(clip.GetQuadAtTime(0)), (MVRectangle{0.2, 0.2, 0.4, 1}));
    for (MVMask& mask : clip.GetMasks().Masks()) mask.enabled = false;
    EXPECT_EQ(Box(clip.GetQuadAtTime(0)), (MVRectangle{-1, -1, 1, 1}));
}

TEST(Object, FollowsAParentThatBeginsAtAnotherTime) {
    MVObjectNull body(""), arm(""), hand("", {1, 0});
    body.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 1000);
    body.GetTransform().GetPosition().SetKeyAtTime({3, 0}, 4000);
    arm.origin = -700;
    arm.GetTransform().LinkParent(&body.GetTransform());
    hand.origin = 2000;
    const auto getWay = [&](int64_t time) {
        return (hand.LocalToWorld({}, hand.GetLocalTime(time)) - body.LocalToWorld({}, body.GetLocalTime(time))).x;
    };
    // Until it is linked, the hand stands still while the body moves on by 1 each second. Linking
    // must keep the distance they have at 3000.
    const double way = getWay(3000);
    hand.GetTransform().SetParent(&arm.GetTransform(), hand.GetLocalTime(3000));
    // The same distance at other times means that the hand now follows the body through the arm,
    // although all three begin at different times.
    for (const int64_t time : {2000, 3000, 3900}) EXPECT_NEAR(getWay(time), way, 1e-9) << time;
}

TEST(Object, GetsAParentWhileItIsNotThere) {
    MVObjectNull camera(""), cloud("", {1, 0});
    camera.GetTransform().GetScale().SetKeyAtTime({2.5, 2.5}, 1000);
    camera.GetTransform().GetScale().SetKeyAtTime({1, 1}, 2000);
    cloud.origin = 3000;
    // The cloud begins at 3000, when the camera's scale is back at 1. At 500, the time of linking,
    // it is still 2.5, so matching the cloud there would put it in another place once it appears.
    const double place = cloud.LocalToWorld({}, 0).x;
    cloud.GetTransform().SetParent(&camera.GetTransform(), cloud.GetLocalTime(500));
    EXPECT_NEAR(cloud.LocalToWorld({}, 0).x, place, 1e-9);

    cloud.GetTransform().SetParent(nullptr, 0);
    MVObjectNull bird("", {1, 0});  // is there now
    bird.GetTransform().SetParent(&cloud.GetTransform(), 500);
    // Now the cloud has a child that can be seen at 500. What counts this time is that the bird
    // doesn't jump at that moment.
    const double seen = bird.LocalToWorld({}, 500).x;
    cloud.GetTransform().SetParent(&camera.GetTransform(), cloud.GetLocalTime(500));
    EXPECT_NEAR(bird.LocalToWorld({}, 500).x, seen, 1e-9);
}

TEST(Object, StaysInPlaceWhileItsAnchorMoves) {
    // Moving the anchor must be made up for by the position, by the same shift turned and scaled
    // as the object is at each moment. While rotation and scale stay constant, so does this shift,
    // and no new keys are needed; otherwise it follows a curve that has to be approximated.
    // mostKeys limits how many position keys that may take, and 0 means that the position isn't
    // animated at all.
    const struct {
        const char* what;
        std::function<void(MVTransform&)> animate;
        size_t mostKeys;
    } cases[] = {
        {"is turned", [](MVTransform& t) { t.GetRotation().SetKeyAtTime(90, 700); }, 0},
        {"moves",
         [](MVTransform& t) {
             t.GetPosition().UpdateKeyHandles(t.GetPosition().SetKeyAtTime({1, 1}, 900));
         },
         2},
        {"turns once and grows from nothing",
         [](MVTransform& t) {
             t.GetRotation().SetKeyAtTime(0, 0);
             t.GetRotation().SetKeyAtTime(360, 2000);
             // At scale 0 the shift vanishes, so the correction starts from nothing and winds
             // outwards while the object turns.
             t.GetScale().SetKeyAtTime({0, 0}, 0);
             t.GetScale().SetKeyAtTime({1, 1}, 2000);
         },
         12},
        {"turns from one frame to the next",
         [](MVTransform& t) { t.GetRotation().SetKeyAtTime(0, 800), t.GetRotation().SetKeyAtTime(90, 833); }, 3},
        {"turns for a single frame of an hour",
         [](MVTransform& t) {
             // Keys a frame apart hold the rotation at 0 except at 1033, with an hour of rest
             // after that. The limit of five keys rules out spreading them evenly over the whole
             // time.
             for (const double time : {0, 1000, 1066, 3'600'000}) t.GetRotation().SetKeyAtTime(0, time);
             t.GetRotation().SetKeyAtTime(90, 1033);
         },
         5},
        {"turns eight times",
         [](MVTransform& t) { t.GetRotation().SetKeyAtTime(0, 0), t.GetRotation().SetKeyAtTime(2880, 8000); }, 70},
        {"turns slowly at first while it moves on",
         [](MVTransform& t) {
             t.GetPosition().UpdateKeyHandles(t.GetPosition().SetKeyAtTime({1, 1}, 5000));
             t.GetRotation().SetKeyAtTime(0, 1000);
             t.GetRotation().SetKeyAtTime(-180, 2000);
             for (MVKey& key : t.GetRotation().KeyList()) t.GetRotation().SetEaseHandles(key);
         },
         12},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        MVSourceComposition composition;
        Clip& clip = composition.AppendChild(std::make_unique<Clip>());
        clip.origin = 200;
        // Only a part away from the clip's middle stays visible, so centring really has to move
        // the anchor.
        clip.GetMasks().AppendChild(MVMask::CreateRectangular({0.1, 0.1, 0.2, 9}, ""));
        MVTransform& transform = clip.GetTransform();
        if (c.mostKeys) transform.GetPosition().SetKeyAtTime({0, 0}, 0);
        c.animate(transform);
        const double rate = composition.format.frameRate;
        const auto getMatrix = [&](int frame) {
            return transform.GetWorldMatrix(clip.GetLocalTime(TimeOfFrame(frame, rate)));
        };
        std::vector<MVMatrix> before;
        for (int frame = 0; frame < 300; ++frame) before.push_back(getMatrix(frame));

        clip.CentreAnchor(700);
        EXPECT_TRUE(clip.IsAnchorCentred(700));
        double worst = 0;
        for (int frame = 0; frame < 300; ++frame) {
            const MVMatrix &was = before[static_cast<size_t>(frame)], now = getMatrix(frame);
            // Anchor and position show up only in the matrix's translation; rotation and scale
            // make up the rest.
            worst = std::max(worst, std::hypot(now.tx - was.tx, now.ty - was.ty));
        }
        EXPECT_LT(worst, 2e-4);  // a fifth of a pixel
        EXPECT_LE(transform.GetPosition().Keys().size(), c.mostKeys);
        // Counted in the composition's time, each position key has to lie exactly on a frame, also
        // those set by the correction.
        for (const int64_t key : transform.GetPosition().CollectKeyMilliseconds(clip.origin)) {
            EXPECT_EQ(key, TimeOnFrame(static_cast<double>(key), rate));
        }
    }
}

TEST(Object, SpeedMovesKeysAndTimes) {
    const struct {
        double speed;
        int64_t inPoint, duration;
        std::vector<double> keys;
    } cases[] = {
        {2, 500, 1500, {500, 2000}},     // shows the same as the original from 1000 to 4000
        {-1, 6000, 3000, {6000, 9000}},  // the same, counted from the end, since the clip runs backwards
        {-2, 3000, 1500, {3000, 4500}},
        {8000, 0, 1, {0.125, 0.5}},
    };
    for (const auto& c : cases) {
        Clip clip;
        clip.inPoint = 1000;
        clip.duration = 3000;
        clip.GetVolume().SetKeyAtTime(1, 1000);
        clip.GetVolume().SetKeyAtTime(2, 4000);
        clip.ChangeSpeed(c.speed);
        EXPECT_EQ(clip.inPoint, c.inPoint) << c.speed;
        EXPECT_EQ(clip.duration, c.duration) << c.speed;
        EXPECT_EQ(clip.GetVolume().CopyKeyTimes(), c.keys) << c.speed;
        // Running backwards turns the order of the keys round, so the one with value 2 comes
        // first.
        EXPECT_EQ(clip.GetVolume().Keys()[0].value, c.speed > 0 ? 1 : 2);
    }
}

TEST(Object, SpeedKeepsKeysInTheVisiblePartOfATrimmedObject) {
    // The key lies 500 after the in point and 1500 before the end of the visible part. Forwards at
    // double speed that gives 500 / 2 = 250; backwards the 1500 counts, and at half speed it
    // becomes 3000.
    for (const auto& [speed, time] : {std::pair(2.0, 250), {-1.0, 1500}, {-0.5, 3000}}) {
        MVObjectNull object("a");
        object.inPoint = 1000;
        object.duration = 2000;
        object.GetVolume().SetKeyAtTime(1, 1500);
        object.ChangeSpeed(speed);
        EXPECT_EQ(object.GetVolume().Keys()[0].time - static_cast<double>(object.inPoint), time) << speed;
    }
}

TEST(Object, SpeedKeepsTheCurvesOfKeys) {
    for (const double speed : {4.0, -1.0, -0.5}) {
        Clip before, after;
        for (Clip* clip : {&before, &after}) {
            clip->duration = 10'000;
            // Handles are offsets in time and value from their key. A change of speed has to scale
            // their times too, and going backwards it has to swap the two sides, or the curve
            // between the keys would bend differently.
            clip->GetVolume().SetKeyAtTime(0, 0).next = {3000, 0};
            clip->GetVolume().SetKeyAtTime(8, 4000).previous = {-500, 3};
        }
        after.ChangeSpeed(speed);
        for (const double time : {0.0, 900.0, 2000.0, 3500.0, 4000.0}) {
            // Where the same moment of the clip lies afterwards. For example, 900 at speed -0.5
            // becomes (10000 - 900) / 0.5 = 18200.
            const double now = (speed < 0 ? 10'000 - time : time) / std::abs(speed);
            EXPECT_NEAR(after.GetVolume().GetValueAtTime(now), before.GetVolume().GetValueAtTime(time), 1e-6) << speed;
        }
    }
}

TEST(Shape, BoundsAndColors) {
    const char *on = "MORVANEObjectfillcolon", *off = "MORVANEObjectfillcoloff";
    // The starting fill colour depends on this switch, so it is set before each shape is made.
    SetSplitVariant(on, off, true);
    EXPECT_EQ(MVObjectShape().GetFillColor().constant, MVColor());
    SetSplitVariant(on, off, false);
    MVObjectShape shape("o");
    EXPECT_EQ(shape.GetFillColor().constant, (MVColor{0, 128 / 255.0, 0}));

    EXPECT_TRUE(shape.HasEmptyPath());
    EXPECT_EQ(shape.GetBoundsAtTime(0), MVRectangle());
    shape.GetVertexPath().SetEllipse({1, 0.5}, 1, 0.5);
    shape.GetStrokeWidth().constant = 0.1;
    // The ellipse reaches to 1 + 1 = 2, and half of the stroke width, 0.05, lies outside it.
    EXPECT_NEAR(shape.GetBoundsAtTime(0).right, 2.05, 1e-9);
    shape.GetStrokeWidth().SetKeyAtTime(0, 0);
    shape.GetStrokeWidth().SetKeyAtTime(1, 100);
    // The extent covers all times, so the widest stroke counts: half of 1 goes beyond the ellipse,
    // which spans 0 to 2 across and 0 to 1 down.
    EXPECT_NEAR(shape.GetExtent().left, -0.5, 1e-9);
    EXPECT_NEAR(shape.GetExtent().bottom, 1.5, 1e-9);
    // The handle pulls the width far above 1 between the keys, so looking at the keys alone would
    // give too small an extent.
    shape.GetStrokeWidth().Keys()[0].next = {50, 10};
    EXPECT_GT(shape.GetExtent().bottom, 2) << "wider between the keys than at them";

    EXPECT_TRUE(shape.IsAnimated());
    shape.GetStrokeWidth().RemoveKeys();
    shape.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    EXPECT_FALSE(shape.IsAnimated()) << "opacity doesn't count";
}

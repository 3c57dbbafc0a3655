/*
 * Attaches a moving parent to an object that begins later and detaches it again. Neither step may
 * make the object jump at the current time; in between it follows the parent.
 */
#include "editor/attach_object.h"

#include "tests/editor/editor_test.h"

class AttachObjectTest : public EditorSessionTest {};

TEST_F(AttachObjectTest, FollowsAParentThatBeganEarlier) {
    MVObject &body = Object(0), &hat = Object(1);
    body.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 0);
    body.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 8000);
    hat.origin = 2000;
    hat.GetTransform().GetRotation().SetKeyAtTime(30, 500);
    Composition().currentTime = 4000;
    const auto getPlace = [](const MVObject& object, int64_t time) {
        return object.LocalToWorld({}, object.GetLocalTime(time)).x;
    };
    const double place = getPlace(hat, 4000), way = place - getPlace(body, 4000);
    AttachObject(Composition(), hat, &body.GetTransform());
    EXPECT_DOUBLE_EQ(getPlace(hat, 4000), place);
    EXPECT_DOUBLE_EQ(getPlace(hat, 7000) - getPlace(body, 7000), way);
    EXPECT_EQ(hat.GetStart(), 2000);
    // The key was 500 ms after the hat's start at 2000. Times now count from the parent's, so it
    // becomes 2500.
    EXPECT_EQ(hat.GetTransform().GetRotation().Keys()[0].time, 2500);

    AttachObject(Composition(), hat, nullptr);
    // Detached at 4000, it stays where it was then.
    EXPECT_DOUBLE_EQ(getPlace(hat, 7000), place);
}

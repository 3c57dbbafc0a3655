/*
 * Checks that an object stays where it is seen at the current time when it gets or loses a parent,
 * and that it follows the parent afterwards. GetPlace turns a time of the composition into the
 * object's local time and returns its origin in the world. The tests compare the distance between
 * child and parent at several times, while Puppet supplies a parent that moves.
 */
#include "model/attach_object.h"

#include <gtest/gtest.h>

#include "model/source_object.h"

namespace {

MVPoint GetPlace(const MVObject& object, int64_t time) { return object.LocalToWorld({}, object.GetLocalTime(time)); }

struct Puppet {
    // The body moves from x = 0 to x = 1 within 8 s, and the current time lies in the middle of
    // that, so a wrong time shows up as a wrong place.
    Puppet() {
        body.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 0);
        body.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 8000);
        scene.currentTime = 4000;
    }

    MVSourceComposition scene{"Сцена", {16, 9}, 10'000};
    MVObject &body = scene.AppendChild(std::make_unique<MVObjectNull>("тело")),
             &hat = scene.AppendChild(std::make_unique<MVObjectNull>("шляпа"));
};

}  // namespace

TEST(AttachObject, FollowsAParentThatBeganEarlier) {
    Puppet puppet;
    auto& [scene, body, hat] = puppet;
    hat.origin = 2000;
    hat.GetTransform().GetRotation().SetKeyAtTime(30, 500);
    const double place = GetPlace(hat, 4000).x, way = place - GetPlace(body, 4000).x;
    AttachObject(scene, hat, &body.GetTransform());
    EXPECT_NEAR(GetPlace(hat, 4000).x, place, 1e-9);
    EXPECT_NEAR(GetPlace(hat, 7000).x - GetPlace(body, 7000).x, way, 1e-9);
    EXPECT_EQ(hat.GetStart(), 2000);
    // The key was 500 ms after the hat's origin at 2000. Now it is counted from 0, where the body
    // begins, and so it still happens at 2500.
    EXPECT_EQ(hat.GetTransform().GetRotation().Keys()[0].time, 2500);

    AttachObject(scene, hat, nullptr);
    // Without a parent the hat rests where it was at the current time, 4000, even when the body
    // has moved on.
    EXPECT_NEAR(GetPlace(hat, 7000).x, place, 1e-9);
}

// A film on a moving frame, with a caption of its own.
TEST(AttachObject, ClipsAndTheirChildrenStayOnTheirParents) {
    Puppet puppet;
    auto& [scene, frame, caption] = puppet;
    MVVideoSource source("/film.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 6000);
    MVObject& film = scene.AppendChild(source.CreateObject());
    film.origin = 1500;
    AttachObject(scene, film, &frame.GetTransform());
    AttachObject(scene, caption, &film.GetTransform());
    EXPECT_EQ(film.origin, 1500);
    const double filmWay = GetPlace(film, 4000).x - GetPlace(frame, 4000).x;
    const double captionWay = GetPlace(caption, 4000).x - GetPlace(film, 4000).x;
    // MVAttachments has to be made before the origin changes, since Restore brings back the
    // relations that held then.
    const auto moveAndRestore = [&](MVObject& moved) {
        const MVAttachments attachments(scene);
        moved.origin += 700;
        attachments.Restore(scene);
    };
    // The changes add up, as the scene isn't reset between them. The first does nothing and so
    // checks the state just after attaching.
    const std::function<void()> changes[] = {
        [] {},
        [&] { moveAndRestore(film); },
        [&] { moveAndRestore(frame); },
        [&] { moveAndRestore(caption); },
        [&] { scene.ScaleSpeed(-1.3); },
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        changes[i]();
        for (const int64_t time : {1000, 3000, 5000}) {
            EXPECT_NEAR(GetPlace(film, time).x - GetPlace(frame, time).x, filmWay, 1e-9) << i;
            EXPECT_NEAR(GetPlace(caption, time).x - GetPlace(film, time).x, captionWay, 1e-9) << i;
        }
    }
}

/*
 * Replaces the image of an object by a film and checks that its place in the stack, its links,
 * keys and other settings survive.
 */
#include <gtest/gtest.h>

#include "model/source_object.h"
#include "panels/media/add_media.h"

TEST(ReplaceSource, KeepsWhatWasDoneToTheObject) {
    MVSourceComposition scene("Сцена");
    MVImageSource photo("/фото.png", LImageFormat(PixelBGRA32, 4, 4));
    MVVideoSource film;
    film.name = film.path = "/фильм.mp4";
    film.duration = 2000;
    MVObject& parent = scene.AppendChild(std::make_unique<MVObjectNull>("родитель"));
    MVObject& object = scene.AppendChild(photo.CreateObject());
    MVObject& child = scene.AppendChild(std::make_unique<MVObjectNull>("ребёнок"));
    // The object stands in the middle of a chain, so the link to its parent and the one from its
    // child can both be checked.
    object.GetTransform().LinkParent(&parent.GetTransform());
    child.GetTransform().LinkParent(&object.GetTransform());
    object.GetTransform().GetPosition().SetKeyAtTime({0.25, 0}, 100);
    object.GetVolume().constant = -6;
    object.origin = 500;
    object.selected = true;

    ReplaceObjectSource(scene, object, film);
    ASSERT_EQ(scene.GetChildren().size(), 3U);
    // Replacing puts an object of another type in its place, so it is fetched anew. Index 1 shows
    // that it has kept its position between the other two.
    const MVObject& next = *scene.ListObjects()[1];
    EXPECT_EQ(next.Type(), MVNodeType::VideoObject);
    EXPECT_EQ(next.GetName(), film.name);  // it was called as its file
    EXPECT_EQ(next.duration, 2000);
    EXPECT_EQ(next.origin, 500);
    EXPECT_TRUE(next.selected);
    EXPECT_EQ(next.GetTransform().GetPosition().Keys().size(), 1U);
    EXPECT_EQ(next.GetVolume().constant, -6);
    EXPECT_EQ(scene.FindParentObject(next), &parent);
    EXPECT_EQ(scene.FindParentObject(child), &next);
}

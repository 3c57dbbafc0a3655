/*
 * Puts other media in the place of those that objects show and checks that the picture in the
 * composition stays as it was made. ReplaceSourceKeepingProperties returns a new object, or null
 * if the source doesn't fit, so the tests go on with the returned pointer. UpdateMediaFile changes
 * the existing objects when the same file has a new length or size, and ReplaceMediaFile exchanges
 * one path throughout a project. Expected values are often measured in the composition, since in
 * points, origins and scales may change so that the visible result doesn't.
 */
#include <gmock/gmock.h>

#include "model/shape_object.h"
#include "model/source_object.h"
#include "project/project_items.h"

TEST(ReplaceSourceKeepingProperties, KeepsWhatWasMadeOfTheObject) {
    MVSourceComposition composition("Сцена");
    MVImageSource photo("/photo.png", LImageFormat(PixelBGRA32, 64, 64));
    MVVideoSource video("/video.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 64, 64)), 9000);
    MVAudioSource sound("/sound.wav", 44100, 2, 44100);

    composition.AppendChild(std::make_unique<MVObjectNull>("первый"));
    MVObject& object = composition.AppendChild(photo.CreateObject());
    MVObject& child = composition.AppendChild(std::make_unique<MVObjectNull>("ребёнок"));
    object.origin = 300;
    object.duration = 700;
    object.GetTransform().GetPosition().constant = {0.25, 0.5};
    object.GetMasks().AppendChild(std::make_unique<MVMask>());
    object.AddEraserPoint({0.1, 0.2}, 7);
    child.GetTransform().LinkParent(&object.GetTransform());

    // Selected for editing its masks, so that the replacement has to take over this state as well.
    composition.SelectObject(object, MVSelectionMode::Masks);
    // A sound can't take the place of something visible. The refusal comes first, so the
    // successful call after it also shows that the object was left intact.
    EXPECT_EQ(ReplaceSourceKeepingProperties(composition, object, sound), nullptr);
    MVObject* const replaced = ReplaceSourceKeepingProperties(composition, object, video);
    ASSERT_TRUE(replaced);
    // The new object takes the old one's place among the objects, between the first one and the
    // child, so what covers what doesn't change.
    EXPECT_EQ(composition.ListObjects().at(1), replaced);
    EXPECT_EQ(replaced->Type(), MVNodeType::VideoObject);
    EXPECT_EQ(composition.GetEditedObject(), replaced);
    // The old name was merely that of the photo file, so it follows the new file. At the end of
    // the test a name that was set by hand is kept.
    EXPECT_EQ(replaced->GetName(), "video") << "it was called after its file";
    EXPECT_EQ(replaced->GetStart(), 300);
    EXPECT_EQ(replaced->duration, 700);
    EXPECT_EQ(replaced->GetTransform().GetPosition().constant, (MVPoint{0.25, 0.5}));
    EXPECT_EQ(replaced->GetMasks().GetChildren().size(), 1u);
    EXPECT_EQ(replaced->erasedDiscs.size(), 1u);
    EXPECT_EQ(composition.FindParentObject(child), replaced);

    replaced->SetName("Луна");
    EXPECT_EQ(ReplaceSourceKeepingProperties(composition, *replaced, photo)->GetName(), "Луна");
}

TEST(ReplaceSourceKeepingProperties, KeepsTheLookWithAnotherResolutionOrLength) {
    MVSourceComposition composition("Сцена");
    const auto video = [](int width, int64_t duration) {
        return MVVideoSource("/video.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, width, 300)), duration);
    };
    MVObject& object = composition.AppendChild(video(400, 9000).CreateObject());
    object.inPoint = 5000;
    object.duration = 1000;
    object.GetTransform().GetPosition().SetKeyAtTime({}, 5500);
    // The same 4:3 shape with four times the pixels, so the object goes on counting in 400 x 300.
    // Its 6000 ms are just enough for the clip, which uses 5000 to 6000.
    MVVideoSource large("/large.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 1600, 1200)), 6000);
    MVObject* replaced = ReplaceSourceKeepingProperties(composition, object, large);
    EXPECT_EQ(replaced->GetSourceFormat().GetSize(), (LSize{400, 300}));
    EXPECT_EQ(replaced->inPoint, 5000);
    // Here the shape differs, so the new size is taken over. The old in point of 5000 is behind
    // the end of this file at 2000.
    MVVideoSource wideAndShort = video(800, 2000);
    replaced->AddEraserPoint({}, 40);
    // The radius is in source pixels, and the matrix element turns it into a size that doesn't
    // depend on the resolution. The pointer is captured by reference, so the second call measures
    // the new object.
    const auto getErased = [&] {
        return replaced->erasedDiscs[0].radius * GetImageSourceMatrix(replaced->GetSourceFormat().GetSize()).a;
    };
    const double erased = getErased();
    replaced = ReplaceSourceKeepingProperties(composition, *replaced, wideAndShort);
    EXPECT_EQ(replaced->GetSourceFormat().GetSize(), (LSize{800, 300}));
    EXPECT_NEAR(getErased(), erased, 1e-9);
    EXPECT_EQ(replaced->inPoint, 0) << "there is nothing at the old place";
    EXPECT_EQ(replaced->GetStart(), 5000);
    // The in point fell to 0 while the start stayed at 5000, so the origin must have moved. The
    // keys have to be shifted against it to stay at 5500.
    EXPECT_THAT(replaced->GetTransform().GetPosition().CollectKeyMilliseconds(replaced->origin),
                testing::ElementsAre(5500));
}

TEST(ReplaceSourceKeepingProperties, PausesClipsWhereTheyEndOrWereCut) {
    const auto replace = [](int64_t duration, int64_t stillFrom) {
        MVSourceComposition composition("Сцена");
        const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 400, 300));
        MVObject& object = composition.AppendChild(MVVideoSource("/old.mp4", format, 4000).CreateObject());
        object.duration = 12'000;
        object.stillFrom = stillFrom;
        MVVideoSource file("/new.mp4", format, duration);
        return ReplaceSourceKeepingProperties(composition, object, file)->GetPlayedDuration();
    };
    // The old file lasts 4000 ms. Standing still from 4000 on means that it had simply run out, so
    // a file of 20'000 plays through all 12'000 and one of 7000 plays until its own end. Standing
    // still from 3000 on is earlier than the file required, so it counts as a choice and is kept.
    EXPECT_EQ(replace(20'000, 4000), 12'000);
    EXPECT_EQ(replace(7000, 4000), 7000);
    EXPECT_EQ(replace(20'000, 3000), 3000) << "the user had cut it";
}

TEST(ReplaceSourceKeepingProperties, KeepsTheMomentsOfReversedClips) {
    MVSourceComposition composition("Сцена");
    const auto video = [](int64_t duration) {
        return MVVideoSource("/video.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 400, 300)), duration);
    };
    MVObject* object = &composition.AppendChild(video(9000).CreateObject());
    object->speed = -1;
    object->inPoint = 2000;  // begins with the moment at 7 s
    object->duration = 1000;
    struct Case {
        int64_t length, inPoint;
    };
    // The first moment shown is at 7000, and backwards the in point is counted from the end:
    // 12'000 - 7000 = 5000, then 8000 - 7000 = 1000. A file of 6000 doesn't reach that moment, so
    // the in point stops at 0. The replacements follow each other on the same object.
    for (const auto& [length, inPoint] : {Case{12'000, 5000}, Case{8000, 1000}, Case{6000, 0}}) {
        MVVideoSource file = video(length);
        object = ReplaceSourceKeepingProperties(composition, *object, file);
        EXPECT_EQ(object->inPoint, inPoint) << length;
        EXPECT_EQ(object->GetStart(), 2000) << length;
    }
    object->duration = 8000;  // 2 s longer than its file
    MVVideoSource longer = video(12'000), same = video(12'000);
    object = ReplaceSourceKeepingProperties(composition, *object, longer);
    // Before, it ran from 6000 down to 0 and then stood still for 2 s. With the longer file it can
    // move for all 8000 ms and still end at the first moment, so it begins at 12'000 - 8000 =
    // 4000.
    EXPECT_EQ(object->inPoint, 4000) << "it moves all the time";
    object->duration = 9000;  // stands still for 1 s, as the second part of such a clip
    object = ReplaceSourceKeepingProperties(composition, *object, same);
    EXPECT_EQ(object->inPoint, 4000);
    MVImageSource photo("/photo.png", LImageFormat(PixelBGRA32, 400, 300));
    // A photo has no moments, yet the in point must get through it unchanged, so that going back
    // to the video gives the same clip.
    for (MVMediaSource* file : {static_cast<MVMediaSource*>(&photo), static_cast<MVMediaSource*>(&same)})
        object = ReplaceSourceKeepingProperties(composition, *object, *file);
    EXPECT_EQ(object->inPoint, 4000) << "the photo was there in between";
}

TEST(ReplaceSourceKeepingProperties, FindsAllThatShowAMissingFile) {
    MVProject project;
    // Both missing files have the same name in different folders, so they must be told apart by
    // the whole path.
    const MVImageSource missing("/нет/фото.png", LImageFormat(PixelBGRA32, 4, 4));
    const MVImageSource other("/другое/фото.png", LImageFormat(PixelBGRA32, 4, 4));
    // The root folder serves as a path that exists, so that what replaces the missing file isn't
    // counted as missing itself.
    MVImageSource found("/", LImageFormat(PixelBGRA32, 8, 8));
    MVAudioSource sound("/", 44100, 2, 44100);
    for (const MVImageSource* source : {&missing, &missing, &other}) {
        auto composition = std::make_unique<MVSourceComposition>("Сцена");
        composition->AppendChild(std::make_unique<MVObjectImage>(*source));
        project.compositions.push_back(std::move(composition));
    }
    const MVSourceComposition& first = *project.compositions[0];
    first.Objects()[0].isSketch = true;
    // Two compositions show the first file, but it is listed once.
    EXPECT_THAT(ListMissingMedia(project), testing::ElementsAre(missing.path, other.path));
    project.mediaBin.Add(missing.path);
    EXPECT_FALSE(ReplaceMediaFile(project, missing.path, sound));
    // Replaces it in both compositions and in the bin; if one had been left out, its path would
    // still be listed below.
    EXPECT_TRUE(ReplaceMediaFile(project, missing.path, found));
    EXPECT_THAT(ListMissingMedia(project), testing::ElementsAre(other.path));
    EXPECT_THAT(project.mediaBin.GetPaths(), testing::ElementsAre(found.path));
    EXPECT_TRUE(first.Objects()[0].isSketch) << "it is still transparent";
}

TEST(UpdateMediaFile, TellsObjectsTheNewLength) {
    MVProject project;
    project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена"));
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 64, 64));
    const auto add = [&]() -> MVObject& {
        // 396'900 samples at 44'100 per second are 9 s, as long as the picture.
        return project.compositions[0]->AppendChild(
            MVVideoSource("/video.mp4", format, 9000, 44100, 2, 396'900).CreateObject());
    };
    MVObject &object = add(), &backwards = add(), &paused = add();
    backwards.speed = -1;
    paused.duration = 20'000;
    // Stands still from the end of the file on, and so has to follow when that end moves.
    paused.stillFrom = 9000;
    // The new state of the file has no sound and lasts 3000 ms longer. The references to the
    // objects stay in use after this call.
    UpdateMediaFile(project, MVVideoSource("/video.mp4", format, 12'000));
    EXPECT_EQ(object.GetFullDuration(), 12'000);
    EXPECT_EQ(object.duration, 9000) << "what the user has chosen of it";
    EXPECT_FALSE(object.HasSound());
    // It began with the moment at 9000, which is now 12'000 - 9000 = 3000 away from the end. The
    // start stays at 0, so the origin makes up for the difference.
    EXPECT_EQ(backwards.inPoint, 3000) << "it still begins with the moment that was the last one";
    EXPECT_EQ(backwards.GetStart(), 0);
    EXPECT_EQ(paused.stillFrom, 12'000) << "it stands still at the new end";
}

TEST(UpdateMediaFile, KeepsTheSizeOfPixelsOfTurnedCroppedAndExtendedPictures) {
    MVProject project;
    project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена"));
    const auto picture = [](int width, int height) {
        return MVImageSource("/photo.png", LImageFormat(PixelBGRA32, width, height));
    };
    MVObject& photo = project.compositions[0]->AppendChild(picture(600, 400).CreateObject());
    MVObject& hat = project.compositions[0]->AppendChild(std::make_unique<MVObjectShape>("шляпа"));
    // A key instead of a constant, so the correction has to reach animated scales too.
    photo.GetTransform().GetScale().SetKeyAtTime({2, 2}, 0);
    hat.GetTransform().LinkParent(&photo.GetTransform());
    hat.GetTransform().GetPosition().constant = {0.1, 0.2};
    photo.GetMasks().AppendChild(MVMask::CreateRectangular({-0.1, -0.1, 0.1, 0.1}, "лицо"));
    photo.AddEraserPoint({0.1, 0.1}, 7);
    // The width that one pixel of the source has in the composition. Turned, cropped or extended
    // pictures keep this and not their overall size, or their content would shrink or grow.
    const auto getPixel = [&] {
        return (GetImageSourceMatrix(photo.GetSourceFormat().GetSize()) * photo.GetTransform().GetWorldMatrix(0)).a;
    };
    const MVMatrix place = hat.GetTransform().GetWorldMatrix(0);
    const double pixel = getPixel(), radius = photo.erasedDiscs[0].radius;
    const MVPoint masked = photo.GetQuadAtTime(0).corners[0],
                  erased = photo.LocalToWorld(photo.erasedDiscs[0].centre, 0);
    // Turned, then cropped in width, then in height, then extended. Each step starts from the one
    // before but is compared with the values of the original picture, so small errors can't pile
    // up unnoticed.
    for (const LSize size : {LSize{400, 600}, LSize{300, 600}, LSize{300, 100}, LSize{300, 700}}) {
        UpdateMediaFile(project, picture(size.width, size.height));
        EXPECT_NEAR(getPixel(), pixel, 1e-9) << size.width << "x" << size.height;
        EXPECT_NEAR(hat.GetTransform().GetWorldMatrix(0).a, place.a, 1e-9);
        EXPECT_NEAR(hat.GetTransform().GetWorldMatrix(0).ty, place.ty, 1e-9);
        EXPECT_NEAR(photo.GetQuadAtTime(0).corners[0].x, masked.x, 1e-9);
        EXPECT_NEAR(photo.LocalToWorld(photo.erasedDiscs[0].centre, 0).x, erased.x, 1e-9);
        EXPECT_EQ(photo.erasedDiscs[0].radius, radius) << "in pixels, which keep their size";
    }
}

TEST(UpdateMediaFile, GivesAFormerPictureItsSizeBack) {
    MVProject project;
    project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена"));
    const auto picture = [](LSize size) {
        return MVImageSource("/logo.png", LImageFormat(PixelBGRA32, size.width, size.height));
    };
    const MVObject& logo = project.compositions[0]->AppendChild(picture({300, 300}).CreateObject());
    const auto getShown = [&] { return logo.GetBoundsAtTime(0).width() * logo.GetTransform().GetScale().constant.x; };
    const double width = getShown();
    // Goes to another shape and back four times with the same object. The width is compared with
    // that of the very beginning, so what one round trip lost would still show in the next.
    for (const LSize other : {LSize{500, 250}, LSize{150, 110}, LSize{280, 290}, LSize{4000, 3000}}) {
        UpdateMediaFile(project, picture(other));
        UpdateMediaFile(project, picture({300, 300}));
        EXPECT_NEAR(getShown(), width, 1e-9) << other.width;
    }
}

TEST(UpdateMediaFile, KeepsTheSizeAtAnotherResolution) {
    MVProject project;
    project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена"));
    const auto picture = [](int width, int height) {
        return MVImageSource("/photo.png", LImageFormat(PixelBGRA32, width, height));
    };
    const MVObject& object = project.compositions[0]->AppendChild(picture(101, 75).CreateObject());
    for (const int factor : {1, 4, 9}) {
        // One pixel wider than the exact multiple, such as 405 x 300 for factor 4, as rounding may
        // give. That still counts as the same picture in another resolution, so the object keeps
        // counting in 101 x 75.
        UpdateMediaFile(project, picture(101 * factor + 1, 75 * factor));
        EXPECT_EQ(object.GetSourceFormat().GetSize(), (LSize{101, 75})) << factor;
    }
    // Four times the width would need a height of 300. With 202 the shape is clearly another one,
    // and the new size is taken over.
    UpdateMediaFile(project, picture(404, 202));
    EXPECT_EQ(object.GetSourceFormat().GetSize(), (LSize{404, 202})) << "a part was cut off";
}

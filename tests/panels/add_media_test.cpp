/*
 * Writes small images to a scratch folder, adds them to a session through MVAddMedia and checks
 * the name, size, time and order of the objects that result. Codecs are registered before the
 * first image is saved. In the storyboard tests, the place of a new photo depends on what was
 * deleted and on which slides were shown since, so the order of the calls matters. The last test
 * works the file dialog through a driver.
 */
#include "panels/media/add_media.h"

#include <gtest/gtest.h>

#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slides.h"
#include "gui/windows/window.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "tests/dialogs/dialogs_test.h"
#include "tests/editor/editor_test.h"
#include "tests/support/scratch.h"

class AddMediaTest : public EditorSessionTest {};

TEST_F(AddMediaTest, TheFirstFilesMakeAComposition) {
    RegisterImageCodecs();
    const std::string path = ScratchFolder() + "/фото.png";
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 4, 4), path));
    // Without a composition there is nothing to add to, so AddFiles has to make one and name it
    // after the file.
    session.GetProject().compositions.clear();
    session.GetProject().activeComposition = 0;
    LWindow window;
    MVAddMedia(session, window).AddFiles({{path}});
    ASSERT_TRUE(session.GetComposition());
    EXPECT_EQ(Composition().name, "фото Композиция");
    EXPECT_EQ(Composition().duration, 5000);
    EXPECT_EQ(Object(0).duration, 5000);
}

TEST_F(AddMediaTest, TheWholePhotoIsSeen) {
    RegisterImageCodecs();
    const std::string upright = ScratchFolder() + "/портрет.png", wide = ScratchFolder() + "/пейзаж.png";
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 450, 800), upright));
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 1600, 900), wide));
    LWindow window;
    MVAddMedia(session, window).AddFiles({{upright}});
    // Corners are measured from the centre, with the composition's height as 1, so 0.5 is its
    // edge.
    EXPECT_NEAR(Object(0).GetQuadAtTime(0).corners[2].y, 0.5, 1e-6) << "as high as the composition";
    MVAddMedia(session, window).AddFiles({{wide}});
    EXPECT_EQ(Object(0).GetTransform().GetScale().constant.x, 1);
    Composition().aspect = {9, 16};
    MVAddMedia(session, window).AddFiles({{wide}});
    // At 9:16 the width is 9/16 of the height, so a wide photo that fits reaches 9/32 to either
    // side.
    EXPECT_NEAR(Object(0).GetQuadAtTime(0).corners[2].x, 9.0 / 32, 1e-6);
}

TEST_F(AddMediaTest, PartsOfAFigureKeepTheirProportions) {
    RegisterImageCodecs();
    const auto save = [](const char* name, int width, int height) {
        const std::string path = ScratchFolder() + "/" + name;
        EXPECT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, width, height), path));
        return path;
    };
    LWindow window;
    MVAddMedia(session, window).AddFiles({{save("глаза.png", 180, 60), save("ухо.png", 80, 240)}});
    // The corner is measured from the centre, so twice its y is the full height.
    const auto getHeight = [&](size_t index) { return Object(index).GetQuadAtTime(0).corners[1].y * 2; };
    // Object(0) is the file added last, the one 240 pixels high. Equal height per pixel means that
    // files added together share one scale instead of each being fitted by itself.
    EXPECT_NEAR(getHeight(0) / 240, getHeight(1) / 60, 1e-9);
}

TEST_F(AddMediaTest, NewPhotosTakeThePlaceOfADeletedOne) {
    RegisterImageCodecs();
    std::vector<std::string> files;
    for (const char* name : {"а", "б", "в", "г", "д"}) {
        files.push_back(ScratchFolder() + "/" + name + ".png");
        ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 16, 9), files.back()));
    }
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    LWindow window;
    MVAddMedia media(session, window);
    media.showBin = [] {};
    media.AddFiles({{files[0], files[1], files[2]}});
    const auto getRow = [&] {
        std::vector<MVObject*> photos = Composition().ListObjects();
        // The list isn't relied on to be in order of time, so the photos are sorted by start
        // before their one-letter names are joined.
        std::ranges::sort(photos, {}, &MVObject::GetStart);
        std::string row;
        for (const MVObject* const photo : photos) row += photo->GetSource()->name;
        return row;
    };
    ASSERT_EQ(getRow(), "абв");
    session.SetCurrentTime(5000);
    MVObject& second = *Composition().GetVisibleObjectsAt(5000).at(0);
    SetTimeSpan(second, 3940, 10'000);  // its bar was dragged over the first one by eye, and it fades in somewhat later
    second.GetTransform().GetPosition().Keys()[0].time = 1060;
    // Counted from the start at 3940, the keys lie at 3940 + 60 = 4000 and 3940 + 1060 = 5000.
    // Opacity goes from 0 to 1 between them, so the photo is fully seen at 5000, well after its
    // bar begins.
    for (const double time : {0, 1000}) second.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, 60 + time);
    DeleteObjects(session, {second.Serial()}, "");
    media.AddFiles({{files[3], files[4]}});
    EXPECT_EQ(getRow(), "агдв");
    EXPECT_EQ(Composition().currentTime, 5000) << "the first new one is seen";
    LPlainTaskContext task;
    ASSERT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    // The time ends up at 5000 again, but going to 0 in between must make the session forget the
    // gap. The new photo therefore goes to the end of the row, not to where the deleted one was.
    for (const int64_t time : {0, 5000}) session.SetCurrentTime(time);
    media.AddFiles({{files[1]}});
    EXPECT_EQ(getRow(), "адвб") << "another slide was shown";

    MVObject& story = Composition().AppendChild(MVAudioSource("/рассказ.wav", 1000, 1, 14'000).CreateObject());
    story.flags |= kIsWords;
    // The serial is kept so that the object can be looked up afresh after the slides have changed.
    const MVSerial words = story.Serial();
    session.SetCurrentTime(0);
    // This time nothing else is shown between deleting and adding, so the new photo takes the
    // first place. The narration that starts there must keep its start.
    ASSERT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    media.AddFiles({{files[0]}});
    EXPECT_EQ(session.FindObject(words)->GetStart(), 0) << "it goes on over the photos behind the new one";
}

class AnotherFileTest : public DialogsTest {
protected:
    MVEditorSession session;
};

TEST_F(AnotherFileTest, IsSeenOnTheCurrentSlideAlone) {
    RegisterImageCodecs();
    const std::string folder = ScratchFolder();
    for (const char* name : {"/а.png", "/б.png"})
        ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 16, 9), folder + name));
    session.CreateProject();
    session.showsStoryboard = true;
    MVAddMedia media(session, owner);
    media.AddFiles({{folder + "/а.png"}});
    MVSourceComposition& composition = *session.GetComposition();
    MVObject& photo = *composition.ListObjects()[0];
    photo.GetTransform().GetScale().constant = {0.3, 0.3};  // beside the texts of a slide
    LPlainTaskContext task;
    for (int i = 0; i < 2; ++i) ASSERT_EQ(AddSlide(task, session), LResult::Done);
    const int64_t second = composition.currentTime;

    // The serial is that of the photo added at the beginning, yet the change must be confined to
    // the slide at the current time: 0 keeps the old file and second gets the new one.
    Drive([&] { media.ReplaceObjectSource(photo.Serial()); },
          [](platform::Driver& user) {
              constexpr int kChange = 102, kRows = 3;
              user.click({.tag = kChange});
              // The folder is listed in the background. The condition inside is never true, so
              // waitFor serves as a pause of 20 ms, and the loop gives up after 200 of them, about
              // 4 seconds.
              for (int i = 0; i < 200 && user.tree({.tag = kRows}).find("б.png") == std::string::npos; ++i)
                  user.waitFor([] { return false; }, 20);
              user.click({.tag = kRows, .at = platform::Point{30, 40}});
              user.key("Down");
              user.key("Return");
              user.click({.tag = kCommandOK});
          });
    const auto getFile = [&](int64_t time) { return composition.GetVisibleObjectsAt(time).at(0)->GetSource()->name; };
    EXPECT_EQ(getFile(0), "а");
    EXPECT_EQ(getFile(second), "б");
}

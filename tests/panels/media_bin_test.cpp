/*
 * Covers the list of media files, the recognition of their kinds and the bin that shows them for a
 * session. Random additions and removals are checked against a plain vector that does the same in
 * the simplest way. The paths belong to the project, not to the bin, so the later tests look there
 * to see them follow undo, redo and closing.
 */
#include "panels/media/media_bin.h"

#include <filesystem>
#include <random>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "editor/messages.h"
#include "gui/windows/window.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "panels/media/add_media.h"
#include "tests/editor/editor_test.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::IsEmpty;

TEST(MediaBinFiles, KeepThePlacesOfAllOthers) {
    MVMediaBinFiles bin;
    std::vector<std::string> expected;
    // The fixed seed makes a failure repeat at the same step.
    std::mt19937 random(7);
    for (int i = 0; i < 2000; ++i) {
        if (random() % 3) {
            const std::string path = "/фото " + std::to_string(random() % 60) + ".png";
            bin.Add(path);
            if (std::ranges::find(expected, path) == expected.end()) expected.push_back(path);
        } else {
            std::vector<int> places;
            // There are at most 60 different paths, so places from 60 to 69 are always beyond the
            // end and must be ignored.
            for (int place = 0; place < 70; ++place) {
                if (random() % 8 == 0) places.push_back(place);
            }
            std::ranges::shuffle(places, random);
            bin.Remove(places);
            // Remove gets the places in random order, all meant as they were before the call. The
            // vector erases from the back, so that no removal shifts a place still to come.
            std::ranges::sort(places, std::greater());
            for (const int place : places) {
                if (place < std::ssize(expected)) expected.erase(expected.begin() + place);
            }
        }
        ASSERT_EQ(bin.GetPaths(), expected);
    }
}

TEST(MediaBinFiles, KnowMediaByTheirNames) {
    EXPECT_EQ(GetMediaKind("/а/Песня.OGG"), MVMediaKind::Sound);
    EXPECT_EQ(GetMediaKind("/а/Песня.mka"), MVMediaKind::Sound);
    EXPECT_EQ(GetMediaKind("/а/фильм.mp4"), MVMediaKind::Video);
    EXPECT_EQ(GetMediaKind("/а.png/заметки.txt"), MVMediaKind::Unknown);
    // The dot belongs to the folder, so the name has no extension, even though it is spelled like
    // one.
    EXPECT_EQ(GetMediaKind("/а.png/mp4"), MVMediaKind::Unknown);
}

TEST(MediaBinFiles, KnowOthersByWhatTheyHold) {
    RegisterImageCodecs();
    const std::string folder = ScratchFolder(), sound = folder + "/sound.raw", photo = folder + "/photo.png";
    ASSERT_TRUE(WriteWholeFile(sound, std::string(88200, 'a')));
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 4, 4), photo));
    // Without an extension, the contents alone can tell that this is a photo.
    std::filesystem::rename(photo, folder + "/Фото");
    EXPECT_EQ(GetMediaKind(sound), MVMediaKind::Sound) << "cameras use this extension, too";
    EXPECT_EQ(GetMediaKind(folder + "/Фото"), MVMediaKind::Photo);
}

class MediaBinTest : public EditorSessionTest {
protected:
    const std::vector<std::string>& GetPaths() const { return session.GetProject().mediaBin.GetPaths(); }

    MVMediaBin bin{session};
};

TEST_F(MediaBinTest, FollowsUndoAndTheProject) {
    bin.AddFiles({"/а.png", "/б.mp4", "/а.png"});
    bin.AddFiles({"/б.mp4"});  // a known file makes no step
    bin.AddFiles({"/в.png"});
    session.Undo();
    EXPECT_THAT(GetPaths(), ElementsAre("/а.png", "/б.mp4"));
    session.Undo();
    EXPECT_THAT(GetPaths(), IsEmpty());
    // Two undos for three calls: had the known file made a step, one would be left here.
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());
    session.Redo();
    EXPECT_THAT(GetPaths(), ElementsAre("/а.png", "/б.mp4"));
    session.CloseProject();
    EXPECT_THAT(GetPaths(), IsEmpty());
}

TEST_F(MediaBinTest, JoinsTheStepThatAddsObjects) {
    RegisterImageCodecs();
    const size_t objects = Composition().GetChildren().size();
    const std::string path = ScratchFolder() + "/а.png";
    ASSERT_TRUE(SaveImageFile(LImageBuffer(PixelBGRA32, 4, 4), path));
    LWindow window;
    MVAddMedia media(session, window);
    media.AddFiles({{path}});
    EXPECT_THAT(GetPaths(), ElementsAre(path));
    EXPECT_EQ(Composition().GetChildren().size(), objects + 1);
    // A single undo must take back both the object and the path.
    session.Undo();
    EXPECT_THAT(GetPaths(), IsEmpty());
    EXPECT_EQ(Composition().GetChildren().size(), objects);
}

TEST_F(MediaBinTest, AfterAClickOnAFileKeysAndVerticesAreSafe) {
    bin.AddFiles({"/а.png"});
    LWindow window;
    window.CreateNativeWindow({300, 300}, platform::Window::Titled);
    bin.CreateAndFit(window);
    Composition().SelectObject(Object(0), MVSelectionMode::Vertices);
    MVVertexPath& path = Composition().GetEditedShape()->GetVertexPath();
    // Both a key and a vertex are selected, so that selecting files in the bin has something of
    // each kind to clear.
    path.AddKeyAtTime(0).Set(MVKey::Selected);
    path.SelectVertex(0);
    bin.SelectAll();
    EXPECT_TRUE(Composition().KeepsObjects());
    EXPECT_FALSE(Composition().HasSelectedKeys() || Composition().HasSelectedVertices());
    // The window is a local and goes at the end of this test, while bin belongs to the fixture and
    // lives longer, so its control is destroyed first.
    bin.DestroyWindow();
}

/*
 * Tests the sketch tool from its stored snapshots up to the projects that keep the drawings.
 * Snapshots and the size of the canvas are tried alone, with tiny images and plain numbers. The
 * dialog is worked by a scripted user who draws by dragging, and its state is judged by the number
 * of pixels that aren't fully transparent. The last test adds sketches to a project, lets their
 * container go, and then looks whether the image files are still on disk.
 */
#include "canvas/sketch/sketch_dialog.h"
#include "canvas/sketch/sketches.h"
#include "corelib/files/path.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "tests/dialogs/dialogs_test.h"
#include "tests/editor/editor_test.h"

using platform::Driver;
using platform::Point;

namespace {

enum Control { kCanvas = 10001, kPencil, kEraser, kClear };

LImageBuffer Plain(uint32_t argb) {
    LImageBuffer image(PixelBGRA32, 5, 3);
    image.Fill(argb);
    return image;
}

// Counts the pixels whose alpha isn't zero, whatever their colour: 0x01000000 counts, 0x00FFFFFF
// doesn't.
int CountDrawn(const LImageBuffer& image) {
    int drawn = 0;
    for (int y = 0; y < image.GetHeight(); ++y) {
        for (int x = 0; x < image.GetWidth(); ++x) drawn += image.Row<uint32_t>(y)[x] >> 24 != 0;
    }
    return drawn;
}

}  // namespace

TEST(SketchSnapshots, GoBackAndForth) {
    LSketchSnapshots snapshots;
    LImageBuffer image = Plain(0xFF000001);
    // Reads the last pixel of the last row, so a copy that stops short of the end would show.
    const auto pixel = [&] { return image.Row<uint32_t>(2)[4] & 0xFF; };
    EXPECT_FALSE(snapshots.Step(-1, image));
    for (const uint32_t state : {1, 2, 3}) EXPECT_TRUE(snapshots.Save(Plain(0xFF000000 + state)));
    EXPECT_FALSE(snapshots.Step(1, image));
    EXPECT_TRUE(snapshots.Step(-1, image));
    EXPECT_EQ(pixel(), 2u);
    // Saved while state 3 could still be redone. It takes the place of 3, so the list is 1, 2, 4
    // and the next step back leads to 2.
    EXPECT_TRUE(snapshots.Save(Plain(0xFF000004)));
    EXPECT_FALSE(snapshots.Step(1, image)) << "what was undone is gone";
    EXPECT_TRUE(snapshots.Step(-1, image));
    EXPECT_EQ(pixel(), 2u);
    EXPECT_TRUE(snapshots.Step(-1, image));
    EXPECT_FALSE(snapshots.Step(-1, image));
    // The refused step has left the image alone, so state 1 is still in it.
    EXPECT_EQ(pixel(), 1u);
    EXPECT_TRUE(snapshots.Step(1, image) && snapshots.Step(1, image));
    EXPECT_EQ(pixel(), 4u);
}

TEST(SketchSize, FollowsTheComposition) {
    const platform::App app("canvas_tests");
    // The expected size is the largest of the wanted shape within 1280 x 720. At 4:3 the height is
    // the limit and the width is 720 * 4 / 3 = 960; at 2:1 the width is, and the height is 1280 /
    // 2 = 640. Extreme shapes would round to 0, so a side has at least 1 pixel.
    const struct {
        double aspect;
        LSize size;
    } cases[] = {{16.0 / 9, {1280, 720}}, {4.0 / 3, {960, 720}}, {2, {1280, 640}}, {1e-9, {1, 720}}, {1e9, {1280, 1}}};
    for (const auto& [aspect, size] : cases) EXPECT_EQ(LSketchCanvas(aspect).GetSketchImage().GetSize(), size);
}

class SketchDialogTest : public DialogsTest {};

TEST_F(SketchDialogTest, DrawsErasesAndTakesBack) {
    RegisterImageCodecs();
    LSketchDialog dialog(16.0 / 9);
    Drive([&] { EXPECT_TRUE(dialog.Run(&owner)); },
          [&](Driver& user) {
              int drawn = 0;
              const auto count = [&] {
                  user.onMain([&] { drawn = CountDrawn(dialog.GetSketchImage()); });
                  return drawn;
              };
              const auto draw = [&](Point from, Point to) {
                  user.drag({.tag = kCanvas, .at = from}, {.tag = kCanvas, .at = to});
              };
              draw({100, 100}, {300, 100});
              const int line = count();
              EXPECT_GT(line, 500);
              draw({200, 50}, {200, 150});
              const int cross = count();
              EXPECT_GT(cross, line);
              LImageBuffer kept;  // for the case that the program is killed now
              EXPECT_TRUE(LoadImageFile(kept, LSketchSnapshots::GetUnfinishedPath()));
              EXPECT_EQ(CountDrawn(kept), cross);
              user.key("Ctrl+Z");
              EXPECT_EQ(count(), line);
              user.key("Ctrl+Shift+Z");
              EXPECT_EQ(count(), cross);
              user.key("Ctrl+Shift+Z");
              EXPECT_EQ(count(), cross) << "there is nothing to redo";

              user.key("E");
              draw({100, 100}, {300, 100});
              const int rest = count();
              // The eraser follows the first line again. It needn't take every pixel of it, but
              // more than half of them have to go.
              EXPECT_LT(rest, cross - line / 2);
              user.key("C");
              user.key("Return");
              EXPECT_EQ(count(), 0);
              // Clearing is one step: a single undo brings back the drawing as the eraser left it.
              user.key("Ctrl+Z");
              EXPECT_EQ(count(), rest);
              user.key("C");
              user.key("Escape");
              EXPECT_GT(count(), 0) << "the question was answered with no";
              // The first Escape asks whether to drop the drawing, the second one answers. The
              // dialog must still be open for the click on OK, or Run wouldn't return true.
              user.key("Escape");
              user.key("Escape");  // no, the drawing isn't dropped
              user.click({.tag = kCommandOK});
          });
    EXPECT_GT(CountDrawn(dialog.GetSketchImage()), 0);
}

class SketchesTest : public EditorSessionTest {
protected:
    enum class Place { Nowhere, File, SlowFile, Cloud };
    struct EditingTask : LPlainTaskContext {  // the user goes on working while the disk is busy
        explicit EditingTask(MVEditorSession& edited) : session(edited) {}
        LWait WaitAny(const LWaitSet& set, int timeoutMs) override {
            // Edits before each wait, so the project differs from what is being written by the
            // time the save is done.
            MVEdit(session, "Имя").ChangeComposition().name += "!";
            return LPlainTaskContext::WaitAny(set, timeoutMs);
        }
        MVEditorSession& session;
    };
    // Returns the path of the sketch's image file. The container is a local and is gone before the
    // caller looks at the path, so the tests see what it leaves on disk.
    std::string AddAndSave(Place place) {
        LWindow window;
        MVSketchContainer sketches(session, window);
        LImageBuffer image(PixelBGRA32, 1280, 720, LAlpha::Premultiplied);
        image.Fill(0x80FF0000);
        EXPECT_TRUE(sketches.AddSketch(image));
        session.Undo();
        session.Redo();
        EXPECT_TRUE(Object(0).isSketch);
        const std::string path = static_cast<MVMediaSource*>(Object(0).GetSource())->path;
        EXPECT_TRUE(FileExists(path));
        if (place == Place::File) EXPECT_TRUE(session.SaveProject(ScratchFolder() + "/a.apj"));
        EditingTask task(session);
        if (place == Place::SlowFile) EXPECT_EQ(session.SaveProject(task, ScratchFolder() + "/b.apj"), LResult::Done);
        if (place == Place::Cloud) sketches.KeepUsed();
        return path;
    }
};

TEST_F(SketchesTest, StayWithTheProjectThatShowsThem) {
    RegisterImageCodecs();
    EXPECT_FALSE(FileExists(AddAndSave(Place::Nowhere)));
    // Takes the sketch back, so that the next call finds its own one as Object(0).
    session.Undo();
    EXPECT_TRUE(FileExists(AddAndSave(Place::Cloud)));
    session.Undo();
    EXPECT_TRUE(FileExists(AddAndSave(Place::SlowFile)));
    // The edits made during the save still count as unsaved, although the save itself was done.
    EXPECT_TRUE(session.IsModified());
    UndoAll();
    EXPECT_TRUE(FileExists(AddAndSave(Place::File)));
    EXPECT_EQ(UndoAll().front(), "Добавить эскиз в проект");
}

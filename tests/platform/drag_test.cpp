/*
 * Tests drags between the views of one window, file drops from outside, and the text clipboard. A
 * source view starts a drag from its mouse handler, and the targets write the calls they get, with
 * their tags, into one global list, which most drag tests compare with an exact sequence. The
 * user's part is a script handed to runDriven, whose result must be 0. Because the list is global,
 * the fixture empties it before each of its tests.
 */
#include <gmock/gmock.h>

#include "corelib/text/format.h"
#include "platform/clipboard.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "platform/view.h"
#include "platform/window.h"

using namespace platform;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

std::vector<std::string> heard;  // the calls that the views got, in order

// Starts a drag when the pointer moves with the button down.
struct Source : View {
    Source() : View({0, 0, 100, 100}) { tag = 1; }
    bool mouse(const MouseEvent& event) override {
        // No expected list holds "up": the release that drops, or that follows a cancelled drag,
        // must not reach the source as a mouse event.
        if (event.kind == MouseEvent::Up) heard.push_back("up");
        if (event.kind != MouseEvent::Drag) return true;
        // 20 * 10 pixels of 4 bytes make 800 bytes, and one row is 20 * 4 = 80, the last number
        // given to the image.
        const std::vector<uint8_t> pixels(20 * 10 * 4, 128);
        const Image image({const_cast<uint8_t*>(pixels.data()), 20, 10, 80});
        // The second item lacks "our/object", yet a target that accepts just that format still
        // gets the item: "Второй" is in the expected list.
        const std::vector<DragItem> items = {{{{"our/object", "круг"}, {"our/name", "Имя"}}},
                                             {{{"our/name", "Второй"}}}};
        result = startDrag(*this, items, image, {5, 5}, [&](Point) { ++moves; });
        return true;
    }
    // -1 means that no drag has finished yet; 0 is a refused or cancelled drag, 1 a completed
    // drop.
    int result = -1, moves = 0;
};

// Logs the calls of a drag as, for example, "entered 2". Moves are counted instead, since they go
// on while the pointer rests and their number can't be foreseen.
struct Target : View {
    Target(Rect frame, int64_t id, std::vector<std::string> formats) : View(frame) {
        tag = id;
        acceptDrops(std::move(formats));
    }
    void tell(const char* what) const { heard.push_back(FormatString("%s %d", what, tag)); }
    // The comma operator logs first and then returns welcome, where 0 refuses the drag.
    int dragEntered(const DragInfo&) override { return tell("entered"), welcome; }
    int dragMoved(const DragInfo&) override { return ++moves, welcome; }
    void dragLeft() override { tell("left"); }
    bool drop(const DragInfo& drag) override {
        tell("drop");
        // Goes through the items in order and reads the "our/" formats of each, so the data of one
        // item stays together in the list; file paths come after it.
        for (size_t i = 0; i < drag.formats.size(); ++i) {
            for (const std::string& format : drag.formats[i]) {
                if (format.starts_with("our/")) heard.push_back(drag.data(static_cast<int>(i), format));
            }
        }
        heard.insert(heard.end(), drag.paths.begin(), drag.paths.end());
        fromOutside = !drag.source;
        // Runs while the drop call is still active, so that a test can open a modal window at this
        // point.
        if (onDrop) onDrop();
        return true;
    }
    void dragEnded() override { tell("ended"); }
    int welcome = 1, moves = 0;
    bool fromOutside = false;
    std::function<void()> onDrop;
};

class DragTest : public testing::Test {
protected:
    DragTest() {
        heard.clear();
        const auto content = makeRef<View>(Rect{0, 0, 400, 200});
        content->insert(source_);
        content->insert(shapes_);
        content->insert(files_);
        window_->setContent(content);
        window_->show();
    }

    // Declared first, so the app exists before the window and the views are made and is destroyed
    // after them.
    App app_{"test"};
    const Ref<Window> window_ = makeRef<Window>(Rect{50, 50, 400, 200}, Window::Titled);
    const Ref<Source> source_ = makeRef<Source>();
    const Ref<Target> shapes_ = makeRef<Target>(Rect{100, 0, 100, 100}, 2, std::vector<std::string>{"our/object"});
    const Ref<Target> files_ = makeRef<Target>(Rect{200, 0, 100, 100}, 3, std::vector<std::string>{"text/uri-list"});
};

}  // namespace

TEST_F(DragTest, DropsInsideTheProgram) {
    // The refused start must also leave no trace in the list, which has to begin with "entered 2".
    EXPECT_EQ(startDrag(*source_, {{{{"our/object", ""}}}}, {}, {}), 0) << "not from a drag event";
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.press({.tag = 1});
                  user.moveTo({.tag = 2});
                  int before = 0;
                  // Read on the main thread, where the views run. The wait then needs at least two
                  // more moves although the script doesn't move the pointer.
                  user.onMain([&] { before = shapes_->moves; });
                  EXPECT_TRUE(user.waitFor([&] { return shapes_->moves > before + 1; })) << "while the pointer rests";
                  // View 3 accepts just file lists, so crossing it adds nothing. View 2 gets
                  // "left" and "ended" here, and a new "entered" when the pointer returns.
                  user.moveTo({.tag = 3});
                  user.moveTo({.tag = 2});
                  user.releaseButton();
                  user.moveTo({.tag = 1});
              }),
              0);
    EXPECT_EQ(source_->result, 1);
    EXPECT_GE(source_->moves, 3);
    EXPECT_FALSE(shapes_->fromOutside);
    EXPECT_THAT(heard, ElementsAre("entered 2", "left 2", "ended 2", "entered 2", "drop 2", "круг", "Имя", "Второй",
                                   "ended 2"));
}

TEST_F(DragTest, RefusedAndCancelled) {
    shapes_->welcome = 0;
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.drag({.tag = 1}, {.tag = 2});
                  EXPECT_EQ(source_->result, 0);
                  shapes_->welcome = 1;
                  user.press({.tag = 1});
                  user.moveTo({.tag = 2});
                  // The button is still down after Escape, so the release that follows must not
                  // turn into a drop.
                  user.key("Escape");
                  user.releaseButton();
              }),
              0);
    EXPECT_EQ(source_->result, 0);
    EXPECT_THAT(heard, ElementsAre("entered 2", "left 2", "ended 2", "entered 2", "left 2", "ended 2"));
}

TEST_F(DragTest, ADropMayAskTheUser) {
    struct Question : Window {
        Question() : Window({100, 100, 200, 100}, Titled) {}
        void escape() override { stopModal(*this, 7); }
    };
    int answer = 0;
    // Opens a modal window inside drop. Escape has to reach that window, whose handler ends
    // runModal with 7, and not the drag, which has already been dropped.
    shapes_->onDrop = [&] {
        const auto question = makeRef<Question>();
        answer = runModal(*question);
        question->close();
    };
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.drag({.tag = 1}, {.tag = 2});
                  user.key("Escape");
              }),
              0);
    EXPECT_EQ(answer, 7) << "the keys are its own";
}

TEST_F(DragTest, FilesFromOutside) {
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.dropFiles({.tag = 3}, {"/tmp/Мой фильм.mp4", "/tmp/a"});
                  // View 2 doesn't accept file lists, so this second drop must add nothing to the
                  // list.
                  user.dropFiles({.tag = 2}, {"/tmp/a"});
              }),
              0);
    EXPECT_TRUE(files_->fromOutside);
    EXPECT_THAT(heard, ElementsAre("entered 3", "drop 3", "/tmp/Мой фильм.mp4", "/tmp/a", "ended 3"));
}

TEST(Clipboard, Text) {
    const App app("test");
    setClipboardText("Привет, 😀\nмир");
    EXPECT_EQ(clipboardText(), "Привет, 😀\nмир");
    // Three Cyrillic letters take 6 bytes in UTF-8, so a length of 7 includes the zero byte. The
    // text has to come back without it.
    setClipboardText(std::string("мир\0", 7));
    EXPECT_EQ(clipboardText(), "мир");
}

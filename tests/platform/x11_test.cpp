// Tests with a real X server, window manager and mouse input from outside of the program.
#include <QApplication>
#include <QWidget>
#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <memory>
#include <optional>
#include <sstream>

#include <gmock/gmock.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include "corelib/text/format.h"
#include "platform/clipboard.h"
#include "platform/controls.h"
#include "platform/look.h"
#include "platform/menu.h"
#include "platform/paint.h"
#include "platform/promised_files.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;

namespace {

// Runs an X server with a window manager for as long as it lives, and directs this process to it
// through the environment. It must exist before the App, since Qt chooses its platform when the
// application object is made.
class XScreen {
public:
    explicit XScreen(int depth = 24) {
        // Each program starts after the previous one has answered.
        std::istringstream answer(RunTool(FormatString("depth=%d number=%s/number", depth, ScratchFolder()) + R"(
            Xvfb -noreset -screen 0 1280x800x$depth -displayfd 3 3>$number >/dev/null 2>&1 & echo $!
            until test -s $number; do sleep 0.05; done; export DISPLAY=:$(cat $number)
            openbox >/dev/null 2>&1 &
            until xdotool get_desktop >/dev/null 2>&1; do sleep 0.05; done; cat $number)"));
        std::string display;
        // The script prints the process id of the server first and the number of its display last.
        // With "4711" and "99", server_ becomes 4711 and DISPLAY becomes ":99".
        answer >> server_ >> display;
        setenv("DISPLAY", (":" + display).c_str(), 1);
        setenv("QT_QPA_PLATFORM", "xcb", 1);
    }
    ~XScreen() {
        // The id stays 0 if the script printed none, and kill() with 0 would signal the whole
        // process group, this program included. The window manager's id isn't kept: it loses its
        // connection when the server ends.
        if (server_ > 0) kill(server_, SIGTERM);
        // Sets the platform instead of removing the variable, so that later tests in this process
        // run without a screen.
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        unsetenv("DISPLAY");
    }

private:
    pid_t server_ = 0;
};

// A Wayland desktop in a window of the X screen.
class WaylandScreen : public XScreen {
public:
    // The base class has started the X server by now, which the desktop needs for its window.
    // Destruction goes the other way: the desktop is told to end before its server is.
    WaylandScreen() {
        static int count = 0;  // each desktop has a socket of its own, since the last one may not have ended yet
        const std::string socket = FormatString("test%d", ++count);
        // Weston learns where the pointer is when that enters its window, so it begins outside.
        std::istringstream answer(RunTool("socket=" + socket + R"(
            xdotool mousemove 0 0
            weston --no-config --backend=x11-backend.so --use-pixman --width=1000 --height=600 --idle-time=0 \
                --socket=$socket >/dev/null 2>&1 & echo $!
            until test -S "$XDG_RUNTIME_DIR/$socket"; do sleep 0.05; done)"));
        answer >> desktop_;
        // DISPLAY stays set beside this: Qt talks to the Wayland desktop, while xdotool still
        // moves the pointer on the X screen around it.
        setenv("WAYLAND_DISPLAY", socket.c_str(), 1);
        // Replaces "xcb", which the base constructor has just set. The base destructor later sets
        // the variable back to "offscreen".
        setenv("QT_QPA_PLATFORM", "wayland", 1);
        setenv("QT_WAYLAND_CLIENT_BUFFER_INTEGRATION", "none", 1);  // OpenGL's library leaks memory when it is unloaded
    }
    ~WaylandScreen() {
        if (desktop_ > 0) kill(desktop_, SIGTERM);
        unsetenv("WAYLAND_DISPLAY");
    }

private:
    pid_t desktop_ = 0;
};

// Acts as another program, which drops a file that it has only promised.
class PromisingProgram {
public:
    // Stores the file's name as a property of its window and becomes the owner of the drag
    // selection. Both must be done before dropOn(), because the receiver reads the name from that
    // window and asks the selection's owner for the data.
    PromisingProgram(std::string name, std::string answer, std::string content)
        : answer_(std::move(answer)), content_(std::move(content)) {
        const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(server_)).data;
        // The window is never mapped. It exists to carry the property, to own the selection and to
        // receive the receiver's messages.
        xcb_create_window(server_, XCB_COPY_FROM_PARENT, window_, screen.root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
        set(window_, atom("XdndDirectSave0"), name);
        xcb_set_selection_owner(server_, window_, atom("XdndSelection"), XCB_CURRENT_TIME);
    }
    // The server removes the window together with the connection, and with it the ownership of the
    // selection.
    ~PromisingProgram() { xcb_disconnect(server_); }

    // Returns after the other program has handled the drop.
    void dropOn(xcb_window_t target, uint32_t x, uint32_t y) {
        // The top byte holds version 5 of the protocol. The lowest bit is 0, which means that the
        // offered types are in the message itself: here two, and 0 for the unused third place.
        send(target, "XdndEnter", {5U << 24, atom("XdndDirectSave0"), atom("application/octet-stream"), 0});
        // The position is in pixels of the screen, not of the window, with x in the upper 16 bits:
        // (150, 150) becomes 150 * 65536 + 150 = 9830550.
        send(target, "XdndPosition", {0, x << 16 | y, XCB_CURRENT_TIME, atom("XdndActionCopy")});
        // All three messages go out before any reply is read. The loop below then ignores the
        // replies to the position and serves requests for data until the receiver has finished.
        send(target, "XdndDrop", {0, XCB_CURRENT_TIME, 0, 0});
        // Returns null when the connection breaks, which ends the loop instead of waiting forever.
        while (xcb_generic_event_t* const event = xcb_wait_for_event(server_)) {
            // The highest bit marks events that a program sent, not the server. XdndFinished is
            // such an event: 161 & 0x7F gives 33, which is XCB_CLIENT_MESSAGE.
            const int kind = event->response_type & 0x7F;
            if (kind == XCB_SELECTION_REQUEST) answer(*reinterpret_cast<xcb_selection_request_event_t*>(event));
            const auto& told = *reinterpret_cast<xcb_client_message_event_t*>(event);
            // Decided before free(), because told refers to the memory of the event. Its type is
            // read only if the event really is a client message.
            const bool isOver = kind == XCB_CLIENT_MESSAGE && told.type == atom("XdndFinished");
            free(event);
            if (isOver) return;
        }
    }

private:
    // The server gives one number for a name to all its clients, so these can be compared with
    // atoms that come from the receiver. Each call waits for a reply.
    xcb_atom_t atom(std::string_view name) {
        const auto question = xcb_intern_atom(server_, false, static_cast<uint16_t>(name.size()), name.data());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)> reply(
            xcb_intern_atom_reply(server_, question, nullptr), free);
        return reply->atom;
    }
    // The length is in bytes, as the format is 8 bits: "../Закат.png" has 12 characters but 17
    // bytes in UTF-8.
    void set(xcb_window_t window, xcb_atom_t property, const std::string& text) {
        xcb_change_property(server_, XCB_PROP_MODE_REPLACE, window, property, XCB_ATOM_STRING, 8,
                            static_cast<uint32_t>(text.size()), text.data());
    }
    void send(xcb_window_t target, const char* type, std::array<uint32_t, 4> data) {
        xcb_client_message_event_t event{
            .response_type = XCB_CLIENT_MESSAGE, .format = 32, .window = target, .type = atom(type)};
        // The messages of this protocol begin with the window of the sender, so the receiver knows
        // whom to answer. The four given values follow it.
        event.data.data32[0] = window_;
        std::ranges::copy(data, event.data.data32 + 1);
        // With an event mask of 0, the server passes the event to the client that created the
        // target window.
        xcb_send_event(server_, false, target, 0, reinterpret_cast<const char*>(&event));
        // xcb collects requests in a buffer. Without the flush, dropOn() could wait for replies to
        // messages that never left.
        xcb_flush(server_);
    }
    void answer(const xcb_selection_request_event_t& request) {
        // A request for the data itself gets the content of the file; any other gets the
        // one-letter answer about saving.
        const bool isContent = request.target == atom("application/octet-stream");
        set(request.requestor, request.property, isContent ? content_ : answer_);
        // Sent after the property is written, because the requestor reads the property as soon as
        // it is notified. The fields repeat those of the request, so that it can tell which one
        // this answers.
        const xcb_selection_notify_event_t event{.response_type = XCB_SELECTION_NOTIFY,
                                                 .time = request.time,
                                                 .requestor = request.requestor,
                                                 .selection = request.selection,
                                                 .target = request.target,
                                                 .property = request.property};
        xcb_send_event(server_, false, request.requestor, 0, reinterpret_cast<const char*>(&event));
        xcb_flush(server_);
    }

    const std::string answer_, content_;
    // Without a name, xcb takes the display from DISPLAY, so an XScreen must exist before this
    // object.
    xcb_connection_t* const server_ = xcb_connect(nullptr, nullptr);
    // Needs the connection, so it must stay declared after server_: members are initialised in the
    // order of their declaration.
    const xcb_window_t window_ = xcb_generate_id(server_);
};

// Each test gets a new fixture, whose constructor sets the scale before the test makes its App.
// The X server is shared by the whole suite, so pointer, buttons and keys keep their state from
// one test to the next.
struct RealInput : testing::TestWithParam<const char*> {
    RealInput() { setenv("QT_SCALE_FACTOR", GetParam(), 1); }
    ~RealInput() override { unsetenv("QT_SCALE_FACTOR"); }
    static void SetUpTestSuite() { screen = std::make_unique<XScreen>(); }
    // Without this, the server would run on and DISPLAY would stay set for the suites that follow,
    // until the program ends.
    static void TearDownTestSuite() { screen.reset(); }
    inline static std::unique_ptr<XScreen> screen;
};
// xdotool counts in pixels and the views don't, so the tests below multiply positions by the
// window's scale.
INSTANTIATE_TEST_SUITE_P(Scales, RealInput, testing::Values("1", "1.5", "2"));

// A chosen item logs its title, and the menu logs "opens" before it appears. The actions keep a
// reference to the log, which must therefore outlive the menu.
Ref<Menu> makeMenu(Log& log) {
    const auto menu = makeRef<Menu>();
    for (const char* title : {"first", "second"}) {
        menu->items.push_back(makeRef<MenuItem>());
        menu->items.back()->title = title;
        menu->items.back()->action = [&log](MenuItem& item) { log.push_back(item.title); };
    }
    menu->willOpen = [&log](Menu&) { log.push_back("opens"); };
    return menu;
}

}  // namespace

// Runs this same program again as a child, which inherits the X display from the environment. The
// path contains getpid(), since /proc/self would mean the process that the shell starts. The
// filter doesn't name this suite, so the child doesn't start children of its own.
TEST(UnderX, AllIsTheSameAsWithoutAScreen) {
    const XScreen screen;
    // Leaves out tests that must paint within a certain time, since the X server may delay them.
    RunTool(
        FormatString("/proc/%d/exe --gtest_filter=Events.*:Loop.*:View.*:ScrollView.*:Window.*:Modal.*:Driver.*:"
                     "TextFields.*:TextViews.*:ComboBoxes.*:Menus.*:Buttons.*:Controls.*:DragTest.*:Alert.*:"
                     "FilePanelTest.*:ColourPanel.*:-View.OnePass* 2>&1",
                     getpid()));
}

// The desktop doesn't blend windows: transparent parts would be black.
TEST(UnderX, TipsHaveNoBlackCorners) {
    struct Disc : View {
        void draw(Painter& painter, Rect) override {
            // A radius of 20 is half the side of the tip, so this paints a white circle and leaves
            // the four corners untouched.
            painter.fill(look::rounded(bounds(), 20), true, Brush::solid({1, 1, 1, 1}));
        }
    };
    const XScreen screen;
    App app("test");
    const auto below = makeRef<Window>(Rect{100, 100, 200, 200}, Window::Plain);
    const auto tip = makeRef<Window>(Rect{150, 150, 40, 40}, Window::Plain, Window::Kind::Tip);
    for (const auto& window : {below, tip}) window->setBackground({1, 1, 1, 1});
    tip->setTransparent(true);
    tip->setContent(makeRef<Disc>());
    below->show();
    below->addChild(*tip);
    tip->show();
    EXPECT_EQ(runDriven([&](Driver&) {
                  // The picture covers 140 to 200 in both directions, so it holds the tip from 150
                  // to 190 and a margin of 10 pixels. Window and tip are white, and the darkest
                  // value is 1 only if no pixel differs, the corners included.
                  EXPECT_EQ(RunTool("import -window root -crop 60x60+140+140 -format '%[fx:minima]' info:"), "1");
              }),
              0);
}

// Remote desktops often have 16 bits a pixel, so Qt doesn't paint in a format of ours.
TEST(UnderX, ViewsStandInTheirPlaceOnScreensOfFewColours) {
    struct Block : View {
        using View::View;
        // White on the black window, so a shift in any direction brings black pixels into the
        // picture below.
        void draw(Painter& painter, Rect) override { painter.fill(bounds(), Brush::solid({1, 1, 1, 1})); }
    };
    const XScreen screen(16);
    App app("test");
    const auto window = makeRef<Window>(Rect{100, 100, 200, 200}, Window::Plain);
    window->setBackground({0, 0, 0, 1});
    const auto content = makeRef<View>(Rect{0, 0, 200, 200});
    content->insert(makeRef<Block>(Rect{60, 40, 50, 50}));
    window->setContent(content);
    window->show();
    EXPECT_EQ(runDriven([&](Driver&) {
                  // The block lies at (60, 40) in a window at (100, 100), so it begins at (160,
                  // 140) on the screen. The picture fits it exactly, and a block that is one pixel
                  // off would give 0. The two offsets differ, so swapped axes would show as well.
                  EXPECT_EQ(RunTool("import -window root -crop 50x50+160+140 -format '%[fx:minima]' info:"), "1");
              }),
              0);
}

TEST(UnderX, TipsGrowWithTheirText) {
    struct Block : View {
        void draw(Painter& painter, Rect) override { painter.fill(bounds(), Brush::solid({0, 0, 0, 1})); }
    };
    const XScreen screen;
    App app("test");
    const auto below = makeRef<Window>(Rect{100, 100, 200, 200}, Window::Plain);
    const auto tip = makeRef<Window>(Rect{150, 150, 20, 20}, Window::Plain, Window::Kind::Tip);
    below->setBackground({1, 1, 1, 1});
    tip->setTransparent(true);
    tip->setContent(makeRef<Block>());
    below->show();
    below->addChild(*tip);
    tip->show();
    // The tip is already on the screen when it grows from 20 to 60, and is then shown again as it
    // is.
    tip->setFrame({150, 150, 60, 20});
    tip->show();
    EXPECT_EQ(runDriven([&](Driver&) {
                  // The tip is black and the window below it white, so the brightest value is 0
                  // only if the tip covers its whole new width. If it had stayed 20 wide, the
                  // white beside it would give 1.
                  EXPECT_EQ(RunTool("import -window root -crop 60x20+150+150 -format '%[fx:maxima]' info:"), "0");
              }),
              0);
}

// After a key, the tip about it may cover the next thing that the user clicks.
TEST(UnderX, ClicksPassThroughTips) {
    const XScreen screen;
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>(Rect{100, 100, 200, 200});
    const auto covered = makeRef<Recorder>(log, "covered", Rect{0, 0, 200, 200});
    const auto tip = makeRef<Window>(Rect{150, 150, 60, 60}, Window::Plain, Window::Kind::Tip);
    window->content()->insert(covered);
    window->show();
    window->addChild(*tip);
    tip->show();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  // The tip covers 150 to 210, so (180, 180) lies in it, and also over the view in
                  // the window below.
                  RunTool("xdotool mousemove 180 180 click 1");
                  EXPECT_TRUE(user.waitFor([&] { return !log.empty() && log.back() == "covered: up1"; }));
              }),
              0);
}

// The X server reports a release before each repeat, unless it is asked not to.
TEST(UnderX, AHeldKeyIsPressedAndReleasedOnce) {
    struct Keys : Recorder {
        using Recorder::Recorder;
        // Repeats are only noted, so the two counts hold real presses and releases. Returning true
        // marks the key as handled.
        bool key(const KeyEvent& event) override {
            if (event.repeat) {
                hasRepeated = true;
            } else {
                ++(event.kind == KeyEvent::Down ? presses : releases);
            }
            return true;
        }
        int presses = 0, releases = 0;
        bool hasRepeated = false;
    };
    const XScreen screen;
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>();
    const auto keys = makeRef<Keys>(log, "keys", Rect{0, 0, 50, 50});
    keys->focusable = true;
    window->content()->insert(keys);
    window->show();
    window->setFocus(keys.get());
    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  // Held long enough for the server to begin repeating the key.
                  RunTool("xdotool keydown a sleep 1 keyup a");
                  EXPECT_TRUE(user.waitFor([&] { return keys->releases > 0; }));
              }),
              0);
    // Without a repeat, the two counts below would be 1 in any case and prove nothing.
    EXPECT_TRUE(keys->hasRepeated);
    EXPECT_EQ(keys->presses, 1);
    EXPECT_EQ(keys->releases, 1);
}

// The release of a key that opens a dialog may come when the dialog already blocks the window.
TEST(UnderX, TheKeyThatOpenedADialogCanBePressedAgainThere) {
    const XScreen screen;
    App app("test");
    Log log;
    const auto dialog = makeRef<TestWindow>();
    struct Opener : Recorder {
        using Recorder::Recorder;
        // Stays in runModal until the dialog ends, so the release of this key comes while its
        // press is still being handled.
        bool key(const KeyEvent& event) override {
            if (event.kind == KeyEvent::Down) runModal(*dialog);
            return true;
        }
        TestWindow* dialog = nullptr;
    };
    const auto window = makeRef<TestWindow>();
    const auto opener = makeRef<Opener>(log, "opener", Rect{0, 0, 50, 50});
    const auto field = makeRef<Recorder>(log, "field", Rect{0, 0, 50, 50});
    opener->dialog = dialog.get();
    opener->focusable = field->focusable = field->takesKeys = true;
    window->content()->insert(opener);
    dialog->content()->insert(field);
    window->show();
    // Both windows get their focus in advance, so the first key reaches the opener and the second
    // the field, without a click.
    window->setFocus(opener.get());
    dialog->setFocus(field.get());
    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  RunTool("xdotool key a");
                  ASSERT_TRUE(user.waitFor([&] { return dialog->isKey(); }));
                  // The same key on purpose: the field must see a new press, though the first one
                  // began in the other window.
                  RunTool("xdotool key a");
                  EXPECT_TRUE(user.waitFor([&] { return !log.empty() && log.back() == "field: key a"; }));
                  // Lets runModal return, and with it the opener's handler, which would otherwise
                  // still be waiting when the driver is done.
                  user.onMain([&] { stopModal(*dialog, 1); });
              }),
              0);
}

// Some window managers activate the window only after the press, if Shift is held.
TEST(UnderX, ADragGoesOnWhenItsWindowBecomesActive) {
    const XScreen screen;
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>(Rect{100, 100, 200, 200});
    const auto panel = makeRef<TestWindow>(Rect{500, 100, 200, 200});
    const auto canvas = makeRef<Recorder>(log, "canvas", Rect{0, 0, 200, 200});
    canvas->takes = true;
    // From the press on, mouse events belong to the canvas, until something releases the capture.
    canvas->pressed = [&] { capture::take(*canvas); };
    window->content()->insert(canvas);
    window->show();
    panel->show();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  // The panel is shown last and gets the keyboard, so the press below meets a
                  // window that isn't active.
                  ASSERT_TRUE(user.waitFor([&] { return panel->isKey(); }));
                  RunTool("xdotool mousemove 200 200 keydown shift mousedown 1");
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  // The window has become active in the middle of the drag, and that must not take
                  // the mouse away from the canvas.
                  EXPECT_EQ(capture::holder(), canvas.get());
                  RunTool("xdotool mouseup 1 keyup shift");
              }),
              0);
}

// The file must get into our folder, whatever its name is.
TEST(UnderX, FilesThatOtherProgramsPromise) {
    // Asks only for lists of files, while the other program offers a promised file and plain data.
    // The drop must reach this view all the same.
    struct Drop : View {
        Drop() : View({0, 0, 200, 200}) { acceptDrops({"text/uri-list"}); }
        int dragEntered(const DragInfo&) override { return 1; }
        int dragMoved(const DragInfo&) override { return 1; }
        bool drop(const DragInfo& drag) override { return isTaken = takePromisedFiles(drag, folder); }
        std::string folder;
        bool isTaken = false;
    };
    // The answers follow the protocol for saving by drag and drop. With "S", the other program
    // says that it saves the file itself, so the drop counts as taken though the folder is still
    // empty. With "F" it can't, and the receiver must fetch the content and write the file. With
    // "E" the drop has failed.
    const struct {
        const char *answer, *content;
        bool isTaken;
        std::vector<std::string> files;
    } cases[] = {
        {"S", "", true, {}},  // it is still writing
        {"F", "пиксели", true, {"Закат.png"}},
        {"E", "", false, {}},
    };
    const XScreen screen;
    App app("test");
    const auto window = makeRef<Window>(Rect{100, 100, 200, 200}, Window::Plain);
    const auto view = makeRef<Drop>();
    window->setTitle("receiver");
    window->setContent(view);
    window->show();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  // The other program needs the id that the X server knows, which is found by the
                  // title set above.
                  const auto id = static_cast<xcb_window_t>(std::stoul(RunTool("xdotool search --name receiver")));
                  for (const auto& c : cases) {
                      // A new folder for each case, so that a file from an earlier one can't be
                      // counted again.
                      view->folder = ScratchFolder();
                      // The temporary object lives until dropOn() returns, so its selection is
                      // free again before the next case claims it. The name tries to lead out of
                      // the folder with "../", and the file must still end up inside as
                      // "Закат.png".
                      PromisingProgram("../Закат.png", c.answer, c.content).dropOn(id, 150, 150);
                      EXPECT_EQ(view->isTaken, c.isTaken) << c.answer;
                      EXPECT_EQ(FilesIn(view->folder), c.files) << c.answer;
                  }
              }),
              0);
}

TEST_P(RealInput, MouseKeysResizeAndClose) {
    struct RealWindow : TestWindow {
        explicit RealWindow(Log& l) : TestWindow({200, 150, 300, 100}), log(l) {}
        bool shouldClose() override { return log.push_back("may close?"), true; }
        // The size is changed from outside by moving the right and lower edges, so x must stay and
        // the width must grow. Even at scale 2, 640 pixels are 320 units, more than the 300 at the
        // start. Returning to unchanged accepts the new size.
        Rect willResize(Rect from, Rect to) override {
            EXPECT_EQ(from.x, to.x);
            EXPECT_LT(from.w, to.w);
            return to;
        }
        Log& log;
    };
    App app("test");
    Log log;
    const auto window = makeRef<RealWindow>(log);
    window->setTitle("real");
    const auto left = window->add(log, "left", {10, 10, 50, 50}, 1);
    const auto right = window->add(log, "right", {100, 10, 50, 50}, 2);
    // Only the left view can have the focus, so the keys below go there although the mouse is by
    // then over the right one.
    left->focusable = true;
    const Connection started = window->resizeStarted.Connect([&] { log.push_back("resize started"); });
    const Connection ended = window->resizeEnded.Connect([&] { log.push_back("resize ended"); });
    window->show();

    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  // Takes the middle of a view of 50 by 50 to the screen and then to pixels: at
                  // scale 1.5, a coordinate of 100 becomes 150.
                  const auto pixelOf = [&](const Ref<Recorder>& view) {
                      Point at;
                      user.onMain([&] { at = view->toScreen({25, 25}); });
                      return FormatString("%d %d", at.x * window->scale(), at.y * window->scale());
                  };
                  // Compares only the last line of the log, so it suits the final event of a
                  // series.
                  const auto heard = [&](const char* last) {
                      return user.waitFor([&] { return !log.empty() && log.back() == last; });
                  };
                  user.onMain([&] { log.clear(); });
                  RunTool("xdotool mousemove " + pixelOf(left) + " click 1");
                  EXPECT_TRUE(heard("left: up1"));
                  // The button goes down over the left view and up over the right one. Button 4 is
                  // one step of the wheel upwards, and it must reach the view under the mouse, not
                  // the one that was pressed.
                  RunTool("xdotool mousedown 1 mousemove " + pixelOf(right) + " mouseup 1 click 4");
                  EXPECT_TRUE(heard("right: wheel"));
                  EXPECT_EQ(right->lastMouse.dy, 1);
                  // With Shift held, the same step moves sideways: it arrives as dx, and dy is 0.
                  RunTool("xdotool keydown shift click 4 keyup shift");
                  EXPECT_TRUE(user.waitFor([&] { return right->lastMouse.dx == 1; }));
                  EXPECT_EQ(right->lastMouse.dy, 0);
                  RunTool("xdotool key ctrl+c key --delay 20 a");
                  EXPECT_TRUE(heard("left: key a"));
                  // The capital letter stands for the key, although Shift isn't held.
                  EXPECT_EQ(left->lastKey.ch, 'A');

                  // log.front() is checked after the resize, so lines from the keys and the mouse
                  // must be gone.
                  user.onMain([&] { log.clear(); });
                  RunTool("xdotool search --name real windowsize --sync 640 480");
                  EXPECT_TRUE(heard("resize ended"));
                  user.onMain([&] {
                      EXPECT_EQ(log.front(), "resize started");
                      // The program that resizes counts in pixels: at scale 1.5, 640 pixels are
                      // 426.67 units, rounded to 427.
                      EXPECT_EQ(window->content()->frame().w, std::round(640 / window->scale()));
                      EXPECT_GT(window->frame().h, window->content()->frame().h) << "the title bar";
                  });
                  // The window manager turns this key into a request to close, and shouldClose()
                  // agrees to it.
                  RunTool("xdotool key alt+F4");
                  EXPECT_TRUE(user.waitFor([&] { return !window->isVisible(); }));
              }),
              0);
    EXPECT_THAT(log, testing::Contains("may close?"));
}

TEST_P(RealInput, MenusOpenUnderTheHand) {
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>(Rect{200, 150, 400, 200});
    const auto left = window->add(log, "left", {10, 10, 50, 50}, 1);
    const auto right = window->add(log, "right", {300, 10, 50, 50}, 2);
    const Ref<Menu> menu = makeMenu(log);
    // popUp() returns only when the menu has closed, so "closed" is logged inside the same press
    // that opened it. The point (0, 50) is the lower left corner of the view.
    left->pressed = [&] {
        menu->popUp(left->toScreen({0, 50}), *left);
        log.push_back("closed");
    };
    window->show();

    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  // Turns a point of the left view into a command for xdotool, in pixels. The
                  // spaces at both ends let it stand between other commands.
                  const auto place = [&](Point p) {
                      user.onMain([&] { p = left->toScreen(p); });
                      return FormatString(" mousemove %d %d ", p.x * window->scale(), p.y * window->scale());
                  };
                  // Looks through the whole log, since "closed" and the title of the item may come
                  // in either order.
                  const auto heard = [&](const char* what) {
                      return user.waitFor([&] { return std::count(log.begin(), log.end(), what) > 0; });
                  };
                  // Drags through the menu while the button is held.
                  RunTool("xdotool" + place({25, 25}) + "mousedown 1");
                  EXPECT_TRUE(heard("opens"));
                  user.settle();
                  // Moves in small steps, as a hand would, since one jump would give the menu a
                  // single event. The menu begins at y = 50, and the last step ends on its second
                  // item, where the release chooses it.
                  for (const double y : {60, 65, 75, 90}) RunTool("xdotool" + place({35, y}) + "sleep 0.02");
                  RunTool("xdotool mouseup 1");
                  EXPECT_TRUE(heard("closed"));
                  EXPECT_TRUE(heard("second"));

                  // A press outside closes the menu, and has no other effect.
                  user.onMain([&] { log.clear(); });
                  // This time the button is released at once, and the menu must stay open.
                  RunTool("xdotool" + place({25, 25}) + "click 1");
                  EXPECT_TRUE(heard("opens"));
                  user.settle();
                  // Counted from the left view, (315, 25) is (325, 35) in the content: the middle
                  // of the right view, which would log the press if the menu let it through.
                  RunTool("xdotool" + place({315, 25}) + "click 1");
                  EXPECT_TRUE(heard("closed"));
                  user.settle();
                  EXPECT_THAT(log, testing::Not(testing::Contains("right: down1")));
              }),
              0);
}

// Under Wayland, windows don't know their position on the screen.
TEST(UnderWayland, PressesAndMenusMeetTheHand) {
    const WaylandScreen screen;
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>(Rect{0, 0, 400, 300});
    const auto left = window->add(log, "left", {10, 10, 50, 50}, 1);
    const auto right = window->add(log, "right", {200, 10, 50, 50}, 2);
    const Ref<Menu> menu = makeMenu(log);
    // Keeps the mouse until the test releases it below, so the release of the button must come to
    // this view.
    left->pressed = [&] { capture::take(*left); };
    right->pressed = [&] { menu->popUp(right->toScreen({0, 50}), *right); };
    std::optional<Point> seen;
    // Notes where in the window the mouse is, and returns false so that the event goes on to the
    // views.
    const EventFilter mouse([&](const MouseEvent& event) { return seen = event.window, false; }, {});
    window->show();

    EXPECT_EQ(
        runDriven([&](Driver& user) {
            ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
            user.onMain([&] { window->zoom(); });
            ASSERT_TRUE(user.waitFor([&] { return window->isZoomed(); }));
            // Brings the pointer into the desktop's window for the first time, as it began outside
            // in the corner.
            RunTool("xdotool mousemove 600 400");
            // Finds the window's corner on the X screen, which the program itself can't tell: if
            // the mouse is moved to (640, 450) and the window sees it at (500, 330), the corner is
            // at (140, 120).
            const auto originAt = [&](int x, int y) {
                // Without the reset, the wait below would be content with the position of an
                // earlier move.
                user.onMain([&] { seen.reset(); });
                RunTool(FormatString("xdotool mousemove %d %d", x, y));
                EXPECT_TRUE(user.waitFor([&] { return seen.has_value(); }));
                return Point{x - seen->x, y - seen->y};
            };
            // Events from before the resize may still arrive, so this repeats until the result is stable.
            Point origin = originAt(640, 450), before;
            // Ends when two measurements in a row agree, or after 50 of them. The target moves by
            // one pixel each time, because a pointer that stays in place causes no event.
            for (int i = 0; i < 50 && origin != before; ++i) {
                before = origin;
                origin = originAt(600 + i, 400 + i);
            }
            const auto click = [&](const Ref<Recorder>& view, Point p) {
                user.onMain([&] { p = view->toWindow(p); });
                RunTool(FormatString("xdotool mousemove %d %d sleep 0.1 click 1", origin.x + p.x, origin.y + p.y));
            };
            const auto heard = [&](const char* what) {
                return user.waitFor([&] { return std::count(log.begin(), log.end(), what) > 0; });
            };
            click(left, {20, 30});
            EXPECT_TRUE(heard("left: up1"));
            // The position on the screen may be wrong here, but the way there and back must agree,
            // so that a view still finds the right point in itself.
            EXPECT_EQ(left->fromScreen(left->lastMouse.screen), (Point{20, 30}));
            // While the left view holds the mouse, the click on the right one would go to the left
            // as well.
            user.onMain([] { capture::release(); });
            click(right, {25, 25});
            EXPECT_TRUE(heard("opens"));
            user.settle();
            // 40 below the lower edge of the view, where the second item of the open menu lies.
            click(right, {35, 90});
            EXPECT_TRUE(heard("second"));
        }),
        0);
}

// The program doesn't know how far its window is from the lower edge of the screen.
TEST(UnderWayland, ListsStayInTheirWindow) {
    const WaylandScreen screen;
    App app("test");
    const auto window = makeRef<TestWindow>(Rect{0, 0, 400, 300});
    // The list ends at y = 224 in a window 300 high, so only 76 are left below it for ten items.
    const auto list = makeRef<PullDown>(Rect{100, 200, 200, 24});
    list->menu = makeRef<Menu>();
    for (int i = 0; i < 10; ++i) {
        list->menu->items.push_back(makeRef<MenuItem>());
        list->menu->items.back()->title = std::to_string(i);
    }
    window->content()->insert(list);
    window->show();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  ASSERT_TRUE(user.waitFor([&] { return window->isKey(); }));
                  // Posted rather than called through onMain, so the driver doesn't depend on
                  // open() returning while the menu is open.
                  post([&] { list->open(); });
                  ASSERT_TRUE(user.waitFor([] { return isMenuOpen(); }));
                  user.onMain([&] {
                      // There is an active popup here, because the wait above has seen the menu
                      // open.
                      const QRect menu = QApplication::activePopupWidget()->geometry();
                      // Shows that the menu really is too high for the 76 below the list, so it
                      // can lie inside the window only if it was moved up.
                      EXPECT_GT(menu.height(), 200);
                      EXPECT_TRUE(QRect(0, 0, 400, 300).contains(menu)) << menu.y();
                  });
                  // Closes the menu, so that nothing is open when the driver finishes.
                  user.key("Escape");
              }),
              0);
}

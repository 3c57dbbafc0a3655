#include <thread>

#include <gmock/gmock.h>

#include "gui/windows/embedded_window.h"
#include "platform/loop.h"

using testing::ElementsAre;

namespace {

struct Listener : LWindow {
    void OnCommand(int id, int notifyCode) override {
        got.emplace_back(notifyCode, id);
        if (closeAt > 0 && static_cast<int>(got.size()) == closeAt) EndDialog(kCommandCancel);
    }
    void UpdateControls() override { ++updates; }
    void Open() {
        CreateNativeWindow({100, 100}, platform::Window::Titled);
        ShowModeless(nullptr, LPlacement::AsItIs);
    }
    std::vector<std::pair<int, int>> got;
    int closeAt = 0, updates = 0;
};

void TurnUntilIdle() {
    while (platform::runOnce(0.01) == platform::Pass::Handled) {
    }
}

struct Note {
    std::string text;
};
struct Question {
    int* answer;
};

struct Pane : LEmbeddedWindow {
    bool OnMessage(const LWindowMessage& message) override {
        return message.Handle([](const Question& question) { *question.answer = 7; });
    }
};

struct Frame : LWindow {
    bool OnMessage(const LWindowMessage& message) override {
        return message.Handle([&](const Note& note) { notes.push_back(note.text); },
                              [](const Question& question) { *question.answer = 0; });
    }
    std::vector<std::string> notes;
};

}  // namespace

// Threads address windows by number. A closed window gets no more commands, and neither does its successor.
TEST(Commands, FromFourThreads) {
    const platform::App app("test");
    constexpr int kThreads = 4, kPosts = 1000;
    Listener open, ending;
    ending.closeAt = 500;
    for (Listener* window : {&open, &ending}) {
        window->Open();
        TurnUntilIdle();
        window->got.clear();
    }
    const LWindowId ids[] = {open.Id(), ending.Id()};
    std::vector<std::thread> threads;
    for (int thread = 0; thread < kThreads; ++thread) {
        threads.emplace_back([&, thread] {
            for (int i = 0; i < kPosts; ++i) {
                for (const LWindowId id : ids) PostCommandToWindow(id, i, thread);
            }
        });
    }
    while (ending.IsCreated()) platform::runOnce(1);
    ending.closeAt = 0;
    ending.Open();
    for (std::thread& thread : threads) thread.join();
    TurnUntilIdle();

    EXPECT_EQ(open.got.size(), kThreads * kPosts);
    std::stable_sort(open.got.begin(), open.got.end(), [](auto& a, auto& b) { return a.first < b.first; });
    for (int i = 0; i < kThreads * kPosts; ++i) {
        ASSERT_EQ(open.got[static_cast<size_t>(i)], std::pair(i / kPosts, i % kPosts));
    }
    EXPECT_EQ(ending.got.size(), 501U) << "and the new window's own first command";
}

TEST(Commands, RefreshWhatShows) {
    const platform::App app("test");
    Listener window;
    EXPECT_FALSE(window.SendCommand(1)) << "there is nothing yet";
    window.Open();
    TurnUntilIdle();
    window.updates = 0;
    EXPECT_TRUE(window.SendCommand(1));
    EXPECT_FALSE(window.SendCommand(kNoCommand));
    EXPECT_EQ(window.updates, 2);
    window.ShowWindow(false);
    TurnUntilIdle();
    window.updates = 0;
    window.SendCommand(1);
    EXPECT_EQ(window.updates, 0);
}

TEST(Messages, GoUpToWhoTakesThem) {
    const platform::App app("test");
    Frame frame;
    Pane pane;
    frame.CreateNativeWindow({100, 100}, platform::Window::Titled);
    pane.CreateAndFit(frame);
    const auto view = platform::makeRef<platform::View>();
    pane.GetView()->insert(view);

    int answer = -1;
    EXPECT_TRUE(SendMessageToWindow(*view, Question{&answer}));
    EXPECT_EQ(answer, 7);
    EXPECT_TRUE(SendMessageToWindow(*view, Note{"up"}));
    EXPECT_FALSE(SendMessageToWindow(*view, 5)) << "nobody knows it";

    PostMessageToWindow(*view, Note{"later"});
    std::thread worker([id = pane.Id()] {
        PostMessageToWindow(id, Note{"from a thread"});
        EXPECT_TRUE(SendMessageToWindow(id, Note{"waited for"}));
    });
    while (frame.notes.size() < 4) platform::runOnce(1);
    worker.join();
    EXPECT_THAT(frame.notes, ElementsAre("up", "later", "from a thread", "waited for"));

    PostMessageToWindow(*view, Note{"too late"});
    pane.DestroyWindow();
    TurnUntilIdle();
    EXPECT_EQ(frame.notes.size(), 4U);
}

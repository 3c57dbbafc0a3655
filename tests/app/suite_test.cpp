// Other programs of the maker: starting them, sending them work, and the dialog that offers them.
#include <future>

#include "app/suite/launcher.h"
#include "app/suite/program_list.h"
#include "app/suite/related_programs.h"
#include "app/suite/sound_editor.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/local_socket.h"
#include "corelib/settings/settings.h"
#include "corelib/threads/thread.h"
#include "editor/command_ids.h"
#include "gui/system_services.h"
#include "platform/desktop.h"
#include "tests/app/editor.h"
#include "tests/net/service_test.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Point;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr int kPrograms = 102, kSearchText = 105, kSearch = 106, kNewsletter = 110;  // controls of the dialog

// Replaces these programs by scripts. Each writes its arguments to a file, and ends when a file called "end" appears or
// the test is over.
class Suite : public EditorTest {
protected:
    Suite() : home_(ScratchFolder()), usualHome_(getenv("HOME")) {
        // Programs that the editor starts inherit HOME, and this is how the scripts find the
        // scratch folder.
        setenv("HOME", home_.c_str(), 1);
        DeleteSettingSection("SuiteUsage");
    }
    ~Suite() override {
        // Ends scripts that still run. The file goes to home_, so it doesn't matter that HOME is
        // set back afterwards.
        Write("end", "");
        setenv("HOME", usualHome_.c_str(), 1);
        // The opener of a test refers to local variables of that test, so it must not outlive it.
        platform::setUrlOpener({});
    }

    void Write(const std::string& name, const std::string& text) {
        EXPECT_TRUE(WriteWholeFile(JoinPath(home_, name), text, 0755));
    }
    // A missing file reads as an empty text, so a test that cares about the difference has to ask
    // FileExists.
    std::string Read(const std::string& name) { return ReadWholeFile(JoinPath(home_, name)).value_or(""); }

    void Install(const std::string& name) {
        const std::string folder = JoinPath(GetApplicationsFolder(), name);
        CreateFolderTree(folder);
        // printf repeats its format for each argument, which gives one line per argument. Every
        // start overwrites "given", so the file tells about the latest start.
        const std::string script =
            "#!/bin/sh\nprintf '%s\\n' \"$@\" > \"$HOME/given\"\n"
            "while [ -d \"$HOME\" ] && ! [ -e \"$HOME/end\" ]; do sleep 0.05; done\n";
        EXPECT_TRUE(WriteWholeFile(JoinPath(folder, name), script, 0755));
    }

    const std::string home_, usualHome_;
};

}  // namespace

TEST_F(Suite, ArgumentsArriveAsTheyAre) {
    Install("pictavo");
    // Each of these would change on its way through a shell: the space splits, the quotes vanish,
    // $(touch x) runs and the semicolon ends the command.
    const std::vector<std::string> arguments = {"a b", "\"c\"", "$(touch x)", "-option", "d;e"};
    TellingTask task;
    EXPECT_EQ(StartRelatedProgram(task, {.name = "Pictavo", .arguments = arguments}), LResult::Done);
    EXPECT_EQ(Read("given"), "a b\n\"c\"\n$(touch x)\n-option\nd;e\n");
    EXPECT_EQ(task.told, "");

    // Clipvane isn't installed here. The failure has to be told to the user with the name of the
    // program, while the successful start above told nothing.
    EXPECT_EQ(StartRelatedProgram(task, {.name = "Clipvane"}), LResult::Failed);
    EXPECT_THAT(task.told, HasSubstr("Clipvane"));
    EXPECT_EQ(RunProgramAndWait(task, {"/no/such program", "x"}, true), LResult::Failed);
    EXPECT_THAT(task.told, HasSubstr("/no/such program не существует"));
}

TEST_F(Suite, WaitsUntilAProgramIsClosed) {
    Install("pictavo");
    // Cancelled has to come first. The file "end" stays once it is written, and a script started
    // after that would finish at once.
    for (const LResult expected : {LResult::Cancelled, LResult::Done}) {
        LResult result = LResult::Failed;
        LThread thread;
        thread.StartThread(
            [&](LTaskContext& task) { result = StartRelatedProgram(task, {.name = "Pictavo", .wait = true}); });
        // The wait has to time out. In the first pass the task is then stopped while the script
        // runs, in the second one the script ends by itself.
        EXPECT_FALSE(thread.Finished().Wait(1500)) << "it still runs";
        if (expected == LResult::Done) {
            Write("end", "");
            EXPECT_TRUE(thread.Finished().Wait(30'000));
        }
        // After this the thread no longer writes to `result`, so it can be read here.
        thread.StopAndWait();
        EXPECT_EQ(result, expected);
    }
}

TEST_F(Suite, TheSoundEditorGetsItsRequest) {
    Install("sonvelt");
    Run({}, [&](Driver& user) {
        const std::string song = "/music/Моя песня.mp3";
        bool isStarted = false;
        // The call is posted, so onMain doesn't have to wait for it and the script can poll
        // `isStarted`.
        user.onMain([&] { platform::post([&] { isStarted = SendToSoundEditor(editor_, song); }); });
        EXPECT_TRUE(user.waitFor([&] { return isStarted; }));
        // Nobody listens yet, so the program is started, and the path arrives as one argument in
        // spite of its space.
        EXPECT_EQ(Read("given"), song + "\n");

        // A program that is already listening isn't started again, even if it reads slowly.
        std::promise<std::string> heard;
        // The promise is declared before the listener and so is destroyed after it, which keeps it
        // valid for the handler.
        LPipeListenerWithThreads sonvelt;
        sonvelt.Start("Sonvelt", [&](LTaskContext& task, int socket) {
            std::string got;
            LWaitSet ready;
            ready.Add(socket);
            char block[4096];
            // Ends when the sender closes the connection, when reading fails or when the task is
            // stopped. With 4096 bytes at a time, the message of 33284 bytes takes at least nine
            // reads with a pause after each.
            for (ssize_t more = 1; more > 0 && task.WaitAny(ready) == LWait::Ready;) {
                more = read(socket, block, sizeof block);
                if (more > 0) got.append(block, static_cast<size_t>(more));
                task.Sleep(10);
            }
            heard.set_value(got);
        });
        // A second start of the script would overwrite this text, so finding it unchanged below
        // proves that no program was started.
        Write("given", "nothing new");
        bool isSent = false;
        user.onMain([&] { platform::post([&] { isSent = SendToSoundEditor(editor_, "-restore"); }); });
        EXPECT_TRUE(user.waitFor([&] { return isSent; }));
        // Blocks until the handler has seen the end of the stream, so the size below is that of
        // the whole message.
        const std::string message = heard.get_future().get();
        EXPECT_EQ(message.size(), 33'284u);
        // The name follows the first four bytes, and the text begins at offset 264. The length 12
        // is given because the literal contains null characters, which would otherwise cut it
        // short.
        EXPECT_EQ(message.substr(0, 12), std::string("\2\0\0\0Sonvelt\0", 12));
        EXPECT_STREQ(message.c_str() + 264, "-restore");
        EXPECT_EQ(Read("given"), "nothing new");
        sonvelt.Stop();
    });
}

TEST_F(Suite, LauncherStartsWhatIsInstalled) {
    Install("clipvane");
    std::string opened;
    // Records the address instead of opening a browser, and reports success.
    platform::setUrlOpener([&](const std::string& url) {
        opened = url;
        return true;
    });
    // Fixed hosts make the addresses below predictable. The section is deleted at the end so that
    // later tests don't see it.
    WriteSetting("ServiceHosts", "MakerSite", "maker.example");
    WriteSetting("ServiceHosts", "MakerSecondSite", "second.example");
    Run({}, [&](Driver& user) {
        user.onMain([&] { editor_->QueueCommand(kCmdOtherPrograms); });
        EXPECT_TRUE(user.waitFor([&] { return user.tree({}).find("Посмотрите остальные") != std::string::npos; }));
        user.grab({}, GalleryPath("launcher"));

        user.click({.tag = kSearchText});
        user.type("a b");
        user.click({.tag = kSearch});
        // The typed space has to arrive as %20, and further down the @ of the mail address as %40.
        EXPECT_EQ(opened, "https://maker.example/cgi-bin/search-ru.exe?q=a%20b&site=maker.example");
        setenv("EMAIL", "anna@example.org", 1);
        user.click({.tag = kNewsletter});
        EXPECT_EQ(opened, "https://maker.example/software/newsletter.html?email=anna%40example.org");
        unsetenv("EMAIL");
        // A click on the left part of a row opens the page of the program, and one at x = 650
        // tries to start it.
        user.click({.tag = kPrograms, .at = Point{40, 20}});
        EXPECT_EQ(opened, "https://second.example/vidomorf/ru/index.html?ref=tessalysuite");

        user.click({.tag = kPrograms, .at = Point{650, 30}});  // a program that isn't installed
        EXPECT_TRUE(user.waitFor([&] { return user.tree({}).find("не может запустить") != std::string::npos; }));
        user.grab({}, GalleryPath("launcher-missing"));
        // Closes the message, which would otherwise keep the wheel and the next click from the
        // list.
        user.key("Return");
        // Installed programs are listed last, so Clipvane is reached by scrolling to the end.
        user.wheel({.tag = kPrograms}, 0, -5000);
        user.grab({}, GalleryPath("launcher-end"));
        user.click({.tag = kPrograms, .at = Point{650, 240}});
        // The script writes this file when it runs, so it shows a real start and not just a click
        // that was accepted.
        EXPECT_TRUE(user.waitFor([&] { return FileExists(JoinPath(home_, "given")); }));
        user.settle();
        user.key("Escape");
    });
    EXPECT_EQ(ReadSettingInt("SuiteUsage", "oi", 0), 1);
    EXPECT_EQ(ReadSettingInt("SuiteUsage", "ai", 0), 1);
    // The list was clicked three times, for a page, a failed start and a start, but this counter
    // goes up just once.
    EXPECT_EQ(ReadSettingInt("SuiteUsage", "ar", 0), 1);
    EXPECT_EQ(ReadSetting("Settings", "SelectedTab"), "Видео");
    DeleteSettingSection("ServiceHosts");
}

TEST(SuiteList, PutsFirstWhatTheUserHasNotGotYet) {
    const auto names = [](const std::vector<LSuiteEntry>& entries) {
        std::vector<std::string> all;
        for (const LSuiteEntry& entry : entries) all.emplace_back(entry.program->name);
        return all;
    };
    const auto tasks = ListSuiteTasks("Аудио");
    // Sonvelt is the one program reported as installed, which moves it to the end.
    const auto entries = ListSuitePrograms(tasks, [](const std::string& name) { return name == "Sonvelt"; });
    EXPECT_THAT(names(entries), ElementsAre("Multravo", "Recordune", "Diskavelt", "Audimorf", "Beatorel", "Strimvelt",
                                            "Tonvara", "Sonvelt"));
    // A program has one entry however many tasks lead to it, and the entry collects those tasks.
    EXPECT_EQ(entries.back().tasks.size(), 2u);
    EXPECT_EQ(ListSuiteCategories().front(), "Популярные");
    for (const LSuiteTask* task : ListSuiteTasks("Видео")) EXPECT_STRNE(task->program, "Morvane");
    EXPECT_EQ(ChooseFeaturedTasks(tasks).size(), 3u);
    // With fewer than three tasks there are fewer featured ones; the choice isn't filled up.
    EXPECT_EQ(ChooseFeaturedTasks({tasks[0], tasks[1]}).size(), 2u);
    // A task refers to its program by name, so a misspelt name in the table shows up here.
    for (const LSuiteTask& task : GetSuiteTasks()) EXPECT_TRUE(FindSuiteProgram(task.program)) << task.program;
}

TEST(SuiteList, CountsEachWayToAProgram) {
    // This test doesn't use the fixture, so it has to clear the counters itself.
    DeleteSettingSection("SuiteUsage");
    const LSuiteEntry entry{FindSuiteProgram("sonvelt"), {}, true};
    // A link is numbered when its category is first used: "Аудио" becomes 1 and counts two uses,
    // "Видео" becomes 2, and the total is three.
    for (const char* category : {"Аудио", "Видео", "Аудио"}) RecordSuiteUsage(entry, category, "");
    EXPECT_THAT(SettingChildren("SuiteUsage/Links"), ElementsAre("1", "2"));
    EXPECT_EQ(ReadSettingInt("SuiteUsage/Links/1", "lc", 0), 2);
    EXPECT_EQ(ReadSetting("SuiteUsage/Links/2", "lt"), "Видео");
    EXPECT_EQ(ReadSettingInt("SuiteUsage", "ar", 0), 3);
}

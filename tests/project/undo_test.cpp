/*
 * Tests the undo history and the recovery files that it writes. Each state has a number, kept as
 * the current time of the first composition, so a project loaded from disk tells which state it
 * is. A step is PushSnapshot, then the change, then KeepState, and FinishWriting has to come
 * before a look at the folder. Later tests work on the folder itself: a full disk, gaps in the
 * numbering, a missing folder, and a worker process that is halted at its system calls to see what
 * a crash would leave.
 */
#include "project/undo.h"

#include <random>

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/threads/main_thread.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "tests/support/no_events.h"
#include "tests/support/scratch.h"

namespace {

LPlainTaskContext task;

NoEvents events;

// Gives -1 if the project can't be loaded, which is no state's number. A project that loads needs
// at least one composition, since the first is used without a check.
int64_t StateOf(const std::string& path) {
    MVProject project;
    return LoadProject(task, path, project) == LResult::Done ? project.compositions[0]->currentTime : -1;
}

class Undo : public testing::Test {
public:
    Undo() { project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена")); }

    // Makes an undo step. The current time identifies the state.
    void Edit(int64_t state) {
        // PushSnapshot must come before the change and KeepState after it. The number is also the
        // caption, so the caption tests can tell the steps apart.
        undo.PushSnapshot(std::to_string(state), project, nullptr);
        Composition().AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        Composition().currentTime = state;
        undo.KeepState(project, nullptr);
    }
    int64_t Recoverable() {
        // Without this wait, the folder could still show the state before the last step.
        undo.FinishWriting();
        const std::string latest = MVManagerUndo::FindLatestSnapshot(folder);
        return latest.empty() ? -1 : StateOf(latest);
    }
    bool GoBack() { return undo.Undo(project, clipboard, nullptr); }
    bool GoForward() { return undo.Redo(project, clipboard, nullptr); }

    MVSourceComposition& Composition() { return *project.compositions[0]; }
    int64_t State() { return Composition().currentTime; }

    const std::string folder = ScratchFolder();
    MVProject project;
    MVClipboard clipboard{events};
    MVManagerUndo undo{folder};
};

}  // namespace

// Compares the manager with a simple model over 149 random rounds: states holds the written form
// of each state, and now is the index of the current one. The seed is fixed, so a failing round
// can be repeated.
TEST_F(Undo, EveryStateComesBackAsItWas) {
    std::mt19937 random(3);
    std::vector<std::string> states = {WriteProject(project)};
    size_t now = 0;
    for (int64_t round = 1; round < 150; ++round) {
        const unsigned choice = random() % 5;
        if (choice < 3) {
            Edit(round);
            // A new edit drops the states that could be redone: with states 0 to 4 and now at 2,
            // states 0 to 2 stay and the new one becomes 3.
            states.resize(++now);
            states.push_back(WriteProject(project));
        } else {
            const bool back = choice == 3, possible = back ? now > 0 : now + 1 < states.size();
            ASSERT_EQ(back ? undo.CanUndo() : undo.CanRedo(), possible);
            ASSERT_EQ(back ? GoBack() : GoForward(), possible);
            // A refused step skips the checks below, since before the first edit there is no
            // recovery file to compare.
            if (!possible) continue;
            now = back ? now - 1 : now + 1;
        }
        // Compared inside ASSERT_TRUE so that a failure prints the round and not two whole
        // projects.
        ASSERT_TRUE(WriteProject(project) == states[now]) << round;
        undo.FinishWriting();
        ASSERT_TRUE(ReadWholeFile(MVManagerUndo::FindLatestSnapshot(folder)) == states[now]) << round;
    }
}

// Recovery never offers a state that is older than the saved file.
TEST_F(Undo, OnlyNewerStatesThanTheSavedOneAreRecovered) {
    Edit(1);
    EXPECT_EQ(Recoverable(), 1);
    undo.ProjectSaved();
    EXPECT_EQ(Recoverable(), -1);
    // An open step writes nothing by itself; only KeepState makes the new state recoverable.
    undo.PushSnapshot("", project, nullptr);
    EXPECT_EQ(Recoverable(), -1) << "the edit has only begun";
    Composition().currentTime = 2;
    undo.KeepState(project, nullptr);
    EXPECT_EQ(Recoverable(), 2);
    undo.ProjectSaved();
    // The project is back at 1 while the saved file holds 2. So 1 counts as newer than the file,
    // though it was made earlier.
    GoBack();
    EXPECT_EQ(Recoverable(), 1);
}

TEST_F(Undo, Captions) {
    EXPECT_EQ(undo.GetUndoCaption(), "Отменить");
    EXPECT_EQ(undo.GetRedoCaption(), "Повторить");
    Edit(1);
    Edit(2);
    EXPECT_EQ(undo.GetUndoCaption(), "Отменить: 2");
    // Undo now names step 1, and redo names step 2, which was just taken back.
    GoBack();
    EXPECT_EQ(undo.GetUndoCaption(), "Отменить: 1");
    EXPECT_EQ(undo.GetRedoCaption(), "Вернуть: 2");
    // Clears both directions and the recovery files too.
    undo.Reset();
    EXPECT_FALSE(undo.CanUndo() || undo.CanRedo());
    EXPECT_EQ(MVManagerUndo::FindLatestSnapshot(folder), "");
}

TEST_F(Undo, CopiedCompositionsAreFoundAgain) {
    auto& inner = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Внутренняя"));
    auto& shown = Composition().AppendChild(std::make_unique<MVObjectComposition>(&inner));
    // Taken before the undo, since inner is not used after it: the composition is then looked up
    // by its serial.
    const MVSerial serial = inner.Serial();
    Composition().SelectObject(shown);
    clipboard.Copy(&Composition());
    Edit(1);
    GoBack();
    // The clipboard was filled before the undo, but the pasted object must refer to the
    // composition that the project has now.
    clipboard.Paste(&Composition());
    EXPECT_EQ(Composition().Objects()[0].GetSource(), project.FindComposition(serial));
}

TEST_F(Undo, StepsThatChangeNothingLeaveNoTrace) {
    Edit(1);
    Edit(2);
    GoBack();
    // While this step is open there is nothing to redo. KeepState then finds no change, returns
    // false and drops the step, and the redo of 2 is back.
    undo.PushSnapshot("Ничего", project, nullptr);
    EXPECT_FALSE(undo.CanRedo());
    EXPECT_FALSE(undo.KeepState(project, nullptr));
    EXPECT_EQ(undo.GetUndoCaption(), "Отменить: 1");
    EXPECT_EQ(undo.GetRedoCaption(), "Вернуть: 2");
    // This step is never finished with KeepState. Undo discards 3 and returns to 1, where the step
    // began, and redo still leads to 2.
    undo.PushSnapshot("Отмененное", project, nullptr);
    Composition().currentTime = 3;
    ASSERT_TRUE(GoBack());
    EXPECT_EQ(State(), 1);
    ASSERT_TRUE(GoForward());
    EXPECT_EQ(State(), 2);
}

// States share their equal parts.
TEST_F(Undo, KeepsWhatHasChangedAndLetsTheOldestGo) {
    for (int i = 0; i < 100; ++i) Composition().AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    const size_t before = MVSnapshot::GetMemory(), size = WriteProject(project).size();
    const auto edit = [&](int64_t state) {
        undo.PushSnapshot("", project, nullptr);
        // Changes one object of a hundred and the time, so nearly all of a state equals the one
        // before.
        Composition().Objects()[state % 100].origin = Composition().currentTime = state;
        undo.KeepState(project, nullptr);
        undo.FinishWriting();
    };
    edit(1);
    const size_t first = MVSnapshot::GetMemory();
    for (int64_t state = 2; state <= 50; ++state) edit(state);
    // Fifty full copies would take about 50 times size.
    EXPECT_LT(MVSnapshot::GetMemory() - before, 2 * size);

    // Sets the limit below the present use by a quarter of what edits 2 to 50 added, so the next
    // edit has to drop old states.
    undo.mostBytes = MVSnapshot::GetMemory() - (MVSnapshot::GetMemory() - first) / 4;
    edit(51);
    int64_t steps = 0;
    for (; undo.CanUndo(); ++steps) ASSERT_TRUE(GoBack());
    EXPECT_GT(steps, 5);
    EXPECT_LT(steps, 40);
    // Each undo goes back by one number. If 35 steps are left, for example, the last one reached
    // is 16.
    EXPECT_EQ(State(), 51 - steps);
}

TEST_F(Undo, KeepsOnlyTheChangedBytesOfManyObjects) {
    for (int i = 0; i < 100; ++i) Composition().AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    // Gives the manager a full state before memory is measured, so that only the later differences
    // count.
    undo.PushSnapshot("", project, nullptr);
    undo.KeepState(project, nullptr);
    const size_t before = MVSnapshot::GetMemory(), size = WriteProject(project).size();
    std::vector<std::string> states = {WriteProject(project)};
    for (int edit = 0; edit < 6; ++edit) {
        undo.PushSnapshot("", project, nullptr);
        for (MVObject& object : Composition().Objects()) {
            // Edits 0 to 3 flip a flag in every object. Edits 4 and 5 lengthen every name by 4 and
            // 5 letters, which also moves the bytes behind it.
            if (edit < 4) {
                object.selected = edit % 2 == 0;
            } else {
                object.SetName(object.GetName() + std::string(static_cast<size_t>(edit), 'x'));
            }
        }
        undo.KeepState(project, nullptr);
        states.push_back(WriteProject(project));
    }
    // Every edit touches all the objects, so storing changed objects whole would take far more
    // than this.
    EXPECT_LT(MVSnapshot::GetMemory() - before, size / 4);
    // Tests before it decrements, so the unsigned index runs from 5 to 0 without wrapping. Entry 6
    // is the current state.
    for (size_t state = 6; state-- > 0;) {
        ASSERT_TRUE(GoBack());
        EXPECT_EQ(WriteProject(project), states[state]) << state;
    }
}

TEST(UndoFolder, FullDisk) {
    const SmallDisk disk(256 << 10);
    if (!disk.IsThere()) GTEST_SKIP() << "no disk can be made here";
    MVProject project;
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
    // Two states with such an image need over 300,000 bytes, but the disk has 262,144, so an old
    // state must go before a new one fits.
    composition.backgroundImage = std::make_shared<MVEmbeddedImage>(std::string(150'000, 'x'));
    composition.background = MVSourceComposition::Image;
    MVClipboard clipboard(events);
    MVManagerUndo undo(disk.Folder() + "/autosave");
    undo.Reset();
    std::string told;
    undo.recoveryFails = [&](const std::string& message) { told = message; };
    // Posted calls run at once on the posting thread, so the message reaches told without an event
    // loop. The hooks outlive the test unless they are reset at its end.
    SetMainThreadHooks({.post = [](std::function<void()> call) { call(); }, .isMain = [] { return true; }});
    const auto edit = [&] {
        ASSERT_TRUE(undo.PushSnapshot("", project, nullptr));
        ++composition.currentTime;
        undo.KeepState(project, nullptr);
        undo.FinishWriting();
    };
    for (int i = 0; i < 3; ++i) edit();
    EXPECT_EQ(StateOf(MVManagerUndo::FindLatestSnapshot(disk.Folder() + "/autosave")), 3) << "the older one made room";
    EXPECT_EQ(told, "");

    // At most 172,144 bytes are left for states, too few for an image of 200,000 even if every old
    // state went. So state 3 has to stay.
    EXPECT_TRUE(WriteWholeFile(disk.Folder() + "/filler", std::string(90'000, 'x')));
    composition.backgroundImage = std::make_shared<MVEmbeddedImage>(std::string(200'000, 'x'));
    edit();
    EXPECT_THAT(told, testing::HasSubstr("не осталось места"));
    EXPECT_EQ(StateOf(MVManagerUndo::FindLatestSnapshot(disk.Folder() + "/autosave")), 3) << "better than none";
    for (int i = 0; i < 4; ++i) EXPECT_TRUE(undo.Undo(project, clipboard, nullptr)) << "it needs no disk";
    undo.FinishWriting();  // until then, there may be room for a moment
    told.clear();
    {
        MVManagerUndo first(disk.Folder() + "/first");  // it has no older state that could make room
        first.Reset();
        first.recoveryFails = undo.recoveryFails;
        // The undos brought back the image of 150,000 bytes. The filler and one such state in the
        // other folder leave no room for a second.
        first.KeepState(project, nullptr);
        first.FinishWriting();
    }
    EXPECT_THAT(told, testing::HasSubstr("не осталось места"));
    SetMainThreadHooks({});
}

TEST(UndoFolder, LatestSnapshot) {
    const std::string folder = ScratchFolder();
    EXPECT_EQ(MVManagerUndo::FindLatestSnapshot(folder), "");
    // The files are empty, so the search goes by their names alone: it counts up from 000 and
    // stops at the missing 002.
    for (const char* name : {"000.apj", "001.apj", "003.apj"}) EXPECT_TRUE(WriteWholeFile(JoinPath(folder, name), ""));
    EXPECT_EQ(MVManagerUndo::FindLatestSnapshot(folder), folder + "/001.apj") << "a gap ends them";

    MVProject project;
    {
        MVManagerUndo undo(folder);
        // Starting a manager must not remove what an earlier session left, since that may still be
        // recovered.
        EXPECT_EQ(MVManagerUndo::FindLatestSnapshot(folder), folder + "/001.apj") << "until there is a new one";
        undo.projectPath = "/home/anna/Фильм.apj";
        undo.KeepState(project, nullptr);
        undo.FinishWriting();
        const std::string latest = MVManagerUndo::FindLatestSnapshot(folder);
        EXPECT_EQ(LoadProject(task, latest, project), LResult::Done);
        // The path of the project is read back from the recovery file itself.
        EXPECT_EQ(MVManagerUndo::GetProjectPath(latest), undo.projectPath);
        EXPECT_FALSE(FileExists(folder + "/000.apj") || FileExists(folder + "/003.apj")) << "they are older";
    }
    EXPECT_FALSE(FileExists(folder)) << "a normal end leaves nothing behind";
}

TEST(UndoFolder, IsMadeAgainIfItIsMissing) {
    const std::string folder = ScratchFolder() + "/states";
    MVManagerUndo undo(folder);
    // The folder doesn't exist yet, and numbering starts at 000 in the new one.
    undo.KeepState(MVProject(), nullptr);
    undo.FinishWriting();
    EXPECT_EQ(MVManagerUndo::FindLatestSnapshot(folder), folder + "/000.apj");
}

namespace {

// The states that may be found after a crash during writing: the previous one or one of the new ones.
struct Findable {
    // -1 means that there is no file to find.
    int64_t older = -1, newer = -1, newest = -1;

    // Leaves older alone, so the previous state stays allowed until End.
    void Begin(int64_t first, int64_t second) {
        newer = first;
        newest = second;
    }
    void End(int64_t state) { older = newer = newest = state; }
    bool Has(int64_t state) const { return state == older || state == newer || state == newest; }
};
struct Findables {  // in memory shared by two processes, of which only one runs at a time
    Findable snapshot, project;
    // Goes on from run to run, so a state left by an earlier worker can't be mistaken for a new
    // one.
    int64_t lastState = 0;
};

// Edits, undoes, redoes and saves until it is killed.
[[noreturn]] void Work(const std::string& folder, const std::string& path, unsigned seed, Findables& findable) {
    std::mt19937 random(seed);
    MVProject project;
    project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена"));
    MVClipboard clipboard(events);
    MVManagerUndo undo(folder);
    const auto nextState = [&] { return project.compositions[0]->currentTime = ++findable.lastState; };
    std::vector<int64_t> states = {nextState()};
    for (size_t now = 0;;) {
        const unsigned choice = random() % 6;
        const int64_t state = states[now];
        bool done = true;
        if (choice < 3) {
            done = undo.PushSnapshot("", project, nullptr);
            states.resize(++now);
            states.push_back(nextState());
            // Begin must come before the first call that can touch the folder, and End only after
            // FinishWriting. Otherwise a halt in between would find a state that isn't allowed yet
            // or no longer.
            findable.snapshot.Begin(states[now], states[now]);
            undo.KeepState(project, nullptr);
            undo.FinishWriting();
            findable.snapshot.End(states[now]);
        } else if (choice == 3 && undo.CanUndo()) {
            // After a save, older is -1. Then both the state being left and the one being restored
            // may turn up before the writing ends.
            findable.snapshot.Begin(state, states[now - 1]);
            done = undo.Undo(project, clipboard, nullptr);
            undo.FinishWriting();
            findable.snapshot.End(states[--now]);
        } else if (choice == 4 && undo.CanRedo()) {
            findable.snapshot.Begin(state, states[now + 1]);
            done = undo.Redo(project, clipboard, nullptr);
            undo.FinishWriting();
            findable.snapshot.End(states[++now]);
        } else if (choice == 5) {
            findable.project.Begin(state, state);
            // What a killed process has written stays with the kernel, so the check holds without
            // a flush.
            done = SaveProject(path, project, {.flush = false});
            findable.project.End(state);
            // The recovery state may be there until ProjectSaved has removed it, and both cases
            // are allowed meanwhile.
            findable.snapshot.Begin(-1, -1);
            undo.ProjectSaved();
            findable.snapshot.End(-1);
        }
        // Leaves without running the destructors and exit handlers copied from the test process.
        // The parent sees an exit instead of a halt and fails.
        if (!done) _exit(1);
    }
}

}  // namespace

// Files change only through system calls. So the worker is stopped at each of them, and the folder then holds what a
// crash at this moment would leave. Sometimes the worker is really killed.
TEST(UndoFolder, SurvivesEveryDeath) {
    constexpr int kNotAllowed = 77;
    void* memory = mmap(nullptr, sizeof(Findables), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    // The mapping starts as zeros, but "no file" is -1, so the object has to be constructed in it.
    // MAP_SHARED lets the parent see the worker's changes.
    auto& findable = *new (memory) Findables;
    const std::string folder = ScratchFolder(), path = ScratchFolder() + "/Фильм.apj";
    std::mt19937 random(11);
    for (unsigned run = 0; run < 12 && !HasFailure(); ++run) {
        const pid_t worker = fork();
        ASSERT_NE(worker, -1);
        if (worker == 0) {
            // Makes the parent the tracer; the signal below gives it a first halt before any work
            // is done.
            if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0) _exit(kNotAllowed);
            raise(SIGSTOP);
            Work(folder, path, run, findable);
        }
        int status = 0;
        int64_t snapshot = -1, project = -1;
        for (unsigned calls = 1000 + random() % 2000; calls > 0 && !HasFailure(); --calls) {
            // Waits for any thread of the worker, since files may be written on threads of their
            // own. __WALL includes those made by clone.
            const pid_t thread = waitpid(-1, &status, __WALL);
            if (WIFEXITED(status) && WEXITSTATUS(status) == kNotAllowed) GTEST_SKIP() << "nobody can be halted here";
            // The end of a helper thread is normal, but the end of the worker itself fails the
            // check below.
            if (WIFEXITED(status) && thread != worker) continue;
            ASSERT_TRUE(WIFSTOPPED(status)) << status;
            // Makes new threads traced from their start, so their system calls halt as well.
            ptrace(PTRACE_SETOPTIONS, thread, nullptr, PTRACE_O_TRACECLONE);
            // Looks again, since other threads may replace the file during a look: each of them, until it is halted,
            // too.
            for (int look = 0; look < 10; ++look) {
                const std::string latest = MVManagerUndo::FindLatestSnapshot(folder);
                snapshot = latest.empty() ? -1 : StateOf(latest);
                if (findable.snapshot.Has(snapshot)) break;
            }
            project = FileExists(path) ? StateOf(path) : -1;
            EXPECT_TRUE(findable.snapshot.Has(snapshot)) << snapshot << " in run " << run << ", " << calls;
            EXPECT_TRUE(findable.project.Has(project)) << project << " in run " << run << ", " << calls;
            // Runs the thread to the next entry or exit of a system call. After the last look it
            // stays halted until the kill.
            if (calls > 1) ptrace(PTRACE_SYSCALL, thread, nullptr, nullptr);
        }
        kill(worker, SIGKILL);
        // Collects every remaining child, so that the next run's wait can't receive news of this
        // worker.
        while (waitpid(-1, nullptr, __WALL) != -1) {
        }
        findable.snapshot.End(snapshot);  // the state that the next run starts with
        findable.project.End(project);
    }
    EXPECT_GT(findable.lastState, 20);  // fewer on a busy machine
    munmap(memory, sizeof(Findables));
}

// A random user: clicks, drags, types and chooses commands in any order. Each change of the project must be one undo
// step, and undo and redo must pass through the same states.
//   MONKEY="7 3600" build/asan/app_tests --gtest_filter="Monkey*"      begins with seed 7 and runs for an hour
#include <random>
#include <thread>

#include <malloc.h>

#include "canvas/tools/tools.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/edit.h"
#include "platform/audio.h"
#include "platform/desktop.h"
#include "tests/app/editor.h"
#include "tests/app/full_project.h"
#include "tests/support/videos.h"

using platform::Driver;
using platform::Target;
using platform::View;

extern "C" size_t __attribute__((weak)) __sanitizer_get_current_allocated_bytes();

namespace {

constexpr int kActsInRound = 80;
constexpr int kMostActsInDialogs = 2000;  // a dialog that can't be left within so many acts is a trap
constexpr size_t kMostGrowth = 64 << 20;  // in bytes, after the second round

constexpr int64_t kDurations[] = {2000, 5000, 0, 36'000'000};  // in milliseconds, of the first composition

constexpr const char* kKeys[] = {
    "Ctrl+Z", "Ctrl+Shift+Z", "Ctrl+X", "Ctrl+C", "Ctrl+V",       "Ctrl+A",         "Ctrl+S",   "Ctrl+Tab", "Delete",
    "Escape", "Return",       "Space",  "F2",     "F10",          "Home",           "End",      "Left",     "Right",
    "Up",     "Down",         "PageUp", "Tab",    "Shift+PageUp", "Shift+PageDown", "Alt+Down", "Backspace"};

constexpr std::pair<const char*, int> kSelectionEdits[] = {
    {"Delete", kCmdDelete}, {"Ctrl+X", kCmdCut}, {"Ctrl+C", kCmdCopy}, {"Ctrl+V", kCmdPaste}};

size_t GetUsedMemory() {
    std::ignore = platform::playedAudio();  // frees what the test's speakers have recorded
    if (__sanitizer_get_current_allocated_bytes) return __sanitizer_get_current_allocated_bytes();
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

}  // namespace

class MonkeyTest : public EditorTest {
protected:
    MonkeyTest() {
        MakeFullProject(project_);
        platform::setUrlOpener([](const std::string&) { return true; });
    }
    ~MonkeyTest() override {
        platform::setUrlOpener({});
        setenv("SPLIT_VARIANTS", "off", 1);
    }

    template <class List>
    const auto& Any(const List& list) {
        return *std::next(std::begin(list), static_cast<ptrdiff_t>(random_() % std::size(list)));
    }

    void Log(const std::string& act) {
        log_ += act + '\n';
        if (getenv("MONKEY")) std::fprintf(stderr, "%s\n", act.c_str());
    }

    void Act(Driver& user) {
        (this->*Any(kActs))(user);
        for (int i = 0; IsDialogOpen(); ++i) {
            ASSERT_LT(i, kMostActsInDialogs) << "no way out of this:\n" << user.tree({}) << log_;
            if (random_() % 4) {
                (this->*Any(std::span(kActs).first(kActsInDialogs)))(user);
            } else {
                user.key("Escape");
            }
        }
    }

    static bool IsDialogOpen() {
        bool open = false;
        platform::postWait([&] { open = platform::modalWindow(); });
        return open;
    }

    // A random place in the open dialog or the main window. Half of the places lie in a random control, so that
    // small ones are found, too.
    Target AnyPlace(const char* act) {
        Target place{.at = platform::Point{}};
        platform::postWait([&] {
            platform::Window* const modal = platform::modalWindow();
            platform::Window* const window = modal ? modal : editor_->GetNativeWindow();
            if (!window || !window->content()) return;
            if (!modal && random_() % 4) place.window = window->title();
            View* view = window->content();
            for (bool goesDeeper = random_() % 2; goesDeeper;) {
                std::vector<View*> parts = view->children();
                std::erase_if(parts, [](View* part) { return part->hidden() || part->visibleRect().empty(); });
                goesDeeper = !parts.empty();
                if (goesDeeper) view = Any(parts);
            }
            const platform::Rect seen = view->visibleRect();
            const auto part = [&](double length) { return length * static_cast<double>(random_() % 100) / 100; };
            place.at = window->content()->fromWindow(view->toWindow({seen.x + part(seen.w), seen.y + part(seen.h)}));
            Log(FormatString("%s %g, %g in \"%s\"", act, place.at->x, place.at->y, window->title()));
        });
        return place;
    }

    void Click(Driver& user) {
        user.click(AnyPlace("click"), 0, random_() % 4 ? 0 : platform::Shift, random_() % 4 ? 1 : 2);
    }
    void UseMenu(Driver& user) {
        user.click(AnyPlace("menu"), random_() % 2);
        ChooseFromMenu(user);
    }
    void Wheel(Driver& user) { user.wheel(AnyPlace("wheel"), 0, random_() % 2 ? 1 : -1); }
    void PressKey(Driver& user) {
        const std::string key = random_() % 50 ? Any(kKeys) : "Ctrl+W";
        Log("key " + key);
        user.key(key);
    }
    void Type(Driver& user) {
        const std::string& text = Any(texts_);
        Log("type " + text);
        user.type(text);
        if (random_() % 2) user.key("Return");
    }
    void DropFile(Driver& user) { user.dropFiles(AnyPlace("drop"), {Any(texts_)}); }

    // Drags with a random tool. On the way a key is pressed, or the drag is interrupted.
    void Drag(Driver& user) {
        const Target from = AnyPlace("drag");
        user.onMain([&] {
            if (platform::modalWindow()) return;
            const MVToolRow& tool = Any(GetTools());
            Log(FormatString("  with tool %d", static_cast<int>(tool.tool)));
            // Without a project, the command would open a dialog, and not return until that is closed.
            if (tool.command && editor_->GetSession().GetComposition()) editor_->SendCommand(tool.command);
            if (random_() % 2) editor_->GetSession().SetTool(tool.tool);  // even if the toolbar doesn't offer it
        });
        user.press(from);
        user.moveTo(AnyPlace("  to"));
        switch (random_() % 4) {
            case 0: user.onMain([] { platform::capture::release(); }); break;
            case 1: PressKey(user); break;
            default: user.key("Ctrl+Z");
        }
        if (Title() != "closed") user.moveTo(AnyPlace("  to"));
        user.releaseButton();
    }

    void RunCommand(Driver& user) {
        user.key("Escape");  // closes an open menu, which would block commands
        user.onMain([&] {
            const int command = AnyCommand(random_);
            Log(FormatString("command %d", command));
            editor_->QueueCommand(command);
        });
        user.settle();
        if (!IsDialogOpen())
            random_() % 2 ? ChooseFromMenu(user) : user.key("Escape");  // the press may have opened a menu
    }

    // The number of effects, masks, vertices and keys of each object.
    using Counts = std::map<MVSerial, std::vector<size_t>>;
    Counts CountParts(bool ofSelected) {  // false: leaves out objects of which anything is selected
        Counts counts;
        for (const auto& composition : editor_->GetProject().compositions) {
            for (MVObject& object : composition->Objects()) {
                const bool isSelected = object.selected || composition->GetEditedObject() == &object ||
                                        !CollectSelectedParameters(object).empty();
                if (isSelected && !ofSelected) continue;
                std::vector<size_t>& count = counts[object.Serial()];
                count = {object.GetEffects().GetChildren().size(), object.GetMasks().GetChildren().size()};
                for (MVAnimationBase* parameter : CollectParameters(object)) {
                    const auto* const path = As<MVVertexPath>(parameter);
                    count.push_back(path ? path->GetVertexCount() : 0);
                    count.push_back(parameter->CopyKeyTimes().size());
                }
            }
        }
        return counts;
    }

    // Delete, Cut, Copy and Paste change nothing but what is selected.
    void EditSelected(Driver& user) {
        const auto& [key, command] = Any(kSelectionEdits);
        const bool byKey = random_() % 2;
        Log(FormatString("%s selected%s", key, byKey ? "" : " by command"));
        Counts unselected, after;
        user.onMain([&] {
            unselected = CountParts(false);
            if (!byKey) editor_->QueueCommand(command);
        });
        byKey ? user.key(key) : user.settle();
        user.onMain([&] { after = CountParts(true); });
        for (const auto& [serial, counts] : unselected) EXPECT_EQ(after[serial], counts) << serial << '\n' << log_;
    }

    // Chooses a random item of the open menu or list, if there is one.
    void ChooseFromMenu(Driver& user) {
        const std::string way = random_() % 2 ? "Down" : "Up";
        for (unsigned i = random_() % 7 + 1; i > 0; --i) user.key(way);
        if (random_() % 2) user.key("Right");
        user.key("Return");
    }

    static constexpr void (MonkeyTest::*kActs[])(Driver&) = {
        &MonkeyTest::Click,      &MonkeyTest::Click,      &MonkeyTest::UseMenu,    &MonkeyTest::Wheel,
        &MonkeyTest::PressKey,   &MonkeyTest::Type,       &MonkeyTest::Drag,       &MonkeyTest::DropFile,
        &MonkeyTest::RunCommand, &MonkeyTest::RunCommand, &MonkeyTest::RunCommand, &MonkeyTest::EditSelected};
    static constexpr size_t kActsInDialogs = 7;  // the first ones of kActs work in dialogs, too

    std::string Save(const MVProject& project) {
        const int32_t last = LastObjectSerial();
        SetLastObjectSerial(1'000'000);  // so that every round gives the same serial numbers
        EXPECT_TRUE(SaveProject(file_, project, {.flush = false}));
        SetLastObjectSerial(last);
        return *ReadWholeFile(file_);
    }

    void Load(const std::string& path, MVProject& project) {
        const int32_t last = LastObjectSerial();
        LPlainTaskContext task;
        EXPECT_EQ(LoadProject(task, path, project), LResult::Done);
        SetLastObjectSerial(last);
    }

    // The project as saved, without the selection and the state of the view.
    std::string GetContents(MVProject& project) {
        for (const auto& composition : project.compositions) {
            composition->DeselectAllKeys();
            composition->DeselectAllVertices();
            composition->ClearSelection();
            composition->currentTime = 0;
            composition->viewOffset = {};
            composition->viewZoom = composition->previewQuality = 1;
            composition->previousKeyOverlay = false;
            for (MVObject& object : composition->Objects()) {
                object.flags &= ~static_cast<uint32_t>(MVObject::Collapsed);
                for (MVEffect& effect : object.GetEffects().Effects()) effect.selected = false;
                for (MVMask& mask : object.GetMasks().Masks()) mask.selected = false;
            }
        }
        return Save(project);
    }

    // True if a crash would lose nothing: the present state is in the project's file or in a snapshot, or the
    // project never changed. Snapshots are written in the background, so this waits for a while.
    bool IsKept(const std::string& contents) {
        for (int i = 0; i < 500; ++i) {
            std::string kept = MVManagerUndo::FindLatestSnapshot();
            if (kept.empty()) kept = editor_->GetSession().GetPath();
            if (kept.empty() && (contents_.empty() || contents == contents_)) return true;
            if (MVProject recovered; !kept.empty()) {
                Load(kept, recovered);
                if (GetContents(recovered) == contents) return true;
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return false;
    }

    // Saving and opening must give the same project, and only undo steps may change it.
    void Check() {
        MVProject opened;
        const std::string saved = Save(editor_->GetProject());
        Load(file_, opened);
        EXPECT_TRUE(Save(opened) == saved) << log_;

        if (editor_->GetSession().GetUndoSteps().IsInEdit()) return;
        const std::string contents = GetContents(opened);
        EXPECT_TRUE(IsKept(contents)) << log_;
        contents_ = contents;
    }

    // Repeats undo or redo to the end, checking each state. Returns the number of steps.
    int Repeat(Driver& user, int command) {
        for (int steps = 0;; ++steps) {
            bool more = false;
            user.onMain([&] {
                // While a text is edited, both commands can be chosen even if nothing is left to go back to.
                const MVManagerUndo& steps = editor_->GetSession().GetUndoSteps();
                more = editor_->menu_.FindItem(command)->enabled &&
                       (command == kCmdUndo ? steps.CanUndo() : steps.CanRedo());
                if (!more) return;
                editor_->SendCommand(command);
                Check();
            });
            if (!more) return steps;
        }
    }

    std::mt19937 random_;
    const std::string file_ = JoinPath(folder_, "Проверка.apj");
    const std::string project_ = JoinPath(folder_, "Всё.apj");  // each round starts with this project
    // What the user types: words, numbers and paths of existing files.
    const std::vector<std::string> texts_ = {
        "Привет, мир",
        "12,5",
        "-1",
        "0:01",
        project_,
        JoinPath(folder_, "Новая.apj"),
        TestVideo("video.mp4"),
        TestVideo("sound.wav"),
        JoinPath(GetResourcesFolder(), "png/312.png"),
    };
    std::string log_, contents_;
    LConnection opening_;
};

TEST_F(MonkeyTest, EverythingCanBeUndoneAndRedone) {
    unsigned seed = 1;
    int seconds = 0;
    if (const char* const wanted = getenv("MONKEY")) std::sscanf(wanted, "%u %d", &seed, &seconds);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    const std::string whole = *ReadWholeFile(project_);
    size_t used = 0;
    for (int round = 1; round == 1 || (std::chrono::steady_clock::now() < end && !HasFailure()); ++round, ++seed) {
        random_.seed(seed);
        log_.clear();
        Log(FormatString("seed %d", seed));
        contents_.clear();
        EXPECT_TRUE(WriteWholeFile(project_, whole));  // the last round may have overwritten it
        DeleteSetting("Software", "SVar");
        setenv("SPLIT_VARIANTS", seed % 2 ? "off" : "on", 1);
        Run({project_}, [&](Driver& user) {
            user.onMain([&] {
                opening_ = editor_->GetSession().changed.Connect([&](const MVChange& change) {
                    if (change.kind == MVChange::Replaced && !editor_->GetSession().IsRestoring()) contents_.clear();
                });
                MVEdit(editor_->GetSession(), "Длительность").ChangeComposition().duration = Any(kDurations);
            });
            for (int i = 0; i < kActsInRound && Title() != "closed" && !HasFailure(); ++i) {
                Act(user);
                user.onMain([&] { Check(); });
            }
            std::ignore = user.takeFailures();  // clicks fail if their window has closed meanwhile
            if (Title() == "closed") return;
            user.onMain([&] {
                EndEditMode(editor_->GetSession());  // as long as a text is edited, undo and redo are for it
                Check();
            });
            Repeat(user, kCmdRedo);
            const std::string last = contents_;
            Log(FormatString("%d steps", Repeat(user, kCmdUndo)));
            Repeat(user, kCmdRedo);
            EXPECT_TRUE(contents_ == last) << log_;
        });
        Log(FormatString("%d KB in use", GetUsedMemory() >> 10));
        if (round == 3) used = GetUsedMemory();
        if (round > 3) EXPECT_LT(GetUsedMemory(), used + kMostGrowth) << log_;
    }
}

// Somebody who presses everything. Whatever they do to a project is an undo step, and leads back and forth through the
// very same states. MONKEY=1000 plays a thousand rounds, each another one: half an hour of it.
#include <random>
#include <thread>

#include "app/command_tables.h"
#include "canvas/tools/tools.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "tests/app/editor.h"

using platform::Driver;
using platform::Target;

namespace {

constexpr int kActs = 50;

constexpr const char* kKeys[] = {
    "Ctrl+Z",   "Ctrl+Shift+Z", "Ctrl+X",       "Ctrl+C",         "Ctrl+V",  "Ctrl+A", "Ctrl+S",
    "Ctrl+Tab", "Delete",       "Escape",       "Return",         "Space",   "F2",     "F10",
    "Home",     "End",          "Shift+PageUp", "Shift+PageDown", "[",       "]",      "Left",
    "Right",    "Up",           "Down",         "PageUp",         "PageDown"};

struct Pane {
    int tag;
    unsigned columns, rows;
    double rowHeight;
};
constexpr Pane kPanes[] = {{100, 59, 42, 10},   // the canvas
                           {1000, 15, 30, 5},   // the list of objects
                           {300, 90, 4, 10},    // the ruler
                           {320, 120, 20, 7}};  // the rows below it

constexpr int64_t kDurations[] = {5000, 0, 36'000'000};

std::vector<int> ListCommands() {
    std::vector<int> commands;
    const auto add = [&](std::span<const MenuTableRow> table) {
        for (const MenuTableRow& row : table) {
            if (row.command > 0 && row.command != kCmdNewProject) commands.push_back(row.command);
        }
    };
    add(MenuBarTable);
    add(BlendingMenuTable);
    add(AddObjectMenuTable);
    return commands;
}

}  // namespace

class MonkeyTest : public EditorTest {
protected:
    template <class List>
    auto Any(const List& list) {
        return *(std::begin(list) + random_() % std::size(list));
    }
    Target AnyPlace() {
        const Pane& pane = random_() % 2 ? kPanes[0] : Any(kPanes);
        const double x = 10.0 * (random_() % pane.columns), y = pane.rowHeight * (random_() % pane.rows);
        return {.window = Title(), .tag = pane.tag, .at = platform::Point{x, y}};
    }

    void Act(Driver& user) {
        const Target place = AnyPlace();
        const std::string key = random_() % 4 ? Any(kKeys) : "Ctrl+Z";
        const int command = Any(commands_);
        const unsigned kind = random_() % 6;
        log_ += FormatString("%d at %g, %g: %s, %d\n", kind, place.at->x, place.at->y, key, command);
        switch (kind) {
            case 0: user.click(place, 0, random_() % 2 * platform::Shift); break;
            case 1: user.wheel(place, 0, random_() % 2 ? 1 : -1); break;
            case 2: user.key(key); break;
            case 3: Drag(user, place, key); break;
            default:
                user.onMain([&] { editor_->QueueCommand(command); });
                user.settle();
                user.key("Escape");  // it may have been a menu
        }
        LeaveDialogs(user);
    }

    // With any tool. In the middle comes a key, or the mouse is taken away.
    void Drag(Driver& user, const Target& from, const std::string& key) {
        const MVToolRow& tool = Any(GetTools());
        const bool losesMouse = random_() % 4 == 0;
        log_ += FormatString("  tool %d%s\n", static_cast<int>(tool.tool), losesMouse ? ", and the mouse is lost" : "");
        user.onMain([&] {
            if (tool.command) editor_->SendCommand(tool.command);
            if (random_() % 2) editor_->GetSession().SetTool(tool.tool);  // also where it isn't offered
        });
        user.press(from);
        LeaveDialogs(user);  // animated texts ask how
        user.moveTo(AnyPlace());
        if (losesMouse) {
            user.onMain([] { platform::capture::release(); });
        } else {
            user.key(key);
        }
        LeaveDialogs(user);
        user.moveTo(AnyPlace());
        user.releaseButton();
    }

    static void LeaveDialogs(Driver& user) {
        for (bool open = true; open;) {
            user.onMain([&] { open = platform::modalWindow(); });
            if (open) user.key("Escape");
        }
    }

    std::string Save(const MVProject& project) {
        const int32_t last = LastObjectSerial();
        SetLastObjectSerial(1'000'000);  // the same in all of them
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

    // What can be lost: not what is selected, and not how the project is looked at.
    std::string GetContents(MVProject& project) {
        for (const auto& scene : project.compositions) {
            scene->DeselectAllKeys();
            scene->DeselectAllVertices();
            scene->ClearSelection();
            scene->currentTime = 0;
            scene->viewOffset = {};
            scene->viewZoom = scene->previewQuality = 1;
            scene->previousKeyOverlay = false;
            for (MVObject& object : scene->Objects()) object.flags &= ~static_cast<uint32_t>(MVObject::Collapsed);
        }
        return Save(project);
    }

    // Whether a crash would lose nothing: the present state is on the disk, or it is the one that was saved. It is
    // written beside the program's work.
    bool IsKept(const std::string& contents) {
        for (int i = 0; i < 500; ++i) {
            const std::string snapshot = MVManagerUndo::FindLatestSnapshot();
            if (snapshot.empty() && (contents_.empty() || contents == contents_)) return true;
            if (MVProject recovered; !snapshot.empty()) {
                Load(snapshot, recovered);
                if (GetContents(recovered) == contents) return true;
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return false;
    }

    // A saved project is the same when it is opened. It changes only in a step of undo.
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

    // All the way, with a look at every state.
    void Repeat(Driver& user, int command) {
        for (bool more = true; more;) {
            user.onMain([&] {
                more = editor_->menu_.FindItem(command)->enabled;
                if (!more) return;
                editor_->SendCommand(command);
                Check();
            });
        }
    }

    std::mt19937 random_;
    const std::vector<int> commands_ = ListCommands();
    const std::string file_ = JoinPath(folder_, "Проверка.apj");
    std::string log_, contents_;
};

TEST_F(MonkeyTest, EverythingCanBeUndoneAndRedone) {
    const char* const rounds = getenv("MONKEY");
    for (unsigned round = 1; round <= (rounds ? ParseInt64(rounds) : 1) && !HasFailure(); ++round) {
        random_.seed(round);
        log_ = FormatString("round %u\n", round);
        contents_.clear();
        Run({MakeProject()}, [&](Driver& user) {
            user.onMain([&] {
                MVSourceComposition& scene = *editor_->GetSession().GetScene();
                scene.duration = kDurations[(round - 1) % std::size(kDurations)];
                for (MVObject& object : scene.Objects()) object.duration = scene.duration;
                editor_->GetSession().Notify({MVChange::Structure});
            });
            for (int i = 0; i < 3; ++i) {
                user.onMain([&] { editor_->SendCommand(kCmdRectangle); });
                user.drag(AnyPlace(), AnyPlace(), 1);
            }
            for (int i = 0; i < kActs && !HasFailure(); ++i) {
                Act(user);
                user.onMain([&] { Check(); });
            }
            Repeat(user, kCmdRedo);
            const std::string last = contents_;
            Repeat(user, kCmdUndo);
            Repeat(user, kCmdRedo);
            EXPECT_TRUE(contents_ == last) << log_;
        });
    }
}

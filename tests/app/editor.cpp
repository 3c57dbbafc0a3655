/*
 * Runs a real editor inside the platform's event loop and lets a test script read and steer it.
 * Run creates the window object, posts its start, hands the driver to the script, and finally
 * destroys the window and the object. editor_ points to that object only during Run, so the
 * functions that read the window or the session belong inside a script. They work through postWait
 * and bring results back in local variables, which the waiting keeps alive.
 */
#include "tests/app/editor.h"

#include "app/command_tables.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "effects/records/object_effects.h"
#include "imagecodecs/codecs.h"
#include "model/shape_object.h"
#include "tests/support/scratch.h"

using platform::Driver;

EditorTest::EditorTest() : folder_(ScratchFolder()) {
    RegisterImageCodecs();
    RegisterEffects();
    DeleteSettingSection("RecentFileList");
    // Whole sections are deleted first. Deleting after the writes below would take the new values
    // along.
    DeleteSettingSection("Settings");
    WriteSetting("Settings", "EnableWelcomeDialog", "0");
    WriteSetting("Settings", "Runs", "100");  // an experienced user gets no hints
    DeleteSetting("Software", "SVar");
}

void EditorTest::Run(const std::vector<std::string>& arguments, const std::function<void(Driver&)>& script) {
    auto editor = std::make_unique<Editor>();
    editor_ = editor.get();
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  user.onMain([&] { platform::post([&] { editor_->Start(arguments); }); });
                  user.settle();
                  script(user);
                  user.onMain([&] {
                      editor_->DestroyWindow();
                      editor = nullptr;  // destroyed here, since the tips of its panes need the event loop
                  });
              }),
              0);
    editor_ = nullptr;
}

std::string EditorTest::Title() {
    std::string title;
    platform::postWait([&] { title = editor_->GetNativeWindow() ? editor_->GetNativeWindow()->title() : "closed"; });
    return title;
}

std::string EditorTest::ObjectNames() {
    // The "-" survives only without a composition. A composition without objects gives an empty
    // string, because names is cleared before the loop.
    std::string names = "-";
    platform::postWait([&] {
        const MVSourceComposition* const composition = editor_->GetProject().GetActiveComposition();
        if (!composition) return;
        names.clear();
        for (const MVObject& object : composition->Objects()) names += (names.empty() ? "" : ", ") + object.GetName();
    });
    return names;
}

std::set<int> EditorTest::EnabledCommands() {
    std::set<int> enabled;
    platform::postWait([&] {
        for (const MenuTableRow& row : MenuBarTable) {
            const platform::MenuItem* const item = row.command > 0 ? editor_->menu_.FindItem(row.command) : nullptr;
            if (item && item->enabled) enabled.insert(row.command);
        }
        for (const LToolBar::ToolBarItem& button : ToolBarButtons) {
            if (editor_->toolBar_.IsCommandEnabled(button.command)) enabled.insert(button.command);
        }
    });
    return enabled;
}

int EditorTest::AnyCommand(std::mt19937& random) {
    int id = 0;
    platform::postWait([&] {
        const MVEditorSession& session = editor_->GetSession();
        const std::map<int, MVCommand>& all = session.commands.GetAll();
        // Draws at most 20 times and returns the last draw even if it is disabled. A row can stand
        // for a range: id 10 with lastId 14 gives 10 + random % 5, while a lastId below id counts
        // as a width of 0 and gives id itself.
        for (int tries = 0; tries < 20 && !session.commands.IsEnabled(session, id); ++tries) {
            const MVCommand& row = std::next(all.begin(), static_cast<ptrdiff_t>(random() % all.size()))->second;
            id = row.id + static_cast<int>(random() % (std::max(row.lastId - row.id, 0) + 1));
        }
    });
    return id;
}

void EditorTest::ChooseFile(Driver& user, const std::string& path) {
    user.key("Ctrl+A");
    user.type(path);
    user.key("Return");
}

std::string EditorTest::MakeProject(const std::string& name) {
    MVProject project;
    auto composition = std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, 5000);
    // Each shape goes in at index 0, so the square, inserted last, ends up ahead of the circle.
    for (const char* shape : {"круг", "квадрат"}) composition->InsertChild(0, std::make_unique<MVObjectShape>(shape));
    // The serial is read before the move below, which leaves the pointer empty.
    project.activeComposition = composition->Serial();
    project.compositions.push_back(std::move(composition));
    const std::string path = JoinPath(folder_, name);
    EXPECT_TRUE(SaveProject(path, project));
    return path;
}

/*
 * Runs the life of a main window: Start creates it and puts it where it last stood, QuitRequested
 * asks whether it may close, and DestroyWindow remembers its place. The document and the question
 * about saving it are left to the derived class, through OpenDocuments and CanCancel.
 */
#include "app/program_window.h"

#include "corelib/files/path.h"
#include "gui/menu_lock.h"
#include "gui/placement.h"
#include "platform/loop.h"

using platform::Size;

namespace {

constexpr char kPlacement[] = "MainWindow";
constexpr Size kMinimumSize{UnitX(150), UnitY(37)};

}  // namespace

void LMainWindow::Start(const std::vector<std::string>& documents) {
    using platform::Window;
    const platform::Rect screen = GetScreenWorkArea(nullptr);
    CreateNativeWindow({screen.w, screen.h},
                       Window::Titled | Window::Closable | Window::Minimisable | Window::Resizable);
    SetMinimumSize(kMinimumSize);
    RestorePlacement(kPlacement, {screen.w, screen.h}, kMinimumSize);
    // Documents are opened only in a window that was completely created.
    if (FinishCreate(LPlacement::AsItIs, true) && !documents.empty()) OpenDocuments(documents);
}

void LMainWindow::DestroyWindow() {
    // Makes a second call harmless, such as the one from the destructor after an explicit
    // DestroyWindow.
    if (!GetView()) return;
    // Has to come before the base class destroys the window whose place it saves.
    SavePlacement(kPlacement);
    SetMainMenu(nullptr);
    LTabbedToolBarDialog::DestroyWindow();
}

bool LMainWindow::QuitRequested() {
    if (!IsCreated()) return true;
    // An open modal window refuses at once, so CanCancel doesn't put its question on top of it.
    if (platform::modalWindow() || !CanCancel()) return false;
    Cancel();
    return true;
}

void LMainWindow::OnCommand(int id, int notifyCode) {
    switch (id) {
        case CommandCode("pref"): return ShowOptions();
        case CommandCode("quit"): QuitRequested(); return;
        default: LTabbedToolBarDialog::OnCommand(id, notifyCode);
    }
}

void LMainWindow::BuildMenuBar(std::span<const MenuTableRow> rows, LShortcuts shortcuts) {
    menu_ = LMenu(shortcuts);
    menu_.FillFromTable(rows);
    SetMenuWindow(menu_, *this, kNoCommand);  // an opening menu is up to date
    GetNativeWindow()->setMenuBar(menu_.Native());
    SetMainMenu(menu_.Native());
}

void LMainWindow::SetDocument(const std::string& path, bool modified) {
    SetTitle("Morvane by Tessaly Software - " + (path.empty() ? "Без имени" : GetFileName(path)));
    if (platform::Window* native = GetNativeWindow()) native->setModified(modified);
}

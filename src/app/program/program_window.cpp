/*
 * Carries the main window from its creation to its end, and queues the documents that later starts
 * hand over. Start and HandOverArguments put argument lists into handedOver_, and a timer calls
 * OpenNextArguments, which takes one list at a time once no dialog, menu or capture is in the way.
 * Lists that are still waiting are either dropped or passed to new processes. BuildMenus needs the
 * native window, so the window must be created first.
 */
#include "app/program/program_window.h"

#include "corelib/files/path.h"
#include "corelib/os/process.h"
#include "corelib/os/program.h"
#include "gui/input/menu_lock.h"
#include "gui/system_services.h"
#include "gui/windows/placement.h"
#include "net/auth/redirect.h"
#include "platform/events.h"
#include "platform/menu.h"

using platform::Size;

namespace {

constexpr char kPlacement[] = "MainWindow";
constexpr Size kMinimumSize{UnitX(150), UnitY(37)};
constexpr double kArgumentsPause = 0.2;  // in seconds; the pause before checking again whether a dialog is open

}  // namespace

void LMainWindow::Start(const LArguments& arguments) {
    using platform::Window;
    const platform::Rect screen = GetScreenWorkArea(nullptr);
    CreateNativeWindow({screen.w, screen.h},
                       Window::Titled | Window::Closable | Window::Minimisable | Window::Resizable);
    SetMinimumSize(kMinimumSize);
    RestorePlacement(kPlacement, {screen.w, screen.h}, kMinimumSize);
    if (FinishCreate(LPlacement::AsItIs, true)) HandOverArguments(arguments);
}

bool LMainWindow::HandOverArguments(const LArguments& arguments) {
    if (!IsCreated()) return false;
    // An address from the browser belongs to a running sign-in, and is never a document. It mustn't wait until no
    // dialog is open, since the sign-in itself shows a dialog.
    if (arguments.size() == 1 && arguments[0].starts_with(kSignInScheme)) {
        BringApplicationToFront();
        DeliverRedirect(arguments[0]);
        return true;
    }
    BringApplicationToFront();  // at once, since the documents may have to wait until a dialog has closed
    if (!arguments.empty()) MakeWayForDocuments();
    // An empty list is queued as well, since OpenNextArguments then still shows the window. The
    // timer lets the caller return before any document opens.
    handedOver_.push_back(arguments);
    nextArguments_.start(0);
    return true;
}

void LMainWindow::OpenNextArguments() {
    if (handedOver_.empty() || !IsCreated()) return;
    const bool isBusy = platform::modalWindow() || platform::isMenuOpen() || platform::capture::holder();
    if (!isBusy) {
        // The list leaves the queue before it is opened, because OpenDocuments may show dialogs,
        // and more lists may arrive or be dropped meanwhile.
        const LArguments arguments = std::move(handedOver_.front());
        handedOver_.pop_front();
        ShowWindow(true);
        BringApplicationToFront();
        // OpenDocuments may end with this window destroyed. The id is kept in a local variable, so
        // that the check below touches no member of a window that is gone.
        const LWindowId self = Id();
        OpenDocuments(arguments);
        if (!FindWindow(self)) return;
    }
    // Also reached while busy, so the queue is looked at again every 0.2 seconds until it is
    // empty.
    if (!handedOver_.empty()) nextArguments_.start(kArgumentsPause);
}

// Empty lists don't count: from {a}, {b}, {} it returns {b}. The queue is empty afterwards.
LArguments LMainWindow::DropWaitingDocuments() {
    LArguments last;
    for (; !handedOver_.empty(); handedOver_.pop_front()) {
        if (!handedOver_.front().empty()) last = std::move(handedOver_.front());
    }
    return last;
}

void LMainWindow::PassArgumentsOn() {
    for (const LArguments& arguments : std::exchange(handedOver_, {})) {
        if (arguments.empty()) continue;
        LCommand command{GetExecutablePath()};
        command.insert(command.end(), arguments.begin(), arguments.end());
        LaunchProgram(command);
    }
}

// A second call finds no view and does nothing. The placement is saved first, while there is still
// a window to measure.
void LMainWindow::DestroyWindow() {
    if (!GetView()) return;
    SavePlacement(kPlacement);
    SetMainMenu(nullptr);
    aboutBox_.DestroyWindow();
    LTabbedToolBarDialog::DestroyWindow();
}

// True if the window is already gone. CanCancel may ask the user, so it isn't called while a modal
// window is open.
bool LMainWindow::QuitRequested() {
    if (!IsCreated()) return true;
    if (platform::modalWindow() || !CanCancel()) return false;
    Cancel();
    return true;
}

void LMainWindow::BuildMenus(std::span<const MenuTableRow> rows, LShortcuts shortcuts) {
    menu_ = LMenu(shortcuts);
    menu_.FillFromTable(rows);
    SetMenuWindow(menu_, *this, kNoCommand);  // lets the window update the menus before they open
    GetNativeWindow()->setMenuBar(menu_.Native());
    SetMainMenu(menu_.Native());
}

void LMainWindow::SetDocument(const std::string& path, bool modified) {
    SetTitle("Morvane by Tessaly Software - " + (path.empty() ? "Без имени" : GetFileName(path)));
    if (platform::Window* native = GetNativeWindow()) native->setModified(modified);
}

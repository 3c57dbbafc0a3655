/*
 * Puts several pages on tabs and fits the sheet to the visible one. Build creates the page windows
 * inside the sheet and gives the tabs two commands, for leaving a page and for entering one. Both
 * find the page through the selected tab, whose number is an index into pages_, so tabs and pages
 * must keep the same order. Pages have to be added before DoModal, because Build goes through them
 * once.
 */
#include "dialogs/property_sheet.h"

#include <algorithm>

#include "controls/lists/tab_view.h"
#include "corelib/os/help.h"

using platform::Size;

namespace {

constexpr int kTabs = 1, kLeavePage = 2, kEnterPage = 3;

constexpr double kTop = UnitY(0.47);
constexpr double kBesideTab = 24;  // the width of a tab, without its title

}  // namespace

void LDialogPage::ShowHelp() { OpenHelpTopic("index"); }

void LPropertySheet::AddPage(LDialogPage& page, LDialogData data) { pages_.push_back({&page, std::move(data), {}}); }

bool LPropertySheet::DoModal(LWindow* owner, const std::string& title, int startPage) {
    startPage_ = startPage;
    CreateNativeWindow({}, platform::Window::Titled, false, owner);
    SetTitle(title);
    return DoModal(owner, LPlacement::OnScreen);
}

LTabView* LPropertySheet::GetTabs() const { return FindControl<LTabView>(kTabs); }

LPropertySheet::Page* LPropertySheet::GetCurrentPage() {
    const LTabView* const tabs = GetTabs();
    return tabs && tabs->selected() >= 0 ? &pages_[static_cast<size_t>(tabs->selected())] : nullptr;
}

void LPropertySheet::Build() {
    LTabView* const tabs = CreateTabView(kTabs);
    for (Page& page : pages_) {
        page.window->CreateWithLayout(*this, page.data);
        // Creating a page may close the sheet, and then there are no tabs left to add to.
        if (!IsCreated()) return;
        page.size = page.window->GetSize();
        platform::View* const scroller = page.window->GetScrollView();
        tabs->AddTab(page.data.title, scroller ? scroller : page.window->GetView());
    }
    tabs->select(startPage_);
    // The commands are attached after the start page is selected, so that selection doesn't go
    // through them. Build enters the page itself at the end, when the buttons that FitToPage
    // places exist.
    SetControlCommandId(kTabs, kLeavePage, LControlEvent::Press);
    SetControlCommandId(kTabs, kEnterPage);
    CreateSeparator(kButtonRowLine);
    CreateOkCancelButtons();
    SetButtonText(kCommandOK, okTitle);
    EnterPage();
}

// The tabs would get the focus first, but users want to change something on the page.
void LPropertySheet::OnReady() {
    platform::Window& window = *GetNativeWindow();
    if (window.focus() == GetTabs()) window.moveFocus(true);
}

void LPropertySheet::OnCommand(int id, int notifyCode) {
    if (id == kEnterPage) return EnterPage();
    if (id != kLeavePage) return LDialog::OnCommand(id, notifyCode);
    // This relies on the command arriving while the old tab is still selected.
    GetCurrentPage()->window->OnPageLeft();
}

void LPropertySheet::EnterPage() {
    Page* const page = GetCurrentPage();
    FitToPage(page ? *page : Page{});
    if (page) page->window->OnPageEntered();
}

// The sheet is as large as the visible page, with room for all tabs. On low screens it is lower, and the page may
// scroll.
void LPropertySheet::FitToPage(const Page& page) {
    LTabView& tabs = *GetTabs();
    double width = 0;
    // Three titles of 50, 60 and 70 need 74 + 84 + 94 = 252, so a page 400 wide decides the width.
    for (int i = 0; i < tabs.count(); ++i) width += tabs.labelWidth(i) + kBesideTab;
    width = std::max(width, page.size.w);
    const double room = GetNativeWindow()->contentFor(GetScreenWorkArea(GetNativeWindow())).h;
    const double around = kTop + UnitY(1) + GetButtonRowHeight();
    // The first value is the height of the tabs' own part plus the page. If that part is 26 and
    // the page 300, the result is 326, but with a room of 380 and 80 around the tabs it is cut to
    // 300.
    const double height = std::min(tabs.contentRect().y - tabs.insets.t + page.size.h, room - around);
    SetControlRect(kTabs, {kDialogMargin, kTop, width, height});

    const Size client{width + 2 * kDialogMargin, around + height};
    SetClientSize(client);
    PlaceDialogButtons({0, 0, client.w, client.h});
    FitWindowAndResize();
}

void LPropertySheet::UpdateControls() {
    if (const Page* page = GetCurrentPage()) page->window->UpdateControls();
}

// Shows the first page that refuses its values.
bool LPropertySheet::OnOK() { return AskPages(&LDialogPage::IsValid) && AskPages(&LDialogPage::OnOK); }

// A page may close or destroy the sheet while it is asked. The id is therefore kept in a local
// variable, and FindWindow comes before any use of the object. A sheet that is gone counts as a
// refusal.
bool LPropertySheet::AskPages(bool (LDialogPage::*accepts)()) {
    const LWindowId self = Id();
    for (size_t i = 0; FindWindow(self) && IsCreated(); ++i) {
        if (i == pages_.size()) return true;
        if ((pages_[i].window->*accepts)()) continue;
        if (FindWindow(self) && IsCreated()) GetTabs()->select(static_cast<int>(i));
        return false;
    }
    return false;
}

void LPropertySheet::ShowHelp() {
    if (const Page* page = GetCurrentPage()) page->window->ShowHelp();
}

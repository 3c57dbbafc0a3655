/*
 * Leads the user through a row of pages in one window. Build shows the first enabled page; the
 * buttons then arrive in OnCommand, which goes forward through ConfirmPage or back without
 * checking the values. ShowPage creates a page when it is first needed, places it and chooses the
 * buttons from its enabled neighbours. Pages run their own code in these steps and may close the
 * wizard, so a Life is tested after such calls before members are used again. current_ is the
 * index of the shown page, or -1 before the first.
 */
#include "dialogs/wizard.h"

#include <algorithm>
#include <utility>

#include "corelib/settings/settings.h"
#include "gui/windows/corrected_field.h"
#include "gui/windows/placement.h"
#include "paint/brush.h"
#include "paint/font.h"
#include "platform/look.h"

using platform::Rect;
using platform::Size;

namespace {

enum Id { kHeader = 74, kHeaderLine = 76, kTitle = 78, kSubtitle, kAdvance };

constexpr double kMargin = UnitY(0.94), kHeaderHeight = UnitY(3.13) + kMargin, kPageTop = kHeaderHeight + kMargin;
constexpr double kTextHeight = UnitY(1.17);
constexpr double kTitleSize = 14;

// True as long as a window is open. Used after calls that may have closed it.
class Life {
public:
    explicit Life(const LWindow& window) : id_(window.Id()) {}
    explicit operator bool() const {
        // Looks the window up by its id, so the test works even when the object itself has been
        // deleted.
        const LWindow* const window = FindWindow(id_);
        return window && window->IsCreated();
    }

private:
    const LWindowId id_;
};

}  // namespace

// Pages

LWizard* LPagedDialog::GetWizard() const {
    auto* const wizard = dynamic_cast<LWizard*>(GetOwnerWindow());
    return wizard && wizard->IsCreated() ? wizard : nullptr;
}

void LPagedDialog::Cancel() { PostCommandToOwner(kCommandCancel); }

void LPagedDialog::SetTitle(const std::string& title) {
    LWizard* const wizard = GetWizard();
    if (!wizard) return;
    for (LWizard::Page& page : wizard->pages_) {
        // The title is stored for later visits too; the visible text changes only if this page is
        // the current one.
        if (page.window == this) page.title = title;
    }
    if (wizard->GetCurrentPage()->window == this) wizard->SetStaticText(kTitle, title);
}

void LPagedDialog::ShowNext(bool show) {
    if (LWizard* const wizard = GetWizard()) wizard->ShowControl(kCommandOK, show);
}

void LPagedDialog::EnableFinish(bool enable) {
    LWizard* const wizard = GetWizard();
    if (!wizard) return;
    wizard->EnableControl(LWizard::kBack, true);
    wizard->EnableControl(LWizard::kFinish, enable);
}

// The wizard

void LWizard::AddPage(LPagedDialog& page, Size size, const std::string& title, const std::string& subtitle,
                      bool hasHelp) {
    pages_.push_back({&page, size, title, subtitle, hasHelp});
}

void LWizard::AddPageFromData(LPagedDialog& page, const LDialogData& data, const std::string& subtitle, bool hasHelp) {
    pages_.push_back({&page, {data.width, data.height}, data.title, subtitle, hasHelp, data.build});
}

bool LWizard::DoModal(LWindow* owner, const std::string& title) {
    Size largest;
    // Width and height are taken separately: pages of 300 x 200 and 250 x 260 give 300 x 260.
    for (const Page& page : pages_) largest = {std::max(largest.w, page.size.w), std::max(largest.h, page.size.h)};
    smallest_ = {largest.w + 2 * kDialogMargin, kPageTop + largest.h + 3 * kMargin + GetButtonRowHeight()};
    const bool isResizable = !placementSection.empty(), isKnown = isResizable && SettingSectionExists(placementSection);
    using platform::Window;
    CreateNativeWindow(smallest_, Window::Titled | Window::Closable | (isResizable ? Window::Resizable : 0U), false,
                       owner);
    const Rect room = GetNativeWindow()->contentFor(GetScreenWorkArea(GetNativeWindow()));
    SetClientSize({std::min(smallest_.w, room.w), std::min(smallest_.h, room.h)});
    if (isResizable) SetMinimumSize(smallest_);
    if (isKnown) RestorePlacement(placementSection, smallest_, smallest_);
    SetTitle(title);
    // Makes ShowNeighbour(1) in Build start at index 0, also when the wizard is run again.
    current_ = -1;
    return DoModal(owner, isKnown ? LPlacement::AsItIs : LPlacement::OnScreen);
}

void LWizard::DestroyWindow() {
    // Must come before the base call, while the window still has a place and size to store.
    if (GetView() && !placementSection.empty()) SavePlacement(placementSection);
    LDialog::DestroyWindow();
}

void LWizard::Build() {
    CreateStaticText(kHeader, "");
    SetStaticTextBackground(kHeader, FromNativeColor(platform::look::kControl));
    CreateSeparator(kHeaderLine);
    CreateStaticText(kTitle, "", {.cut = LStaticTextFormat::CutEnd});
    SetControlFont(kTitle, LGuiFont::System(kTitleSize, true));
    CreateStaticText(kSubtitle, "", {.cut = LStaticTextFormat::CutEnd});
    SetStaticTextColor(kSubtitle, FromNativeColor(platform::look::kQuietText));

    CreateSeparator(kButtonRowLine);
    CreateHelpButton();
    CreateCancelButton();
    CreateButton(kBack, "Назад");
    CreateOkButton("Далее");
    CreateButton(kFinish, finishText);
    SetDefaultButton(kFinish);
    OnSize(GetSize());
    ShowNeighbour(1);
}

void LWizard::OnSize(Size content) {
    const double textWidth = content.w - 2 * kDialogMargin;
    SetControlRect(kHeader, {0, 0, content.w, kHeaderHeight});
    SetControlRect(kHeaderLine, {0, kHeaderHeight, content.w, 1});
    SetControlRect(kTitle, {kDialogMargin, kMargin, textWidth, kTextHeight});
    SetControlRect(kSubtitle, {kDialogMargin, kMargin + kTextHeight, textWidth, kTextHeight});
    PlaceButtons();
    // Build calls this before there is a current page, and a new page has no view until it is
    // created. ShowPage places it afterwards.
    if (const Page* const page = GetCurrentPage(); page && page->window->GetView()) PlacePage(*page);
}

// "Далее" and "Готово" have the same place, and the other buttons never move. So users can click "Назад" several times
// without hitting another button.
void LWizard::PlaceButtons() {
    const Size size = GetSize();
    const double top = size.h - GetButtonRowHeight();
    double right = size.w - kDialogMargin;
    const auto place = [&](std::initializer_list<int> ids) {
        double width = kButtonMinWidth;
        // Buttons that share a place get the width of the widest: if one needs 90 and the other
        // 110, both become 110 unless the minimum is larger.
        for (const int id : ids) width = std::max(width, GetButtonWidth(id));
        for (const int id : ids) SetControlRect(id, {right - width, top, width, kButtonHeight});
        right -= width + kButtonGap;
    };
    place({kCommandOK, kFinish});
    place({kBack});
    place({kCommandCancel});
    SetControlRect(kCommandHelp, {kDialogMargin, top, kButtonHeight, kButtonHeight});
    SetControlRect(kButtonRowLine, {0, top - kMargin, size.w, 1});
}

void LWizard::SetNextText(const std::string& text) {
    SetButtonText(kCommandOK, text);
    PlaceButtons();
}

void LWizard::ShowFinishOnly() {
    ShowButton(kFinish, true);
    ShowButton(kBack, false);
    ShowButton(kCommandOK, false);
}

void LWizard::ShowButton(int id, bool show) {
    ShowControl(id, show);
    EnableControl(id, show);
}

// Changing the page

int LWizard::FindNeighbour(int step) {
    const Life life(*this);
    const int count = static_cast<int>(pages_.size());
    for (int i = current_ + step; i >= 0 && i < count; i += step) {
        // IsPageEnabled may close the wizard. The index is then returned although the page is
        // disabled: this ends the loop before pages_ is read again, and a result of -1 would make
        // NextPage end a dialog that is already closed.
        if (pages_[static_cast<size_t>(i)].window->IsPageEnabled() || !life) return i;
    }
    return -1;
}

bool LWizard::ShowNeighbour(int step) {
    const Life life(*this);
    const int index = FindNeighbour(step);
    if (index >= 0 && life) ShowPage(index);
    return index >= 0;
}

void LWizard::ShowPage(int index) {
    const Life life(*this);
    if (const Page* before = GetCurrentPage()) before->window->ShowWindow(false);
    current_ = index;
    const Page page = *GetCurrentPage();
    // Happens on the first visit only. Later visits find the view, and with it the values in its
    // controls.
    if (!page.window->GetView()) {
        if (page.build) {
            page.window->CreateWithLayout(*this, {.width = page.size.w, .height = page.size.h, .build = page.build});
        } else {
            page.window->Create(*this, page.size);
        }
        if (!life) return;
        platform::View* const scroller = page.window->GetScrollView();
        GetView()->insert(scroller ? scroller : page.window->GetView(), 0);  // so that Tab reaches the page first
    }
    PlacePage(page);
    page.window->ShowWindow(true);

    // Asks the pages again on each visit, since earlier answers may have changed which are
    // enabled. If the last of three pages is disabled, the second counts as the last and gets the
    // finish button instead of the next button.
    const bool isFirst = FindNeighbour(-1) < 0, isLast = FindNeighbour(1) < 0;
    SetStaticText(kTitle, page.title);
    SetStaticText(kSubtitle, page.subtitle);
    ShowButton(kBack, page.window->showsBack.value_or(!isFirst));
    ShowButton(kCommandOK, page.window->showsNext.value_or(!isLast));
    ShowButton(kFinish, page.window->showsFinish.value_or(isLast));
    ShowControl(kCommandHelp, page.hasHelp);

    // Comes after the buttons are set, so a page can override them here, for example with
    // ShowFinishOnly.
    page.window->OnPageEntered();
    if (!life) return;
    page.window->UpdateControls();
    page.window->Relayout();
    FocusPage();
    // The flag is cleared first, so the page stays visible when the user comes back to it. The
    // command is queued, not called, so that this function ends before NextPage shows another
    // page.
    if (std::exchange(page.window->advancesWhenShown, false)) QueueCommand(kAdvance);
}

// All pages become larger together with the wizard. On small screens they become smaller, so that all stays visible.
void LWizard::PlacePage(const Page& page) {
    const Size size = GetSize();
    // Adds the difference between the current and the smallest content size to the page's own
    // size. With a smallest width of 600, a page of 500 becomes 600 wide in a wizard of 700, and
    // 450 in one of 550.
    page.window->MoveWindow({kDialogMargin, kPageTop, std::max(page.size.w + size.w - smallest_.w, 0.0),
                             std::max(page.size.h + size.h - smallest_.h, 0.0)});
}

void LWizard::FocusPage() {
    platform::Window& window = *GetNativeWindow();
    const auto isOnPage = [&] { return window.focus() && GetWindowOfView(window.focus()) != this; };
    if (isOnPage()) return;
    window.setFocus(nullptr);
    window.moveFocus(true);
    // The search for a control may end at one of the wizard's own buttons. No focus is better than
    // that, as a key could press it.
    if (!isOnPage()) window.setFocus(nullptr);
}

// Returns true if the page has accepted its values, and the wizard is still open.
bool LWizard::ConfirmPage() {
    const Life life(*this);
    const Page* const page = GetCurrentPage();
    if (!life || !page) return false;
    GetNativeWindow()->setFocus(nullptr);  // commits what the user is typing
    if (!life) return false;
    // If committing has corrected a field, the page stays and the field gets the focus, so that
    // the user sees the new value before going on.
    if (const platform::Ref<platform::View> corrected = TakeCorrectedField()) {
        GetNativeWindow()->setFocus(corrected.get());
        return false;
    }
    const bool accepted = page->window->OnOK();
    if (life && !accepted) FocusPage();  // so that the user can correct the values
    if (!life || !accepted) return false;
    page->window->OnPageLeft();
    return static_cast<bool>(life);
}

void LWizard::NextPage() {
    // ShowNeighbour returns false only if no enabled page follows, so the last page finishes the
    // wizard. A page that refuses its values leads to neither.
    if (ConfirmPage() && !ShowNeighbour(1)) EndDialog(kCommandOK);
}

void LWizard::Finish() {
    if (ConfirmPage()) EndDialog(kCommandOK);
}

void LWizard::PreviousPage() {
    const Life life(*this);
    const Page* const page = GetCurrentPage();
    if (!life || !page) return;
    // The page may close the wizard here, so it is tested again before another page is shown.
    page->window->OnPageLeft();
    if (life) ShowNeighbour(-1);
}

// Events that the page handles

void LWizard::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kBack: return PreviousPage();
        case kAdvance:
        case kCommandOK: return NextPage();
        case kFinish: return Finish();
        default: return LDialog::OnCommand(id, notifyCode);
    }
}

void LWizard::UpdateControls() {
    if (const Page* page = GetCurrentPage()) page->window->UpdateControls();
}

bool LWizard::CanCancel() {
    const Page* const page = GetCurrentPage();
    // Before the first page is shown, nothing can object to closing.
    return !page || page->window->CanCancel();
}

void LWizard::ShowHelp() {
    if (const Page* page = GetCurrentPage()) page->window->ShowHelp();
}

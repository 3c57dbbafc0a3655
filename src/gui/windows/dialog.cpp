/*
 * Creates dialog windows from LDialogData, lets them grow to their layout table, and passes each
 * new size on to that table. CreateFromDialogData turns on the growing, SetLayout does it, and
 * DestroyWindow resets both, so that the same object can be opened again. Without a table,
 * PlaceDialogButtons puts the standard buttons at the lower edge.
 */
#include "gui/windows/dialog.h"

#include <algorithm>

using platform::Rect;
using platform::Size;

void LDialog::CreateFromDialogData(const LDialogData& data, LWindow* parent) {
    unsigned style = platform::Window::Titled;
    if (data.closable) style |= platform::Window::Closable;
    CreateNativeWindow({data.width, data.height}, style, panel_, parent);
    // The content height that is left on the screen after the window's own frame is taken off.
    const double room = GetNativeWindow()->contentFor(GetScreenWorkArea(GetNativeWindow())).h;
    if (data.height > room) SetClientSize({data.width, room});  // the layout may need less height than it likes to have
    // Has to be set before the table arrives, since SetLayout doesn't resize the window without
    // it.
    fitsLayout_ = true;
    SetTitle(data.title);
    if (!data.build) return;
    data.build(*this, true);
    PlaceDialogButtons({0, 0, GetSize().w, GetSize().h});
}

bool LDialog::RunModal(LWindow* owner, const LDialogData& data) {
    // The dialog is already open: it is shown again, and this second call returns false as if it
    // had been cancelled.
    if (GetView()) {
        ShowWindow(true);
        return false;
    }
    CreateFromDialogData(data, owner);
    return DoModal(owner, LPlacement::OnScreen);
}

bool LDialog::DoModal(LWindow* owner, LPlacement placement) { return RunModalLoop(owner, placement); }

void LDialog::DestroyWindow() {
    LWindow::DestroyWindow();
    layout_ = nullptr;
    fitsLayout_ = false;
}

void LDialog::SetLayout(std::unique_ptr<LGUILayoutTable> layout) {
    layout_ = std::move(layout);
    if (layout_) layout_->Measure(kFullLayout);
    if (!layout_ || !fitsLayout_) return;
    const Size now = GetSize();
    // Only grows: a content of 300 by 200 with a table of 340 by 180 becomes 340 by 200.
    SetClientSize({std::max(layout_->size.width, now.w), std::max(layout_->size.height, now.h)});
}

void LDialog::OnSize(Size content) { Layout({0, 0, content.w, content.h}); }

void LDialog::Layout(Rect area) {
    if (layout_) layout_->Place(area);
}

void LDialog::PlaceDialogButtons(Rect area, int extraButton) {
    const double top = area.bottom() - kButtonRowMargin - kButtonHeight;
    SetControlRect(kButtonRowLine, {area.x + kDialogMargin, top - UnitY(1), area.w - 2 * kDialogMargin, 2});
    SetControlRect(kCommandHelp, {area.x + kDialogMargin, top, kButtonHeight, kButtonHeight});
    double right = area.right() - kDialogMargin;
    // Goes from right to left. In an area of 300 by 200 at the origin, `top` is 163 and `right`
    // starts at 284; an OK button of 96 begins at 188, and Cancel ends at 178. Buttons that don't
    // exist leave no gap.
    for (const int id : {kCommandOK, kCommandCancel, extraButton}) {
        if (id == 0 || !FindControl(id)) continue;
        // The extra button keeps its natural width, while OK and Cancel are at least 96 wide.
        const double width = id == extraButton ? GetButtonWidth(id) : std::max(kButtonMinWidth, GetButtonWidth(id));
        SetControlRect(id, {right - width, top, width, kButtonHeight});
        right -= width + kButtonGap;
    }
}

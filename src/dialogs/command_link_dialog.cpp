/*
 * Runs a modal dialog with one large link for each action of the request. Build creates the
 * controls and finds the width, then Place stacks them and returns the height that the window
 * needs; a later resize runs Place again. A click on a link stores the action's id in `answer` and
 * ends the dialog, and DoModal returns it. The dialog works on the caller's request by reference,
 * and writes the state of the check box back to it.
 */
#include "dialogs/command_link_dialog.h"

#include <algorithm>

#include "controls/command_link.h"
#include "gui/windows/dialog.h"
#include "paint/font.h"

using platform::Size;

namespace {

// The links take one id each from kFirstLink up, so no other id may be above it.
enum Id { kMessage = 101, kDetail, kCheck = 104, kFirstLink = 200 };

constexpr double kLeastWidth = UnitX(50);
constexpr double kTop = UnitY(0.94), kLineHeight = UnitY(1.23);
constexpr double kMessageSize = 17;

class Choices : public LDialog {
public:
    explicit Choices(LCommandLinkDialog& request) : request_(request) {}

    int answer = -1;

protected:
    void Build() override;
    void OnSize(Size content) override { Place(content.w); }
    void OnCommand(int id, int notifyCode) override;
    bool CanCancel() override { return request_.mayCancel; }
    void TearDown() override {
        if (HasCheck()) request_.checked = IsChecked(kCheck);
    }

private:
    bool HasCheck() const { return !request_.checkText.empty(); }
    // Escape still works without the button, since CanCancel looks only at `mayCancel`.
    bool HasCancel() const { return request_.mayCancel && request_.showsCancel; }
    int LinkCount() const { return static_cast<int>(request_.choices.size()); }
    double Place(double width);

    LCommandLinkDialog& request_;
};

void Choices::Build() {
    CreateStaticText(kMessage, request_.message);
    SetControlFont(kMessage, LGuiFont(platform::Font::system(kMessageSize, true)));
    CreateStaticText(kDetail, request_.detail);
    double width = kLeastWidth;
    int preferred = 0;
    for (int i = 0; i < LinkCount(); ++i) {
        const LCommandLink& choice = request_.choices[i];
        CreateCommandLinkButton(kFirstLink + i, choice.title, choice.note);
        width = std::max(width, GetCommandLinkButtonSize(kFirstLink + i).w);
        // The ids are above 0, so a `defaultChoice` of 0 matches none and the first link stays
        // preferred.
        if (choice.id == request_.defaultChoice) preferred = i;
    }
    if (HasCheck()) {
        CreateCheckBox(kCheck, request_.checkText);
        SetCheck(kCheck, request_.checked);
    }
    if (HasCancel()) CreateCancelButton(request_.closable ? "Закрыть" : "Отмена");
    if (HasCheck() || HasCancel()) CreateSeparator(kButtonRowLine);

    // Place takes the margins off again, so the widest link still has the width it asked for.
    width += 2 * kDialogMargin;
    SetClientSize({width, Place(width)});
    SetDefaultControl(kFirstLink + preferred);
    if (platform::View* link = FindControl(kFirstLink + preferred)) GetNativeWindow()->setFocus(link);
}

// Places the controls from top to bottom, and returns the height of the content.
double Choices::Place(double width) {
    const double room = width - 2 * kDialogMargin;
    double y = kTop;
    const auto place = [&](int id, double height, double gapBelow) {
        SetControlRect(id, {kDialogMargin, y, room, height});
        y += height + gapBelow;
    };
    place(kMessage, GetControlTextHeight(kMessage, room), kRowGap);
    if (!request_.detail.empty()) place(kDetail, GetControlTextHeight(kDetail, room), kRowGap);
    y += kRowGap;
    for (int i = 0; i < LinkCount(); ++i) {
        const int id = kFirstLink + i;
        place(id, FindControl<LCommandLinkButton>(id)->GetHeight(room), kRowGap);
    }
    // The gap below the last link gives way to a margin as large as the one at the top.
    if (!HasCheck() && !HasCancel()) return y - kRowGap + kTop;
    y += kRowGap;
    place(kButtonRowLine, 2, kTop);
    // Leaves the right end of the row to the cancel button.
    SetControlRect(kCheck, {kDialogMargin, y, room - kButtonMinWidth - kButtonGap, kLineHeight});
    PlaceDialogButtons({0, 0, width, y + kButtonHeight + kButtonRowMargin});
    return y + kButtonHeight + kButtonRowMargin;
}

void Choices::OnCommand(int id, int notifyCode) {
    // With three choices, the ids 200 to 202 are links, and 201 gives `choices[1]`. Others, such
    // as the cancel button, go to the base class.
    if (id < kFirstLink || id >= kFirstLink + LinkCount()) return LDialog::OnCommand(id, notifyCode);
    answer = request_.choices[id - kFirstLink].id;
    EndDialog(kCommandOK);
}

}  // namespace

int LCommandLinkDialog::DoModal(LWindow* owner) {
    Choices dialog(*this);
    const bool chosen = dialog.RunModal(owner, {.title = title, .closable = closable && mayCancel});
    return chosen ? dialog.answer : -1;
}

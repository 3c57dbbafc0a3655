/*
 * Runs a modal dialog around a fill editor, which holds the working copy of the fill. Commands and
 * updates go to the editor, and the dialog passes on to its base class only the commands that the
 * editor declines. The result is read from the editor after OK, so cancelling leaves the caller's
 * fill as it was.
 */
#include "editor_dialogs/fill/fill_dialog.h"

#include "corelib/os/help.h"
#include "corelib/settings/variants.h"
#include "editor_dialogs/fill/fill_editor.h"
#include "gui/windows/dialog.h"

namespace {

constexpr int kFill = 100;
constexpr double kWidth = 380;

class MVObjectFillDialog : public LDialog {
public:
    explicit MVObjectFillDialog(const MVFill& fill) : editor_(fill) {}

    const MVFill& GetFill() const { return editor_.GetFill(); }

protected:
    void Build() override;
    void UpdateControls() override { editor_.UpdateControls(); }
    void OnCommand(int id, int notifyCode) override {
        if (!editor_.OnCommand(id)) LDialog::OnCommand(id, notifyCode);
    }
    void ShowHelp() override { OpenHelpTopic("objectfill"); }

private:
    void PlaceAtPointer();

    MVFillEditor editor_;
};

void MVObjectFillDialog::Build() {
    const bool offersNone = IsVariantOn("Nofillradiobtnv2");
    // An empty caption makes the editor leave out the choice without a fill.
    editor_.Create(*this, kFill, {.title = "Заливка:", .none = offersNone ? "Без заливки" : "", .remove = "X"});
    editor_.FocusChoice();
    CreateOkCancelButtons();

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    editor_.AddTo(rows);
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    // Comes last because the position depends on the size of the finished window.
    PlaceAtPointer();
}

// Opens to the right of the pointer if there is room.
void MVObjectFillDialog::PlaceAtPointer() {
    const platform::Rect screen = platform::mainScreen().frame;
    const platform::Point at = platform::pointer();
    platform::Rect frame = GetWindowRect();
    // On a screen 1920 wide, a window of 380 opens at 1000 for a pointer at 1000. At 1600 it would
    // end at 1980, so it opens at 1220 and ends at the pointer.
    frame.x = at.x + frame.w < screen.right() ? at.x : at.x - frame.w;
    // The window is centred on the pointer vertically, or ends at it near the bottom. With a
    // height of 300 on a screen of 1080, a pointer at 500 gives 350, and one at 900 gives 600.
    frame.y = at.y + frame.h < screen.bottom() ? at.y - frame.h / 2 : at.y - frame.h;
    MoveWindow(frame, true);
}

}  // namespace

std::optional<MVFill> RunFillDialog(LWindow* owner, const MVFill& fill) {
    MVObjectFillDialog dialog(fill);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .title = "Заливка объекта"});
    return accepted ? std::optional(dialog.GetFill()) : std::nullopt;
}

/*
 * Edits a speed factor as a whole percentage and a check box for the direction. Build fills both
 * from the factor and remembers what they show. OnOK compares the fields with that, so a factor
 * that the display had to round survives if its percentage isn't edited. The caller gets a factor
 * only if the dialog was accepted.
 */
#include "editor_dialogs/speed_dialog.h"

#include <cmath>

#include "controls/text/up_down_input.h"
#include "corelib/os/help.h"
#include "gui/windows/dialog.h"
#include "platform/look.h"

namespace {

enum Control { kLabel = 104, kSpeed, kReset = 107, kReversed = 109 };

constexpr double kWidth = 480, kRowHeight = platform::look::kHeight, kFieldWidth = UnitX(11);
constexpr int kFastest = 800;  // in percent

constexpr LWindowControls::ToolTip kToolTips[] = {
    {kSpeed, "Введите скорость воспроизведения объекта в процентах."},
    {kReset, "Сбросить значения по умолчанию."},
    {kReversed, "Если этот флажок установлен, объект будет воспроизводиться в обратном порядке."},
};

class LSpeedChangeDialog : public LDialog {
public:
    explicit LSpeedChangeDialog(double speed) : factor(speed) {}

    double factor;

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("speedchange"); }

private:
    void Show(double speed);
    double ReadPercentage() const { return FindControl<LUpDownInput>(kSpeed)->GetValue(); }

    // What the fields showed when the dialog opened. OnOK takes an equal percentage as untouched.
    double shownPercentage_ = 0;
    bool shownReversed_ = false;
};

// Splits the signed factor between two controls: -1.5 becomes 150 with the box ticked.
void LSpeedChangeDialog::Show(double speed) {
    SetSpinValue(kSpeed, std::round(std::abs(speed) * 100));
    SetCheck(kReversed, speed < 0);
}

void LSpeedChangeDialog::Build() {
    CreateStaticText(kLabel, "Скорость (%):");
    CreateUpDownInput(kSpeed);
    SetSpinRange(kSpeed, 0, kFastest);  // accepts an empty field as 0, which OK refuses, instead of changing it to 1 %
    CreateButton(kReset, "Сброс");
    CreateCheckBox(kReversed, "Играть в обратном направлении");
    Show(factor);
    // Read back from the control instead of calculated, so that OnOK compares two values that went
    // through the same field.
    shownPercentage_ = ReadPercentage();
    shownReversed_ = IsChecked(kReversed);
    CreateOkCancelButtons();
    SetButtonText(kCommandOK, "Установить");
    SetToolTips(kToolTips);

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    LGUILayoutTable& row = rows.AddTable();
    row.AddLayoutItemsWithGaps({{kLabel, {GetControlTextWidth(kLabel), kRowHeight, 0, 0}},
                                {kSpeed, {kFieldWidth, kRowHeight, 0, 0}},
                                {kReset, {GetButtonWidth(kReset), kRowHeight, 0, 0}}});
    row.AddSpacer({.verticalWeight = 0});
    rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    rows.AddControl(kReversed, {.height = kRowHeight, .verticalWeight = 0});
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

void LSpeedChangeDialog::OnCommand(int id, int notifyCode) {
    if (id != kReset) return LDialog::OnCommand(id, notifyCode);
    Show(1);
    // For a factor of 1.004 the field shows 100 before and after the reset. If 100 stayed
    // remembered here, OnOK would see no change and keep 1.004. With 0 it goes on to compute
    // exactly 1.
    shownPercentage_ = 0;  // applies even to speeds that only round to 100 %
}

// Keeps a speed between two whole percentages unless the user changes it.
bool LSpeedChangeDialog::OnOK() {
    const double percentage = ReadPercentage();
    const bool isReversed = IsChecked(kReversed);
    // A factor of 0.333 is shown as 33. Confirming that keeps 0.333, and changing only the
    // direction gives -0.333, not -0.33.
    if (percentage == shownPercentage_) {
        if (isReversed != shownReversed_) factor = -factor;
        return true;
    }
    if (percentage <= 0) {
        ShowBubbleTip(kSpeed, "Недопустимая скорость");
        return false;
    }
    // The sign comes from the box alone: 150 with the box ticked gives -1.5.
    factor = (isReversed ? -1 : 1) * GetDecimalValue(kSpeed) / 100;
    return true;
}

}  // namespace

std::optional<double> RunSpeedChangeDialog(LWindow* owner, double factor) {
    LSpeedChangeDialog dialog(factor);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .title = "Изменение скорости"});
    return accepted ? std::optional(dialog.factor) : std::nullopt;
}

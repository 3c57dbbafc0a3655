/*
 * Runs a small modal dialog with two spin fields for the sides of a ratio. The ratio member
 * carries the data both ways: the constructor sets it, Build copies it into the fields, and OnOK
 * reads the fields back before the caller gets it.
 */
#include "editor_dialogs/composition/aspect_ratio_dialog.h"

#include <limits>

#include "corelib/os/help.h"
#include "gui/windows/dialog.h"
#include "platform/look.h"

namespace {

enum Control { kLabel = 100, kColon, kWidthField = 105, kHeightField = 108 };

constexpr double kWidth = 350, kRowHeight = platform::look::kHeight;

class MVAspectRatioDialog : public LDialog {
public:
    explicit MVAspectRatioDialog(LAspectRatio shape) : ratio(shape) {}

    LAspectRatio ratio;

protected:
    void Build() override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("aspect_ratio"); }
};

void MVAspectRatioDialog::Build() {
    CreateStaticText(kLabel, "Соотношение:");
    CreateUpDownInput(kWidthField);
    CreateStaticText(kColon, ":");
    CreateUpDownInput(kHeightField);
    // The range starts at 1, since a ratio with a zero side describes no shape.
    for (const int id : {kWidthField, kHeightField}) SetSpinRange(id, 1, std::numeric_limits<int32_t>::max());
    SetSpinValue(kWidthField, ratio.width);
    SetSpinValue(kHeightField, ratio.height);
    CreateOkCancelButtons();

    // Both fields share this size, so they are laid out alike, while the label and the colon take
    // the width of their text.
    const LLayoutSize field{.height = kRowHeight, .verticalWeight = 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& row = table->AddTable();
    row.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    row.AddLayoutItemsWithGaps({{kLabel, {GetControlTextWidth(kLabel), kRowHeight, 0, 0}},
                                {kWidthField, field},
                                {kColon, {GetControlTextWidth(kColon), kRowHeight, 0, 0}},
                                {kHeightField, field}});
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

bool MVAspectRatioDialog::OnOK() {
    // The fields are read only here, so a cancelled dialog leaves the member at its initial value.
    ratio = {GetSpinValue(kWidthField), GetSpinValue(kHeightField)};
    return true;
}

}  // namespace

std::optional<LAspectRatio> RunCustomAspectRatioDialog(LWindow* owner, LAspectRatio ratio) {
    MVAspectRatioDialog dialog(ratio);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .title = "Другое соотношение сторон"});
    // The dialog object is still alive after RunModal, so its member can be read here.
    return accepted ? std::optional(dialog.ratio) : std::nullopt;
}

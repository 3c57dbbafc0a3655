/*
 * Asks for a frame size or a frame rate in two small modal dialogs. Each of the functions at the
 * end starts a dialog with the present values; its OnOK moves the input into a public member, and
 * the function returns that member, or nothing if the user has cancelled. The size dialog can tie
 * width and height to a given ratio while the user edits them.
 */
#include "export/pages/custom_size.h"

#include <cmath>
#include <limits>

#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "gui/windows/dialog.h"
#include "platform/look.h"

namespace {

// One set of ids serves both dialogs, so a new id must not repeat one that the other dialog uses.
enum Control {
    kWidth = 102,
    kRateLabel,
    kWidthLabel,
    kHeight = 106,
    kHeightLabel = 108,
    kRate,
    kIsConstant,
    kKeepRatio
};

constexpr LSize kLargest{1920, 1080};  // for portrait videos: 1080 x 1920
// The range of the input fields, 65535, is much wider than what is accepted. The limit that counts
// is `kLargest`; OnOK applies it and names it in a message.
constexpr int kLongestSide = std::numeric_limits<uint16_t>::max();
constexpr double kSlowest = 1, kFastest = 144;  // frames a second
constexpr double kDialogWidth = 400, kRowHeight = platform::look::kHeight;

class LResolutionDialog : public LDialog {
public:
    LResolutionDialog(LSize initialSize, double ratio) : size(initialSize), ratio_(ratio) {}

    // Holds the initial size, and the entered one after OnOK has accepted it. A refused input
    // doesn't change it.
    LSize size;

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("resolution"); }

private:
    const double ratio_;  // 0 if the aspect ratio can't be kept
};

void LResolutionDialog::Build() {
    CreateStaticText(kWidthLabel, "Ширина:");
    CreateUpDownInput(kWidth);
    CreateStaticText(kHeightLabel, "Высота:");
    CreateUpDownInput(kHeight);
    // The lower bound of 1 keeps empty frames out of the range.
    for (const int id : {kWidth, kHeight}) SetSpinRange(id, 1, kLongestSide);
    SetSpinValue(kWidth, size.width);
    SetSpinValue(kHeight, size.height);

    const LLayoutSize field{.height = kRowHeight, .verticalWeight = 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddTable().AddLayoutItemsWithGaps({{kWidthLabel, {GetControlTextWidth(kWidthLabel), kRowHeight, 0, 0}},
                                            {kWidth, field},
                                            {kHeightLabel, {GetControlTextWidth(kHeightLabel), kRowHeight, 0, 0}},
                                            {kHeight, field}});
    // Without a ratio there is no check box, and the two fields are independent of each other.
    if (ratio_ > 0) {
        CreateCheckBox(kKeepRatio, "Сохранить пропорции");
        SetCheck(kKeepRatio, true);
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
        rows.AddControl(kKeepRatio, field);
    }
    CreateOkCancelButtons();
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

void LResolutionDialog::OnCommand(int id, int notifyCode) {
    if (id != kWidth && id != kHeight && id != kKeepRatio) return LDialog::OnCommand(id, notifyCode);
    // Also guards the division below: for a ratio of 0 the check box wasn't created, so it can't
    // be ticked.
    if (!IsChecked(kKeepRatio)) return;
    // The field that was edited leads and the other follows. With 16:9, a height of 720 gives a
    // width of 1280, and a width of 1366 gives a height of 768, rounded from 768.375. Ticking the
    // check box counts as an edit of the width.
    if (id == kHeight) {
        SetSpinValue(kWidth, std::floor(GetSpinValue(kHeight) * ratio_ + 0.5));
    } else {
        SetSpinValue(kHeight, std::floor(GetSpinValue(kWidth) / ratio_ + 0.5));
    }
}

bool LResolutionDialog::OnOK() {
    const LSize entered{GetSpinValue(kWidth), GetSpinValue(kHeight)};
    const bool isPortrait = entered.height > entered.width;
    // The limit is turned with the frame, so 1920 x 1080 and 1080 x 1920 both pass. 1200 x 1600 is
    // refused for its width, since an upright frame may be 1080 wide at most. A square counts as
    // landscape: 1200 x 1200 is refused for its height.
    const LSize largest = isPortrait ? LSize{kLargest.height, kLargest.width} : kLargest;
    if (entered.width > largest.width) {
        ShowBubbleTip(kWidth, FormatString("Пожалуйста, введите ширину не больше %d пикселей.", largest.width));
        return false;
    }
    if (entered.height > largest.height) {
        ShowBubbleTip(kHeight, FormatString("Пожалуйста, введите высоту не больше %d пикселей.", largest.height));
        return false;
    }
    size = entered;
    return true;
}

// `choice` carries the initial rate in and the result out. With `constantOnly` the user isn't
// asked whether the rate is constant, and the result always says that it is.
class LFrameRateDialog : public LDialog {
public:
    LFrameRateDialog(double rate, bool constantOnly) : choice{rate, constantOnly}, constantOnly_(constantOnly) {}

    LFrameRateChoice choice;

protected:
    void Build() override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("framerate"); }

private:
    const bool constantOnly_;
};

void LFrameRateDialog::Build() {
    CreateStaticText(kRateLabel, "Частота кадров:");
    CreateUpDownInput(kRate);
    SetSpinRange(kRate, kSlowest, kFastest, 1, 3);
    SetSpinValue(kRate, choice.rate);

    const LLayoutSize field{.height = kRowHeight, .verticalWeight = 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddTable().AddLayoutItemsWithGaps(
        {{kRateLabel, {GetControlTextWidth(kRateLabel), kRowHeight, 0, 0}}, {kRate, field}});
    // The check box starts without a tick, as the caller passes no earlier state for it.
    if (!constantOnly_) {
        CreateCheckBox(kIsConstant, "Постоянная частота кадров");
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
        rows.AddControl(kIsConstant, field);
    }
    CreateOkCancelButtons();
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

bool LFrameRateDialog::OnOK() {
    // The flag is tested first, so the check box isn't queried when it wasn't created. The rate is
    // read as a decimal number, because common rates such as 23.976 have a fraction.
    choice = {GetDecimalValue(kRate), constantOnly_ || IsChecked(kIsConstant)};
    return true;
}

}  // namespace

std::optional<LSize> RunResolutionDialog(LWindow* owner, LSize size, double ratio) {
    LResolutionDialog dialog(size, ratio);
    const bool accepted = dialog.RunModal(owner, {.width = kDialogWidth, .title = "Разрешение"});
    // The dialog still holds the initial size after a cancel, so `accepted` has to decide, not the
    // size.
    return accepted ? std::optional(dialog.size) : std::nullopt;
}

// The returned rate can equal the initial one; an empty result means that the user has cancelled.
std::optional<LFrameRateChoice> RunFrameRateDialog(LWindow* owner, double rate, bool constantOnly) {
    LFrameRateDialog dialog(rate, constantOnly);
    const bool accepted = dialog.RunModal(owner, {.width = kDialogWidth, .title = "Другая частота кадров"});
    return accepted ? std::optional(dialog.choice) : std::nullopt;
}

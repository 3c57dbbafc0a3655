/*
 * Turns a table of options into a page of controls, and writes their values back when the user
 * accepts. Build and OnOK walk the same table and meet only through the ids of the controls, so an
 * id must not occur twice on a page.
 */
#include "app/options/options_page.h"

#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "dialogs/message_box.h"

namespace {

constexpr double kNumberWidth = 96;

// Number rows use this second id, so a table must leave it free. Check rows carry their own
// caption and can have consecutive ids.
int LabelOf(const LOption& option) { return option.id + 1; }

}  // namespace

void LOptionsPage::Build() {
    auto table = std::make_unique<LGUILayoutTable>(this);
    table->margins = {kDialogMargin, kDialogMargin, kDialogMargin, kDialogMargin};
    LGUILayoutTable* box = table.get();
    for (const LOption& option : options_) {
        if (option.control == LOption::Group) {
            // Until the first Group, `box` is the page's own table. A different value means that a
            // frame already stands above, so gaps appear between frames but not over the first.
            if (box != table.get()) table->AddGapRow();
            CreateGroupBox(option.id, option.caption);
            table->NewRow();
            box = &table->AddGroupBox(option.id);
            continue;
        }
        if (!box->IsEmpty()) box->AddGapRow();
        if (option.control == LOption::Check) {
            CreateCheckBox(option.id, option.caption);
            SetCheck(option.id, ReadSettingBool(option.section, option.key, option.usual != 0));
            box->NewRow();
            box->AddControl(option.id, {.height = kButtonHeight, .verticalWeight = 0});
        } else {
            CreateStaticText(LabelOf(option), option.caption);
            CreateUpDownInput(option.id);
            SetSpinRange(option.id, option.minimum, option.maximum, option.step);
            SetSpinValue(option.id, ReadSettingInt(option.section, option.key, option.usual));
            box->AddLayoutItemsWithGaps({{LabelOf(option), {MeasureLabelText(option.caption), kButtonHeight, 100, 0}},
                                         {option.id, {kNumberWidth, kButtonHeight, 0, 0}}});
        }
    }
    SetLayout(std::move(table));
}

bool LOptionsPage::OnOK() {
    bool needsRestart = false;
    for (const LOption& option : options_) {
        if (option.control == LOption::Group) continue;
        // A check box gives 0 or 1 here, so both kinds of option can be stored as a number.
        const int value = option.control == LOption::Check ? IsChecked(option.id) : GetSpinValue(option.id);
        if (option.store) {
            // The operator |= calls `store` for each such option, even after one has asked for a
            // restart; a short-circuiting || would skip the later ones. The message then appears
            // once, after the loop.
            needsRestart |= option.store(value);
        } else {
            WriteSettingNumber(option.section, option.key, value);
        }
    }
    if (needsRestart) TellToRestart(*this);
    return true;
}

void LOptionsPage::ShowHelp() { OpenHelpTopic(helpTopic_); }

void TellToRestart(LWindow& window) {
    LMessageBox{.message = "Требуется перезапуск",
                .detail = "Обратите внимание: некоторые изменения вступят в силу только после перезапуска."}
        .DoModal(&window);
}

/*
 * Shows the compositions that can be nested in the active one and returns the serial of the chosen
 * one. The constructor collects names and serials in offered_, Build adds a row for each entry,
 * and OnOK uses the selected row as an index into offered_. The rows must therefore keep the order
 * of that vector.
 */
#include "editor_dialogs/composition/composition_list.h"

#include "corelib/os/help.h"
#include "gui/windows/dialog.h"

namespace {

enum Control { kLabel = 102, kList };
enum Command { kChosen = 1000 };

constexpr double kWidth = 600, kListHeight = 340;

class LCompositionListDialog : public LDialog {
public:
    explicit LCompositionListDialog(const MVProject& project) {
        const MVSourceComposition* const active = project.GetActiveComposition();
        for (const auto& composition : project.compositions) {
            // If B contains the active composition A, adding B to A would make A contain itself,
            // so B is left out. Without an active composition nothing is filtered.
            if (active && composition->ContainsComposition(*active)) continue;
            offered_.push_back({composition->name, composition->Serial()});
        }
    }

    // Holds a real serial only after OnOK has succeeded.
    MVSerial chosen = 0;

protected:
    void Build() override;
    void UpdateControls() override { EnableControl(kCommandOK, GetListViewSelection(kList) >= 0); }
    // A double click becomes the OK command, so both ways of accepting run through the same OnOK.
    void OnCommand(int id, int notifyCode) override { LDialog::OnCommand(id == kChosen ? kCommandOK : id, notifyCode); }
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("compositionlist"); }

private:
    struct Offer {
        std::string name;
        MVSerial serial;
    };
    std::vector<Offer> offered_;
};

void LCompositionListDialog::Build() {
    CreateStaticText(kLabel, "Выберите композицию для добавления к текущей композиции:");
    CreateListView(kList, {{.title = "Название композиции", .stretches = true}}, {.singleSelection = true});
    for (const Offer& offer : offered_) AddListViewRow(kList, {offer.name});
    // A change of selection carries no command of its own; only a double click sends kChosen,
    // which OnCommand turns into OK.
    SetControlCommandId(kList, kNoCommand, LControlEvent::SelectionChange);
    SetControlCommandId(kList, kChosen, LControlEvent::DoubleClick);
    CreateOkCancelButtons();
    SetButtonText(kCommandOK, "Добавить");

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddControl(kLabel, {.height = kCellHeight, .verticalWeight = 0});
    rows.AddSpacer({.height = UnitY(0.47), .verticalWeight = 0});
    rows.AddControl(kList, {.height = kListHeight});
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

bool LCompositionListDialog::OnOK() {
    const int row = GetListViewSelection(kList);
    // A double click doesn't go through the OK button, so the button's disabled state can't
    // replace this check of the index.
    if (row < 0) return false;
    chosen = offered_[static_cast<size_t>(row)].serial;
    return true;
}

}  // namespace

std::optional<MVSerial> RunCompositionListDialog(LWindow* owner, const MVProject& project) {
    LCompositionListDialog dialog(project);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .title = "Список композиций"});
    return accepted ? std::optional(dialog.chosen) : std::nullopt;
}

/*
 * Shows the missing files in a list and collects a replacement for each one the user locates. A
 * double click leads through OnCommand to Replace, which asks for a file and then lets
 * OfferNeighbours look for the other missing files in the same folder. Both write to
 * `replacements`, from which ShowReplacements fills the second column. The dialog may be closed
 * while a panel or question is open above it, so its window is looked up by id before its members
 * are used again.
 */
#include "editor_dialogs/missing_files.h"

#include <algorithm>

#include "corelib/files/path.h"
#include "corelib/os/help.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "gui/windows/dialog.h"

namespace {

enum Control { kLabel = 100, kList };
enum Column { kMissingColumn, kReplacementColumn };
constexpr int kReplace = 1000;

constexpr double kWidth = 840, kHeight = 400;

class LMissingFilesDialog : public LDialog {
public:
    explicit LMissingFilesDialog(const std::vector<std::string>& missing) : missing_(missing) {}

    // Keyed by the missing path; a later choice for the same path overwrites the earlier one.
    std::map<std::string, std::string> replacements;

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override { OpenHelpTopic("missingfiles"); }

private:
    void Replace(int row);
    void OfferNeighbours(const std::string& missing, const std::string& chosen);
    void ShowReplacements();

    // Never changes, so a row number remains a valid index and references to its paths stay good
    // while other windows are open.
    const std::vector<std::string> missing_;
};

void LMissingFilesDialog::Build() {
    CreateStaticText(kLabel, "Дважды щелкните файл, чтобы заменить его.");
    CreateListView(kList, {{.title = "Путь к файлу", .stretches = true}, {.title = "Результат", .stretches = true}},
                   {.singleSelection = true});
    // One row per path in the order of `missing_`; Replace and ShowReplacements rely on this.
    for (const std::string& path : missing_) AddListViewRow(kList, {path, ""});
    SetControlCommandId(kList, kReplace, LControlEvent::DoubleClick);
    CreateOkCancelButtons();

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddControl(kLabel, {.height = kCellHeight, .verticalWeight = 0});
    rows.AddSpacer({.height = UnitY(0.47), .verticalWeight = 0});
    rows.AddControl(kList, {});
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

void LMissingFilesDialog::OnCommand(int id, int notifyCode) {
    if (id != kReplace) return LDialog::OnCommand(id, notifyCode);
    const int row = GetListViewSelection(kList);
    // The row is negative if nothing is selected.
    if (row >= 0) Replace(row);
}

void LMissingFilesDialog::Replace(int row) {
    // Kept on the stack, since `this` may no longer exist when the panel returns.
    const LWindowId self = Id();
    const std::string& missing = missing_[static_cast<size_t>(row)];
    LFilePanel panel{.title = "Выберите файл", .folder = GetParentFolder(missing), .types = {{"Все файлы", "*.*"}}};
    std::string chosen;
    if (!ShowOpenFileDialog(this, panel, chosen) || !FindWindow(self)) return;
    if (!FileExists(chosen)) return ShowMessage(this, "Файл не существует");
    replacements[missing] = chosen;
    // A file of another name is a substitute, which says nothing about where the other files went.
    if (FileTitle(chosen) == FileTitle(missing)) OfferNeighbours(missing, chosen);
    // OfferNeighbours shows questions of its own, so the window may be gone by now.
    if (FindWindow(self)) ShowReplacements();
}

// Looks for other missing files beside the chosen one, since they were probably moved together. Different folders may
// contain files with the same name, such as "IMG_0001.jpg", so the files from the folder of `missing` choose first.
void LMissingFilesDialog::OfferNeighbours(const std::string& missing, const std::string& chosen) {
    const LWindowId self = Id();
    const auto isNeighbour = [folder = GetParentFolder(missing)](const std::string& path) {
        return GetParentFolder(path) == folder;
    };
    std::vector<std::string> others = missing_;
    // Stable, so each group keeps the order of the list. Say "/a/1.jpg" was found as "/new/1.jpg",
    // and "/b/2.jpg" and "/a/2.jpg" are missing too. "/a/2.jpg" goes first and gets "/new/2.jpg";
    // "/b/2.jpg" then finds it used and is skipped.
    std::ranges::stable_partition(others, isNeighbour);
    bool replacesAll = false;
    for (const std::string& other : others) {
        const std::string candidate = JoinPath(GetParentFolder(chosen), GetFileName(other));
        if (other == missing || !FileExists(candidate)) continue;
        const bool isUsed =
            std::ranges::any_of(replacements, [&](const auto& pair) { return pair.second == candidate; });
        // A neighbour may replace an earlier choice. A file from another folder gets the candidate
        // only if it has no replacement yet and nobody else uses the candidate.
        if (!isNeighbour(other) && (isUsed || replacements.contains(other))) continue;
        if (!replacesAll) {
            LMessageBox question{.message = "Найдено больше файлов",
                                 .detail = other + "\n" + candidate,
                                 .buttons = {"Заменить", "Не заменять"},
                                 .checkText = "Заменить все"};
            const bool replaces = question.DoModal(this) == 1;
            // Leaves before `replacements` is touched, which belongs to the closed dialog.
            if (!FindWindow(self)) return;
            replacesAll = question.checked;
            if (!replaces) continue;
        }
        replacements[other] = candidate;
    }
}

void LMissingFilesDialog::ShowReplacements() {
    // Goes through all rows, as one choice may have filled several. Rows without a replacement
    // stay as they are.
    for (int row = 0; row < std::ssize(missing_); ++row) {
        const auto found = replacements.find(missing_[static_cast<size_t>(row)]);
        if (found != replacements.end()) SetListItemText(kList, row, kReplacementColumn, found->second);
    }
}

}  // namespace

std::optional<std::map<std::string, std::string>> RunMissingFilesDialog(LWindow* owner,
                                                                        const std::vector<std::string>& missing) {
    LMissingFilesDialog dialog(missing);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .height = kHeight, .title = "Файлы с ошибками"});
    // Accepting without any replacement gives an empty map, which differs from the nothing of a
    // cancelled dialog.
    return accepted ? std::optional(std::move(dialog.replacements)) : std::nullopt;
}

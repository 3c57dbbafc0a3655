/*
 * Shows a modal dialog with one text field and writes the answer to the caller's string only once
 * it is accepted. Build fills the field from that string; OnOK hands a copy of the typed text to
 * the request's check, which may correct or refuse it. A refusal keeps the dialog open.
 * RenameObjectDialog is such a request, with a check that refuses blank names.
 */
#include "dialogs/text_input_dialog.h"

#include <algorithm>
#include <utility>

#include "corelib/os/help.h"
#include "dialogs/message_box.h"
#include "gui/windows/dialog.h"

namespace {

constexpr int kLabel = 101, kField = 102;
constexpr double kWidth = 480, kFieldHeight = 24;
constexpr double kLabelGap = UnitY(0.3);

class TextInput : public LDialog {
public:
    TextInput(const LTextInputDialog& request, std::string& text) : request_(request), text_(text) {}

protected:
    void Build() override;
    bool OnOK() override;
    void ShowHelp() override { request_.helpTopic.empty() ? LDialog::ShowHelp() : OpenHelpTopic(request_.helpTopic); }

private:
    const LTextInputDialog& request_;
    std::string& text_;
};

void TextInput::Build() {
    const bool hasHelp = !request_.helpTopic.empty();
    CreateStaticText(kLabel, request_.label.empty() ? request_.title + ":" : request_.label);
    CreateEdit(kField);
    SetInputPrompt(kField, request_.placeholder);
    SetControlText(kField, text_);
    SelectAllText(kField);
    CreateOkCancelButtons(hasHelp);
    SetButtonText(kCommandOK, request_.okText);

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddControl(kLabel, {.height = kCellHeight, .verticalWeight = 0});
    rows.AddSpacer({.height = kLabelGap, .verticalWeight = 0});
    rows.AddControl(kField, {.height = kFieldHeight, .verticalWeight = 0});
    table->AddDialogButtons({.help = hasHelp});
    SetLayout(std::move(table));
    CenterOnParent();
}

bool TextInput::OnOK() {
    std::string typed = GetEditText(kField);
    const LWindowId self = Id();
    const bool accepted = !request_.accept || request_.accept(*this, typed);
    // The check can run a message box of its own, as the rename check does, so this dialog may be
    // gone afterwards. Then there is no field to update, and the caller's string stays as it was.
    if (!FindWindow(self)) return false;
    if (accepted) {
        text_ = std::move(typed);
    } else if (typed != GetEditText(kField)) {
        SetControlText(kField, typed);
    }
    return accepted;
}

}  // namespace

bool RunTextInputDialog(LWindow* owner, const LTextInputDialog& dialog, std::string& text) {
    return TextInput(dialog, text).RunModal(owner, {.width = kWidth, .title = dialog.title, .closable = false});
}

bool RenameObjectDialog(LWindow* owner, std::string& name) {
    const auto accept = [](LWindow& dialog, std::string& typed) {
        // Without the cast, the UTF-8 bytes of Cyrillic letters would be negative where char is
        // signed, and count as blanks.
        const auto isSeen = [](char c) { return static_cast<unsigned char>(c) > ' '; };
        // Only leading blanks go: "  Cube " becomes "Cube ". A text of blanks alone becomes empty
        // and is refused.
        typed.erase(typed.begin(), std::ranges::find_if(typed, isSeen));
        if (typed.empty()) ShowError(&dialog, "Имя объекта не может быть пустым", "Переименовать объект");
        return !typed.empty();
    };
    return RunTextInputDialog(owner, {.title = "Переименовать объект", .helpTopic = "rename", .accept = accept}, name);
}

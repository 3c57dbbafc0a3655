/*
 * Fills a platform::Alert from the message box's fields and runs it as a panel above the owner.
 * The functions below are shortcuts that preset the buttons and the style.
 */
#include "dialogs/message_box.h"

#include "dialogs/panel_owner.h"

int LMessageBox::DoModal(LWindow* owner) {
    platform::Alert alert{.message = message,
                          .detail = detail,
                          .buttons = {buttons[0], buttons[1], buttons[2]},
                          .checkText = checkText,
                          .checked = checked,
                          .style = style,
                          .escapeButton = escapeButton};
    const int answer = RunPanel(owner, alert);
    // The panel works on the copy in the alert, so the state of the check box must be carried back
    // for the caller.
    checked = alert.checked;
    return answer;
}

void ShowMessageBox(const std::string& detail, const std::string& message) {
    LMessageBox{.message = message, .detail = detail}.DoModal(nullptr);
}

void ShowMessage(LWindow* owner, const std::string& text) { ShowError(owner, text, "Morvane"); }

void ShowError(LWindow* owner, const std::string& detail, const std::string& message) {
    LMessageBox{.message = message, .detail = detail, .style = LMessageBox::Error}.DoModal(owner);
}

bool ConfirmBox(LWindow* owner, const std::string& detail, const std::string& message, const std::string& confirm,
                const std::string& cancel) {
    // Cancel comes first, so Return presses it, and Escape presses button 1 too. Confirm is button
    // 2, which is why 2 means yes.
    LMessageBox question{.message = message,
                         .detail = detail,
                         .buttons = {cancel, confirm},
                         .style = LMessageBox::Warning,
                         .escapeButton = 1};
    return question.DoModal(owner) == 2;
}

// News and questions that the user answers before anything else goes on.
//
//   LMessageBox question{.message = "Очистить эскиз",
//                        .detail = "Вы уверены, что хотите очистить свой эскиз?",
//                        .buttons = {"Очистить", "Отмена"}};
//   if (question.DoModal(this) == 1) Clear();
//
// The event loop turns meanwhile: ask again whether what you were working on is still there.
#pragma once

#include <string>

#include "platform/panels.h"

class LWindow;

struct LMessageBox {
    using Style = platform::Alert::Style;
    using enum platform::Alert::Style;  // Plain, Warning, Error

    std::string message, detail;      // the headline, and a text of any length below it
    std::string buttons[3] = {"OK"};  // the first answers Return; empty ones aren't there
    Style style = Plain;
    int escapeButton = 2;        // what Escape means; the only button where there is one
    std::string checkText = {};  // of a check box, such as "Больше не показывать"
    bool checked = false;        // also afterwards

    int DoModal(LWindow* owner);  // 1, 2 or 3. Without an owner it lies over what the user works in
};

void ShowMessageBox(const std::string& detail, const std::string& message);
void ShowMessage(LWindow* owner, const std::string& text);  // something went wrong; under the program's name
void ShowError(LWindow* owner, const std::string& detail, const std::string& message = "Произошла ошибка");

// For what can't be undone: Return and Escape mean no.
bool ConfirmBox(LWindow* owner, const std::string& detail, const std::string& message, const std::string& confirm,
                const std::string& cancel = "Отмена");

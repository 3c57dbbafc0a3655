// Messages and questions in a box that the user must close first.
//
//   LMessageBox question{.message = "Очистить эскиз",
//                        .detail = "Вы уверены, что хотите очистить свой эскиз?",
//                        .buttons = {"Очистить", "Отмена"}};
//   if (question.DoModal(this) == 1) Clear();
//
// The event loop runs meanwhile, so windows and objects may be gone afterwards.
#pragma once

#include <string>

#include "platform/panels.h"

class LWindow;

struct LMessageBox {
    using Style = platform::Alert::Style;
    using enum platform::Alert::Style;  // Plain, Warning, Error

    std::string message, detail;      // the headline, and a text of any length below it
    std::string buttons[3] = {"OK"};  // Return presses the first one; empty ones are left out
    Style style = Plain;
    int escapeButton = 2;        // the number of the button that Escape presses, unless there is only one
    std::string checkText = {};  // of a check box, such as "Больше не показывать"
    bool checked = false;        // the state of the check box, also after DoModal

    // Returns the number of the button, from 1. Without an owner, opens above the active window.
    int DoModal(LWindow* owner);
};

void ShowMessageBox(const std::string& detail, const std::string& message);
void ShowMessage(LWindow* owner, const std::string& text);  // an error, with the program's name as headline
void ShowError(LWindow* owner, const std::string& detail, const std::string& message = "Произошла ошибка");

// For actions that can't be undone: Return and Escape mean no.
bool ConfirmBox(LWindow* owner, const std::string& detail, const std::string& message, const std::string& confirm,
                const std::string& cancel = "Отмена");

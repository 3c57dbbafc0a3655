// Asks the user to choose between several actions. Each has a large button with an explanation.
//
//   LCommandLinkDialog dialog{.title = "Мало места на диске",
//                             .message = "Не удалось сохранить",
//                             .detail = "Не хватило свободного места.",
//                             .choices = {{kTryAgain, "Попробовать снова", "Освободите место вручную"},
//                                         {kOtherPlace, "Выберите другое место", "Например, другой диск"}}};
//   switch (dialog.DoModal(this)) ...
#pragma once

#include <string>
#include <vector>

class LWindow;

struct LCommandLink {
    int id;  // above 0
    std::string title, note;
};

struct LCommandLinkDialog {
    std::string title;            // of the window
    std::string message, detail;  // the headline, and the text below it
    std::vector<LCommandLink> choices;
    int defaultChoice = 0;    // chosen by Return; 0: the first one
    bool mayCancel = true;    // false: it must be one of the choices
    bool showsCancel = true;  // false: only Escape cancels
    bool closable = false;    // has a close box, and "Закрыть" instead of "Отмена"
    std::string checkText = {};
    bool checked = true;  // also afterwards, whatever the answer

    int DoModal(LWindow* owner);  // the choice's id; -1: cancelled
};

inline constexpr char kShowAgainText[] = "Показать этот диалог снова";  // the usual check box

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
    int defaultChoice = 0;    // the id of the choice that Return chooses; 0 for the first one
    bool mayCancel = true;    // if false, the user has to choose one of the actions
    bool showsCancel = true;  // if false, only Escape cancels
    bool closable = false;    // shows a close button, and "Закрыть" instead of "Отмена"
    std::string checkText = {};
    bool checked = true;  // the state of the check box, also after DoModal

    int DoModal(LWindow* owner);  // returns the id of the choice; -1 if the user cancels
};

inline constexpr char kShowAgainText[] = "Показать этот диалог снова";  // the usual check box

// A dialog with several pages on tabs, and one OK button for all of them.
//
//   VideoPage video(composition);
//   BackgroundPage background(composition);
//   LPropertySheet sheet;
//   sheet.AddPage(video, {.width = 400, .title = "Видео"});
//   sheet.AddPage(background, {.width = 400, .title = "Фон"});
//   if (sheet.DoModal(this, "Свойства композиции")) ...
//
// Each page has its own Build, help, and OnOK, which checks and stores its values. A page beside others that store
// theirs for good checks its own in IsValid. The pages must exist until DoModal returns.
#pragma once

#include <string>
#include <vector>

#include "gui/windows/embedded_window.h"

class LTabView;

class LDialogPage : public LEmbeddedWindow {
public:
    using LEmbeddedWindow::LEmbeddedWindow;

    virtual void OnPageEntered() {}
    virtual void OnPageLeft() {}
    virtual bool IsValid() { return true; }  // asked before OnOK of any page; false keeps the dialog open
    void ShowHelp() override;                // opens the program's help, unless the page overrides it
};

class LPropertySheet : public LDialog {
public:
    std::string okTitle = "OK";

    void AddPage(LDialogPage& page, LDialogData data);  // its title is shown on the tab

    using LDialog::DoModal;
    bool DoModal(LWindow* owner, const std::string& title, int startPage = 0);  // returns true if it was closed with OK

    void Build() override;
    void OnReady() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    struct Page {
        LDialogPage* window;
        LDialogData data;
        platform::Size size;  // the size that the page's layout needs
    };

    LTabView* GetTabs() const;
    Page* GetCurrentPage();  // null if there are no pages
    bool AskPages(bool (LDialogPage::*accepts)());
    void EnterPage();
    void FitToPage(const Page& page);

    std::vector<Page> pages_;
    int startPage_ = 0;
};

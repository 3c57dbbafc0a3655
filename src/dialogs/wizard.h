// A dialog that shows its pages one after another, with the buttons "Назад", "Далее" and "Готово".
//
//   LWizard wizard;
//   wizard.AddPage(type, {UnitX(87.5), UnitY(28)}, "Выберите тип экспорта");
//   wizard.AddPage(settings, {UnitX(87.5), UnitY(28)}, "Настройки экспорта");
//   if (wizard.DoModal(this, "Экспортировать видео")) Export();
//
// Disabled pages are skipped, so the answers on a page can decide which pages follow. Pages are built when they are
// first shown, and keep their controls until the wizard is closed. They must exist until DoModal returns.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "dialogs/property_sheet.h"

class LWizard;

class LPagedDialog : public LDialogPage {
public:
    using LDialogPage::LDialogPage;

    // OnOK is called when the user goes to the next page, but not on the way back. CanCancel may keep the wizard open.
    virtual bool IsPageEnabled() { return true; }

    void Cancel() override;  // cancels the wizard

    void SetTitle(const std::string& title);
    void ShowNext(bool show);        // hide it if another control of the page leads on
    void EnableFinish(bool enable);  // also enables the button that leads back
    LWizard* GetWizard() const;      // null if the page isn't in an open wizard
    bool advancesWhenShown = false;  // skips the page once, since its values are known

    // The buttons of this page. Without a value they depend on its place among the enabled pages.
    std::optional<bool> showsBack, showsNext, showsFinish;
};

class LWizard : public LDialog {
public:
    void AddPage(LPagedDialog& page, platform::Size size, const std::string& title, const std::string& subtitle = {},
                 bool hasHelp = false);
    // Uses the title, the size and the controls of the data.
    void AddPageFromData(LPagedDialog& page, const LDialogData& data, const std::string& subtitle = {},
                         bool hasHelp = false);

    using LDialog::DoModal;
    bool DoModal(LWindow* owner, const std::string& title);  // returns true if the user has finished it

    void NextPage();  // finishes the wizard after the last page
    void PreviousPage();
    void Finish();

    std::string finishText = "Готово";  // the title of the last button

    // Lets users resize the wizard, and stores its place and size in this section of the settings. Its pages must have
    // a layout.
    std::string placementSection;

    void SetNextText(const std::string& text);
    void ShowFinishOnly();  // the user can't go back any more
    void PlaceButtons();    // after their titles have changed

    static constexpr int kBack = CommandCode("Back"), kFinish = CommandCode("fin!");  // besides those of all dialogs

    void Build() override;
    void DestroyWindow() override;
    void OnSize(platform::Size content) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool CanCancel() override;
    void ShowHelp() override;

private:
    friend class LPagedDialog;
    struct Page {
        LPagedDialog* window;
        platform::Size size;
        std::string title, subtitle;
        bool hasHelp;
        std::function<void(LWindow&, bool withButtons)> build = {};  // from the page's dialog data
    };

    Page* GetCurrentPage() { return current_ < 0 ? nullptr : &pages_[static_cast<size_t>(current_)]; }
    bool ConfirmPage();
    int FindNeighbour(int step);   // -1 if no page in that direction is enabled
    bool ShowNeighbour(int step);  // false if no page in that direction is enabled
    void ShowPage(int index);
    void PlacePage(const Page& page);
    void ShowButton(int id, bool show);
    void FocusPage();

    platform::Size smallest_;  // of the content
    std::vector<Page> pages_;
    int current_ = -1;
};

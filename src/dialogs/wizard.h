// Leads the user through pages, one after the other, with the buttons "Назад", "Далее" and "Готово".
//
//   LWizard wizard;
//   wizard.AddPage(type, {UnitX(87.5), UnitY(28)}, "Выберите тип экспорта");
//   wizard.AddPage(settings, {UnitX(87.5), UnitY(28)}, "Настройки экспорта");
//   if (wizard.DoModal(this, "Экспортировать видео")) Export();
//
// A page that isn't enabled is passed over, so answers on one page decide which others come. Each is built when it
// shows for the first time, and keeps what was entered until the wizard ends. The pages outlive its run.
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

    // OnOK checks and stores when the user goes on, not when they go back; CanCancel may keep the wizard open.
    virtual bool IsPageEnabled() { return true; }

    void Cancel() override;  // the wizard

    void SetTitle(const std::string& title);
    void ShowNext(bool show);        // where another control of the page goes on
    void EnableFinish(bool enable);  // and lets the user go back
    LWizard* GetWizard() const;      // null: it isn't shown in one now
    bool advancesWhenShown = false;  // once: it has its answers already

    // Which buttons it offers. None: as its place among the enabled pages says.
    std::optional<bool> showsBack, showsNext, showsFinish;
};

class LWizard : public LDialog {
public:
    void AddPage(LPagedDialog& page, platform::Size size, const std::string& title, const std::string& subtitle = {},
                 bool hasHelp = false);
    // Under the title of the data, which make the page.
    void AddPageFromData(LPagedDialog& page, const LDialogData& data, const std::string& subtitle = {},
                         bool hasHelp = false);

    using LDialog::DoModal;
    bool DoModal(LWindow* owner, const std::string& title);  // true: the user came to the end

    void NextPage();  // ends it after the last one
    void PreviousPage();
    void Finish();

    std::string finishText = "Готово";  // of the button that ends it

    void SetNextText(const std::string& text);
    void ShowFinishOnly();  // there is no way back any more
    void PlaceButtons();    // after their titles have changed

    static constexpr int kBack = CommandCode("Back"), kFinish = CommandCode("fin!");  // beside those of all dialogs

    void Build() override;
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
        std::function<void(LWindow&, bool withButtons)> build = {};  // of its dialog data
    };

    Page* GetCurrentPage() { return current_ < 0 ? nullptr : &pages_[static_cast<size_t>(current_)]; }
    bool ConfirmPage();
    int FindNeighbour(int step);   // -1: no page that way is enabled
    bool ShowNeighbour(int step);  // false: likewise
    void ShowPage(int index);
    void ShowButton(int id, bool show);
    void FocusPage();

    std::vector<Page> pages_;
    int current_ = -1;
};

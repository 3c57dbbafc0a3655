// How a film goes to Vimeo, and what is said about it there.
#pragma once

#include "export/pages/upload_panel.h"

class LVimeoUploadPanel : public LUploadPanel {
public:
    explicit LVimeoUploadPanel(const MVExportContext& context) : LUploadPanel(context) {}

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;
    bool ValidateAndStore() override;

private:
    void BuildFormats();
    void BuildLayout();
    void ShowPassword();
    void StoreFormat();
    bool EnsureSignedIn();
};

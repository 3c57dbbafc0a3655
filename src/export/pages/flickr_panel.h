// What is said about a film at Flickr, and who may see it there.
#pragma once

#include "export/pages/upload_panel.h"

class LFlickrUploadPage : public LUploadPanel {
public:
    explicit LFlickrUploadPage(const MVExportContext& context) : LUploadPanel(context) {}

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;
    bool ValidateAndStore() override;

private:
    void BuildLayout();
    bool EnsureSignedIn();
};

// How a film goes to YouTube, and what is said about it there.
#pragma once

#include <vector>

#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "export/pages/upload_panel.h"
#include "net/upload/youtube.h"

class LYouTubeUploadPage : public LUploadPanel {
public:
    explicit LYouTubeUploadPage(const MVExportContext& context) : LUploadPanel(context) {}

    void Build() override;
    void TearDown() override { loader_.StopAndWait(); }
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;

    void Entered() override { LoadCategories(); }
    bool ValidateAndStore() override;

private:
    void BuildFormats();
    void BuildLayout();
    void LoadCategories();
    void ShowCategories(std::vector<YouTubeCategory> categories);

    bool Refuse(int id, const std::string& text, const std::string& title = {});
    bool StoreTexts();
    bool StoreKeywords();
    bool StoreFormat();
    bool SignIn();

    std::vector<YouTubeCategory> categories_;  // in the order of their list; empty until they have come
    LQueuedNotifyDataHandler loaded_;
    LThread loader_;
};

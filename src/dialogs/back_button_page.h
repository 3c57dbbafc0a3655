// A page of two panes side by side, such as a list of folders and the files of the selected folder. A narrow page shows
// only one of them. Then the second pane has a button that leads back to the first one.
//
//   void LSoundsPage::Build() {
//       LBackButtonPage::Build();
//       CreateTreeView(kFolders);
//       CreateListView(kSounds, kColumns);
//       SetFirstContent(std::make_unique<LGUILayoutControlItem>(this, kFolders, LLayoutSize{}));
//       SetSecondContent(std::make_unique<LGUILayoutControlItem>(this, kSounds, LLayoutSize{}));
//   }
//
// Call ShowSecondPane when the user has chosen a folder.
#pragma once

#include <memory>
#include <string>

#include "gui/windows/embedded_window.h"

class LBackButtonPage : public LEmbeddedWindow {
public:
    using LEmbeddedWindow::LEmbeddedWindow;

    // The panes' parts of the width; set them before Build. At `narrowLevel` and below, only one pane is visible.
    struct Share {
        int weight = 100;
        bool needsWidth = false;  // at least as wide as its content needs
    };
    Share firstShare{.weight = 50}, secondShare;
    double narrowLevel = 0.6;
    std::string backText = "ᐸ Назад";

    // Items or tables with the page's controls. Controls of the earlier content are hidden.
    void SetFirstContent(std::unique_ptr<LGUILayoutItem> content);
    void SetSecondContent(std::unique_ptr<LGUILayoutItem> content);

    void SetHeader(const std::string& text);  // above the first pane
    void SetTitle(const std::string& text);   // above the second pane
    void ShowSecondPane();
    void Back();
    bool IsSecondPaneShown() const { return !isNarrow_ || isForward_; }
    bool clearsOnBack = true;  // also removes the second pane's title and content

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void Layout(platform::Rect area) override;

protected:
    virtual void OnSecondPaneShown() {}
    virtual void OnBack() {}

private:
    struct Pane {
        std::unique_ptr<LGUILayoutItem> content;
        std::string title;
        bool shown = false;
    };
    void SetContent(Pane& pane, std::unique_ptr<LGUILayoutItem> content);
    void Place(Pane& pane, bool shows, platform::Rect area);
    double GetFirstWidth(double width);

    Pane first_, second_;
    bool isNarrow_ = false, isForward_ = false;
};

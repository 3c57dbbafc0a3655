// A page of two panes side by side: a list, say, and what lies in its chosen row. A narrow page shows one of them only,
// the second one with a button that leads back to the first.
//
//   void LSoundsPage::Build() {
//       LBackButtonPage::Build();
//       CreateTreeView(kFolders);
//       CreateListView(kSounds, kColumns);
//       SetFirstContent(std::make_unique<LGUILayoutControlItem>(this, kFolders));
//       SetSecondContent(std::make_unique<LGUILayoutControlItem>(this, kSounds));
//   }
//
// It stays on the first pane until ShowSecondPane: call that when a folder has been chosen.
#pragma once

#include <memory>
#include <string>

#include "gui/windows/embedded_window.h"

class LBackButtonPage : public LEmbeddedWindow {
public:
    using LEmbeddedWindow::LEmbeddedWindow;

    // How the panes share the width, to be set before Build: by their weights, and from this level down one at a time.
    struct Share {
        int weight = 100;
        bool needsWidth = false;  // as much as its content takes at least, whatever the other one gets
    };
    Share firstShare{.weight = 50}, secondShare;
    double narrowLevel = 0.6;
    std::string backText = "ᐸ Назад";

    // Items or tables with the page's controls. Those of a content that is replaced are hidden.
    void SetFirstContent(std::unique_ptr<LGUILayoutItem> content);
    void SetSecondContent(std::unique_ptr<LGUILayoutItem> content);

    void SetHeader(const std::string& text);  // above the first pane
    void SetTitle(const std::string& text);   // above the second one
    void ShowSecondPane();
    void Back();
    bool IsSecondPaneShown() const { return !isNarrow_ || isForward_; }
    bool clearsOnBack = true;  // the second pane's title and content go, too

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

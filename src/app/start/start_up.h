// What the main window shows by itself after the start: the welcome, hints for new users, and the help overlay.
#pragma once

#include "app/info_bar.h"
#include "app/main_controls.h"
#include "app/start/start_screen.h"
#include "controls/help_overlay.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "editor/session.h"
#include "platform/loop.h"

class MVStartUp {
public:
    MVStartUp(MVEditorSession& session, LWindow& window, const LTabbedToolBar& toolBar, const MVMainControls& controls,
              LInfoBar& infoBar, LRecentFileList& recentFiles);

    // The welcome is shown after both of these have been called, in any order.
    void StartedWithoutDocument();
    void NothingRecovered();

    void HasDocument();   // call it when a document is opened; closes the welcome
    void SampleOpened();  // offers video lessons to new users
    void Stop();          // call it when the window closes

private:
    void ShowWelcomeSoon();
    void ShowWelcome();
    void OnWelcomeAction(const MVWelcomeAnswer& answer);
    void ShowHelpOverlay();
    static bool WantsLessons();
    void OfferLessons();

    MVEditorSession& session_;
    LWindow& window_;
    const LTabbedToolBar& toolBar_;
    const MVMainControls& controls_;
    LInfoBar& infoBar_;
    LRecentFileList& recentFiles_;
    MVStartScreenWindow startScreen_;
    std::vector<LHelpTip> helpTips_;
    LHelpOverlay helpOverlay_;
    MVWelcomeAnswer answer_;
    bool isOver_ = false, hasDocument_ = false, hasNoDocument_ = false, hasNothingToRecover_ = false;
    LConnection changes_;
    platform::Timer welcome_{[this] { ShowWelcome(); }};
    platform::Timer action_{[this] { OnWelcomeAction(answer_); }};
    platform::Timer lessons_{[this] { OfferLessons(); }};
};

void MarkHelpOverlaySeen();  // call it when the user no longer needs the help overlay

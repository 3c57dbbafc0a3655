// The main window of the editor. It creates the panes, menus and toolbars around a session, and lays them out. It
// passes commands on to the session's command table, and files to MVProjectFiles.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/changed_files.h"
#include "app/info_bar.h"
#include "app/main_controls.h"
#include "app/menus.h"
#include "app/news/push_notifications.h"
#include "app/program/program_window.h"
#include "app/project_files.h"
#include "app/recent_files.h"
#include "app/recovery.h"
#include "app/start/start_up.h"
#include "app/toolbars.h"
#include "canvas/sketch/sketches.h"
#include "controls/toolbar/status_bar.h"
#include "editor/pane_refresh.h"
#include "panels/media/add_media.h"
#include "platform/events.h"
#include "platform/loop.h"

class MainDialog : public LMainWindow {
public:
    MainDialog();
    ~MainDialog() override;

    MVEditorSession& GetSession() { return session_; }
    const MVProject& GetProject() const { return session_.GetProject(); }

    std::function<void()> onTermination;  // called before the system ends the program abruptly, for example at log-out
    std::function<void()> onRecoveryOffered;  // called once, after the user was asked about the work of a lost session

    // `arguments` come from the start of the program, or from a later start, without the program's own name. They are
    // empty if there is no document to open.
    void OpenDocuments(const std::vector<std::string>& arguments) override;
    void MakeWayForDocuments() override { startUp_.HasDocument(); }

    void Build() override;
    void TearDown() override;
    void Layout(platform::Rect area) override;
    bool CanCancel() override { return files_.CanClose(); }

    void OnCommand(int id, int notifyCode) override;
    void UpdateControls() override;
    void OnActivate() override { writing_.start(kWritingPause); }
    void OnDeactivate() override {
        if (IsCreated()) controls_.GetCanvas().FinishTyping();  // else a later Escape would take back what was typed
    }
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override;
    bool OnKeyUp(LKey key) override;

private:
    void AddCommands();
    void ShowOptions() override;
    bool MovesSelection(LKey key, bool isRepeated);  // on the canvas or in the stack; false for other keys
    bool IsTypingHere() const;
    bool IsBusyHere() const;
    bool HasClickedItem();
    void LetUserWriteOn();
    bool TakesKeyBesideText(const platform::KeyEvent& event);
    bool TakesLetterBack(const platform::KeyEvent& event);
    void TakeRequests();

    MVRecovery recovery_{*this};
    MVEditorSession session_;
    platform::LastChance lastChance_{[this] {
        session_.KeepForRecovery();
        if (onTermination) onTermination();
    }};
    LRecentFileList recentFiles_;
    LInfoBar infoBar_;
    LStatusBar statusBar_;
    LDropTarget drops_;
    LPushNotificationClient notifications_;
    MVStartUp startUp_{session_, *this, toolBar_, controls_, infoBar_, recentFiles_};
    MVAddMedia media_{session_, *this};
    MVSketchContainer sketches_{session_, *this};
    MVProjectFiles files_{session_, *this, infoBar_, recentFiles_, [this] { return QuitRequested(); }};
    MVMenus menus_{session_, recentFiles_, menu_};
    MVToolbars toolbars_{session_, menus_, toolBar_};
    MVMainControls controls_{session_};
    MVChangedFiles changedFiles_{session_, controls_};

    MVPaneRefresh refresh_{session_, [this](const MVChange& change) {
                               if (change.kind != MVChange::Time && !change.isStep) UpdateControls();
                           }};
    static constexpr double kWritingPause = 0.05;  // in seconds
    platform::Timer writing_{[this] { LetUserWriteOn(); }};
    bool isSpaceForPlayback_ = false;  // while a text is edited
    bool isLetterLast_ = false;        // true if neither a click nor a command key has followed the last typed letter
    const platform::EventFilter besideText_{
        [this](const platform::MouseEvent& event) {
            const bool isBeside = session_.GetPlayback().IsPlaying() && event.target == GetNativeWindow();
            if (event.kind == platform::MouseEvent::Down && !isBeside) isSpaceForPlayback_ = false;
            if (event.kind == platform::MouseEvent::Down) isLetterLast_ = false;
            return false;
        },
        [this](const platform::KeyEvent& event) {
            return IsCreated() && (TakesLetterBack(event) || TakesKeyBesideText(event));
        }};
    std::vector<LConnection> connections_;
    int64_t keyDownSince_ = 0;  // the time when the held key was pressed, in milliseconds; 0 if no key is held
};

// The program's windows. Dialogs, panels, the panes of the main window and the main window itself derive from this:
// they override what a window does, and get commands, controls by id and a place on the screen.
//
// An LWindow is there before and after the window that the user sees, and may be shown again: what the user entered
// is read from it once the dialog has gone. Any call that lets the event loop turn may end any window. Keep its Id()
// over such a call and ask FindWindow. Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "corelib/base/notifier.h"
#include "gui/commands.h"
#include "gui/keys.h"
#include "gui/windows/placement.h"
#include "gui/windows/window_controls.h"
#include "gui/windows/window_message.h"
#include "gui/windows/window_table.h"
#include "platform/window.h"

class LNativeWindow;

enum class LPlacement { AsItIs, OnOwner, OnScreen };  // where a window opens when its Build doesn't say

class LWindow : public LWindowControls, public LKeyHandler {
public:
    LWindow();
    virtual ~LWindow();  // what still shows goes, without a word to the derived class: end windows before
    LWindow(const LWindow&) = delete;
    LWindow& operator=(const LWindow&) = delete;

    // What a window does. All are there to be overridden; nothing is needed.

    virtual void Build() {}           // makes the controls
    virtual void OnReady() {}         // a pass of the event loop after that
    virtual void TearDown() {}        // the controls are still there
    virtual void UpdateControls() {}  // what is enabled, what is checked: after every command and on activation

    virtual void OnCommand(int id, int notifyCode);                  // handle yours and pass the others on to this one
    virtual bool OnMessage(const LWindowMessage&) { return false; }  // false: the owner gets it
    virtual bool OnOK() { return true; }                             // check and store; false keeps the window open
    virtual bool CanCancel() { return true; }                        // also asked for the close box
    virtual void ShowHelp();
    bool OnKeyDown(LKey key) override;  // what no control took: the standard shortcuts

    virtual void OnSize(platform::Size) {}  // of the content that shows: lay it out
    virtual void OnActivate() {}
    virtual void OnDeactivate() {}
    virtual void OnMinimize() {}
    virtual void OnRestore() {}
    virtual bool OnZoom(bool /*zooms*/) { return false; }  // true: it has given itself another size instead
    // At each step while the user drags an edge: the frame that it takes, between the limits of the window.
    virtual platform::Rect OnSizing(LWindowEdge, platform::Rect frame) { return frame; }

    // Ends the window: a modal run returns, with true when the code is kCommandOK; another window goes at once. An
    // embedded page ends the dialog that it lies in.
    virtual void EndDialog(int code);
    virtual void Cancel() { EndDialog(kCommandCancel); }

    // Commands

    bool SendCommand(int id, int notifyCode = 0);   // handled before it returns; false: nobody there
    void QueueCommand(int id, int notifyCode = 0);  // in a later pass of the event loop
    void PostCommandToOwner(int id, int notifyCode = 0);

    // Life

    LWindowId Id() const { return id_; }           // 0 while there is nothing to show
    bool IsCreated() const;                        // it has its view and isn't ending
    bool IsPrepared() const { return prepared_; }  // built, and laid out once
    bool IsVisible() const;
    bool IsActive() const;  // the one that the user types into

    void CreateNativeWindow(platform::Size content, unsigned style, bool panel = false, LWindow* parent = nullptr);
    bool RunModalLoop(LWindow* owner, LPlacement placement);                    // true: ended with OK
    bool ShowModeless(LWindow* owner, LPlacement placement, bool show = true);  // false: ended while it was built
    virtual void DestroyWindow();
    LNotifier<> willDestroy;  // after TearDown, while the views are still there

    // Lives as long as the window does. The latest goes first.
    template <class Object>
    Object& Keep(std::unique_ptr<Object> object) {
        Object& kept = *object;
        kept_.emplace_back(std::move(object));
        return kept;
    }

    LWindow* GetOwnerWindow() const { return FindWindow(owner_); }  // where unhandled messages and help requests go
    void SetOwner(LWindow* owner);
    LWindow* GetTopLevelWindow();  // itself, or the window that it is embedded in
    LWindowView* GetView() const { return view_.get(); }
    platform::Window* GetNativeWindow() const;  // also of an embedded window; null: none

    // Place and looks

    virtual void ShowWindow(bool show);
    void Redraw();
    void SetTitle(const std::string& title);
    platform::Size GetSize() const;                      // of the content
    virtual platform::Size GetVisibleSize() const;       // less, where the content scrolls
    virtual void SetClientSize(platform::Size content);  // the upper left corner stays
    platform::Rect GetWindowRect() const;                // on the screen, with the title bar
    virtual void MoveWindow(platform::Rect frame, bool keepOnScreen = false);
    void CenterOnParent();
    void CenterOnScreen();
    void Relayout();                              // calls OnSize
    void FitWindowAndResize();                    // pulls it onto its screen and lays it out again
    void SetMinimumSize(platform::Size content);  // less on a screen that is smaller
    void SetClosable(bool closable) { SetStyle(platform::Window::Closable, closable); }
    void EnableMinimize(bool enable) { SetStyle(platform::Window::Minimisable, enable); }
    void EnableFullScreen(bool enable) { SetStyle(platform::Window::NoZoom, !enable); }  // and zooming
    void SetWindowTopMost(bool topMost = true);  // above the windows of other programs, too
    void SetWindowTopMostAndFront();

    // Where the user left it, in the settings. Saving and restoring doesn't move it.
    void SavePlacement(const std::string& section) const;
    void RestorePlacement(const std::string& section, platform::Size defaultSize, platform::Size minimumSize,
                          bool maximized = false);

protected:
    // Builds the window, places and shows it. False: it ended meanwhile and is gone.
    bool FinishCreate(LPlacement placement, bool show);

    void Bind(platform::Ref<LWindowView> view);  // it exists from here ...
    void BeginDestroy();
    void Unbind();  // ... to here
    virtual void ViewResized() { Relayout(); }

    bool prepared_ = false;
    bool ending_ = false;  // takes no more commands

private:
    friend class LWindowView;
    bool CheckAndStore();
    void SetStyle(unsigned bit, bool on);

    LWindowId id_ = 0, owner_ = 0;
    platform::Ref<LNativeWindow> native_;  // null for an embedded window
    std::vector<std::shared_ptr<void>> kept_;
    platform::Size minimumSize_;
    bool building_ = false;  // whoever ends it now ends it when that is over
    bool modal_ = false, placed_ = false, shown_ = false, layingOut_ = false;
};

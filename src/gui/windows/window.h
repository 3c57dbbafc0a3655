// The base of all windows: dialogs, panels, the panes of the main window, and the main window itself. It sends them
// their commands, finds their controls by id, and places them on the screen.
//
// An LWindow outlives the window on the screen: callers read from it what the user has entered, and may show it again.
// Any call that runs the event loop may close any window. So keep its Id() during such a call, and ask FindWindow
// afterwards. Main thread only.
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

enum class LPlacement { AsItIs, OnOwner, OnScreen };  // where a window opens, unless its Build has placed it

class LWindow : public LWindowControls, public LKeyHandler {
public:
    LWindow();
    virtual ~LWindow();  // closes an open window, but too late for the derived class's TearDown
    LWindow(const LWindow&) = delete;
    LWindow& operator=(const LWindow&) = delete;

    // Events of the window. Override the ones that you need.

    virtual void Build() {}           // creates the controls
    virtual void OnReady() {}         // called in the next pass of the event loop
    virtual void TearDown() {}        // called before the controls are deleted
    virtual void UpdateControls() {}  // enables and checks the controls; called after every command, and on activation

    virtual void OnCommand(int id, int notifyCode);                  // handle your own ids, and pass on the others
    virtual bool OnMessage(const LWindowMessage&) { return false; }  // returns false to pass the event on to the owner
    virtual bool OnOK() { return true; }       // checks and stores what was entered; false keeps the window open
    virtual bool CanCancel() { return true; }  // also called for the close button
    virtual void ShowHelp();
    bool OnKeyDown(LKey key) override;  // standard shortcuts, if no control has used the key

    virtual void OnSize(platform::Size) {}  // places the controls in the visible content
    virtual void OnActivate() {}
    virtual void OnDeactivate() {}
    virtual void OnMinimize() {}
    virtual void OnRestore() {}
    virtual bool OnZoom(bool /*zooms*/) { return false; }  // returns true if the window has chosen a size itself
    // Called while the user drags an edge. Returns the new frame, which may be corrected within the limits for the
    // window's size.
    virtual platform::Rect OnSizing(LWindowEdge, platform::Rect frame) { return frame; }

    // Closes the window, and ends its modal run, which returns true if the code is kCommandOK. An embedded page closes
    // the dialog around it.
    virtual void EndDialog(int code);
    virtual void Cancel() { EndDialog(kCommandCancel); }

    // Commands

    // Handles the command before it returns; false if the window isn't open.
    bool SendCommand(int id, int notifyCode = 0);
    void QueueCommand(int id, int notifyCode = 0);  // sends the command in a later pass of the event loop
    void PostCommandToOwner(int id, int notifyCode = 0);

    // Opening and closing

    LWindowId Id() const { return id_; }           // 0 while the window isn't open
    bool IsCreated() const;                        // true if the window is open, and not about to close
    bool IsPrepared() const { return prepared_; }  // true if the controls have their places
    bool IsVisible() const;
    bool IsActive() const;  // true if the window has the keyboard

    void CreateNativeWindow(platform::Size content, unsigned style, bool panel = false, LWindow* parent = nullptr);
    bool RunModalLoop(LWindow* owner, LPlacement placement);  // returns true if the window was closed with OK
    // Returns false if the window was closed while it was built.
    bool ShowModeless(LWindow* owner, LPlacement placement, bool show = true);
    virtual void DestroyWindow();
    LNotifier<> willDestroy;  // notified after TearDown, while the views still exist

    // Keeps the object until the window closes. The object that was added last is deleted first.
    template <class Object>
    Object& Keep(std::unique_ptr<Object> object) {
        Object& kept = *object;
        kept_.emplace_back(std::move(object));
        return kept;
    }

    LWindow* GetOwnerWindow() const { return FindWindow(owner_); }  // gets unhandled messages and help requests
    void SetOwner(LWindow* owner);
    LWindow* GetTopLevelWindow();  // the window itself, or the one in which it is embedded
    LWindowView* GetView() const { return view_.get(); }
    platform::Window* GetNativeWindow() const;  // also for an embedded window; null if there is none

    // Place and appearance

    virtual void ShowWindow(bool show);
    void Redraw();
    void SetTitle(const std::string& title);
    platform::Size GetSize() const;                      // of the content
    virtual platform::Size GetVisibleSize() const;       // smaller if the content scrolls
    virtual void SetClientSize(platform::Size content);  // keeps the upper left corner
    platform::Rect GetWindowRect() const;                // on the screen, with the title bar
    virtual void MoveWindow(platform::Rect frame, bool keepOnScreen = false);
    void CenterOnParent();
    void CenterOnScreen();
    void Relayout();                              // calls OnSize
    void FitWindowAndResize();                    // moves the window onto its screen, and lays it out again
    void SetMinimumSize(platform::Size content);  // limited to the size of the screen
    void SetClosable(bool closable) { SetStyle(platform::Window::Closable, closable); }
    void EnableMinimize(bool enable) { SetStyle(platform::Window::Minimisable, enable); }
    // Also allows or forbids maximising.
    void EnableFullScreen(bool enable) { SetStyle(platform::Window::NoZoom, !enable); }
    void SetWindowTopMost(bool topMost = true);  // above the windows of other programs, too
    void SetWindowTopMostAndFront();

    // Save the place and size in the settings, and restore them. Doing both doesn't move the window.
    void SavePlacement(const std::string& section) const;
    void RestorePlacement(const std::string& section, platform::Size defaultSize, platform::Size minimumSize,
                          bool maximized = false);

protected:
    // Builds the window, places and shows it. Returns false if it was closed in the meantime.
    bool FinishCreate(LPlacement placement, bool show);

    void Bind(platform::Ref<LWindowView> view);  // the window is open after this
    void BeginDestroy();
    void Unbind();  // the window is closed after this
    virtual void ViewResized() { Relayout(); }

    bool prepared_ = false;
    bool ending_ = false;  // true if the window is about to close: commands are ignored

private:
    friend class LWindowView;
    bool CheckAndStore();
    void SetStyle(unsigned bit, bool on);

    LWindowId id_ = 0, owner_ = 0;
    platform::Ref<LNativeWindow> native_;  // null for an embedded window
    std::vector<std::shared_ptr<void>> kept_;
    platform::Size minimumSize_;
    bool building_ = false;  // true during Build; if the window has to close, it does so afterwards
    bool modal_ = false, placed_ = false, shown_ = false, layingOut_ = false;
};

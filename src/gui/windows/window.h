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

    virtual void Build() {}           // makes the controls
    virtual void OnReady() {}         // in the next pass of the event loop
    virtual void TearDown() {}        // before the controls are deleted
    virtual void UpdateControls() {}  // enables and checks them: after every command, and on activation

    virtual void OnCommand(int id, int notifyCode);                  // handle your own ids, and pass on the others
    virtual bool OnMessage(const LWindowMessage&) { return false; }  // false: the owner gets it
    virtual bool OnOK() { return true; }                             // check and store; false keeps the window open
    virtual bool CanCancel() { return true; }                        // also asked for the close box
    virtual void ShowHelp();
    bool OnKeyDown(LKey key) override;  // standard shortcuts, if no control has used the key

    virtual void OnSize(platform::Size) {}  // of the visible content: place the controls
    virtual void OnActivate() {}
    virtual void OnDeactivate() {}
    virtual void OnMinimize() {}
    virtual void OnRestore() {}
    virtual bool OnZoom(bool /*zooms*/) { return false; }  // true: it has chosen a size itself
    // Called while the user drags an edge; may correct the new frame, within the limits for the window's size.
    virtual platform::Rect OnSizing(LWindowEdge, platform::Rect frame) { return frame; }

    // Closes the window, and ends its modal run, which returns true if the code is kCommandOK. An embedded page closes
    // the dialog around it.
    virtual void EndDialog(int code);
    virtual void Cancel() { EndDialog(kCommandCancel); }

    // Commands

    bool SendCommand(int id, int notifyCode = 0);   // handled before it returns; false: it isn't open
    void QueueCommand(int id, int notifyCode = 0);  // in a later pass of the event loop
    void PostCommandToOwner(int id, int notifyCode = 0);

    // Life

    LWindowId Id() const { return id_; }           // 0 while it isn't open
    bool IsCreated() const;                        // it is open, and not about to close
    bool IsPrepared() const { return prepared_; }  // its controls have their places
    bool IsVisible() const;
    bool IsActive() const;  // it has the keyboard

    void CreateNativeWindow(platform::Size content, unsigned style, bool panel = false, LWindow* parent = nullptr);
    bool RunModalLoop(LWindow* owner, LPlacement placement);                    // true: ended with OK
    bool ShowModeless(LWindow* owner, LPlacement placement, bool show = true);  // false: closed while it was built
    virtual void DestroyWindow();
    LNotifier<> willDestroy;  // after TearDown, while the views are still there

    // Deletes the object when the window closes, the last one first.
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
    void SetMinimumSize(platform::Size content);  // smaller on a small screen
    void SetClosable(bool closable) { SetStyle(platform::Window::Closable, closable); }
    void EnableMinimize(bool enable) { SetStyle(platform::Window::Minimisable, enable); }
    void EnableFullScreen(bool enable) { SetStyle(platform::Window::NoZoom, !enable); }  // and zooming
    void SetWindowTopMost(bool topMost = true);  // above the windows of other programs, too
    void SetWindowTopMostAndFront();

    // Keep its place and size in the settings. To save and then restore them doesn't move it.
    void SavePlacement(const std::string& section) const;
    void RestorePlacement(const std::string& section, platform::Size defaultSize, platform::Size minimumSize,
                          bool maximized = false);

protected:
    // Builds the window, places and shows it. False: it was closed in the meantime.
    bool FinishCreate(LPlacement placement, bool show);

    void Bind(platform::Ref<LWindowView> view);  // the window is open from Bind ...
    void BeginDestroy();
    void Unbind();  // ... to Unbind
    virtual void ViewResized() { Relayout(); }

    bool prepared_ = false;
    bool ending_ = false;  // about to close; commands are ignored

private:
    friend class LWindowView;
    bool CheckAndStore();
    void SetStyle(unsigned bit, bool on);

    LWindowId id_ = 0, owner_ = 0;
    platform::Ref<LNativeWindow> native_;  // null for an embedded window
    std::vector<std::shared_ptr<void>> kept_;
    platform::Size minimumSize_;
    bool building_ = false;  // if it is to close, it does so afterwards
    bool modal_ = false, placed_ = false, shown_ = false, layingOut_ = false;
};

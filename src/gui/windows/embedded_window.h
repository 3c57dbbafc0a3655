// Windows inside other windows: the panes of the main window, and the pages of dialogs. They have no frame of their
// own, but may scroll. If a page closes, so does the dialog around it, which also shows its help.
#pragma once

#include "gui/windows/dialog.h"

class LEmbeddedWindow : public LDialog {
public:
    explicit LEmbeddedWindow(bool scrollsHorizontally = false, bool scrollsVertically = false);
    ~LEmbeddedWindow() override;

    // Create the window inside the host, which must be open.
    void CreateAndFit(LWindow& host);  // as large as the host until it is moved
    void Create(LWindow& host, platform::Size size);
    void CreateWithLayout(LWindow& host, const LDialogData& data);  // as large as its layout needs
    void DestroyWindow() override;

    void MoveWindow(platform::Rect inHost, bool keepOnScreen = false) override;
    void ShowWindow(bool show) override;
    void SetEnabled(bool enabled);
    void ShowHelp() override;
    bool OnKeyDown(LKey) override { return false; }  // the shortcuts are those of the window around it

    // If the window scrolls, its content may be larger than the visible part. 0 stands for the size of the host.
    void SetClientSize(platform::Size content) override;
    platform::Size GetVisibleSize() const override;
    platform::ScrollView* GetScrollView() const;  // null if the window doesn't scroll
    void SetVerticalScroll(double y);
    void SetAlwaysShowScrollers(bool always);
    virtual void OnScrolled() {}

    void Layout(platform::Rect area) override;

protected:
    void ViewResized() override;

private:
    class Scroller;
    bool Embed(LWindow& host);
    platform::View* Frame() const;  // the scroll view, or the window's own view

    const bool scrollsHorizontally_, scrollsVertically_;
    bool showsScrollers_ = false;  // if true, the scroll bars are visible even if everything fits
    platform::Ref<Scroller> scroller_;
    LConnection hostEnds_;  // closes it together with the host
};

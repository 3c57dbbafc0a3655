// Windows inside windows: the panes of the main window, the pages of dialogs. They have a host in place of a frame of
// their own, and may scroll in it. A page that ends ends the dialog that it lies in; its help is the host's.
#pragma once

#include "gui/windows/dialog.h"

class LEmbeddedWindow : public LDialog {
public:
    explicit LEmbeddedWindow(bool scrollsHorizontally = false, bool scrollsVertically = false);
    ~LEmbeddedWindow() override;

    // Each builds it in the content of a host that exists.
    void CreateAndFit(LWindow& host);  // as large as the host, until that gives it a place
    void Create(LWindow& host, platform::Size size);
    void CreateWithLayout(LWindow& host, const LDialogData& data);  // as large as the layout needs
    void DestroyWindow() override;

    void MoveWindow(platform::Rect inHost, bool keepOnScreen = false) override;
    void ShowWindow(bool show) override;
    void SetEnabled(bool enabled);
    void ShowHelp() override;
    bool OnKeyDown(LKey) override { return false; }  // the shortcuts are those of the window around it

    // A scrolling one may be larger than what shows; never smaller. A side of 0: as the host's.
    void SetClientSize(platform::Size content) override;
    platform::Size GetVisibleSize() const override;
    platform::ScrollView* GetScrollView() const;  // null: it doesn't scroll
    void SetVerticalScroll(double y);
    void SetAlwaysShowScrollers(bool always);
    virtual void OnScrolled() {}

    void Layout(platform::Rect area) override;

protected:
    void ViewResized() override;

private:
    class Scroller;
    bool Embed(LWindow& host);
    platform::View* Frame() const;  // what lies in the host's content

    const bool scrollsHorizontally_, scrollsVertically_;
    bool showsScrollers_ = false;  // always
    platform::Ref<Scroller> scroller_;
    LConnection hostEnds_;  // it ends with its host
};

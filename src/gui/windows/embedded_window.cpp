/*
 * Puts a window's view into the view of another window, if wanted inside a scroll view, instead of
 * opening it on the desktop. Each way of creating it goes through Embed, then sets the size if one
 * is given, and ends with FinishCreate. Frame() is the outermost view: moving, hiding and
 * disabling act on it, while SetClientSize changes the content behind it. Layout decides which
 * scroll bars are necessary and how large the content becomes.
 */
#include "gui/windows/embedded_window.h"

#include <algorithm>
#include <utility>

using platform::Rect;
using platform::ScrollView;
using platform::Size;

// Reports scrolling and changes of the visible size to the window. References can keep this view
// alive longer than the window, so DestroyWindow clears the pointer.
class LEmbeddedWindow::Scroller : public ScrollView {
public:
    explicit Scroller(LEmbeddedWindow& window) : window(&window) {}
    LEmbeddedWindow* window;  // null after the window was closed

protected:
    void scrolled() override {
        if (!window) return;
        window->HideBubbleTip();  // it would point at another control now
        // The new size is stored before Relayout, so that a nested call caused by the layout sees
        // no change and doesn't start another one.
        if (const Size now = visibleSize(); std::exchange(visible_, now) != now) window->Relayout();
        // Checked again, since the window may have been closed during Relayout.
        if (window) window->OnScrolled();
    }

private:
    Size visible_;
};

LEmbeddedWindow::LEmbeddedWindow(bool scrollsHorizontally, bool scrollsVertically)
    : scrollsHorizontally_(scrollsHorizontally), scrollsVertically_(scrollsVertically) {}

LEmbeddedWindow::~LEmbeddedWindow() { LEmbeddedWindow::DestroyWindow(); }

// Null while the window is closed, which is why the callers check it.
platform::View* LEmbeddedWindow::Frame() const {
    return scroller_ ? static_cast<platform::View*>(scroller_.get()) : GetView();
}
ScrollView* LEmbeddedWindow::GetScrollView() const { return scroller_.get(); }

// Opening and closing

bool LEmbeddedWindow::Embed(LWindow& host) {
    // Closes what an earlier call has opened, even if the new host turns out not to be open. The
    // qualified call skips overrides in derived classes.
    LEmbeddedWindow::DestroyWindow();
    if (!host.IsCreated()) return false;
    LWindowView& around = *host.GetView();
    const auto content = platform::makeRef<LWindowView>(*this, Rect{0, 0, host.GetSize().w, host.GetSize().h});
    // If the host is transparent or has a background of its own, the content mustn't claim to
    // cover it.
    content->setOpaque(around.opaque() && !around.GetBackground());
    Bind(content);
    SetOwner(&host);
    hostEnds_ = host.willDestroy.Connect([this] { DestroyWindow(); });
    if (scrollsHorizontally_ || scrollsVertically_) {
        scroller_ = platform::makeRef<Scroller>(*this);
        scroller_->setFrame(content->frame());
        scroller_->setScrollers(scrollsHorizontally_, scrollsVertically_, !showsScrollers_);
        scroller_->setDocument(content);
    }
    // Comes last, since Frame() returns the scroll view only once that exists.
    around.insert(Frame());
    return true;
}

void LEmbeddedWindow::CreateAndFit(LWindow& host) {
    if (Embed(host)) FinishCreate(LPlacement::AsItIs, false);
}

void LEmbeddedWindow::Create(LWindow& host, Size size) {
    if (!Embed(host)) return;
    MoveWindow({0, 0, size.w, size.h});
    FinishCreate(LPlacement::AsItIs, false);
}

// The title and `closable` have no effect here, as there is no frame to show them. `build` is told
// not to make buttons.
void LEmbeddedWindow::CreateWithLayout(LWindow& host, const LDialogData& data) {
    if (!Embed(host)) return;
    MoveWindow({0, 0, data.width, data.height});
    // Set before FinishCreate, so that a table given to SetLayout during creation can enlarge the
    // content.
    fitsLayout_ = true;
    if (data.build) data.build(*this, false);
    FinishCreate(LPlacement::AsItIs, false);
}

void LEmbeddedWindow::DestroyWindow() {
    if (!GetView()) return;
    BeginDestroy();
    hostEnds_.Disconnect();
    // Taken before `scroller_` is cleared, because Frame() would return the inner view afterwards.
    // The reference also keeps the view alive until it is removed from the host.
    const platform::Ref<platform::View> frame = Frame();
    if (scroller_) scroller_->window = nullptr;
    scroller_ = nullptr;
    Unbind();
    frame->remove();
    SetLayout(nullptr);
}

// Place and appearance

void LEmbeddedWindow::MoveWindow(Rect inHost, bool) {
    if (platform::View* frame = Frame()) frame->setFrame(inHost);
}

void LEmbeddedWindow::ShowWindow(bool show) {
    if (platform::View* frame = Frame()) frame->setHidden(!show);
}

void LEmbeddedWindow::SetEnabled(bool enabled) {
    if (platform::View* frame = Frame()) frame->setEnabled(enabled);
}

void LEmbeddedWindow::ShowHelp() { PostCommandToOwner(kCommandHelp); }

// Resizes the content view only and keeps its position; the scroll view around it stays as it is.
// In a host of 400 by 300, a content of {0, 500} becomes 400 by 500.
void LEmbeddedWindow::SetClientSize(Size content) {
    const LWindow* const host = GetOwnerWindow();
    if (!host) return;
    if (content.w <= 0) content.w = host->GetSize().w;
    if (content.h <= 0) content.h = host->GetSize().h;
    const Rect frame = GetView()->frame();
    GetView()->setFrame({frame.x, frame.y, content.w, content.h});
}

Size LEmbeddedWindow::GetVisibleSize() const { return scroller_ ? scroller_->visibleSize() : GetSize(); }

void LEmbeddedWindow::SetVerticalScroll(double y) {
    if (scroller_) scroller_->scrollTo({scroller_->origin().x, y});
}

// Can be called before the window is created, since Embed uses the stored value.
void LEmbeddedWindow::SetAlwaysShowScrollers(bool always) {
    showsScrollers_ = always;
    if (scroller_) scroller_->setScrollers(scrollsHorizontally_, scrollsVertically_, !always);
}

void LEmbeddedWindow::ViewResized() {
    if (!scroller_) Relayout();  // a scroll view reports changes of the visible size itself
}

// If the layout doesn't fit, the window scrolls. A scroll bar takes room itself, which can make the other one
// necessary.
void LEmbeddedWindow::Layout(Rect area) {
    LGUILayoutTable* const layout = GetLayout();
    if (!scroller_ || !layout) return LDialog::Layout(area);
    const Rect frame = scroller_->frame();
    const double bar = ScrollView::scrollerWidth();
    // Bars that are always shown take their room from the first pass on.
    bool across = showsScrollers_ && scrollsHorizontally_, down = showsScrollers_ && scrollsVertically_;
    Size room, measured;
    // Repeats until the table was measured with the room that is really left. Bars are only added,
    // never removed, so there are at most three passes. With a frame of 200 by 100, bars of 15 and
    // a table that needs 190 by 120, the height adds the vertical bar; the remaining 185 is too
    // narrow, which adds the horizontal one; the third pass confirms 185 by 85.
    do {
        measured = {frame.w - (down ? bar : 0), frame.h - (across ? bar : 0)};
        layout->SetWidth(measured.w);
        across = across || (scrollsHorizontally_ && layout->size.width > measured.w);
        down = down || (scrollsVertically_ && layout->size.height > measured.h);
        room = {frame.w - (down ? bar : 0), frame.h - (across ? bar : 0)};
    } while (room != measured);
    LDialog::Layout({0, 0, room.w, room.h});
    // In a direction that scrolls, the content is as large as the table but fills at least the
    // visible part: 190 by 120 in the example above. In the other direction it is exactly the
    // visible size.
    SetClientSize({scrollsHorizontally_ ? std::max(room.w, layout->size.width) : room.w,
                   scrollsVertically_ ? std::max(room.h, layout->size.height) : room.h});
}

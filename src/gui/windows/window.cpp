/*
 * Runs the life of a window from creation to closing, and handles its commands, layout and saved
 * place. CreateNativeWindow makes the native window and binds a view; RunModalLoop or ShowModeless
 * then goes through FinishCreate, which builds, places, lays out and shows it. EndDialog stops the
 * modal run or destroys the window, and the object can be opened again afterwards. The flags
 * prepared_ and ending_ tell whether layout and commands are allowed. Overridable methods may
 * close the window, so the id is kept and FindWindow asked before going on.
 */
#include "gui/windows/window.h"

#include <algorithm>
#include <utility>

#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "gui/input/menu_lock.h"
#include "gui/windows/corrected_field.h"
#include "gui/windows/native_window.h"
#include "gui/windows/placement.h"
#include "gui/windows/screens.h"
#include "platform/events.h"
#include "platform/loop.h"

using platform::Rect;
using platform::Size;

namespace {

constexpr int kFirstPlace = 200;  // of a window that was never saved

bool IsOrHolds(const platform::View& view, const platform::View* other) {
    while (other && other != &view) other = other->parent();
    return other != nullptr;
}

// Returns the saved rectangle of a window's content.
Rect ReadPlacement(const std::string& section, Size defaultSize) {
    // Each key falls back by itself, so a section with only X and Y still gets the default size.
    // Fractions of a default are cut off: 640.5 becomes 640.
    const auto read = [&](const char* key, double otherwise) -> double {
        return ReadSettingInt(section, key, static_cast<int>(otherwise));
    };
    return {read("X", kFirstPlace), read("Y", kFirstPlace), read("Width", defaultSize.w),
            read("Height", defaultSize.h)};
}

// Gives the window a scroll bar. Its content keeps its size, and the focus.
void LetScroll(platform::Window& window, const platform::Ref<platform::View>& content) {
    // Replacing the content may take the focus away, so it is remembered weakly and set again once
    // the content is back in the window.
    const platform::Weak<platform::View> focus(window.focus());
    const Rect frame = content->frame();
    const auto scroller = platform::makeRef<platform::ScrollView>(frame);
    scroller->setScrollers(false, true, true);
    window.setContent(scroller);
    content->setFrame(frame);
    scroller->setDocument(content);
    if (focus) window.setFocus(focus.get());
}

}  // namespace

LWindow::LWindow() = default;

LWindow::~LWindow() {
    if (view_) LWindow::DestroyWindow();
}

// Commands

void LWindow::OnCommand(int id, int) {
    // CanCancel and CheckAndStore may close this window and even delete the object. With the id on
    // the stack, FindWindow can tell before EndDialog touches a member.
    const LWindowId self = id_;
    switch (id) {
        case kCommandReady: OnReady(); break;
        case kCommandHelp: ShowHelp(); break;
        case kCommandCancel:
            if (CanCancel() && FindWindow(self)) EndDialog(kCommandCancel);
            break;
        case kCommandOK:
            if (CheckAndStore() && FindWindow(self)) EndDialog(kCommandOK);
            break;
        default: break;
    }
}

// Commits what the user is typing, and then calls OnOK. If the values are refused, the focus goes back to the field.
bool LWindow::CheckAndStore() {
    platform::Window* const native = GetNativeWindow();
    if (!native) return OnOK();
    const LWindowId self = id_;
    const platform::Weak<platform::View> typedIn(native->focus());
    // Taking the focus away makes the field commit its text, and that may close the window. If
    // TakeCorrectedField then reports a field, OnOK isn't called.
    native->setFocus(nullptr);
    if (!FindWindow(self)) return false;
    if (const platform::Ref<platform::View> corrected = TakeCorrectedField()) {
        native->setFocus(corrected.get());
        return false;
    }
    if (OnOK()) return true;
    // OnOK may have set the focus to the field that it objects to. Only if nothing has the focus
    // does it return to where the user was typing.
    if (FindWindow(self) && typedIn && !native->focus()) native->setFocus(typedIn.get());
    return false;
}

// A negative id carries no command: it skips OnCommand, refreshes the controls of a visible window
// and returns false.
bool LWindow::SendCommand(int id, int notifyCode) {
    if (!IsCreated()) return false;
    const LWindowId self = id_;
    if (id >= 0) OnCommand(id, notifyCode);
    if (FindWindow(self) && IsCreated() && IsVisible()) UpdateControls();
    return id >= 0;
}

void LWindow::QueueCommand(int id, int notifyCode) { PostCommandToWindow(id_, id, notifyCode); }
void LWindow::PostCommandToOwner(int id, int notifyCode) { PostCommandToWindow(owner_, id, notifyCode); }
bool LWindow::OnKeyDown(LKey key) { return HandleStandardShortcut(*this, key); }
void LWindow::ShowHelp() { OpenHelpTopic("index"); }

// Opening and closing

bool LWindow::IsCreated() const { return view_ && !ending_; }
bool LWindow::IsVisible() const { return native_ ? native_->isVisible() : view_ && view_->shown(); }

bool LWindow::IsActive() const {
    if (!native_) return view_ && view_->enabled();
    if (!native_->enabled()) return false;
    return platform::app()->active() ? native_->isKey() : native_->children().empty();
}

void LWindow::SetOwner(LWindow* owner) { owner_ = owner ? owner->id_ : 0; }

LWindow* LWindow::GetTopLevelWindow() {
    if (native_) return this;
    const platform::Window* const native = GetNativeWindow();
    return native ? GetWindowOfView(native->content()) : nullptr;
}

platform::Window* LWindow::GetNativeWindow() const { return view_ ? view_->window() : nullptr; }

void LWindow::CreateNativeWindow(Size content, unsigned style, bool panel, LWindow* parent) {
    // Closes an earlier window of this object first. That also sets owner_ to 0, so SetOwner has
    // to come after it. RunModalLoop and ShowModeless set the owner again from their own argument.
    DestroyWindow();
    const Size size{std::max(1.0, content.w), std::max(1.0, content.h)};
    const Rect area = GetScreenWorkArea(parent ? parent->GetNativeWindow() : nullptr);
    native_ = platform::makeRef<LNativeWindow>(*this, CenteredOver(area, {0, 0, size.w, size.h}, area), style,
                                               panel ? platform::Window::Kind::Panel : platform::Window::Kind::Window);
    Bind(platform::makeRef<LWindowView>(*this, Rect{0, 0, size.w, size.h}));
    native_->setContent(view_);
    SetOwner(parent);
}

void LWindow::Bind(platform::Ref<LWindowView> view) {
    view_ = std::move(view);
    id_ = AddWindowEntry(*this);
}

// Clears what belongs to one opening, so that the object can be opened again. placed_ isn't among
// it, since FinishCreate resets it.
void LWindow::Unbind() {
    while (!kept_.empty()) kept_.pop_back();
    UnregisterWindow(std::exchange(id_, 0));
    view_->Unbind();
    view_ = nullptr;
    owner_ = 0;
    minimumSize_ = {};
    prepared_ = ending_ = building_ = modal_ = shown_ = false;
}

// Build runs with prepared_ still false, so Relayout does nothing until the controls exist and the
// window has its place. If Build has placed the window with MoveWindow, CenterOnParent or
// CenterOnScreen, placed_ is true and `placement` is ignored.
bool LWindow::FinishCreate(LPlacement placement, bool show) {
    const LWindowId self = id_;
    const auto lives = [&] { return FindWindow(self) && !ending_; };
    building_ = true;
    placed_ = false;
    Build();
    if (lives()) {
        QueueCommand(kCommandReady);
        if (!placed_ && placement == LPlacement::OnOwner) CenterOnParent();
        if (!placed_ && placement == LPlacement::OnScreen) CenterOnScreen();
        UpdateControls();
    }
    if (lives()) {
        prepared_ = true;
        FitWindowAndResize();
    }
    if (lives() && show && !IsVisible()) ShowWindow(true);
    if (!FindWindow(self)) return false;
    building_ = false;
    // While building_ is set, EndDialog doesn't destroy the window, since Build may still be using
    // its controls. It only sets ending_, and the destruction happens here.
    if (!ending_) return true;
    DestroyWindow();
    return false;
}

bool LWindow::RunModalLoop(LWindow* owner, LPlacement placement) {
    if (!native_) return false;
    SetOwner(owner);
    // This reference keeps the native window valid until the loop has returned, even if a handler
    // calls DestroyWindow and native_ becomes null.
    const platform::Ref<LNativeWindow> native = native_;
    native->setLevel(platform::Window::Level::Modal);
    native->closesOnEscape = true;
    if (LWindow* const below = owner ? owner->GetTopLevelWindow() : nullptr) {
        if (!below->IsActive() || !below->IsVisible()) below->ShowWindow(true);
        below->native_->addChild(*native);
    }
    if (!FinishCreate(placement, true)) return false;

    const LWindowId self = id_;
    modal_ = true;
    int code = kCommandCancel;
    {
        const LModalMenuLock lock;
        code = platform::runModal(*native);
    }
    if (FindWindow(self)) DestroyWindow();
    return code == kCommandOK;
}

bool LWindow::ShowModeless(LWindow* owner, LPlacement placement, bool show) {
    if (!native_) return false;
    SetOwner(owner);
    native_->closesOnEscape = true;
    platform::Window* const below = owner ? owner->GetNativeWindow() : nullptr;
    if (below && below->level() == platform::Window::Level::Modal) below->addChild(*native_);
    return FinishCreate(placement, show);
}

// In a modal run, the window that runs the loop is marked and stopped, even if an embedded page
// made the call; RunModalLoop destroys it afterwards. Otherwise the window is destroyed at once,
// or by FinishCreate if Build is still running. A second call does nothing because ending_ is set.
void LWindow::EndDialog(int code) {
    if (!IsCreated()) return;
    ending_ = true;
    LWindow* const top = GetTopLevelWindow();
    if (top && top->modal_) {
        top->ending_ = true;
        platform::stopModal(*top->native_, code);
    } else if (!building_) {
        DestroyWindow();
    }
}

// Commits what the user is typing, but ignores commands that this sends.
void LWindow::BeginDestroy() {
    prepared_ = false;
    ending_ = true;
    platform::Window* const native = GetNativeWindow();
    // An embedded window shares the native window with others, so focus and mouse capture are
    // dropped only if they are in its own view.
    if (native && IsOrHolds(*view_, native->focus())) native->setFocus(nullptr);
    if (IsOrHolds(*view_, platform::capture::holder())) platform::capture::release();
    TearDown();
    willDestroy.Notify();
}

void LWindow::DestroyWindow() {
    if (!view_) return;
    BeginDestroy();
    // Unbind sets owner_ to 0, so the id is read before it.
    const LWindowId owner = owner_;
    Unbind();
    const platform::Ref<LNativeWindow> native = std::exchange(native_, nullptr);
    native->Forget();
    native->close();
    const LWindow* const back = FindWindow(owner);
    if (back && back->IsCreated() && back->GetNativeWindow()) back->GetNativeWindow()->setEnabled(true);
}

// Place and appearance

void LWindow::Relayout() {
    // OnSize may cause a resize that leads back here. layingOut_ stops that nested call, and the
    // loop below notices the new size: if OnSize at 400 points wide brings up a scroll bar and
    // GetVisibleSize then gives 385, a second round lays out for 385.
    if (!prepared_ || ending_ || std::exchange(layingOut_, true)) return;
    constexpr int kMostRounds = 3;  // OnSize may change the size, or show or hide a scroll bar
    // No real size equals this, so OnSize is called at least once, even for an empty window.
    Size laidOut{-1, -1};
    for (int i = 0; i < kMostRounds && prepared_ && !ending_ && laidOut != GetVisibleSize(); ++i) {
        OnSize(laidOut = GetVisibleSize());
    }
    layingOut_ = false;
}

void LWindow::ShowWindow(bool show) {
    if (!native_) return;
    if (show) {
        const platform::Ref<LNativeWindow> native = native_;
        // Unbind sets shown_ back to false, so each opening moves the focus once, unless a view
        // already has it. Later calls leave the focus alone.
        const bool first = !std::exchange(shown_, true);
        native->show();
        if (first && !native->focus()) native->moveFocus(true);
    } else {
        if (native_->isFullScreen()) native_->setFullScreen(false);
        native_->orderOut();
    }
}

void LWindow::Redraw() {
    if (view_) view_->update();
}

void LWindow::SetTitle(const std::string& title) {
    if (native_) native_->setTitle(title);
}

Size LWindow::GetSize() const {
    if (!view_) return {};
    const Rect frame = view_->frame();
    return {frame.w, frame.h};
}

Size LWindow::GetVisibleSize() const { return GetSize(); }

Rect LWindow::GetWindowRect() const {
    if (native_) return native_->frame();
    if (!view_) return {};
    const platform::Point at = view_->toScreen({});
    return {at.x, at.y, GetSize().w, GetSize().h};
}

void LWindow::SetClientSize(Size content) {
    if (!native_) return;
    if (native_->content() != view_.get()) return view_->setFrame({0, 0, content.w, content.h});  // it scrolls
    if (native_->isFullScreen()) native_->setFullScreen(false);
    // The difference between the two is the thickness of the borders and title bar. With a frame
    // of 800 by 628 around 800 by 600, a content of 500 by 300 needs a frame of 500 by 328.
    const Rect frame = native_->frame(), inside = native_->contentFor(frame);
    native_->setFrame({frame.x, frame.y, std::max(1.0, content.w) + frame.w - inside.w,
                       std::max(1.0, content.h) + frame.h - inside.h});
}

void LWindow::MoveWindow(Rect frame, bool keepOnScreen) {
    const std::vector<platform::Screen> screens = platform::screens();
    // An empty rectangle has no area in common with a screen, so the search uses at least 1 by 1.
    // The frame itself is passed on as it was given.
    const Rect seen{frame.x, frame.y, std::max(1.0, frame.w), std::max(1.0, frame.h)};
    const platform::Screen* const screen = FindScreenOf(screens, seen);
    if (!native_ || !screen) return;  // the window would be on no screen
    placed_ = true;
    if (native_->isFullScreen()) native_->setFullScreen(false);
    native_->setFrame(keepOnScreen ? KeptInside(screen->visible, frame) : frame);
}

void LWindow::CenterOnParent() {
    const LWindow* const owner = GetOwnerWindow();
    platform::Window* const over = owner ? owner->GetNativeWindow() : nullptr;
    if (!native_ || !over) return;
    if (over->isMinimised()) over->show();
    placed_ = true;
    native_->setFrame(CenteredOver(over->frame(), native_->frame(), GetScreenWorkArea(native_.get())));
}

void LWindow::CenterOnScreen() {
    if (!native_) return;
    placed_ = true;
    const Rect area = GetScreenWorkArea(native_.get());
    native_->setFrame(CenteredOver(area, native_->frame(), area));
}

void LWindow::FitWindowAndResize() {
    if (!prepared_ || ending_) return;
    if (native_ && !native_->isZoomed() && !native_->isFullScreen()) {
        SetMinimumSize(minimumSize_);
        const Rect area = GetScreenWorkArea(native_.get());
        Rect frame = native_->frame();
        // A window that the user can resize, or whose content already scrolls, may be made
        // smaller. Another one keeps its size and is only moved, unless it is taller than the work
        // area: then it gets a scroll bar, and is widened to make room for the bar.
        bool mayShrink = (native_->style() & platform::Window::Resizable) || native_->content() != view_.get();
        if (!mayShrink && frame.h > area.h) {
            LetScroll(*native_, view_);
            frame.w += platform::ScrollView::scrollerWidth();
            mayShrink = true;
        }
        const Rect inside = mayShrink ? KeptInside(area, frame) : CenteredOver(frame, frame, area);
        if (inside != frame) native_->setFrame(inside);
    }
    Relayout();
}

// The window can become small enough for every screen, since the user may move it there.
void LWindow::SetMinimumSize(Size content) {
    if (!native_) return;
    // The wanted size is kept without the limit, because FitWindowAndResize applies it again and
    // the screens may have changed by then. A wish for 900 by 700 with room for 1280 by 640 gives
    // 900 by 640.
    minimumSize_ = content;
    for (const platform::Screen& screen : platform::screens()) {
        const Rect room = native_->contentFor(screen.visible);
        content = {std::min(content.w, room.w), std::min(content.h, room.h)};
    }
    native_->setMinSize(content);
}

void LWindow::SetStyle(unsigned bit, bool on) {
    if (native_) native_->setStyle(on ? native_->style() | bit : native_->style() & ~bit);
}

void LWindow::SetWindowTopMost(bool topMost) {
    using Level = platform::Window::Level;
    const bool isDialog = native_ && native_->level() == Level::Modal;  // a dialog is above the others anyway
    if (native_ && !isDialog) native_->setLevel(topMost ? Level::PopUp : Level::Normal);
}

void LWindow::SetWindowTopMostAndFront() {
    SetWindowTopMost();
    ShowWindow(true);
}

// Stores the rectangle of the content, since the thickness of the frame is known only after the window has appeared.
// While the window is maximised, the rectangle from before stays, unless it is on another screen.
void LWindow::SavePlacement(const std::string& section) const {
    if (!native_) return;
    LParamMap values;
    values.Set("Maximized", native_->isZoomed() ? "1" : "0");
    const Rect content = native_->contentFor(native_->frame());
    if (native_->isZoomed()) {
        const std::vector<platform::Screen> screens = platform::screens();
        const platform::Screen* const screen = FindScreenOf(screens, content);
        // Both pointers lead into the same list, so comparing them compares screens. For a new
        // screen just the corner is set, without a width or height.
        if (screen && screen != FindScreenOf(screens, ReadPlacement(section, {1, 1}))) {
            values.SetInt("X", static_cast<int>(screen->visible.x));
            values.SetInt("Y", static_cast<int>(screen->visible.y));
        }
    } else {
        values.SetInt("X", static_cast<int>(content.x));
        values.SetInt("Y", static_cast<int>(content.y));
        values.SetInt("Width", static_cast<int>(content.w));
        values.SetInt("Height", static_cast<int>(content.h));
    }
    WriteSettings(section, values);
}

void LWindow::RestorePlacement(const std::string& section, Size defaultSize, Size minimumSize, bool maximized) {
    if (!native_ || ending_) return;
    Rect content = ReadPlacement(section, defaultSize);
    content.w = std::max(content.w, minimumSize.w);
    content.h = std::max(content.h, minimumSize.h);

    // The window returns to its screen, but a dialog opens on that of its owner.
    const std::vector<platform::Screen> screens = platform::screens();
    const platform::Screen* const before = FindScreenOf(screens, content);
    const platform::Window* const owner = GetOwnerWindow() ? GetOwnerWindow()->GetNativeWindow() : nullptr;
    const bool stays = before && (!owner || owner->screenId() == before->id);
    // The area is converted to content size too, so that the window still fits with its frame
    // around it.
    const Rect area = native_->contentFor(stays ? before->visible : GetScreenWorkArea(owner ? owner : native_.get()));
    if (owner && !stays) content = CenteredOver(owner->frame(), content, area);
    content = KeptInside(area, content);
    const Rect frame = native_->frame(), inside = native_->contentFor(frame);
    // Adds the borders that SavePlacement took off: with a title bar of 28, content at y = 200
    // puts the frame at y = 172.
    MoveWindow({content.x + frame.x - inside.x, content.y + frame.y - inside.y, content.w + frame.w - inside.w,
                content.h + frame.h - inside.h});
    if (ReadSettingBool(section, "Maximized", maximized) && !native_->isZoomed()) native_->zoom();
    // During Build prepared_ is still false, and showing is left to FinishCreate.
    if (prepared_) ShowWindow(true);
}

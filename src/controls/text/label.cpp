/*
 * Implements labels and links, and the window's functions that create these and other passive
 * controls, such as pictures and group boxes, or change them by their id. A link is a label that
 * also reacts to clicks and keys: both end in Follow, which opens the address or sends a command.
 * The functions that change a control do nothing if FindControl returns null.
 */
#include "controls/text/label.h"

#include <algorithm>

#include "gui/keys.h"
#include "gui/paint/pictures.h"
#include "gui/units.h"
#include "paint/brush.h"
#include "platform/desktop.h"
#include "platform/look.h"
#include "platform/window.h"

using platform::Rect;
using platform::TextBox;
namespace look = platform::look;

namespace {

constexpr double kOneRow = UnitY(1.5);  // frames up to this height hold a single line beside a field
constexpr double kRingGap = 4;          // from the text of a link to the focus ring

}  // namespace

// Texts

LStaticText::LStaticText(const std::string& text, const LStaticTextFormat& format)
    : LCommandControl(kUnplacedControl, text), valign_(format.valign) {
    box.align = format.align;
    box.wrap = format.cut == LStaticTextFormat::Wrap;
    box.trim = format.cut == LStaticTextFormat::CutMiddle ? TextBox::MiddleDots : TextBox::Tail;
    box.lineSpacing = kLineGap;
    bezel = format.bezel;
}

LStaticText::~LStaticText() = default;

// A label at the top of its row is aligned with the text of the field beside it.
void LStaticText::frameChanged() {
    // Worked out anew from valign_ at each change of the frame, so a label that grows beyond one
    // row goes back to the top.
    const bool beside = valign_ == LStaticTextFormat::Top && bounds().h <= kOneRow;
    box.valign = beside ? TextBox::Middle : static_cast<int>(valign_);
    update();
}

// Links

LHyperLink::LHyperLink(const std::string& text, std::string address) : LStaticText(text), url(std::move(address)) {
    colour = look::kAccentHover;
    underline = true;
    // Leaves room for the focus ring on the left and right. frameChanged and draw must use the
    // same gap.
    insets = {kRingGap, 0, kRingGap, 0};
    ShowHand(true);
}

LHyperLink::~LHyperLink() = default;

void LHyperLink::ShowHand(bool show) {
    // Shared by all links. It is static because setCursor gets a pointer, so the cursor must
    // outlive this call.
    static const platform::Cursor hand(platform::Cursor::Hand);
    setCursor(show ? &hand : nullptr);
}

void LHyperLink::setEnabled(bool enabled) {
    LStaticText::setEnabled(enabled);
    ShowHand(enabled);
}

void LHyperLink::Follow() {
    if (url.empty()) {
        Send(LControlEvent::Action);
    } else {
        platform::openUrl(url);
    }
}

bool LHyperLink::mouse(const platform::MouseEvent& event) {
    using Event = platform::MouseEvent;
    if (event.button != 0 || (event.kind != Event::Down && event.kind != Event::Up)) return LStaticText::mouse(event);
    if (event.kind == Event::Down) {
        window()->setFocus(nullptr);  // commits what the user is typing
        // The assignment is intended: it notes the press and reports the event as handled.
        return pressed_ = true;
    }
    const bool inside = bounds().contains(fromWindow(event.window));
    // The exchange comes first, so a release outside also ends the press, and the flag is cleared
    // before Follow sends a command. The link may have been disabled since the press, so this is
    // checked only now.
    if (std::exchange(pressed_, false) && inside && enabled()) Follow();
    return true;
}

bool LHyperLink::key(const platform::KeyEvent& event) {
    const LKey pressed = MakeKeyFromEvent(event);
    if (event.kind != platform::KeyEvent::Down || (pressed != LKey(' ') && pressed != LKey::Return)) return false;
    // A held key follows the link just once; its repeats are still taken, so nobody else gets
    // them.
    if (!event.repeat) Follow();
    return true;
}

bool LHyperLink::acceptsFocus() const { return enabled() && !platform::currentMouse(); }  // only by Tab

void LHyperLink::frameChanged() {
    // The text gets the frame without both gaps: 92 of 100. This is set before the base class asks
    // for a redraw. In a tiny frame, the width stays at least 1.
    box.width = std::max(1.0, bounds().w - 2 * kRingGap);
    LStaticText::frameChanged();
}

void LHyperLink::draw(platform::Painter& painter, Rect dirty) {
    painter.save();
    painter.concat({.tx = kRingGap});
    LStaticText::draw(painter, dirty);
    // Ends the shift of the text, since the ring is drawn around the whole frame.
    painter.restore();
    if (platform::showsFocus(*this)) look::drawOutline(painter, bounds(), look::kAccentLight, 2);
}

// Functions of LWindowControls

void LWindowControls::CreateStaticText(int id, const std::string& text, const LStaticTextFormat& format, Rect at) {
    AddControl(id, platform::makeRef<LStaticText>(text, format), at);
}

void LWindowControls::CreateHyperLink(int id, const std::string& text, const std::string& url, Rect at) {
    AddControl(id, platform::makeRef<LHyperLink>(text, url), at);
}

void LWindowControls::SetStaticText(int id, const std::string& text) {
    if (auto* label = FindControl<LStaticText>(id)) label->setText(text);
}

// Also gives the title of a button, and an empty string if the id belongs to neither.
std::string LWindowControls::GetLabelText(int id) const {
    if (const auto* label = FindControl<platform::Label>(id)) return label->text();
    if (const auto* button = FindControl<platform::Button>(id)) return button->title();
    return {};
}

void LWindowControls::SetStaticTextColor(int id, LGuiColor color) {
    if (auto* label = FindControl<LStaticText>(id)) {
        label->colour = ToNativeColor(color);
        label->update();
    }
}

void LWindowControls::SetStaticTextBackground(int id, LGuiColorAlpha color) {
    if (auto* label = FindControl<LStaticText>(id)) {
        // An alpha of 0 removes the background rather than painting an invisible one.
        label->background = color.alpha ? std::optional(ToNativeColor(color)) : std::nullopt;
        label->update();
    }
}

void LWindowControls::SetHyperLinkUrl(int id, const std::string& url) {
    // An empty address makes the link send its command from now on.
    if (auto* link = FindControl<LHyperLink>(id)) link->url = url;
}

void LWindowControls::CreateImageControl(int id, int picture, Rect at) {
    const auto view = platform::makeRef<platform::ImageView>(at);
    view->setImage(LoadResourceImage(picture));
    AddControl(id, view);
}

void LWindowControls::SetImage(int id, const platform::Image& image) {
    if (auto* view = FindControl<platform::ImageView>(id)) view->setImage(image);
}

void LWindowControls::CreateGroupBox(int id, const std::string& title, Rect at) {
    const auto box = platform::makeRef<platform::Box>(kUnplacedControl, title);
    AddControl(id, box, at);
    // Puts the box at index 0, before the controls that the view already has, so that it doesn't
    // cover them.
    if (view_) view_->insert(box, 0);
    BeginRadioGroup();
}

void LWindowControls::CreateSeparator(int id, Rect at) {
    AddControl(id, platform::makeRef<platform::Line>(kUnplacedControl), at);
}

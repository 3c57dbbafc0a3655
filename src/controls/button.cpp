/*
 * Implements the buttons and the functions with which a window creates and changes them by id. A
 * button works in one of two ways, depending on whether a command is set for Press. Without one,
 * clicked sends Action. With one, mouse sends Press at once and trackingEnded sends the event that
 * ends it, while clicked does nothing. The window functions that look up an existing button do
 * nothing if the id isn't found or belongs to another kind of control.
 */
#include "controls/button.h"

#include "gui/paint/pictures.h"
#include "gui/windows/window_controls.h"
#include "paint/paint_context.h"

using platform::Button;
using platform::Rect;

LButton::~LButton() = default;

void LButton::SetImage(const platform::Image& image) {
    // The arrangement is decided from the title and titleIsBelow at this moment, so both must be
    // set before the image. A later change of either needs another call.
    setImage(image, title().empty() ? Only : titleIsBelow ? Above : Left);
}

bool LButton::mouse(const platform::MouseEvent& event) {
    const bool isPress = event.kind == platform::MouseEvent::Down && event.button == 0;
    if (isPress && ActsWhileHeld()) {
        // Tells trackingEnded that Press has been sent. It is set before Send, because the window
        // handles the command before Send returns.
        held_ = true;
        Send(LControlEvent::Press);
    }
    if (paint && event.kind != platform::MouseEvent::Move) update();
    return LCommandControl::mouse(event);
}

// If another command is set for Action, the button's id is sent after it.
void LButton::SendAction() {
    // With id 7 and command 50 set for Action, the window gets 50 and then 7. With no command set,
    // GetCommand returns 7 itself, and 7 is sent once.
    const int id = static_cast<int>(tag), command = GetCommand(LControlEvent::Action, id);
    Send(LControlEvent::Action);
    if (command != id && command != kNoCommand) SendCommandToWindow(*this, id);
}

void LButton::clicked() {
    if (!ActsWhileHeld()) SendAction();
}

void LButton::trackingEnded() {
    if (!ActsWhileHeld()) return;
    // The exchange also clears the flag for the next press. A key press doesn't pass through
    // mouse, so Press is made up for here and still comes before the final event.
    if (!std::exchange(held_, false)) Send(LControlEvent::Press);  // the button was pressed by a key
    // Without a command for Release, Action ends the press. It goes through Send and not
    // SendAction, so the id doesn't follow a separate Action command.
    if (GetCommand(LControlEvent::Release) == kNoCommand) {
        Send(LControlEvent::Action);
    } else {
        Send(LControlEvent::Release);
    }
}

void LButton::draw(platform::Painter& painter, Rect dirty) {
    if (!paint) return Button::draw(painter, dirty);
    LPaintContext context(painter, bounds());
    context.SetFont(LGuiFont(font()));
    paint(context, static_cast<int>(tag));
}

// Functions of LWindowControls

namespace {

platform::Ref<LButton> MakeButton(Button::Shape shape, const std::string& title) {
    const auto button = platform::makeRef<LButton>(kUnplacedControl, shape);
    button->setTitle(title);
    return button;
}

// A toggle button ignores the flat flag. A button without a title becomes flat even if the flag
// isn't set, as those of the transport bar do.
Button::Shape ShapeOf(const std::string& title, const LButtonFlags& flags) {
    if (flags.toggle) return Button::Toggle;
    return flags.flat || title.empty() ? Button::Flat : Button::Push;
}

platform::Ref<LButton> MakeButton(const std::string& title, const LButtonFlags& flags) {
    const auto button = MakeButton(ShapeOf(title, flags), title);
    if (flags.text == LButtonFlags::Left) button->setTitleAlign(platform::TextBox::Left);
    // Must precede SetImage, which reads it to place the image.
    button->titleIsBelow = flags.text == LButtonFlags::BelowImage;
    if (flags.image) button->SetImage(LoadResourceImage(flags.image));
    return button;
}

}  // namespace

void LWindowControls::CreateButton(int id, const std::string& title, const LButtonFlags& flags, Rect at) {
    AddControl(id, MakeButton(title, flags), at);
}

void LWindowControls::CreateDropDownButton(int id, int arrowCommand, const std::string& title,
                                           const LButtonFlags& flags, Rect at) {
    const auto button = MakeButton(title, flags);
    button->hasArrow = true;
    // LButton::arrowPressed sends MenuOpen, so the arrow gets a command of its own, while the rest
    // of the button acts under its id.
    button->SetCommand(LControlEvent::MenuOpen, arrowCommand);
    AddControl(id, button, at);
}

void LWindowControls::CreateOkCancelButtons(bool help) {
    CreateOkButton();
    CreateCancelButton();
    if (help) CreateHelpButton();
}

void LWindowControls::CreateOkButton(const std::string& title, Rect at) {
    CreateButton(kCommandOK, title, {}, at);
    SetDefaultButton(kCommandOK);
}

void LWindowControls::CreateCancelButton(const std::string& title, Rect at) {
    CreateButton(kCommandCancel, title, {}, at);
    SetCancelButton(kCommandCancel);
}

void LWindowControls::CreateHelpButton(Rect at) { AddControl(kCommandHelp, MakeButton(Button::Help, {}), at); }

void LWindowControls::CreateCheckBox(int id, const std::string& title, Rect at) {
    AddControl(id, MakeButton(Button::CheckBox, title), at);
}

// Radio buttons take the number that is current when they are created. Without this call before
// the first button of a new group, it would join the previous group.
void LWindowControls::BeginRadioGroup() { ++radioGroup_; }

void LWindowControls::CreateRadioButton(int id, const std::string& title, Rect at) {
    const auto button = MakeButton(Button::Radio, title);
    button->group = radioGroup_;
    AddControl(id, button, at);
}

// The button must already exist, which is why CreateOkButton calls this last. A flat button
// becomes a push button here.
void LWindowControls::SetDefaultButton(int id) {
    if (auto* button = FindControl<Button>(id)) {
        button->setShape(Button::Push);
        button->keyEquivalent = Button::Return;
        button->update();
    }
}

void LWindowControls::SetCancelButton(int id) {
    if (auto* button = FindControl<Button>(id)) {
        button->setShape(Button::Push);
        button->keyEquivalent = Button::Escape;
    }
}

void LWindowControls::SetButtonText(int id, const std::string& title) {
    if (auto* button = FindControl<Button>(id)) button->setTitle(title);
}

void LWindowControls::SetButtonImage(int id, int picture) { SetButtonImage(id, LoadResourceImage(picture)); }

void LWindowControls::SetButtonImage(int id, const platform::Image& image) {
    if (auto* button = FindControl<LButton>(id)) button->SetImage(image);
}

void LWindowControls::SetCheck(int id, bool on) {
    if (auto* button = FindControl<Button>(id)) button->setOn(on);
}

bool LWindowControls::IsChecked(int id) const {
    const auto* button = FindControl<Button>(id);
    return button && button->on();
}

void LWindowControls::SetButtonPainter(int id, std::function<void(LPaintContext&, int)> paint) {
    auto* const button = FindControl<LButton>(id);
    if (!button) return;
    // Has to be read while the old insets still apply, because clearing them changes how the frame
    // relates to this rectangle.
    const platform::Rect at = GetControlRect(id);
    button->paint = std::move(paint);
    button->insets = {};
    SetControlRect(id, at);  // the frame has included the insets
    button->update();
}

// Measures a temporary button that is never added to the window.
double LWindowControls::MeasurePushButtonWidth(const std::string& title) const {
    return MakeButton(Button::Push, title)->naturalSize().w;
}

// Fields that are visible only while something is renamed in place.
#include "controls/text/text_input.h"
#include "gui/input/menu_lock.h"
#include "gui/keys.h"
#include "gui/windows/window_controls.h"
#include "platform/window.h"

using platform::KeyEvent;
using platform::MouseEvent;

namespace {

const char preparedKey = 0, editKey = 0;  // keys in the field's bag

// Exists while the user edits. It blocks all input that isn't for the field.
class LInPlaceEdit : public platform::Object {
public:
    explicit LInPlaceEdit(LTextInput& field)
        : field_(field),
          lostKey_(field.window()->lostKey.Connect([this] {
              if (!IsBelowDialog()) field_.Send(LControlEvent::Commit);
          })),
          filter_([this](const MouseEvent& event) { return TakesMouse(event); },
                  [this](const KeyEvent& event) { return TakesKey(event); }) {}

protected:
    ~LInPlaceEdit() override = default;

private:
    enum Press { None, Inside, Outside };

    // If a dialog has opened during the edit, such as a question about the text, the dialog gets the input, and the
    // edit waits.
    bool IsBelowDialog() const {
        const platform::Window* const modal = platform::modalWindow();
        return modal && modal != field_.window();
    }

    // A click beside the field commits the text. Nobody else gets the click.
    bool TakesMouse(const MouseEvent& event) {
        if (IsBelowDialog()) return false;
        const bool isInside =
            event.target == field_.window() && field_.bounds().contains(field_.fromWindow(event.window));
        if (event.kind == MouseEvent::Down) press_ = isInside ? Inside : Outside;
        if (press_ == Inside || (press_ == None && isInside)) {
            if (event.kind == MouseEvent::Up) press_ = None;
            return false;
        }
        const bool commits = press_ == Outside && event.kind == MouseEvent::Up && event.button == 0;
        if (event.kind == MouseEvent::Up) press_ = None;
        if (commits) field_.Send(LControlEvent::Commit);  // this object may be deleted now
        return true;
    }

    // Return and Escape take effect when they are released. Otherwise, another control would get their release. Tab
    // takes effect when it is pressed, since Shift, which reverses it, may be released first.
    bool TakesKey(const KeyEvent& event) {
        if (IsBelowDialog()) return false;
        if (field_.window()->focus() != &field_) return true;
        const bool cancels = event.code == LKey(LKey::Escape).SpecialKey();
        const bool isTab = event.code == LKey(LKey::Tab).SpecialKey();
        const bool commits =
            isTab || event.code == LKey(LKey::Return).SpecialKey() || event.code == LKey(LKey::Enter).SpecialKey();
        if (!cancels && !commits) return false;
        if (event.kind == KeyEvent::Down) ending_ = event.code;
        const auto decisive = isTab ? KeyEvent::Down : KeyEvent::Up;
        if (event.kind != decisive || std::exchange(ending_, 0) != event.code) return true;
        field_.Send(cancels ? LControlEvent::Cancel : LControlEvent::Commit);  // this object may be deleted now
        return true;
    }

    LTextInput& field_;
    Press press_ = None;
    uint8_t ending_ = 0;
    const LModalMenuLock menuLock_;
    const platform::Connection lostKey_;
    const platform::EventFilter filter_;
};

}  // namespace

void LWindowControls::PrepareInPlaceEdit(int id) {
    auto* const field = FindControl<LTextInput>(id);
    if (!field) return;
    field->setWord(&preparedKey, 1);
    field->setHidden(true);
}

void LWindowControls::BeginInPlaceEdit(int id) {
    auto* const field = FindControl<LTextInput>(id);
    if (!field || !field->word(&preparedKey) || field->object(&editKey) || !field->window()) return;
    field->setHidden(false);
    field->setEnabled(true);
    field->window()->setFocus(field);  // ends another edit, whose commands may change anything
    if (!field->window()) return;
    field->setObject(&editKey, platform::makeRef<LInPlaceEdit>(*field));
    platform::Cursor::unhide();
    platform::Cursor::set(platform::Cursor::Arrow);
}

void LWindowControls::EndInPlaceEdit(int id) {
    const platform::Ref<LTextInput> field(FindControl<LTextInput>(id));
    if (!field || !field->object(&editKey)) return;
    field->setObject(&editKey, nullptr);
    HideBubbleTip();
    field->setHidden(true);
    field->setEnabled(false);
}

void LWindowControls::DisableInPlaceEdit(int id) {
    EndInPlaceEdit(id);
    if (auto* field = FindControl<LTextInput>(id)) field->setWord(&preparedKey, 0);
}

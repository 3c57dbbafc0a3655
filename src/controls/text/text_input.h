// Fields for a line of text, and what they let the user type.
#pragma once

#include <functional>
#include <limits>
#include <string>

#include "controls/text/text_control.h"
#include "gui/keys.h"
#include "gui/tool_tip.h"
#include "platform/textcontrols.h"
#include "platform/window.h"

class LWindowControls;

// Asked about the whole new text, for every change that the user makes. What the program sets is always shown, and may
// always be deleted.
struct LInputRules {
    enum Kind { AnyText, Digits, WholeNumber, Decimal };

    Kind kind = AnyText;
    size_t maximumLength = 0;  // in characters; 0: any
    std::function<bool(const std::string& text)> filter;

    bool Accept(platform::TextField::Change& change) const;
};

// What can be asked of every field, whatever else it is.
class LInputField {
public:
    LInputRules rules;
    bool isChanged = false;  // by the user, since somebody set this back

protected:
    ~LInputField() = default;
};

// Every field sends its id for each change and at the end of typing, and tells in a tip why it has refused something.
// With a command for Return, it keeps that key from the window's default button; with one for Paste, it takes no text
// of the clipboard.
template <class Native>
class LInputControl : public LTextControl<Native>, public LInputField {
public:
    using LTextControl<Native>::LTextControl;

protected:
    ~LInputControl() override = default;

    void editBegan() override { this->SendIfBound(LControlEvent::Action); }
    bool mayPaste() override { return !this->SendIfBound(LControlEvent::Paste); }
    bool accepts(platform::TextField::Change& change) override { return rules.Accept(change); }
    void refused(const std::string& error) override {
        LToolTip* const tip = GetBubbleTip(*this);
        if (tip && !error.empty()) tip->ShowAtControl(*this, error);
    }
    void changed() override {
        LToolTip* const tip = GetBubbleTip(*this);
        if (tip && !tip->IsFor(*this)) tip->Hide();
        isChanged = true;
        this->Send(LControlEvent::Action);
    }
    bool key(const platform::KeyEvent& event) override {
        const LKey pressed = MakeKeyFromEvent(event);
        const bool commits =
            event.kind == platform::KeyEvent::Down && (pressed == LKey::Return || pressed == LKey::Enter);
        if (!commits || this->GetCommand(LControlEvent::Commit) == kNoCommand) return LTextControl<Native>::key(event);
        const platform::Ref<platform::View> held(this);
        editEnded(platform::EditEnd::Return);
        const bool staysHere = this->window() && this->window()->focus() == this;
        if (staysHere) this->select({0, std::numeric_limits<int>::max()});
        return true;
    }
    void editEnded(platform::EditEnd how) override {
        if (how == platform::EditEnd::Return) this->SendIfBound(LControlEvent::Commit);
        const int id = static_cast<int>(this->tag);
        SendCommandToWindow(*this, this->GetCommand(LControlEvent::FocusLost, id));
    }
};

class LTextInput : public LInputControl<platform::TextField> {
public:
    using LInputControl::LInputControl;

protected:
    ~LTextInput() override;
};

// The field with this id, also a combo box and that of a number with arrows. Null: none.
platform::TextField* FindTextField(const LWindowControls& window, int id);

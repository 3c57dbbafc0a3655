// Fields for one line of text, and the limits for typed text.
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

// Decides whether the user may change the text to a new one. Texts that the program sets aren't checked, and the user
// can always delete.
struct LInputRules {
    enum Kind { AnyText, Digits, WholeNumber, Decimal };

    Kind kind = AnyText;
    size_t maximumLength = 0;                             // in characters; 0 for no limit
    std::function<bool(const std::string& text)> filter;  // for numbers with a unit

    bool Accept(platform::TextField::Change& change) const;
};

// Operations of all kinds of fields.
class LInputField {
public:
    LInputRules rules;
    bool isChanged = false;  // set when the user changes the text; reset it yourself

protected:
    ~LInputField() = default;
    bool Accept(platform::TextField::Change& change);  // by the rules

private:
    int refusedPoint_ = -1;  // where a decimal point was typed into a whole number: it isn't followed by digits there
};

// Fields send their id for each change and at the end of typing. If they refuse a text, a tip explains why. If there is
// a command for Commit, Return doesn't press the window's default button. If there is one for Paste, the field doesn't
// paste text itself.
template <class Native>
class LInputControl : public LTextControl<Native>, public LInputField {
public:
    using LTextControl<Native>::LTextControl;

protected:
    ~LInputControl() override = default;

    void editBegan() override { this->SendIfBound(LControlEvent::Action); }
    bool mayPaste() override { return !this->SendIfBound(LControlEvent::Paste); }
    bool accepts(platform::TextField::Change& change) override { return Accept(change); }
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
        if (!commits || this->GetCommand(LControlEvent::Commit) == kNoCommand) {
            // The page keys do nothing in a line. As shortcuts of the window, they would end the typing.
            return LTextControl<Native>::key(event) || pressed == LKey::PageUp || pressed == LKey::PageDown;
        }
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

// The field with this id, also if it belongs to a combo box or a number with arrows. Null if there is none.
platform::TextField* FindTextField(const LWindowControls& window, int id);

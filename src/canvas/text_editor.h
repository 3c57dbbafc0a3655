// The window for editing the text of a text object. It is below the canvas while a text is edited, and the canvas shows
// each change immediately. Closing the window ends editing.
#pragma once

#include <chrono>
#include <optional>
#include <vector>

#include "editor/edit.h"
#include "editor/session.h"
#include "editor_dialogs/fill/fill_button.h"
#include "gui/windows/modeless_dialog.h"

class MVObjectText;

class LTextEditorPanel : public LModelessDialog {
public:
    explicit LTextEditorPanel(MVEditorSession& session);
    ~LTextEditorPanel() override { DestroyWindow(); }

    // Opens or closes the window when editing begins or ends. `below` is the middle of its top edge, in screen
    // coordinates. `isReplaced` tells that the whole project was replaced, usually by undo.
    void Update(LWindow& owner, platform::Point below, bool isReplaced = false);
    void TakeKeyboard();                    // moves the keyboard focus to the window, if it is open
    void Type(const std::string& letters);  // also moves the keyboard focus; "" is for Backspace

    void Build() override;
    void TearDown() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnKeyDown(LKey key) override;
    bool OnChar(const std::string& text) override;
    bool CanCancel() override;
    void EndDialog(int code) override;
    void ShowHelp() override;

private:
    MVObjectText* FindEdited() const;  // null if no text is being edited
    void HoldAnimations(MVSerial edited);
    void BuildStyleControls();
    void ReturnKeyboardFrom(int number);
    void BuildText(const MVObjectText& edited);
    void BuildProperties(const MVObjectText& edited);
    void FollowTime(const MVObjectText& edited);
    void ShowText(const MVObjectText& edited);  // these show the values at time_
    void ShowProperties(const MVObjectText& edited);
    void BuildLayout();
    void ShowStyle();                  // updates the controls above the text to the style of the selection
    void ChangeStyle(unsigned parts);  // applies the values of these controls
    void ChooseStyle(unsigned part);
    void Align(int align);  // `align` is an MVTextAlign, for the whole text
    void ChooseColor(MVFillButton& swatch);
    void WriteText();
    void RemoveUselessKey(MVObjectText& edited);
    void KeepFont(const MVObjectText& edited);
    void UpdateFont();
    void BeginStep();
    void ForgetHistory();
    void Apply(int command);  // undo, redo and commands of the clipboard
    void GoBack(bool isRedo);
    void WriteProperty(int control);
    void ShowHint();  // after some time without typing, tells how to finish

    MVEditorSession& session_;
    const bool hasProperties_;  // true if the window also has colours and an outline
    MVFillButton color_, strokeColor_;
    MVSerial edited_ = 0;
    double time_ = 0;  // of the object
    MVString shown_;   // the object's text at this time, when it was shown or typed
    bool isFilling_ = false;
    // The undo step for what is typed without a pause. The text view has its own undo for all that was typed since
    // `begun_`, in that many steps.
    std::optional<MVEdit> typing_;
    MVString begun_;
    int steps_ = 0;
    std::chrono::steady_clock::time_point typed_;
    bool hasAddedKey_ = false;  // true if typing has added a key at this time
    struct TextFont {
        MVString text;
        LFontDescription font;
    };
    std::vector<TextFont> fonts_;  // which font the object had with which text, for undo
    std::chrono::steady_clock::time_point opened_;
    platform::Timer hint_{[this] { ShowHint(); }};
    platform::Point hintPlace_;  // the window's position when the hint was scheduled
    LConnection commands_, recording_;
};

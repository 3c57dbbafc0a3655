// The window in which the text of a text object is typed. It stands below the canvas for as long as one is edited, and
// the canvas shows each letter at once. Closing it ends the editing.
#pragma once

#include <chrono>
#include <optional>

#include "editor/edit.h"
#include "editor/session.h"
#include "editor_dialogs/fill/fill_button.h"
#include "gui/input/menu_lock.h"
#include "gui/windows/modeless_dialog.h"

class MVObjectText;

class LTextEditorPanel : public LModelessDialog {
public:
    explicit LTextEditorPanel(MVEditorSession& session);
    ~LTextEditorPanel() override { DestroyWindow(); }

    // Opens and closes it as the editing begins and ends. `below`: the middle of its upper edge, on the screen.
    // `isReplaced`: the whole project was replaced, mostly by undo.
    void Update(LWindow& owner, platform::Point below, bool isReplaced = false);
    void TakeKeyboard();  // while it is open

    void Build() override;
    void TearDown() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnKeyDown(LKey key) override;
    bool CanCancel() override;
    void EndDialog(int code) override;
    void ShowHelp() override;

private:
    MVObjectText* FindEdited() const;  // null: none is
    void HoldAnimations(MVSerial edited);
    void BuildStyleControls();
    void BuildText(const MVObjectText& edited);
    void BuildProperties(const MVObjectText& edited);
    void BuildLayout();
    void ShowStyle();                  // of the selection, in the row above the text
    void ChangeStyle(unsigned parts);  // to what that row says
    void ChangeStyleByButton(unsigned part);
    void Align(int align);  // MVTextAlign; the whole text
    void ChooseColor(MVFillButton& swatch);
    void WriteText();
    void WriteProperty(int control);
    void ShowHint();  // tells how to finish, after a while without typing

    MVEditorSession& session_;
    const bool hasProperties_;  // colours and the outline, beside the text's own formatting
    MVFillButton color_, strokeColor_;
    MVSerial edited_ = 0;
    bool isFilling_ = false;
    std::optional<MVEdit> typing_;            // one step of undo; within it the text view has its own
    std::optional<LModalMenuLock> menuLock_;  // keeps the main window's shortcuts off
    std::chrono::steady_clock::time_point opened_;
    platform::Timer hint_{[this] { ShowHint(); }};
    platform::Point hintPlace_;  // of the window when the hint was begun
};

// The window in which the text of a text object is typed. It stands below the canvas for as long as one is edited, and
// the canvas shows each letter at once. Closing it ends the editing.
#pragma once

#include "editor/session.h"
#include "gui/windows/modeless_dialog.h"

class MVObjectText;

class LTextEditorPanel : public LModelessDialog {
public:
    explicit LTextEditorPanel(MVEditorSession& session) : session_(session) {}
    ~LTextEditorPanel() override { DestroyWindow(); }

    // Opens and closes it as the editing begins and ends. `below`: the middle of its upper edge, on the screen.
    void Update(LWindow& owner, platform::Point below, bool isReplaced = false);  // the project was, by undo above all

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void EndDialog(int code) override;
    void ShowHelp() override;

private:
    MVObjectText* FindEdited() const;  // null: none is
    void ShowStyle();                  // of the selection, in the row above the text
    void ChangeStyle(unsigned parts);  // to what that row says
    void WriteText();

    MVEditorSession& session_;
    MVSerial edited_ = 0;
    bool isFilling_ = false;
};

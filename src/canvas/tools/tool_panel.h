// The small window beside the canvas that says what the chosen drawing tool draws with: how thick, how smooth, in which
// colour. It is there as long as the tool is.
#pragma once

#include "canvas/tools/brush_rows.h"
#include "editor/session.h"
#include "editor_dialogs/fill/fill_editor.h"
#include "gui/windows/modeless_dialog.h"

class MVToolPanel : public LModelessDialog {
public:
    explicit MVToolPanel(MVEditorSession& session) : session_(session) {}
    ~MVToolPanel() override { DestroyWindow(); }

    void Update(LWindow& owner, platform::Point topLeft);  // opens and closes it; a place on the screen

    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    void EndDialog(int code) override;  // the tool goes with it
    void ShowHelp() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override;
    bool OnKeyUp(LKey key) override;

private:
    std::unique_ptr<LGUILayoutTable> BuildFill();
    bool PassKeyToEditor();

    MVEditorSession& session_;
    MVTool tool_ = MVTool::Select;  // the one that it shows, if it is open
    MVBrushRows brush_{session_.toolSettings};
    std::unique_ptr<MVFillEditor> fill_;  // of the fill tool
};

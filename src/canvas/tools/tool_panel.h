// The panel beside the canvas with the settings of the current drawing tool: size, smoothing and colour. It is open
// while the tool is selected.
#pragma once

#include "canvas/tools/brush_rows.h"
#include "editor/session.h"
#include "editor_dialogs/fill/fill_editor.h"
#include "gui/windows/modeless_dialog.h"

class MVToolPanel : public LModelessDialog {
public:
    explicit MVToolPanel(MVEditorSession& session) : session_(session) {}
    ~MVToolPanel() override { DestroyWindow(); }

    // Opens or closes the panel; `topLeft` is in screen coordinates.
    void Update(LWindow& owner, platform::Point topLeft);

    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    void EndDialog(int code) override;  // closing the panel also ends the tool
    void ShowHelp() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override;
    bool OnKeyUp(LKey key) override;

private:
    std::unique_ptr<LGUILayoutTable> BuildFill();
    bool PassKeyToEditor();

    MVEditorSession& session_;
    MVTool tool_ = MVTool::Select;  // the tool whose settings are shown, if the panel is open
    MVBrushRows brush_{session_.toolSettings};
    std::unique_ptr<MVFillEditor> fill_;  // only for the fill tool
};

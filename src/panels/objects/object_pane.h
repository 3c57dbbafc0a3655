// The left pane of the main window: the selector for the active composition, and its objects below.
#pragma once

#include "editor/pane_refresh.h"
#include "gui/input/drag.h"
#include "gui/windows/embedded_window.h"
#include "panels/objects/object_list.h"

class MVObjectPane : public LEmbeddedWindow {
public:
    explicit MVObjectPane(MVEditorSession& session);

    void Build() override;
    void TearDown() override { drops_.DetachAll(); }
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

    void FinishClick() { objects_.FinishClick(); }
    void ForgetFiles() { objects_.ForgetFiles(); }  // call it after photos or videos have changed

private:
    void RefreshCompositionSelector();

    MVEditorSession& session_;
    MVObjectList objects_{session_};
    LDropTarget drops_;
    MVPaneRefresh refresh_;
};

// The object list: the objects of the active composition as a tree. Clicks select objects. Dragging gives them another
// parent, or another place among their siblings.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "editor/pane_refresh.h"
#include "gui/paint/scroll_paint_control.h"
#include "gui/tool_tip.h"
#include "panels/objects/object_commands.h"
#include "panels/objects/object_rows.h"

class MVObjectList : public LScrollPaintControl {
public:
    explicit MVObjectList(MVEditorSession& session);

    void Rebuild();  // call it after the composition has changed

    // Called while objects are dragged over the list, and when they are dropped there.
    void ShowDrop(const MVDraggedObjects& drag, platform::Point at);
    void HideDrop();
    void Drop(const MVDraggedObjects& drag, platform::Point at);

    void FinishClick();  // selects an object that is being clicked, although the mouse button is still held
    void ForgetFiles() { thumbnails_.clear(); }  // call it after photos or videos have changed

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override { pressedAt_.reset(); }

private:
    void ShowSelection();  // scrolls to an object that was selected in another pane
    std::optional<size_t> FindRow(platform::Point at) const;
    MVSerial FindObjectAt(platform::Point at) const;  // 0 if there is none
    MVObjectDrop FindDrop(platform::Point at) const;
    void UpdateHover(platform::Point at);
    void StartObjectDrag();

    void PaintHint(LPaintContext& context) const;
    void PaintRow(LPaintContext& context, size_t index);
    void PaintLines(LPaintContext& context, size_t index) const;
    void PaintDrop(LPaintContext& context) const;
    const platform::Image& GetThumbnail(const MVObject& object);

    MVEditorSession& session_;
    std::vector<MVObjectRow> rows_;
    std::map<MVSerial, int> selected_;                             // at the last refresh: places in the stack by object
    std::unordered_map<std::string, platform::Image> thumbnails_;  // by file, or by type for objects without a file
    std::optional<platform::Point> pressedAt_;                     // set until the button is released or a drag begins
    MVSerial pressed_ = 0;              // if selected before; its click waits for the release
    std::optional<MVObjectDrop> drop_;  // where the dragged objects would be dropped
    int64_t nextScroll_ = 0;            // while they are dragged at an edge; see GetSteadyMilliseconds
    LToolTip tip_;
    LConnection projectReplaced_;
    MVPaneRefresh refresh_;
};

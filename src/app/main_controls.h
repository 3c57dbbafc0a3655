// The panes of the main window: where they lie, and how they follow the project.
//
//   objects   | canvas
//   -------------------
//   timeline
#pragma once

#include "canvas/canvas_window.h"
#include "gui/input/move_bar.h"
#include "project/project_file.h"

class MVMainControls : public MVProjectUi {
public:
    MVMainControls(MVProject& project, MVManagerRender& render);
    ~MVMainControls() override;

    void BuildViews(LWindow& window);
    void DestroyViews();
    void Layout(platform::Rect area);

    void ShowActiveComposition();  // all panes
    void RefreshCanvas();
    MVCanvas& GetCanvas() { return canvas_; }
    const MVCanvas& GetCanvas() const { return canvas_; }
    void FreezeCanvas(bool freeze) { canvas_.SetLiveDrawing(!freeze); }

    void ShowComposition(MVSourceComposition* active) override;
    void ReadTimelineField(const LChunk&) override {}
    void ReadMediaBinField(const LChunk&) override {}
    void Refresh(MVSourceComposition* active) override;
    void WriteTimeline(LChunkFile&) const override {}
    void WriteMediaBin(LChunkFile&) const override {}

private:
    MVCanvas canvas_;
    LMoveBar timelineBar_{LMoveBar::BetweenTopAndBottom}, objectsBar_{LMoveBar::BetweenLeftAndRight};
};

// The panes of the main window: where they lie, and how they follow the project.
//
//   objects   | canvas
//   -------------------
//   timeline
#pragma once

#include "canvas/canvas_window.h"
#include "gui/input/move_bar.h"
#include "panels/objects/object_pane.h"
#include "project/project_file.h"
#include "timeline/timeline_pane.h"

class MVMainControls : public MVProjectUi {
public:
    explicit MVMainControls(MVEditorSession& session);
    ~MVMainControls() override;

    void BuildViews(LWindow& window);
    void DestroyViews();
    void Layout(platform::Rect area);

    MVCanvas& GetCanvas() { return canvas_; }
    MVControlComposition& GetTimeline() { return timeline_; }

    void ShowComposition(MVSourceComposition*) override {}
    void ReadTimelineField(const LChunk& field) override { timeline_.ReadStateField(field); }
    void ReadMediaBinField(const LChunk&) override {}
    void Refresh(MVSourceComposition*) override {}
    void WriteTimeline(LChunkFile& file) const override { timeline_.WriteState(file); }
    void WriteMediaBin(LChunkFile&) const override {}

private:
    MVTabObjects objects_;
    MVCanvas canvas_;
    MVControlComposition timeline_;
    LMoveBar timelineBar_{LMoveBar::BetweenTopAndBottom}, objectsBar_{LMoveBar::BetweenLeftAndRight};
};

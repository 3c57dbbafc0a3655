// The panes of the main window: their layout, and the part of their state that is saved with the project.
//
//   objects   | canvas          the media bin is in the same place as the objects
//   -------------------
//   timeline
#pragma once

#include "canvas/canvas_window.h"
#include "controls/painted/tab_bar.h"
#include "gui/input/move_bar.h"
#include "panels/media/media_bin.h"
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
    void FinishTyping();  // applies what is typed in the fields of the panes
    void FinishClick();   // selects what is being clicked in a list, although the mouse button is still held
    void EndDrag();       // on the canvas or in the timeline; keeps what it has changed
    void ForgetFiles();   // call it after photos or videos have changed

    const MVObjectPane& GetObjects() const { return objects_; }
    MVCanvas& GetCanvas() { return canvas_; }
    const MVCanvas& GetCanvas() const { return canvas_; }
    MVTimelinePane& GetTimeline() { return timeline_; }
    const MVTimelinePane& GetTimeline() const { return timeline_; }
    // Null if the user's feature variants have no media bin.
    MVMediaBin* GetMediaBin() { return hasBin_ ? &bin_ : nullptr; }
    void ShowMediaBin();
    MVCommand ForMediaBinToo(MVCommand command);
    std::vector<MVCommand> ListCommands();

    void ShowComposition(MVSourceComposition*) override { timeline_.ShowStoredComposition(); }
    void ReadTimelineField(const LChunk& field) override { timeline_.ReadStateField(field); }
    void WriteTimeline(LChunkFile& file) const override { timeline_.WriteState(file); }

private:
    void ShowLeftPane();

    const bool hasBin_;
    MVObjectPane objects_;
    MVMediaBin bin_;
    LTabBar tabs_;  // switches between the objects and the media bin
    MVCanvas canvas_;
    MVTimelinePane timeline_;
    LMoveBar timelineBar_{LMoveBar::BetweenTopAndBottom}, objectsBar_{LMoveBar::BetweenLeftAndRight};
};

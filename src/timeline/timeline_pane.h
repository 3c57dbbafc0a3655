// The pane below the canvas: the time of the active composition, its objects and their keys.
#pragma once

#include "gui/input/drag.h"
#include "gui/windows/embedded_window.h"
#include "timeline/curves/curve_editor.h"
#include "timeline/rows/layer_panel.h"
#include "timeline/ruler/time_ruler.h"
#include "timeline/ruler/zoom_bar.h"
#include "timeline/status_strip.h"
#include "timeline/storyboard/storyboard.h"
#include "timeline/storyboard/storyboard_strip.h"

class MVControlComposition : public LEmbeddedWindow {
public:
    static constexpr double kLeastHeight = 122;  // for three rows

    explicit MVControlComposition(MVEditorSession& session);

    std::vector<MVCommand> ListCommands();
    void StepTime(int frames);  // backwards below 0; by whole slides while the storyboard shows

    void Build() override;
    void TearDown() override;
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

    void ShowStoredComposition();  // a project has been read; the stored state of the pane follows
    void WriteState(LChunkFile& file) const;
    void ReadStateField(const LChunk& field);

private:
    void ShowChange(const MVChange& change);
    void BindComposition();  // the active one, all of it in view
    void ShowScale();        // in all parts of the pane
    void ShowToolTips();     // of the buttons that say what a click does
    void ShowCurves(bool show);
    void ShowStoryboard(bool show);  // in place of the ruler and the track
    void ShowSlidePage();
    void ScrollToCurrentSlide();
    void ShowStoryboardMenu();
    void ShowRulerMenu(int bookmark);
    void EditBookmark(int bookmark);  // -1: a new one, where the menu was opened
    void RemoveBookmark(int bookmark);
    void EditDuration();
    void EditPosition();
    void ShowAnimationHint();
    void MoveSelectedObject(bool up);

    MVEditorSession& session_;
    MVTimeScale scale_;
    MVSerial shown_ = 0;  // the composition that the scale belongs to
    MVTimelineControl ruler_{session_, scale_};
    MVPanelComposition rows_{session_, scale_};
    MVControlAnimationCurve curves_{session_, scale_};  // over the track of the rows, while it is open
    LTimelinePanel zoomBar_{scale_};
    MVSlideLayout slides_;
    MVStoryBoardTimelineControl slideTimes_{session_, slides_};
    MVStoryBoard storyboard_{session_, slides_};
    LDropTarget slideDrops_;
    bool hasShownStoryboard_ = false;
    MVStatusIndicator status_{session_};
    int menuBookmark_ = -1;
    int64_t menuTime_ = 0;
    bool keepsView_ = false;  // undo is reading: what shows of the time and the rows stays
    LConnection unfolding_, askingWhetherUnfolded_, askingForTime_, hinting_, projectReplaced_;
    MVPaneRefresh refresh_;
};

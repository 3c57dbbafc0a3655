// The timeline: the pane below the canvas that shows the objects of the active composition with their keys.
#pragma once

#include <map>

#include "gui/input/drag.h"
#include "gui/input/menu.h"
#include "gui/windows/embedded_window.h"
#include "timeline/curves/curve_editor.h"
#include "timeline/rows/layer_panel.h"
#include "timeline/ruler/time_ruler.h"
#include "timeline/ruler/zoom_bar.h"
#include "timeline/status_strip.h"
#include "timeline/storyboard/storyboard.h"
#include "timeline/storyboard/storyboard_strip.h"

class MVTimelinePane : public LEmbeddedWindow {
public:
    static constexpr double kLeastHeight = 122;  // room for three rows

    explicit MVTimelinePane(MVEditorSession& session);

    std::vector<MVCommand> ListCommands();
    MVCommand ForSlidesToo(MVCommand command);
    MVRowField& GetField() { return rows_.GetField(); }
    bool AreSlidesFocused() const;
    bool IsSlideMeant() const { return storyboard_.IsSlideMeant(); }  // by Delete, Cut and Copy
    void FinishClick();  // selects the row or slide that is being clicked, although the mouse button is still held
    void EndDrag();      // of objects, keys and values; keeps what it has changed
    void StepTime(int frames);  // negative: backwards; while the storyboard is shown, moves by whole slides

    void Build() override;
    void TearDown() override;
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

    void ForgetFiles() { storyboard_.ForgetFiles(); }  // call it after photos or videos have changed

    void ShowStoredComposition();  // call it after reading a project, before the stored state of the pane
    void WriteState(LChunkFile& file) const;
    void ReadStateField(const LChunk& field);

private:
    void ShowChange(const MVChange& change);
    void BindComposition();  // shows the active composition: the part seen last, or all of it
    void ShowScale();        // updates all parts of the pane
    void ShowToolTips();     // the tips of buttons that change their meaning
    void ShowCurves(bool show);
    void ShowStoryboard(bool show);  // replaces the ruler and the track
    void ShowSlidePage();
    void ScrollToCurrentSlide();
    // If another slide is shown now, and isn't only passed by playback. An edit may go to the start of the same slide,
    // and then goes on with the selected objects of all slides.
    void DeselectLeftSlide();
    void ShowStoryboardMenu();
    void ShowRulerMenu(int64_t time, int bookmark);  // `bookmark` is the index of the one under the pointer, or -1
    void AddFitItem(LMenu& menu);
    void EditBookmark(int bookmark, int64_t time);  // -1 creates a bookmark at `time`
    void DeleteBookmark(int bookmark);
    void EditDuration();
    void EditPosition();
    void ShowAnimationHint();
    void MoveSelectedObject(bool up);

    MVEditorSession& session_;
    MVTimeScale scale_;
    MVSerial shown_ = 0;                      // the composition to which the scale belongs
    std::map<MVSerial, MVTimeScale> scales_;  // of the compositions that were shown before
    int64_t shownTime_ = 0;
    int64_t pausedTime_ = 0;  // the last one at which nothing was played
    MVTimeRuler ruler_{session_, scale_};
    MVLayerPanel rows_{session_, scale_};
    MVCurveEditor curves_{session_, scale_};  // lies over the tracks of the rows while it is open
    LZoomBar zoomBar_{scale_};
    MVSlideLayout slides_;
    MVStoryBoardStrip slideTimes_{session_, slides_};
    MVStoryBoard storyboard_{session_, slides_};
    LDropTarget slideDrops_;
    bool hasShownStoryboard_ = false;
    MVStatusStrip status_{session_};
    bool keepsView_ = false;  // true during undo and redo, which keep the visible part and the unfolded rows
    LConnection unfolding_, askingWhetherUnfolded_, askingForTime_, hinting_, playing_, projectReplaced_;
    MVPaneRefresh refresh_;
};

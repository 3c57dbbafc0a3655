// The rows of the timeline: a line for each object and, if it is unfolded, lines for its properties, sound, effects and
// masks. One control paints all lines and handles the mouse; gestures do the dragging.
#pragma once

#include <chrono>
#include <optional>

#include "corelib/files/chunk_file.h"
#include "editor/commands/selection_commands.h"
#include "editor/pane_refresh.h"
#include "editor_dialogs/gesture_control.h"
#include "gui/input/drag.h"
#include "gui/paint/scroll_paint_control.h"
#include "gui/tool_tip.h"
#include "project/file_look.h"
#include "timeline/edge_scroll.h"
#include "timeline/rows/row_drops.h"
#include "timeline/rows/row_field.h"
#include "timeline/rows/row_layout.h"
#include "timeline/rows/waveforms.h"
#include "timeline/time_scale.h"

class MVLayerPanel : public MVGestureControl<LScrollPaintControl> {
public:
    // The pane owns the scale, and calls Invalidate after changing it.
    MVLayerPanel(MVEditorSession& session, MVTimeScale& scale);

    void Rebuild();  // call it after the composition or the unfolded rows have changed
    const std::vector<MVTimelineLine>& GetLines() const { return lines_; }

    void Unfold(const MVRowId& row, bool unfold = true);
    bool IsUnfolded(const MVRowId& row) const { return unfolded_.contains(row); }
    void UnfoldAll(bool unfold);
    void CoverTracks(bool covered);  // true while the curve editor lies over the tracks

    std::function<void()> onScaleChanged;  // called when a drag beyond the ends of the track has scrolled
    std::function<void()> onToggleCurves;  // called after a double click on a property

    void FinishClick();  // selects a row that is being clicked, although the mouse button is still held

    void AcceptDrops(LWindow& window, int id);  // call it after attaching the control with that id

    MVRowField& GetField() { return field_; }                         // for typing values and names
    platform::Rect GetFieldRect(size_t line, MVLineSpot spot) const;  // around the text of the spot, in the window
    void ScrollToLines(size_t first, size_t end);

    // The starts, ends and keys of all objects, in composition time
    std::vector<int64_t> CollectSnapTimes() const;

    void Forget();  // forgets the project, before another one is read
    void WriteState(LChunkFile& file) const;
    void ReadState(const LChunk& state);

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnScroll() override {
        field_.Commit();
        HoverButton({});  // the button isn't under the pointer any more
    }
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override;
    void OnGestureEnd() override;

private:
    struct Hit {
        size_t line = 0;
        MVLineSpot spot = MVLineSpot::None;
        platform::Point at;  // counted from the top left of the line
    };
    std::optional<Hit> HitTest(platform::Point at) const;  // empty below the last line
    bool IsOnText(const Hit& hit) const;                   // true on the name itself, false beside it
    void HoverButton(const std::optional<Hit>& hit);       // highlights the button there, if any
    double GetTop(size_t line) const { return tops_[line]; }
    void UpdateWaveforms();
    void LookAtFiles();
    void ShowFiles(const std::vector<MVFileLook::File>& files);
    void ShowPart(const MVRowId& part);  // unfolds an effect or a mask, and scrolls to it
    void KeepPartsUnfolded(std::vector<MVTimelineLine> parts);
    void ShowTime();
    void ShowSelection();  // scrolls to an object that was selected in another pane
    void PaintHint(LPaintContext& context) const;
    void PaintSound(LPaintContext& context, size_t line);

    void PressFold(const MVTimelineLine& line);
    const char* GetFoldToolTip(const MVRowId& row) const;
    void PressTrack(const Hit& hit, const MVPointer& pointer);
    void ShowDurationTip(MVSerial object);  // beside the pointer; 0 hides the tip
    void DragTo(platform::Point at);
    void ScrollWithBand();

    void ClickPressed();
    void DragPressed();
    void ShowDrop(const std::optional<MVRowDrop>& drop);

    void PressNumber(const MVTimelineLine& line, int index, platform::Point at);
    void ShowRowMenu(const Hit& hit);

    MVTimeScale& scale_;
    MVUnfoldedRows unfolded_;
    bool areTracksCovered_ = false;
    LQueuedNotifyDataHandler covering_;
    std::vector<MVTimelineLine> lines_;
    std::vector<double> tops_;          // the top of each line, and the bottom of the last one
    std::map<MVSerial, int> selected_;  // at the last refresh: places in the stack by object
    std::set<std::string> missing_;     // media files
    std::chrono::steady_clock::time_point lookedForFiles_;
    double cursorX_ = 0;       // where the current time was painted last
    int64_t valuesTime_ = -1;  // the time for which the values were painted
    MVRowWaveforms waveforms_{session_.GetFileCache(), [this] { Invalidate(); }};
    MVSerial trimmed_ = 0;      // the object whose bar is being trimmed
    bool catchesKeys_ = false;  // true while a selection rectangle is drawn, which scrolls the rows at their edges
    platform::Timer bandScroll_{[this] { ScrollWithBand(); }};
    std::pair<size_t, MVLineSpot> hoveredButton_;  // the line and the button, or None
    LToolTip tip_;
    struct Press {  // a press on a caption, which becomes a click or a drag
        MVTimelineLine line;
        MVLineSpot spot = MVLineSpot::None;
        MVPointer pointer;
    };
    std::optional<Press> pressed_;
    std::optional<MVRowDrop> drop_;  // where dragged rows would be dropped
    LDropTarget drops_;
    MVEdgeScroll edgeScroll_{scale_, [this] {
                                 DragTo(draggedTo_);
                                 if (onScaleChanged) onScaleChanged();
                             }};
    MVRowField field_{session_, *this};
    LConnection showingParts_, playing_;
    MVPaneRefresh refresh_;
    MVFileLook look_{[this](const auto& files) { ShowFiles(files); }};
};

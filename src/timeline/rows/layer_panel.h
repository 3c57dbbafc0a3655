// The rows of the timeline: a line for each object and, below unfolded ones, for what it has. One control paints them
// all and takes the mouse; what a drag does is up to its gesture.
#pragma once

#include <chrono>
#include <optional>

#include "corelib/files/chunk_file.h"
#include "editor/commands/selection_commands.h"
#include "editor/gesture.h"
#include "editor/pane_refresh.h"
#include "editor_dialogs/inline_value_edit.h"
#include "gui/input/drag.h"
#include "gui/paint/scroll_paint_control.h"
#include "gui/tool_tip.h"
#include "timeline/edge_scroll.h"
#include "timeline/keys/key_commands.h"
#include "timeline/rows/row_drops.h"
#include "timeline/rows/row_layout.h"
#include "timeline/rows/waveforms.h"
#include "timeline/time_scale.h"

class MVPanelComposition : public LScrollPaintControl {
public:
    // The scale belongs to the pane; Invalidate when it has changed.
    MVPanelComposition(MVEditorSession& session, MVTimeScale& scale);

    void Rebuild();  // after a change of the composition, or of what is unfolded
    const std::vector<MVTimelineLine>& GetLines() const { return lines_; }

    void Unfold(const MVRowId& row, bool unfold = true);
    bool IsUnfolded(const MVRowId& row) const { return unfolded_.contains(row); }
    void UnfoldAll(bool unfold);
    void ScrollToObject(MVSerial object);
    void CoverTracks(bool covered);  // by the curves, which lie on them

    std::function<void()> onScaleChanged;                        // by a drag beyond the ends of the track
    std::function<void()> onToggleCurves;                        // by a double click on a property
    std::function<std::vector<int64_t>()> collectBookmarkTimes;  // that bars snap to, too

    void AcceptDrops(LWindow& window, int id);  // after attaching it with that id

    // The field in which values and names are typed belongs to the window, which creates it after attaching the rows,
    // and hands on its two commands.
    void CreateValueField(int fieldId, int commitCommand, int cancelCommand);
    void CommitField();
    void CancelField() { valueEdit_.Cancel(); }

    // Starts, ends and keys of objects that aren't selected, in the time of the composition.
    std::vector<int64_t> CollectSnapTimes() const;

    void Forget();  // before another project is read
    void WriteState(LChunkFile& file) const;
    void ReadState(const LChunk& state);

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnScroll() override { CommitField(); }
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override;
    void OnCommand(int id, int) override { RunKeyMenuCommand(session_, menuLine_, menuTime_, id); }

private:
    struct Hit {
        size_t line = 0;
        MVLineSpot spot = MVLineSpot::None;
        platform::Point at;  // from the top left of the line
    };
    std::optional<Hit> HitTest(platform::Point at) const;  // none: below the last line
    double GetTop(size_t line) const { return tops_[line]; }
    platform::Rect GetLinesArea(size_t first, size_t end) const {
        return {0, tops_[first], 1, tops_[end] - tops_[first]};
    }
    void FindMissingFiles();
    void ShowPart(const MVRowId& part);  // an effect or a mask, with its values
    void ShowTime();
    void ShowSelection();  // that was made in another pane
    void PaintHint(LPaintContext& context) const;
    void PaintSound(LPaintContext& context, size_t line);

    void PressFold(const MVTimelineLine& line);
    const char* GetFoldToolTip(const MVRowId& row) const;
    void PressTrack(const Hit& hit, const MVPointer& pointer);
    void ShowDuration(MVSerial object);                                      // in a tip beside the pointer; 0: hides it
    void StartGesture(std::unique_ptr<MVGesture> gesture, double left = 0);  // the gesture counts x from there
    void MoveGesture();
    void ScrollWithBand();

    void ClickPressed();
    void DragPressed();
    void ShowDrop(const std::optional<MVRowDrop>& drop);

    void PressNumber(const MVTimelineLine& line, int index, platform::Point at);
    void TypeNumberAt(const MVTimelineLine& line, int index);
    void TypeNextNumber(bool backwards);  // after Tab
    void TypeName(size_t line);
    platform::Rect GetFieldRect(size_t line, MVLineSpot spot) const;
    void ShowRowMenu(const Hit& hit);

    MVEditorSession& session_;
    MVTimeScale& scale_;
    MVUnfoldedRows unfolded_;
    bool areTracksCovered_ = false;
    std::vector<MVTimelineLine> lines_;
    std::vector<double> tops_;        // of each line, and the end of the last one
    std::vector<MVSerial> selected_;  // objects, at the last look
    std::set<MVSerial> missing_;      // objects whose file isn't there
    std::chrono::steady_clock::time_point lookedForFiles_;
    double cursorX_ = 0;       // as it was painted last
    int64_t valuesTime_ = -1;  // that the values were painted for
    MVRowWaveforms waveforms_{session_.GetFileCache(), [this] { Invalidate(); }};
    MVGestureHolder gesture_;
    double gestureLeft_ = 0;
    platform::Point draggedTo_;
    MVSerial draggedBar_ = 0;   // its object
    bool catchesKeys_ = false;  // in a rectangle, which scrolls the rows when it leaves them
    platform::Timer bandScroll_{[this] { ScrollWithBand(); }};
    LToolTip tip_;
    struct Press {  // on a caption: a click or the start of a drag
        MVTimelineLine line;
        MVLineSpot spot = MVLineSpot::None;
        MVPointer pointer;
    };
    std::optional<Press> pressed_;
    std::optional<MVRowDrop> drop_;  // where the drag above the rows would land
    LDropTarget drops_;
    MVEdgeScroll edgeScroll_{scale_, [this] {
                                 MoveGesture();
                                 if (onScaleChanged) onScaleChanged();
                             }};
    MVInlineValueEdit valueEdit_;
    MVTimelineLine typedLine_;  // whose number or name is being typed
    int typedNumber_ = 0;       // kTypedName: the name
    MVTimelineLine menuLine_;   // where the menu of keys was opened
    int64_t menuTime_ = 0;
    LConnection showingParts_, playing_;
    MVPaneRefresh refresh_;
};

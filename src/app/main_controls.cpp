/*
 * Arranges the panes of the main window around two movable bars, and lets the object list and the
 * media bin take turns in the left pane. The bars' ratios are read from the settings on
 * construction and written back on destruction, so views can be built and destroyed in between
 * without losing them. BuildViews has to come before Layout, which places controls that are
 * attached there.
 */
#include "app/main_controls.h"

#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "editor/command_ids.h"

namespace {

enum ControlId { kTimelineBar = 1555, kObjectsBar, kTabs = 2111 };
// The values are tab indexes, so they must follow the order in which BuildViews adds the tabs.
enum Tab { kObjectsTab, kBinTab };

constexpr double kTabsHeight = 30;
constexpr double kLeastObjects = 200, kLeastCanvas = 320;  // room for their buttons

// Settings with the positions of the bars, in percent.
constexpr char kTimelineBarShare[] = "MoveBarCompositionRatio", kObjectsBarShare[] = "MoveBarTabsRatio";

double LoadShare(const char* key, int initial) { return ReadSettingInt("Settings", key, initial) / 100.0; }
// Rounds to whole percent, because LoadShare reads an integer: a ratio of 0.333 is stored as 33
// and comes back as 0.33.
void SaveShare(const char* key, const LMoveBar& bar) {
    WriteSetting("Settings", key, FormatString("%.0f", bar.GetRatio() * 100));
}

}  // namespace

MVMainControls::MVMainControls(MVEditorSession& session)
    : hasBin_(IsVariantOn("Mediabin")), objects_(session), bin_(session), canvas_(session), timeline_(session) {
    timelineBar_.SetLimits(0.5, 0.85);
    timelineBar_.SetLeastRoom(0, MVTimelinePane::kLeastHeight);
    timelineBar_.SetRatio(LoadShare(kTimelineBarShare, 70));
    objectsBar_.SetLimits(0.15, 0.65);
    objectsBar_.SetLeastRoom(kLeastObjects, kLeastCanvas);
    objectsBar_.SetRatio(LoadShare(kObjectsBarShare, 25));
}

MVMainControls::~MVMainControls() {
    SaveShare(kTimelineBarShare, timelineBar_);
    SaveShare(kObjectsBarShare, objectsBar_);
}

void MVMainControls::BuildViews(LWindow& window) {
    objects_.CreateAndFit(window);
    if (hasBin_) {
        bin_.CreateAndFit(window);
        tabs_.Attach(window, kTabs);
        for (const char* name : {"Композиции", "Медиа"}) tabs_.AddTab({.name = name});
        tabs_.selectedCommand = kCmdLeftPaneTab;
        tabs_.SelectTab(kObjectsTab);
        ShowLeftPane();
    }
    canvas_.CreateAndFit(window);
    timeline_.CreateAndFit(window);
    timelineBar_.Attach(window, kTimelineBar);
    objectsBar_.Attach(window, kObjectsBar);
}

// Takes the views down in exactly the reverse order of BuildViews.
void MVMainControls::DestroyViews() {
    objectsBar_.DetachView();
    timelineBar_.DetachView();
    timeline_.DestroyWindow();
    canvas_.DestroyWindow();
    tabs_.DetachView();
    bin_.DestroyWindow();
    objects_.DestroyWindow();
}

void MVMainControls::FinishTyping() {
    timeline_.GetField().Commit();
    canvas_.FinishTyping();
}

void MVMainControls::FinishClick() {
    timeline_.FinishClick();
    objects_.FinishClick();
}

void MVMainControls::EndDrag() {
    canvas_.EndDrag();
    timeline_.EndDrag();
}

void MVMainControls::ForgetFiles() {
    timeline_.ForgetFiles();
    objects_.ForgetFiles();
}

// Shows one of the two windows and hides the other, as both fill the same rectangle. It follows
// the selected tab, so select that first.
void MVMainControls::ShowLeftPane() {
    const bool showsBin = tabs_.GetSelectedIndex() == kBinTab;
    objects_.ShowWindow(!showsBin);
    bin_.ShowWindow(showsBin);
}

void MVMainControls::ShowMediaBin() {
    tabs_.SelectTab(kBinTab);
    ShowLeftPane();
}

// While the media bin has the keyboard, these commands apply to its files.
MVCommand MVMainControls::ForMediaBinToo(MVCommand command) {
    // Both closures keep `this`, so the returned command must not run after these controls are
    // gone.
    const int id = command.id;
    if (!hasBin_ || (id != kCmdSelectAll && id != kCmdDelete && id != kCmdCut && id != kCmdCopy)) return command;
    command.isEnabled = [this, id, isEnabled = std::move(command.isEnabled)](const MVEditorSession& session) {
        if (!bin_.HasKeyboard()) return isEnabled(session);
        // Cut and Copy give false here. The run function below treats whatever isn't Select All as
        // Delete, so it depends on this refusal.
        return id == kCmdSelectAll ? bin_.HasFiles() : id == kCmdDelete && bin_.HasSelection();
    };
    command.run = [this, id, run = std::move(command.run)](MVEditorSession& session) {
        if (!bin_.HasKeyboard()) return run(session, 0);
        id == kCmdSelectAll ? bin_.SelectAll() : void(bin_.DeleteSelected());
    };
    return command;
}

std::vector<MVCommand> MVMainControls::ListCommands() {
    if (!hasBin_) return {};
    return {{.id = kCmdLeftPaneTab, .run = [this](MVEditorSession&) { ShowLeftPane(); }}};
}

void MVMainControls::Layout(platform::Rect area) {
    // This bar goes first, because its position is the height that the upper panes and the other
    // bar get. Positions count from the edge of the area: with area.y = 40 and a position of 500,
    // the upper panes reach down to 540.
    timelineBar_.Place(area);
    const double upper = timelineBar_.GetPosition();
    objectsBar_.Place({area.x, area.y, area.w, upper});
    platform::Rect leftPane{area.x, area.y, objectsBar_.GetPosition(), upper};
    if (hasBin_) {
        tabs_.GetWindow()->SetControlRect(kTabs, {leftPane.x, leftPane.y, leftPane.w, kTabsHeight});
        // The tabs take their strip from the top: a left pane 500 high leaves 470 for the list
        // below. Without a bin, the objects keep the full height.
        leftPane = {leftPane.x, leftPane.y + kTabsHeight, leftPane.w, leftPane.h - kTabsHeight};
        bin_.MoveWindow(leftPane);
    }
    objects_.MoveWindow(leftPane);
    const double left = objectsBar_.GetPosition() + LMoveBar::kThickness;
    canvas_.MoveWindow({area.x + left, area.y, area.w - left, upper});
    const double lower = upper + LMoveBar::kThickness;
    timeline_.MoveWindow({area.x, area.y + lower, area.w, area.h - lower});
}

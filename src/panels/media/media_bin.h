// The media bin: files that were collected for the project, shown as images or as a list. Users drag them onto the
// canvas. Files that the project uses are marked.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "controls/painted/icon_list.h"
#include "editor/pane_refresh.h"
#include "gui/input/drag.h"
#include "gui/input/mouse_handler.h"
#include "gui/windows/embedded_window.h"
#include "panels/media/bin_files.h"
#include "panels/media/thumbnail_loader.h"

class MVMediaBin : public LEmbeddedWindow {
public:
    explicit MVMediaBin(MVEditorSession& session);

    void AddFiles(const std::vector<std::string>& paths);  // one undo step, unless the bin has them all already
    bool DeleteSelected();                                 // false if nothing is selected
    void ReadAgain(const std::string& path);               // call it after the file has changed

    bool HasKeyboard() const;  // true if commands of the main window mean the files
    bool HasFiles() const { return !GetPaths().empty(); }
    bool HasSelection() const { return !GetSelection().empty(); }
    void SelectAll();

    void Build() override;
    void TearDown() override;
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

private:
    const std::vector<std::string>& GetPaths() const { return session_.GetProject().mediaBin.GetPaths(); }
    void ShowProject();  // marks the files that the project uses
    void ShowFiles();
    void ShowPreview(const std::string& path);
    std::string GetDuration(const std::string& path);
    std::string Describe(const std::string& path);
    platform::Image GetThumbnail(const std::string& path);  // marked if the project uses the file
    void OnFilesDropped(const std::vector<std::string>& paths);
    std::vector<int> GetSelection() const;
    void Leave();  // the user goes on with the composition
    void OnSelectionChange();
    const LWindow* FindFocusedWindow() const;
    bool HasFocus() const { return FindFocusedWindow() == this; }
    std::vector<std::string> GetSelectedPaths() const;
    void ToggleViewMode();
    void ShowMenu();
    void StartDragging();

    MVEditorSession& session_;
    std::vector<std::string> shown_;  // the files on show
    std::vector<std::string> used_;   // files that the project uses, sorted
    bool showsList_ = false;
    LPaintListControl pictures_{LPaintListControl::Ranges};
    MVThumbnailLoader thumbnails_;
    LDropTarget drops_;
    std::map<MVSerial, int> selected_;  // the objects selected last, for HasNewSelection
    bool isInUse_ = false;
    class Clicks : public LMouseHandler {  // in the whole window: tell which pane is in use
    public:
        explicit Clicks(MVMediaBin& bin) : bin_(bin) {}

    private:
        bool OnLButtonUp(platform::Point at) override;
        MVMediaBin& bin_;
    } clicks_{*this};
    LConnection projectReplaced_;
    MVPaneRefresh refresh_;
};

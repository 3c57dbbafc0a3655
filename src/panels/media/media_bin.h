// The media bin: files that were gathered for the project, as images or as a list, from where they are dragged onto
// the canvas. Those that the project already shows are marked.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "controls/painted/icon_list.h"
#include "editor/pane_refresh.h"
#include "gui/input/drag.h"
#include "gui/windows/embedded_window.h"
#include "panels/media/bin_files.h"
#include "panels/media/thumbnail_loader.h"

class MVMediaFileBin : public LEmbeddedWindow {
public:
    explicit MVMediaFileBin(MVEditorSession& session);

    void AddFiles(const std::vector<std::string>& paths);  // one step of undo, unless all are there
    const std::vector<std::string>& GetPaths() const { return files_.GetPaths(); }
    bool DeleteSelected();                    // false: nothing is selected
    void ReadAgain(const std::string& path);  // the file has changed

    void WriteState(LChunkFile& file) const { files_.WriteState(file); }
    void ReadStateField(const LChunk& field);

    void Build() override;
    void TearDown() override { drops_.DetachAll(); }
    void Layout(platform::Rect area) override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

private:
    void ShowProject();  // marks the files that it uses now
    void FollowMovedFiles();
    void ShowFiles();
    void ShowThumbnail(const std::string& path);
    const std::string& GetDuration(const std::string& path);
    std::string Describe(const std::string& path);
    platform::Image GetThumbnail(const std::string& path);  // with a mark when the project shows the file
    void AddDroppedFiles(const std::vector<std::string>& paths);
    std::vector<int> GetSelection() const;
    void ToggleViewMode();
    void ShowMenu();
    void StartDragging();

    MVEditorSession& session_;
    MVMediaBinFiles files_;
    std::vector<std::string> shown_;                          // by the images
    std::vector<std::string> used_;                           // in the project, sorted
    std::unordered_map<std::string, std::string> durations_;  // of videos: asking them takes a while
    bool wasRead_ = false;                                    // since the last look at the project
    bool isStored_ = true;                                    // else the project's file has only what it uses
    bool showsList_ = false;
    LPaintListControl pictures_{LPaintListControl::Ranges};
    MVThumbnailLoader thumbnails_;
    LDropTarget drops_;
    LConnection projectReplaced_;
    MVPaneRefresh refresh_;
};

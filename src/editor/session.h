// The open project while somebody works on it: everything that its panes share. It has no windows.
//
//   MVEditorSession session;
//   LConnection listening = session.changed.Connect([&](const MVChange& change) { ... });
//   {
//       MVEdit edit(session, "Переименовать объект");     (editor/edit.h)
//       edit.Change(object).SetName("Луна");
//   }                                                     one step of undo, and every pane has heard of it
//   session.Undo();
#pragma once

#include <string>

#include "corelib/base/notifier.h"
#include "editor/command_table.h"
#include "editor/playback.h"
#include "editor/requests.h"
#include "editor/tool.h"
#include "editor/tool_settings.h"
#include "model/clipboard.h"
#include "project/file_cache.h"
#include "project/media_files.h"
#include "project/undo.h"
#include "render/manager_render.h"

// What is new for the panes. Each kind includes those above it.
struct MVChange {
    enum Kind {
        View,       // how the canvas shows the project: zoom, quality, tool, marks
        Time,       // the current time
        Selection,  // what is selected, and which part of it is being edited
        Object,     // what an object looks like, or when
        Structure,  // which objects and compositions there are, their order and parents
        Replaced,   // the whole project, also by undo: serial numbers are all that is left of the one before
    };
    Kind kind = View;
    MVSerial object = 0;  // the one that changed; 0: several, or none in particular
    bool isStep = false;  // of a drag: more will follow at once
};

class MVEditorSession {
public:
    MVEditorSession();
    ~MVEditorSession();
    MVEditorSession(const MVEditorSession&) = delete;
    MVEditorSession& operator=(const MVEditorSession&) = delete;

    // Change it in an MVEdit only. Its view, time and selection are no edits: change them and call Notify.
    MVProject& GetProject() { return project_; }
    const MVProject& GetProject() const { return project_; }
    MVSourceComposition* GetComposition() const { return project_.GetActiveComposition(); }  // null: no project is open
    std::vector<MVObject*> GetSelectedObjects() const;
    MVObject* GetTargetObject() const;  // the first selected one, else the one of which a part is edited; may be null

    // Panes that rebuild much listen through an MVPaneRefresh (editor/pane_refresh.h).
    LNotifier<const MVChange&> changed;
    void Notify(const MVChange& change);  // forgets the frames that it makes old, and stops playing where it must

    void SetCurrentTime(int64_t milliseconds);
    MVTool GetTool() const { return tool_; }
    void SetTool(MVTool tool);

    MVManagerRender& GetRender() { return render_; }
    MVManagerFileCache& GetFileCache() { return fileCache_; }
    MVManagerMediaFile& GetMediaFiles() { return *mediaFiles_; }
    MVClipboard& GetClipboard() { return clipboard_; }
    const MVClipboard& GetClipboard() const { return clipboard_; }
    MVPlayback& GetPlayback() { return playback_; }
    const MVPlayback& GetPlayback() const { return playback_; }

    MVToolSettings toolSettings;
    bool showsStoryboard = false;  // in the timeline: the user arranges slides

    MVCommandTable commands;  // what menus, toolbars and keys can ask for
    MVRequests requests;      // what only somebody with a window can do

    // Undo

    const MVManagerUndo& GetUndoSteps() const { return undo_; }
    void Undo();
    void Redo();
    bool IsRestoring() const { return isRestoring_; }  // undo or redo is replacing the project
    void EndMerging() { merging_ = {}; }               // the next edit is a step of its own, whatever its key
    void KeepForRecovery();  // before the program ends all at once: waits until the disk has the last edit
    LNotifier<> willRecord;  // a step is about to be written to the folder of the snapshots

    // The document as a file

    const std::string& GetPath() const { return path_; }  // "": never saved
    bool IsModified() const { return isModified_; }
    void SetModified(bool modified);
    LNotifier<> fileChanged;  // its path, or whether it is modified

    void CreateProject();  // with one empty composition
    void CloseProject();
    // The open project stays unless the result is Done. `isOldLayout`: saving makes it unreadable for older versions.
    LResult OpenProject(LTaskContext& task, const std::string& path, bool* isOldLayout = nullptr);
    LResult OpenSample(LTaskContext& task, const std::string& path);          // as a new project of the user's own
    LResult RecoverProject(LTaskContext& task, const std::string& snapshot);  // it counts as modified and never saved
    [[nodiscard]] bool SaveProject(const std::string& path);

    LResult BackUpProject(LTaskContext& task, const std::string& folder, const std::string& title) const;

    void SetPanes(MVProjectUi* panes) { panes_ = panes; }  // whose state is saved with the project; null: nobody's

private:
    friend class MVEdit;
    void Tell(const MVChange& change);
    struct ClipboardEdits;

    // Number of the step that holds the state before the edit. One that follows an edit with the same key joins it.
    int RecordStep(const std::string& name, const std::string& mergeKey);
    void Restore(bool (MVManagerUndo::*step)(MVProject&, MVClipboard&, MVProjectUi*));
    void KeepState();  // as an edit leaves it, in case of a crash
    void Forget();     // what belongs to the project that was open

    struct Merging {
        std::string key;
        int step = 0;
        int64_t time = 0;  // milliseconds; of its last edit
    };

    MVProject project_;
    MVManagerFileCache fileCache_;
    std::unique_ptr<MVManagerMediaFile> mediaFiles_ = std::make_unique<MVManagerMediaFile>(fileCache_);
    MVManagerRender render_;
    MVManagerUndo undo_;
    std::unique_ptr<ClipboardEdits> clipboardEdits_;
    MVClipboard clipboard_;
    MVPlayback playback_{fileCache_};
    LConnection playing_;
    MVProjectUi* panes_ = nullptr;

    std::string path_;
    bool isModified_ = false;
    bool wasModified_ = false;  // before the last step
    bool isRestoring_ = false;  // an edit that ends now was undone
    MVTool tool_ = MVTool::Select;
    int step_ = 0;  // grows with each recorded or restored state
    Merging merging_;
};

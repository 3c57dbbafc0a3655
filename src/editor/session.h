// The editing session: the open project and everything that its panes share. It has no windows.
//
//   MVEditorSession session;
//   LConnection listening = session.changed.Connect([&](const MVChange& change) { ... });
//   {
//       MVEdit edit(session, "Переименовать объект");     (editor/edit.h)
//       edit.Change(object).SetName("Луна");
//   }                                                     adds one undo step and notifies all panes
//   session.Undo();
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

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

struct MVCutPages;
struct MVDeletedPhoto;
class MVLoweredMusic;
class MVSlideHistory;
struct MVUncutShow;

// Tells the panes what has changed. Each kind includes the kinds above it.
struct MVChange {
    enum Kind {
        View,       // how the canvas shows the project: zoom, quality, tool, guides
        Time,       // the current time
        Selection,  // the selection, and which part of an object is being edited
        Object,     // the appearance or the times of objects
        Structure,  // the list of objects and compositions, their order and parents
        Replaced,   // the whole project, also by undo; only serial numbers are still valid
    };
    Kind kind = View;
    MVSerial object = 0;  // the changed object; 0 for several objects, and for changes of no single one
    bool isStep = false;  // true for steps of a drag, which follow each other quickly
};

// Slides of the storyboard that mean something as long as one of them is shown
struct MVShownSlides {
    MVSerial composition = 0;
    double start = 0, end = 0;
    bool AreShown(const MVSourceComposition& shown) const {
        const auto time = static_cast<double>(shown.currentTime);
        return composition == shown.Serial() && time >= start && time < end;
    }
};

struct MVNextSlide : MVShownSlides {
    bool isBehind = false;                          // else that was the last one, or is still there without its photo
    std::shared_ptr<const MVDeletedPhoto> deleted;  // may be null
};

class MVEditorSession {
public:
    MVEditorSession();
    ~MVEditorSession();
    MVEditorSession(const MVEditorSession&) = delete;
    MVEditorSession& operator=(const MVEditorSession&) = delete;

    // Change the project only through an MVEdit. The view, the current time and the selection are exceptions: change
    // them directly and call Notify, or use MVEdit::ChangeSelection if that shall be a step of undo.
    MVProject& GetProject() { return project_; }
    const MVProject& GetProject() const { return project_; }
    // Null if no project is open.
    MVSourceComposition* GetComposition() const { return project_.GetActiveComposition(); }
    MVObject* FindObject(MVSerial serial) const;  // in the open composition; may be null
    std::vector<MVObject*> GetSelectedObjects() const;
    // The first selected object, or the object whose mask, effect or path is being edited; may be null.
    MVObject* GetTargetObject() const;

    // Panes that need time to rebuild their content connect through an MVPaneRefresh (editor/pane_refresh.h).
    LNotifier<const MVChange&> changed;
    void Notify(const MVChange& change);  // also drops outdated frames from the cache, and stops playback if necessary

    void SetCurrentTime(int64_t milliseconds);
    // The object under the pointer, which all panes highlight; 0 if there is none.
    MVSerial GetHoveredObject() const { return hoveredObject_; }
    void SetHoveredObject(MVSerial object);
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
    bool showsStoryboard = false;  // true while the timeline shows the storyboard

    MVCommandTable commands;  // the commands of menus, toolbars and keys
    MVRequests requests;      // for services that need a window

    // Undo

    const MVManagerUndo& GetUndoSteps() const { return undo_; }
    void Undo();
    void Redo();
    // For changes outside the undo steps, such as what is new about the project's media files: undo and redo restore
    // older states, and then call `change` again.
    void KeepThroughUndo(std::function<void(MVProject& project)> change) { kept_.push_back(std::move(change)); }
    // Call KeepCut after an edit that has cut objects, and ForgetCut when something else is copied. GetCut becomes null
    // when anything but the selection changes. Until then, ReturnCut can paste the objects: it restores the state
    // before the cut, and lets `change` adapt it. If that is undone, it can be called again.
    void KeepCut(std::shared_ptr<const MVCutPages> pages);
    void ForgetCut() {
        cut_ = returnedCut_ = editedCut_ = takenCut_ = nullptr;
        copiedMusic_ = nullptr;
    }
    const std::shared_ptr<const MVCutPages>& GetCut() const { return cut_; }
    // The same as long as only slides, and what is on them, have changed. Then it tells what to return.
    const std::shared_ptr<const MVCutPages>& GetEditedCut() const { return editedCut_; }
    // Call it after slides have returned to an earlier order, which forgets it.
    void KeepEditedCut(std::shared_ptr<const MVCutPages> pages) { editedCut_ = std::move(pages); }
    void ReturnCut(const std::function<void(MVProject& project)>& change);
    // How the music was lowered where objects were copied or cut, until something else is; may be null.
    void KeepCopiedMusic(std::shared_ptr<const MVLoweredMusic> music) { copiedMusic_ = std::move(music); }
    const std::shared_ptr<const MVLoweredMusic>& GetCopiedMusic() const { return copiedMusic_; }
    // The slide behind the one that was just deleted: photos that are added come in front of it. Call KeepNextSlide
    // when everything else has changed.
    void KeepNextSlide(const MVNextSlide& next) { nextSlide_ = next; }
    const MVNextSlide& GetNextSlide() const { return nextSlide_; }
    // The same for slides that are pasted next: they come behind this one. But those that were just pasted into another
    // composition are followed there.
    void KeepSlideBeforePasted(const MVShownSlides& slide) {
        if (pasted_.composition == 0 || pasted_.composition == slide.composition) pasted_ = slide;
    }
    const MVShownSlides& GetSlideBeforePasted() const { return pasted_; }
    // Gives the open composition the objects that it had earlier. Call it in an edit: pointers to objects don't last.
    void ReturnObjects(const MVSourceComposition& before);
    // Earlier shows of the open composition. A copy can be changed and kept; it is empty if nothing can return.
    std::shared_ptr<MVSlideHistory> CopySlideHistory() const;
    void KeepSlideHistory(std::shared_ptr<MVSlideHistory> history);
    // The open composition before its duration was typed. Null when anything but the selection has changed since.
    void KeepUncutShow(std::shared_ptr<const MVUncutShow> show) { uncutShow_ = std::move(show); }
    const std::shared_ptr<const MVUncutShow>& GetUncutShow() const { return uncutShow_; }
    // The slide that "+" has just made, until another one is shown, whatever changes on it
    void KeepNewSlide(const MVShownSlides& slide) { newSlide_ = slide; }
    const MVShownSlides& GetNewSlide() const { return newSlide_; }
    bool IsRestoring() const { return isRestoring_; }  // true while undo or redo replaces the project
    void EndMerging() { merging_ = {}; }  // the next edit becomes a new undo step, even with the same merge key
    void KeepForRecovery();  // call it before the program exits abruptly; waits until the last edit is on disk
    LNotifier<> willRecord;  // called before an undo step is written to the snapshot folder

    // The document as a file

    const std::string& GetPath() const { return path_; }  // "" if the project was never saved
    bool IsModified() const { return isModified_; }
    void SetModified(bool modified);
    LNotifier<> fileChanged;  // called when the path or IsModified changes

    void CreateProject();  // creates a project with one empty composition
    void CloseProject();
    // The open project is replaced only if the result is Done. `isOldLayout` becomes true for files of older versions,
    // which can't read the project after it is saved. `isDamaged` becomes true if only parts could be read: these are a
    // new project then, with unsaved changes.
    LResult OpenProject(LTaskContext& task, const std::string& path, bool* isOldLayout = nullptr,
                        bool* isDamaged = nullptr);
    // The project becomes a new one without a path.
    LResult OpenCopy(LTaskContext& task, const std::string& path, bool* isDamaged = nullptr);
    LResult OpenSample(LTaskContext& task, const std::string& path);
    // The project becomes a new one, with unsaved changes.
    LResult RecoverProject(LTaskContext& task, const std::string& snapshot);
    [[nodiscard]] bool SaveProject(const std::string& path);
    LResult SaveProject(LTaskContext& task, const std::string& path);  // the task can stop waiting for a slow disk

    LResult BackUpProject(LTaskContext& task, const std::string& folder, const std::string& title) const;

    // The panes whose state is saved with the project; may be null.
    void SetPanes(MVProjectUi* panes) { panes_ = panes; }

private:
    friend class MVEdit;
    void Tell(const MVChange& change);
    struct ClipboardEdits;

    // Returns the number of the undo step with the state before the edit. An edit with the same merge key as the one
    // before joins its step.
    int RecordUndoStep(const std::string& name, const std::string& mergeKey);
    void Restore(bool (MVManagerUndo::*step)(MVProject&, MVClipboard&, MVProjectUi*),
                 const std::function<void(MVProject&)>& change = {});
    void KeepState();  // stores the state after an edit, for recovery after a crash
    void KeepEarlierShows();
    void SetPath(const std::string& path);
    void Forget();  // drops everything that belongs to the previous project

    struct Merging {
        std::string key;
        int step = 0;
        int64_t time = 0;  // the time of the last edit, in milliseconds
        std::vector<MVSerial> selected;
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
    bool wasModified_ = false;  // the value of isModified_ before the last step
    bool isRestoring_ = false;  // true while undo replaces the project, so that running edits don't record it
    MVSerial hoveredObject_ = 0;
    MVTool tool_ = MVTool::Select;
    std::map<MVTool, MVToolSettings::Brush> brushes_;
    std::vector<std::function<void(MVProject&)>> kept_;  // see KeepThroughUndo
    int step_ = 0;                                       // increases with each recorded or restored state
    Merging merging_;
    std::shared_ptr<const MVCutPages> cut_, returnedCut_, editedCut_;
    std::shared_ptr<const MVCutPages> takenCut_;  // whatever has changed since then: what the clipboard holds
    std::shared_ptr<const MVLoweredMusic> copiedMusic_;
    std::map<MVSerial, std::shared_ptr<MVSlideHistory>> slideHistories_;  // of each composition
    std::shared_ptr<const MVUncutShow> uncutShow_;
    MVShownSlides pasted_;  // just before, or left before deleted ones: the next that are pasted come behind them
    MVNextSlide nextSlide_;
    std::pair<MVNextSlide, size_t> usedNextSlide_;  // by the last edit, and how many steps could be undone before that
    MVShownSlides newSlide_;
};

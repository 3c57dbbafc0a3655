// The editor's main window: the open project, the panes that show it, and the commands that change it.
//
// An edit goes like this, whoever makes it: RecordUndoStep with its name, the change itself, then one of the refreshes
// that tell the panes what has changed. Panes ask for these by the messages of editor/messages.h.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "app/info_bar.h"
#include "app/main_controls.h"
#include "app/preview_player.h"
#include "app/program/program_window.h"
#include "app/recent_files.h"
#include "controls/toolbar/status_bar.h"
#include "gui/timer_owner.h"
#include "model/clipboard.h"
#include "project/file_cache.h"
#include "project/undo.h"

class MainDialog : public LMainWindow, private MVEditEvents, private LTimerOwner {
public:
    MainDialog();
    ~MainDialog() override;

    // What the program was started with, without its own name; also from later starts. Nothing: it was only started.
    void OpenDocuments(const std::vector<std::string>& arguments) override;

    const MVProject& GetProject() const { return project_; }

    // Recovery of what a crash left behind (app/recovery.cpp).
    void RecoverAutosavedProject();
    void PostponeRecovery();  // to the next start: the folder of the snapshots is about to be emptied
    static void StashLastAutosave();
    static void RestoreStashedAutosave();

    void Build() override;
    void TearDown() override;
    void Layout(platform::Rect area) override;
    bool CanCancel() override;
    void OnActivate() override;

    // Commands (app/command_dispatch.cpp)
    void OnCommand(int id, int notifyCode) override;
    void UpdateControls() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override;
    bool OnKeyUp(LKey key) override;

    bool OnMessage(const LWindowMessage& message) override;  // of the panes (app/pane_messages.cpp)

private:
    // What there must be for a command to make sense.
    enum class Need {
        Nothing,
        FileCommands,
        Composition,
        Objects,
        Selection,
        Unlocked,  // an object that isn't locked ...
        Picture,   // ... and can be seen
        Sound,     // ... or heard
        Masks,
        VideoEffects,
        SoundEffects,
        Effects,
        UnselectedItem,
        CopiedItem,
        UndoStep,
        RedoStep,
        Changes,  // since the last save
        Never,
    };
    struct Command;
    struct CommandRange;
    static std::span<const Command> GetCommands();
    static std::span<const CommandRange> GetCommandRanges();
    static bool IsKnown(int command);
    bool IsMet(Need need) const;
    bool CanGive(int command) const;
    std::string GetCanvasHint() const;
    bool NudgeSelection(LKey key, bool recordUndo);
    void ChooseTool(MVCanvasTool tool) { controls_.GetCanvas().SetTool(tool); }
    std::string WhyNot(const Command& command) const;  // "": there is nothing to say
    void Refuse(const Command& command);

    // Menu bar and toolbar (app/command_surfaces.cpp)
    void BuildMenus();
    void BuildToolbars();
    void BuildRecentMenu();
    LMenu MakeCompositionMenu() const;  // those that the active one can show
    void ShowToolbarPopup(int command, const LMenu& menu);
    void EnableItems(platform::Menu& menu) const;  // as far as the editor knows their commands
    void ShowOpenProjectMenu();
    void ShowAddObjectMenu();
    void ShowCompositionMenu();
    void ShowBlendingMenu();
    void ShowEffectMenu();
    void ShowVideoEffectMenu();
    void ShowSoundEffectMenu();

    // The project (app/project_life.cpp)
    void StartNewProject();
    std::string GetProjectFolder() const;
    void ChooseProject();
    void BackUpProject();
    bool Save();
    bool SaveAs();
    bool SaveTo(const std::string& path);
    enum class SaveLocation { Good, Refused, ChooseOther };
    SaveLocation CheckSaveLocation(const std::string& folder);
    bool CheckLowDiskSpace(const std::string& folder);
    void FreeDiskSpace();
    void OpenRecentEntry(int index);
    void AddFiles(const std::vector<std::string>& paths);
    bool OpenProjectFile(const std::string& path, bool addToRecent);
    void NewProject();
    bool CloseProject();   // false: the user wants to keep it open
    bool AskToSave();      // likewise
    void ForgetProject();  // what belongs to the project that was open
    void FailHandOver(const std::string& text);
    void SetModified(bool modified);

    // Editing (app/edit_commands.cpp)
    void RecordUndoStep(const std::string& name);
    void Undo();
    void Redo();
    void Restore(bool (MVManagerUndo::*step)(MVProject&, MVClipboard&, MVProjectUi*));
    void UpdateUndoCaptions();
    void UpdateClipboardCaptions();
    void SetCaption(int command, const std::string& caption);  // in the menu and on the toolbar
    void Cut();
    void Copy();
    void Paste();
    bool CanSelectMore() const;
    void SelectAll();
    void Rename();
    void RemoveSelected();
    void EndEditMode();
    bool RemoveSelectedKeys();
    bool RemoveMasks();
    bool RemoveEffects();
    bool RemoveSelectedObjects();
    void MoveObjectInStack(MVSerial object, bool up, bool withinSiblings);
    void ChangeCompositionDuration(MVSerial composition, int64_t duration);
    void RemoveObject(MVSerial object);
    void TextTyped(MVSerial object, const std::string& text);
    void TogglePreviousKeyOverlay();
    bool ShowNextComposition();
    void ShowToolNeedsProject(const std::string& tool);

    // Objects and what they have (app/object_commands.cpp)
    MVObject* GetTargetObject() const;  // the first selected one, or the one of which a part is edited; null: none
    void AddObject(std::unique_ptr<MVObject> object);
    void AddParentObject();
    void AddNestedComposition(int index);  // in the project
    void AddMask();
    void RemoveAllMasks();
    void SetBlending(int mode);
    void AddVideoEffect(int index) { AddEffect(index + 1); }
    void AddSoundEffect(int index) { AddEffect(index + 1001); }
    void AddEffect(int effectId);
    void RemoveAllEffects();
    void RemoveVideoEffects();
    void RemoveSoundEffects();
    template <class Remove>
    void ChangeEffects(const std::string& undoName, Remove remove);  // of the selected objects
    void RotateSelected(double degrees);

    // Time (app/time_commands.cpp)
    static int64_t Now();  // milliseconds, of a clock that nobody sets
    void GoToTime(int64_t time);
    void GoToStart();
    void GoToEnd();
    void StepFrames(int frames);
    void Wind(int direction);
    void GoToKey(int direction);
    void TogglePlayback();
    void Play(int speedCommand);
    void ToggleLoop();
    void Stop();

    // How panes follow an edit, from everything to a single object (app/pane_messages.cpp)
    void ProjectChanged(bool keepFrames = false, MVSerial lastChanged = 0);
    void ObjectsAdded(MVSerial first, int count);
    void ObjectChanged(MVSerial object);
    void RefreshAfterEdit(bool keepFrames);
    void SetCurrentTime(int64_t time);

    // What the clipboard does, as edits.
    void BeforeEdit(const std::string& name) override { RecordUndoStep(name); }
    void ObjectChanged(const MVObject& object) override { ObjectChanged(object.Serial()); }
    void ObjectsAdded(const MVObject& first, int count) override { ObjectsAdded(first.Serial(), count); }
    void EditDone() override { ProjectChanged(); }

    void OnTimer(int id) override;

    MVProject project_;
    MVManagerFileCache fileCache_;
    MVManagerRender render_;
    MVMainControls controls_{project_, render_};
    struct StashedAutosave {
        ~StashedAutosave() { RestoreStashedAutosave(); }
    } stashedAutosave_;  // goes after the undo manager, which leaves nothing to recover
    MVManagerUndo undo_;
    MVClipboard clipboard_{*this};
    LRecentFileList recentFiles_;
    MVPreviewPlayer player_;
    LInfoBar infoBar_;
    LStatusBar statusBar_;
    LDropTarget drops_;

    std::string projectPath_;  // "": never saved
    bool modified_ = false;
    bool fileCommandsEnabled_ = true;  // false while it works for another program of ours
    bool recoveryPending_ = true;      // until the user was asked, or has begun with something else
    int64_t lastTextInputTime_ = 0;    // milliseconds
    int64_t keyDownSince_ = 0;         // likewise; 0: no key is held
};

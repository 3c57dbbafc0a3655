/*
 * Keeps the open project together with its undo states, clipboard, playback and canvas painter,
 * and tells listeners what has changed. RecordUndoStep takes a snapshot or joins the edit to the
 * last step; Notify marks what has to be painted again, stops playback for changes of objects or
 * more, and passes the change on. Restore, OpenProject and CloseProject exchange the content of
 * the project, bring the state that refers to it into line, and only then call Notify. Undo,
 * merging and saving share step_: a new number keeps later edits from joining earlier ones.
 */
#include "editor/session.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "corelib/base/clock.h"
#include "corelib/os/memory.h"
#include "corelib/threads/main_thread.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor/slides/slide_cut.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_history.h"
#include "editor/slides/slide_paste.h"
#include "editor/write_value.h"
#include "project/backup.h"
#include "project/media_paths.h"
#include "project/project_items.h"
#include "project/sample_names.h"
#include "render/canvas_painter.h"

namespace {

constexpr int64_t kMergingPause = 1000;  // in milliseconds; a longer pause begins a new undo step

// A project may be saved while a text is edited or keys are selected. Opening it shouldn't open the text editor, and
// Delete shouldn't take keys that nobody sees. What was only begun would stay as an invisible object.
void EndEditing(MVProject& project) {
    for (const auto& composition : project.compositions) {
        composition->DeselectAllKeys();
        const MVObject* const edited = composition->GetEditedObject();
        const bool isBegun = edited && HoldsNothing(*edited);
        if (isBegun || composition->GetSelectionMode() == MVSelectionMode::Text)
            composition->SetEditedObject(nullptr, MVSelectionMode::Object);
        // Deleted only after the composition has stopped editing it, so that it doesn't refer to
        // an object that is gone.
        if (isBegun) composition->DeleteObject(*edited);
        composition->KeepObjects();  // until they are clicked in this project
    }
}

// For an effect, or a list of them
bool IsOnlyHeard(const MVModelNode& part) {
    if (const auto* const effect = As<MVEffect>(&part)) return IsAudioEffectId(effect->effectId);
    const auto* const list = As<MVEffectList>(&part);
    // A list without effects counts as only heard too, since all_of is true for an empty range.
    return list && std::ranges::all_of(list->Effects(), IsOnlyHeard);
}

// True if copied slides don't share what is pasted into the object.
bool IsForSlide(MVObject& object, const MVModelNode& part) {
    const auto* const path = As<MVVertexPath>(&part);
    const bool holdsVertices = path && !path->HasSelectedKeys();  // all keys of a path have the same ones
    auto* const parameter = IsParameter(part.Type()) ? As<MVAnimationBase>(object.FindById(part.Id())) : nullptr;
    // A path that is pasted as a whole, without selected keys, is judged like an effect or another
    // part: it is for the slide unless it is only heard. For the other parameters, BelongsToSlide
    // decides.
    return parameter && !holdsVertices ? BelongsToSlide(object, *parameter) : !IsOnlyHeard(part);
}

// Objects that were copied in a longer composition, or cut before this one got shorter, may begin behind its end.
// Nobody could see or drag them there. If the original is in this composition, it isn't seen either, and what was
// behind the end before stays there.
void MakeRoomForPasted(MVEditorSession& session) {
    MVSourceComposition& composition = *session.GetComposition();
    const MVClipboard& clipboard = session.GetClipboard();
    int64_t end = composition.duration;
    for (const MVObject* const object : composition.GetSelectedObjects()) {
        const bool isHidden =
            object->GetStart() >= composition.duration && object->GetStart() < clipboard.GetDuration();
        if (isHidden && !clipboard.FindOriginal(composition, *object)) end = std::max(end, object->GetEnd());
    }
    if (end > composition.duration) SetCompositionDuration(session.GetProject(), composition, end);
}

}  // namespace

// Turns changes by the clipboard into edits.
struct MVEditorSession::ClipboardEdits : MVEditEvents {
    // One paste runs from BeforeEdit to EditDone, and its undo step lives in `edit` for that time.
    // The slides are tracked in `pasted`, a copy, because SetCurrentTime may clear the session's
    // own value meanwhile.
    explicit ClipboardEdits(MVEditorSession& owner) : session(owner) {}

    void BeforeEdit(const std::string& name) override {
        pasted = session.pasted_;
        // Looked up before the edit begins and selection or objects change.
        deleted = FindDeletedPhoto(session);
        edit.emplace(session, name).ChangeComposition();
        isOnSlide = false;
    }
    bool BeforePaste(MVObject& object, const MVModelNode& part) override {
        // Done once in an edit, for the first part that is meant for the slide; isOnSlide skips it
        // for the parts that follow.
        if (!isOnSlide && IsForSlide(object, part)) {  // all that is selected gets it
            edit->KeepOnSlide(object.selected ? session.GetSelectedObjects() : std::vector{&object});
            isOnSlide = true;
        }
        const MVSourceComposition& composition = *session.GetComposition();
        return session.showsStoryboard && !composition.IsObjectThere(object, composition.currentTime);
    }
    void ObjectsAdded(const MVObject&, int) override {
        // PasteInPlace is tried only if a deleted photo was found, and PlacePasted takes over if
        // there was none or it didn't fit.
        if (!deleted || !PasteInPlace(session, *edit, *deleted, pasted)) PlacePasted(session, *edit, pasted);
        if (!session.showsStoryboard) MakeRoomForPasted(session);
        for (const auto& change : session.kept_) change(session.project_);  // may be newer than the copies
    }
    void EditDone() override {
        // The edit ends first, so that nothing that happens at its end can clear the new value of
        // pasted_.
        edit.reset();
        deleted.reset();
        session.pasted_ = pasted;
    }

    MVEditorSession& session;
    std::optional<MVEdit> edit;
    MVShownSlides pasted;
    std::shared_ptr<const MVDeletedPhoto> deleted;
    bool isOnSlide = false;
};

MVEditorSession::MVEditorSession()
    : render_(std::make_unique<MVCanvasPainter>()),
      clipboardEdits_(std::make_unique<ClipboardEdits>(*this)),
      clipboard_(*clipboardEdits_) {
    undo_.recoveryFails = [this](const std::string& message) { requests.Send(editor::ShowFailure{message}); };
    // Each frame of playback takes the same way as a click on the timeline: SetCurrentTime, then
    // Notify with MVChange::Time.
    playback_.onFrame = [this](int64_t time) { SetCurrentTime(time); };
    playing_ = playback_.stateChanged.Connect([this] { render_.SetEffectThreads(!playback_.IsPlaying()); });
}

// Defined here because ClipboardEdits is complete only here, and destroying its owning pointer
// needs the complete type.
MVEditorSession::~MVEditorSession() = default;

MVObject* MVEditorSession::FindObject(MVSerial serial) const {
    return GetComposition() ? GetComposition()->FindObject(serial) : nullptr;
}

std::vector<MVObject*> MVEditorSession::GetSelectedObjects() const {
    return GetComposition() ? GetComposition()->GetSelectedObjects() : std::vector<MVObject*>();
}

MVObject* MVEditorSession::GetTargetObject() const {
    const std::vector<MVObject*> selected = GetSelectedObjects();
    if (!selected.empty()) return selected.front();
    return GetComposition() ? GetComposition()->GetEditedObject() : nullptr;
}

void MVEditorSession::Notify(const MVChange& change) {
    if (change.kind >= MVChange::Object) {
        // With 0 the painter isn't told of a single object, as for changes wider than
        // MVChange::Object.
        render_.MarkObjectChanged(change.kind == MVChange::Object ? change.object : 0);
    }
    Tell(change);
}

void MVEditorSession::Tell(const MVChange& change) {
    // MVChange::Time has to stay below MVChange::Object in the enumeration, or else playback would
    // stop itself with the first frame it shows.
    if (change.kind >= MVChange::Object) playback_.Stop();
    changed.Notify(change);
}

void MVEditorSession::SetCurrentTime(int64_t milliseconds) {
    MVSourceComposition* const composition = GetComposition();
    // Also if the user clicks the slide that is already shown
    if (composition && pasted_.composition == composition->Serial()) pasted_ = {};
    // An unchanged time sends no notification, so listeners may set the time again without an
    // endless loop.
    if (!composition || milliseconds < 0 || composition->currentTime == milliseconds) return;
    composition->currentTime = milliseconds;
    if (!nextSlide_.AreShown(*composition)) nextSlide_ = {};
    if (!newSlide_.AreShown(*composition)) newSlide_ = {};
    Notify({MVChange::Time});
}

void MVEditorSession::SetHoveredObject(MVSerial object) {
    if (std::exchange(hoveredObject_, object) != object) Notify({MVChange::View});
}

void MVEditorSession::SetTool(MVTool tool) {
    if (tool == tool_) return;
    // Tools with the same settings owner share a brush. The old brush is stored before the new one
    // is read, so a change between two such tools gets back what was just stored.
    brushes_[GetSettingsOwner(tool_)] = toolSettings.brush;
    toolSettings.brush = brushes_[GetSettingsOwner(tool)];
    tool_ = tool;
    Notify({MVChange::View});
}

// Undo

int MVEditorSession::RecordUndoStep(const std::string& name, const std::string& mergeKey) {
    const int64_t now = GetSteadyMilliseconds();
    std::vector<MVSerial> selected;
    for (const MVObject* object : GetSelectedObjects()) selected.push_back(object->Serial());
    // An edit joins the last step if it has the same key, which isn't empty, the same selection,
    // and no other step came between. The pause counts from the last joined edit, not from the
    // first: edits at 0, 800 and 1600 ms become one step, while one at 2700 begins a new one.
    const bool joins = !mergeKey.empty() && merging_.key == mergeKey && merging_.step == step_ &&
                       merging_.selected == selected && now - merging_.time <= kMergingPause;
    if (!joins) {
        willRecord.Notify();
        ++step_;
        if (undo_.PushSnapshot(name, project_, panes_)) {
            // Written as the note of the snapshot that was just pushed, so it has to come after
            // PushSnapshot.
            KeepEarlierShows();
        } else {
            requests.Send(
                editor::ShowInfo{"Не удалось сохранить состояние проекта: это действие нельзя будет отменить"});
        }
        // KeepState needs the earlier value if this step turns out to have changed nothing worth
        // keeping.
        wasModified_ = std::exchange(isModified_, true);
        fileChanged.Notify();
    }
    merging_ = {mergeKey, step_, now, std::move(selected)};
    return step_;
}

// Of the slides, as they change with the next edit. Undo and redo come back to these.
struct EarlierShows {
    std::map<MVSerial, MVSlideHistory> histories;
    std::shared_ptr<const MVCutPages> cut;
    std::optional<MVEarlierShow> beforeCut;  // `cut->before` at that time: it changes with later edits
};

// Returns a copy, or an empty history if the composition has none. Changes to it count only after
// KeepSlideHistory has taken it; the stored one stays as it is until then.
std::shared_ptr<MVSlideHistory> MVEditorSession::CopySlideHistory() const {
    const auto history = slideHistories_.find(project_.activeComposition);
    return history == slideHistories_.end() ? std::make_shared<MVSlideHistory>()
                                            : std::make_shared<MVSlideHistory>(*history->second);
}

void MVEditorSession::KeepSlideHistory(std::shared_ptr<MVSlideHistory> history) {
    slideHistories_.erase(project_.activeComposition);
    if (history) slideHistories_[project_.activeComposition] = std::move(history);
}

void MVEditorSession::KeepEarlierShows() {
    if (slideHistories_.empty() && !editedCut_) return undo_.SetNote(nullptr);
    const auto shows = std::make_shared<EarlierShows>();
    // Copied by value, so that later changes of a history don't reach into a note that belongs to
    // an earlier state.
    for (const auto& [composition, history] : slideHistories_) shows->histories.emplace(composition, *history);
    shows->cut = editedCut_;
    if (editedCut_ && editedCut_->before) shows->beforeCut = *editedCut_->before;
    undo_.SetNote(shows);
}

void MVEditorSession::KeepState() {
    // While a state is being restored, nothing is kept. If undo_ returns false, the modified flag
    // goes back to what it was before the last step.
    if (isRestoring_ || undo_.KeepState(project_, panes_)) return;
    ++step_;  // later edits begin a new undo step
    SetModified(wasModified_);
}

void MVEditorSession::KeepForRecovery() {
    if (!isModified_) return;
    KeepState();
    undo_.FinishWriting();
}

void MVEditorSession::Undo() { Restore(&MVManagerUndo::Undo); }
void MVEditorSession::Redo() { Restore(&MVManagerUndo::Redo); }

void MVEditorSession::KeepCut(std::shared_ptr<const MVCutPages> pages) {
    undo_.KeepCut();
    // The three begin alike but part later: Restore sets cut_ and editedCut_ anew, while takenCut_
    // stays and lets it recognize the cut in the note of a restored state.
    cut_ = editedCut_ = takenCut_ = std::move(pages);
}

void MVEditorSession::ReturnCut(const std::function<void(MVProject&)>& change) {
    // Restore replaces cut_, so it is put aside first. Restore takes it back when undo leads to
    // the state before this return.
    returnedCut_ = cut_;
    Restore(&MVManagerUndo::ReturnCut, change);
}

void MVEditorSession::ReturnObjects(const MVSourceComposition& before) {
    // The flag makes a KeepState that a listener calls during this notification return at once.
    isRestoring_ = true;
    project_.willBeReplaced.Notify();
    isRestoring_ = false;
    MVSourceComposition& composition = *GetComposition();
    composition.CopyChildren(before, MVCopy::Exact);
    // Copies may still refer to parents among the originals; the two lists pair each original with
    // its copy. That needs the children to be there, so CopyChildren comes first.
    LinkCopiedParents(before.ListObjects(), composition.ListObjects(), before.currentTime);
    project_.RestoreCompositionLinks(composition);
    for (const auto& each : kept_) each(project_);
}

// Restores the project, but the canvas keeps showing the same part of each composition.
void MVEditorSession::Restore(bool (MVManagerUndo::*step)(MVProject&, MVClipboard&, MVProjectUi*),
                              const std::function<void(MVProject&)>& change) {
    struct View {
        MVPoint offset;
        double zoom;
        bool overlay, keepsObjects;
    };
    // Kept by serial number, since the compositions themselves may be other objects after the
    // step. One that exists only in the restored state keeps the view that came with it.
    std::map<MVSerial, View> views;
    for (const auto& each : project_.compositions) {
        views[each->Serial()] = {each->viewOffset, each->viewZoom, each->previousKeyOverlay,
                                 each->GetEditedShape() && each->KeepsObjects()};
    }
    // The present state gets its note before it is left, so that a later step back to it finds its
    // slides. During an edit, RecordUndoStep has already written one.
    if (!undo_.IsInEdit()) KeepEarlierShows();
    isRestoring_ = true;
    const bool isRestored = (undo_.*step)(project_, clipboard_, panes_);
    isRestoring_ = false;
    // Nothing that describes the slides has been touched yet, so after a failure it still fits the
    // present project.
    if (!isRestored) {
        requests.Send(editor::ShowFailure{"Не удалось вернуться к другому состоянию проекта"});
        return;
    }
    for (const auto& each : project_.compositions) {
        const auto view = views.find(each->Serial());
        if (view == views.end()) continue;
        each->viewOffset = view->second.offset;
        each->viewZoom = view->second.zoom;
        each->previousKeyOverlay = view->second.overlay;
        // Delete was for vertices, and not for the object that is selected now.
        if (view->second.keepsObjects || each->GetEditedShape()) each->KeepObjects();
    }
    // Changes such as the new media paths from SaveProject are applied to each restored state,
    // because its snapshot may be older than they are.
    for (const auto& each : kept_) each(project_);
    if (change) change(project_);
    // The project now differs from the snapshot it came from, so its state is kept again. This
    // works only because isRestoring_ is false by now.
    if (change || !kept_.empty()) KeepState();
    ++step_;
    cut_ = undo_.IsBeforeReturn() ? returnedCut_ : nullptr;
    const auto shows = std::static_pointer_cast<const EarlierShows>(undo_.GetNote());
    slideHistories_.clear();
    if (shows) {
        for (const auto& [composition, history] : shows->histories)
            slideHistories_[composition] = std::make_shared<MVSlideHistory>(history);
    }
    // The same cut is meant only if the pointers are equal. Its `before` is then set back to the
    // copy in the note, since later edits have changed it in place.
    const bool knowsTaken = shows && shows->cut && shows->cut == takenCut_;
    if (knowsTaken && shows->beforeCut) *takenCut_->before = *shows->beforeCut;
    editedCut_ = knowsTaken && !cut_ ? takenCut_ : cut_;
    pasted_ = {};
    uncutShow_ = nullptr;
    // Who has taken back a new photo tries another one in the same place.
    nextSlide_ = usedNextSlide_.second == undo_.CountSteps() ? usedNextSlide_.first : MVNextSlide();
    const MVSourceComposition* const composition = GetComposition();
    if (!composition || !newSlide_.AreShown(*composition)) newSlide_ = {};
    SetModified(true);
    // Comes last, so that listeners find the slides, the cut and the modified flag already in line
    // with the restored project.
    Notify({MVChange::Replaced});
}

// The document as a file

void MVEditorSession::SetPath(const std::string& path) { path_ = undo_.projectPath = path; }

void MVEditorSession::SetModified(bool modified) {
    isModified_ = modified;
    fileChanged.Notify();
}

void MVEditorSession::CreateProject() {
    AddActiveComposition(project_, MakeComposition(project_));
    Notify({MVChange::Structure});
}

void MVEditorSession::CloseProject() {
    MVProject empty;
    project_.ReplaceWith(empty);
    Forget();
    mediaFiles_->Clear();
    SetPath("");
    SetModified(false);
    Notify({MVChange::Replaced});
}

LResult MVEditorSession::OpenProject(LTaskContext& task, const std::string& path, bool* isOldLayout, bool* isDamaged) {
    bool isOld = false;
    // Loaded into a manager of its own, which replaces mediaFiles_ only after success. A failed or
    // cancelled load leaves the present one in use.
    auto media = std::make_unique<MVManagerMediaFile>(fileCache_);
    const LResult result = LoadProject(
        task, path, project_, {.ui = panes_, .media = media.get(), .isOldLayout = &isOld, .isDamaged = isDamaged});
    if (result != LResult::Done) return result;
    mediaFiles_ = std::move(media);
    if (isOldLayout) *isOldLayout = isOld;
    Forget();
    if (MVSourceComposition* composition = GetComposition()) composition->previousKeyOverlay = false;
    EndEditing(project_);
    const bool isPart = isDamaged && *isDamaged;
    // A project that was read only in part gets no path, so that saving doesn't write over the
    // damaged file by itself. It counts as modified, like one in an old layout.
    SetPath(isPart ? "" : path);
    SetModified(isOld || isPart);
    Notify({MVChange::Replaced});
    // Taken after the notification, so that it includes what listeners have set up in the project
    // and the panes.
    undo_.KeepFirstState(project_, panes_);
    return result;
}

LResult MVEditorSession::OpenCopy(LTaskContext& task, const std::string& path, bool* isDamaged) {
    const LResult result = OpenProject(task, path, nullptr, isDamaged);
    if (result != LResult::Done) return result;
    SetPath("");
    // OpenProject marks an old layout as modified too; for a copy only damage counts.
    SetModified(isDamaged && *isDamaged);
    return result;
}

LResult MVEditorSession::OpenSample(LTaskContext& task, const std::string& path) {
    const LResult result = OpenCopy(task, path);
    if (result != LResult::Done) return result;
    TranslateSampleNames(project_);
    // OpenProject has already notified with the names as they were in the file, so listeners need
    // to hear of the translated ones.
    Notify({MVChange::Replaced});
    return result;
}

LResult MVEditorSession::RecoverProject(LTaskContext& task, const std::string& snapshot) {
    const LResult result = LoadProject(task, snapshot, project_, {.ui = panes_, .media = mediaFiles_.get()});
    if (result != LResult::Done) return result;
    EndEditing(project_);
    // Only undo_ learns this path; path_ isn't set here.
    undo_.projectPath = MVManagerUndo::GetProjectPath(snapshot);  // the next snapshots are of the same project
    SetModified(true);
    Notify({MVChange::Replaced});
    return result;
}

bool MVEditorSession::SaveProject(const std::string& path) {
    LPlainTaskContext task;
    return SaveProject(task, path) == LResult::Done;
}

LResult MVEditorSession::SaveProject(LTaskContext& task, const std::string& path) {
    const auto follow = FindMovedMedia(project_, undo_.projectPath, path);  // that path is also known after recovery
    if (follow) {
        // Applied before the project is written, so that the file gets the new media paths, and
        // kept for undo, whose older snapshots still hold the former ones.
        follow(project_);
        KeepThroughUndo(follow);
    }
    const int saved = ++step_;  // the next edit begins a new undo step, and marks the project as modified
    const LResult result = ::SaveProject(task, path, project_, {.ui = panes_, .relativePaths = true});
    if (result != LResult::Done) return result;
    SetPath(path);
    SetModified(false);  // in any case: it tells that there is a file, which may show new sketches
    // If step_ was 7, `saved` is 8. An edit during the save makes it 9, so the file lacks that
    // edit and the project has to stay modified.
    if (step_ == saved) {
        undo_.ProjectSaved();
    } else {  // edited while the disk was busy
        SetModified(true);
    }
    if (follow) Notify({MVChange::Structure});
    return result;
}

LResult MVEditorSession::BackUpProject(LTaskContext& task, const std::string& folder, const std::string& title) const {
    return BackupProject(task, project_, panes_, folder, title);
}

void MVEditorSession::Forget() {
    willRecord.Notify();
    // Keeps the first edit of the next project from joining the last one of the old project, even
    // with the same merge key and within the pause.
    ++step_;
    ForgetCut();
    pasted_ = newSlide_ = {};
    nextSlide_ = {};
    slideHistories_.clear();
    uncutShow_ = nullptr;
    hoveredObject_ = 0;
    undo_.Reset();
    // These changes were made for the old project, and Restore would apply them to the new one.
    kept_.clear();
    clipboard_.Clear();
    render_.Clear();
    PostToMainThread(ReleaseUnusedMemory);  // posted, since the old project is destroyed later
}

/*
 * Shows the files of the project's media bin as icons or as a list, and lets the user add, remove
 * and drag them. The paths belong to the project, and shown_ holds those on display: a row or icon
 * number is an index into it. Edits change only the project, and the views follow when the session
 * reports the change to ShowProject. Previews arrive separately through ShowPreview. Files and
 * objects aren't meant to be selected together, so selecting a file deselects in the composition,
 * and a selection made elsewhere clears the files through Leave.
 */
#include "panels/media/media_bin.h"

#include <algorithm>
#include <iterator>

#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "editor/command_ids.h"
#include "editor/commands/selection_commands.h"
#include "editor/dragged_media.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor_dialogs/inline_value_edit.h"
#include "gui/input/menu.h"
#include "gui/paint/picture_ids.h"
#include "gui/paint/pictures.h"
#include "paint/image_painter.h"
#include "panels/media/passing_files.h"
#include "project/project_items.h"

namespace {

enum ControlId {
    kToggleView = 500,
    kDelete,
    kLoadMedia,
    kList,
    kPictures,
    // Commands sent by the list and the icons.
    kShowMenu,
    kDragList,
    kDragPictures,
    kSelectionChanged,
};

constexpr char kHint[] = "Перетащите сюда медиафайлы или нажмите Загрузить медиа на панели инструментов.";
constexpr double kSide = 28, kGap = 4;  // sizes of the buttons, as in the timeline
constexpr platform::Size kPictureSize{96, 72};
constexpr int kDurationColumn = 2;

}  // namespace

MVMediaBin::MVMediaBin(MVEditorSession& session)
    : session_(session),
      thumbnails_(session.GetFileCache(), [this](const std::string& path) { ShowPreview(path); }),
      refresh_(session, [this](const MVChange& change) {
          // Asked on every change, even where the kind alone decides, and before ShowProject,
          // which may itself deselect objects through OnSelectionChange.
          const bool hasNewSelection = HasNewSelection(session_, selected_);
          // The kinds are compared by their order in the enum, so the place of a new kind there
          // decides whether it refills the pane or ends its use.
          if (change.kind >= MVChange::Structure) ShowProject();
          // Files may have come, gone or changed on the disk. A further press of Delete isn't meant for objects then.
          const bool isElsewhere =
              change.kind >= MVChange::Structure ? hasNewSelection : change.kind >= MVChange::Selection;
          // The press of the mouse that selects a file may also have ended the typing of a text.
          const bool isPressing = platform::buttonHeld(0);
          // While the button is down nothing is cleared. Clicks::OnLButtonUp decides again at the
          // release, when the keyboard has moved.
          if (isElsewhere && !isPressing) Leave();
      }) {
    projectReplaced_ = session.GetProject().willBeReplaced.Connect([this] {
        // Restoring a project keeps the previews that are loaded already.
        if (!session_.IsRestoring()) thumbnails_.Clear();
    });
    drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point) { OnFilesDropped(paths); });
}

void MVMediaBin::Build() {
    CreateButton(kLoadMedia, "", {.image = LPicture::BinAdd});
    CreateButton(kDelete, "", {.image = LPicture::DeleteComposition});
    CreateButton(kToggleView, "", {.image = LPicture::BinAsList});
    SetToolTip(kLoadMedia, "Добавить источники медиафайлов");
    SetToolTip(kDelete, "Удалить выбранные файлы");
    pictures_.Attach(*this, kPictures);
    pictures_.SetIconSize(kPictureSize);
    pictures_.SetBackgroundColor(platform::look::kControl);
    pictures_.SetDefaultText(kHint);
    pictures_.dragCommand = kDragPictures;
    pictures_.menuCommand = kShowMenu;
    pictures_.usesAllKeys = false;
    pictures_.selectionCommand = kSelectionChanged;
    pictures_.describe = [this](int place) { return Describe(shown_[static_cast<size_t>(place)]); };
    CreateListView(kList, {{.title = "Имя", .width = 16, .stretches = true},
                           {.title = "Тип", .width = 7},
                           {.title = "Длительность", .width = 13}});
    SetListViewDefaultText(kList, kHint);
    SetControlCommandId(kList, kShowMenu, LControlEvent::RightClick);
    SetControlCommandId(kList, kSelectionChanged, LControlEvent::SelectionChange);
    SetControlCommandId(kList, kDragList, LControlEvent::DragStart);
    drops_.AttachToWindow(*this);
    clicks_.Watch(*this);
    // ToggleViewMode flips the flag back. The mode thus stays as it was, while the call fills the
    // new controls and sets their visibility, the button image and the tooltip.
    showsList_ = !showsList_;
    ToggleViewMode();
}

void MVMediaBin::TearDown() {
    drops_.DetachAll();
    clicks_.Detach();
}

void MVMediaBin::Layout(platform::Rect area) {
    double x = area.right();
    // Goes from the right edge to the left, 32 per button: with the edge at 300 the buttons start
    // at 268, 236 and 204, so loading is the leftmost.
    for (const int id : {kToggleView, kDelete, kLoadMedia}) {
        x -= kSide + kGap;
        SetControlRect(id, {x, area.y + kGap, kSide, kSide});
    }
    const double top = kSide + 2 * kGap;
    // Both views get the same area, as only one is visible at a time. It starts 36 below the top,
    // and its height stays at zero in a pane lower than that.
    for (const int id : {kPictures, kList}) {
        SetControlRect(id, {area.x, area.y + top, area.w, std::max(area.h - top, 0.0)});
    }
}

void MVMediaBin::UpdateControls() { EnableControl(kDelete, !GetSelection().empty()); }

// Contents

void MVMediaBin::ShowProject() {
    std::vector<std::string> used;
    for (const MVMediaSource* item : CollectMediaItems(session_.GetProject())) used.push_back(item->path);
    // Both the binary search in GetThumbnail and the set difference below need this order.
    std::ranges::sort(used);
    const std::vector<std::string> before = std::exchange(used_, std::move(used));
    // If the bin itself has changed, all is refilled. That drops the selection, so the controls
    // and menus have to be told.
    if (shown_ != GetPaths()) {
        ShowFiles();
        return OnSelectionChange();
    }
    std::vector<std::string> changed;  // updates only these, which keeps the other images and the selection
    // Gives the files whose use began or ended: from a, b to b, c these are a and c. A path used
    // twice and then once is listed too, which merely refreshes it.
    std::ranges::set_symmetric_difference(before, used_, std::back_inserter(changed));
    for (const std::string& path : changed) {
        const MVMediaPreview* const preview = thumbnails_.Find(path);
        if (preview && !preview->image) thumbnails_.Forget(path);  // a sound has an image once it was used
        ShowPreview(path);
    }
}

void MVMediaBin::ShowFiles() {
    // Before the window exists there is nothing to fill, and shown_ stays as it is. Build fills
    // the views later through ToggleViewMode.
    if (!IsCreated()) return;
    // Comes before the items are added, because the description of an icon is looked up here by
    // its place.
    shown_ = GetPaths();
    pictures_.Clear();
    DeleteAllListViewRows(kList);
    for (const std::string& path : shown_) {
        pictures_.AddItem(GetFileName(path), pictures_.AddImage(GetThumbnail(path)));
        // The icons are filled in both modes, but the list only while it is visible. Switching to
        // the list therefore has to call ShowFiles again.
        if (!showsList_) continue;
        AddListViewRow(kList, {GetFileName(path), GetMediaKindName(GetMediaKind(path)), GetDuration(path)});
    }
    UpdateControls();
}

std::string MVMediaBin::GetDuration(const std::string& path) {
    const MVMediaPreview* const preview = thumbnails_.Find(path);
    // Empty for sounds and photos, and for a video until its preview is there. ShowPreview fills
    // the column in then.
    return preview && GetMediaKind(path) == MVMediaKind::Video ? FormatMillisecondsText(preview->duration) : "";
}

std::string MVMediaBin::Describe(const std::string& path) {
    std::string text = FormatString("%s\nType: %s", GetFileName(path), GetMediaKindName(GetMediaKind(path)));
    const std::string duration = GetDuration(path);
    return duration.empty() ? text : text + "\nDuration: " + duration;
}

platform::Image MVMediaBin::GetThumbnail(const std::string& path) {
    const MVMediaPreview* const preview = thumbnails_.Find(path);
    const platform::Image image = preview && preview->image ? preview->image
                                                            : LoadResourceImage(GetMediaKind(path) == MVMediaKind::Sound
                                                                                    ? LPicture::SoundThumbnail
                                                                                    : LPicture::BinFile);
    // Only files that the project uses get the mark, so the others are done here.
    if (!std::ranges::binary_search(used_, path)) return image;
    // Twice the icon size, 192 by 144 pixels, matching the factor 2 given to MakeImage. The mark
    // of 36 pixels at 8 thus appears as 18 at 4.
    LImageBuffer marked(PixelBGRA32, 2 * static_cast<int>(kPictureSize.w), 2 * static_cast<int>(kPictureSize.h),
                        LAlpha::Premultiplied);
    marked.Fill(0);
    LImagePainter painter(marked);
    if (!painter.IsValid()) return image;
    painter->DrawImageScaled(image, 0, 0, marked.GetWidth(), marked.GetHeight());
    painter->DrawImageScaled(LoadResourceImage(LPicture::BinUsed), 8, 8, 36, 36);
    // The drawing has to reach the buffer before an image is made of it.
    painter.Flush();
    return MakeImage(marked, 2);
}

// Also the callback of thumbnails_, so a preview may come for a file that has left the bin
// meanwhile, or after the window is gone. Both are ignored.
void MVMediaBin::ShowPreview(const std::string& path) {
    const auto found = std::ranges::find(shown_, path);
    if (found == shown_.end() || !IsCreated()) return;
    const auto place = static_cast<int>(found - shown_.begin());
    if (place < pictures_.GetItemCount()) pictures_.SetImage(pictures_.GetItem(place).icon, GetThumbnail(path));
    // The hidden list may have no rows, which the count catches.
    if (place < GetListViewRowCount(kList)) SetListItemText(kList, place, kDurationColumn, GetDuration(path));
}

void MVMediaBin::ReadAgain(const std::string& path) {
    // Forgetting comes first, so that the lookup in ShowPreview can't find the old preview.
    thumbnails_.Forget(path);
    ShowPreview(path);
}

void MVMediaBin::ToggleViewMode() {
    // Read before the flag flips, since GetSelection asks the view that the flag names. ShowFiles
    // then empties both views, and the places are selected again in the new one.
    const std::vector<int> selected = GetSelection();
    showsList_ = !showsList_;
    ShowFiles();
    for (const int place : selected) {
        if (showsList_) {
            SetListViewRowSelected(kList, place, true);
        } else {
            pictures_.AddToSelection(place);
        }
    }
    ShowControl(kList, showsList_);
    ShowControl(kPictures, !showsList_);
    SetButtonImage(kToggleView, showsList_ ? LPicture::BinAsPictures : LPicture::BinAsList);
    SetToolTip(kToggleView, showsList_ ? "Переключиться на вид эскиз" : "Переключиться на вид список");
    UpdateControls();
}

std::vector<int> MVMediaBin::GetSelection() const {
    if (showsList_) return GetSelectedListRows(kList);
    std::vector<int> selected;
    for (int i = 0; i < pictures_.GetItemCount(); ++i) {
        if (pictures_.GetItem(i).selected) selected.push_back(i);
    }
    return selected;
}

const LWindow* MVMediaBin::FindFocusedWindow() const {
    return IsCreated() ? GetWindowOfView(GetView()->window()->focus()) : nullptr;
}

// A click in the toolbar gives it the keyboard, but its commands still mean the pane that was used last.
bool MVMediaBin::HasKeyboard() const {
    const LWindow* const focused = FindFocusedWindow();
    // The second case is a click in the window around the pane, such as its toolbar. It counts
    // only if isInUse_ was set by an earlier click in the pane and Leave hasn't cleared it since.
    return HasFocus() || (isInUse_ && IsVisible() && focused && focused == GetWindowOfView(GetView()->parent()));
}

void MVMediaBin::SelectAll() {
    for (int place = 0; place < std::ssize(shown_); ++place) {
        showsList_ ? SetListViewRowSelected(kList, place, true) : pictures_.AddToSelection(place);
    }
    // Comes after the loop, so that the composition is deselected with the whole selection in
    // place.
    OnSelectionChange();
}

void MVMediaBin::OnSelectionChange() {
    if (!IsCreated()) return;
    MVSourceComposition* const composition = session_.GetComposition();
    if (HasSelection() && composition) {  // Delete isn't meant for the composition then, not even after another click
        composition->KeepObjects();
        composition->DeselectAllKeys();
        composition->DeselectAllVertices();
        session_.Notify({MVChange::View});
    }
    UpdateControls();
    GetTopLevelWindow()->UpdateControls();  // its toolbar and menus have commands for the files
}

void MVMediaBin::Leave() {
    if (HasFocus()) GetView()->window()->setFocus(nullptr);
    // The exchange stands first so that the flag is cleared in either case. If the pane was
    // neither in use nor had a selection, there is nothing to update.
    if (!std::exchange(isInUse_, false) && !HasSelection()) return;
    // Both views are cleared, whichever is visible. OnSelectionChange then finds no selected file
    // and leaves the composition alone.
    pictures_.SelectItem(-1);
    SelectListRow(kList, -1);
    OnSelectionChange();
}

bool MVMediaBin::Clicks::OnLButtonUp(platform::Point) {  // the press has moved the keyboard
    if (bin_.HasFocus()) bin_.isInUse_ = true;
    // A click in the toolbar passes this test and keeps the files selected, so that its commands
    // can use them. A click elsewhere ends the use of the pane.
    if (!bin_.HasKeyboard()) bin_.Leave();
    return false;
}

std::vector<std::string> MVMediaBin::GetSelectedPaths() const {
    std::vector<std::string> paths;
    for (const int place : GetSelection()) paths.push_back(shown_[static_cast<size_t>(place)]);
    return paths;
}

// Files

void MVMediaBin::AddFiles(const std::vector<std::string>& paths) {
    const MVMediaBinFiles& files = session_.GetProject().mediaBin;
    // Avoids an edit that would change nothing, also for an empty list. If at least one path is
    // new, all are passed to Add.
    if (std::ranges::all_of(paths, [&](const std::string& path) { return files.Contains(path); })) return;
    MVEdit edit(session_, "Добавить файлы в медиа-корзину");
    for (const std::string& path : paths) edit.ChangeProject().mediaBin.Add(path);
}

void MVMediaBin::OnFilesDropped(const std::vector<std::string>& paths) {
    std::vector<std::string> known;
    for (const std::string& path : paths) {
        // An unknown file is reported by itself and doesn't stop the others from being added.
        if (GetMediaKind(path) != MVMediaKind::Unknown) {
            known.push_back(path);
        } else {
            ShowError(this, GetFileName(path) + "\nНе удалось распознать тип файла.", "Ошибка");
        }
    }
    // Comes before AddFiles, so that the bin gets the paths as this call leaves them.
    CopyPassingFiles(session_, *GetTopLevelWindow(), known);
    AddFiles(known);
}

bool MVMediaBin::DeleteSelected() {
    // Remove needs places in the project's list, which can differ from those on display. With a,
    // b, c shown, b, c left in the project, and a and c selected, only place 1 is removed.
    const std::vector<std::string>& files = session_.GetProject().mediaBin.GetPaths();
    std::vector<int> places;
    for (const std::string& path : GetSelectedPaths()) {  // some may be gone already, but are still shown
        const auto found = std::ranges::find(files, path);
        if (found != files.end()) places.push_back(static_cast<int>(found - files.begin()));
    }
    // False means that nothing was deleted and no edit was begun.
    if (places.empty()) return false;
    MVEdit edit(session_, "Удалить файлы из медиа-корзины");
    edit.ChangeProject().mediaBin.Remove(places);
    return true;
}

void MVMediaBin::ShowMenu() {
    const std::vector<std::string> selected = GetSelectedPaths();
    if (selected.empty()) return;
    LMenu menu;
    // Holds a copy of the paths as they were when the menu opened, whereas deleting reads the
    // selection again.
    menu.Add("Добавить в проект", [=, this] { session_.requests.Send(editor::AddFiles{selected}); });
    menu.Add("Удалить из медиа-корзины", [this] { DeleteSelected(); });
    menu.ShowPopupMenuAtMouse(*this);
}

void MVMediaBin::StartDragging() {
    const MVDraggedMedia drag{GetSelectedPaths()};
    if (drag.paths.empty()) return;
    if (!showsList_) return void(StartDrag(*FindControl(kPictures), drag, pictures_.GetDragImage()));
    // The list has no drag image of its own, so the first file's preview stands for all. It stays
    // empty if there is none.
    const MVMediaPreview* const preview = thumbnails_.Find(drag.paths[0]);
    StartDrag(*FindControl(kList), drag, preview ? preview->image : platform::Image());
}

// Gets the buttons' commands as well as those that Build assigned to the views. Both views share
// the handlers, and showsList_ tells these which one is meant.
void MVMediaBin::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kToggleView: return ToggleViewMode();
        case kDelete: DeleteSelected(); return;
        case kLoadMedia: session_.commands.Run(session_, kCmdLoadMedia); return;
        case kSelectionChanged: return OnSelectionChange();
        case kShowMenu: return ShowMenu();
        case kDragList:
        case kDragPictures: return StartDragging();
        default: LEmbeddedWindow::OnCommand(id, notifyCode);
    }
}

/*
 * Turns sketches into image files and adds them to the composition as objects. A drawing from the
 * sketch window, or one recovered from an interrupted run, passes through AddSketch, which saves
 * it, loads it as media and creates the object within one edit. The paths of new files are
 * collected in a set; saving the project takes out those it uses, and the destructor deletes the
 * rest.
 */
#include "canvas/sketch/sketches.h"

#include <cstdio>
#include <ctime>

#include "canvas/sketch/sketch_dialog.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "editor/command_ids.h"
#include "editor/commands/object_commands.h"
#include "editor/conditions.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "imaging/files/image_file.h"
#include "model/source_object.h"
#include "project/project_items.h"

namespace {

// The unfinished drawing lies directly in this folder, beside the numbered folders of the runs.
constexpr char kFolder[] = "SketchFolder";
// Has to differ from 1 and 2, the numbers of the two buttons.
constexpr int kAskAgain = 3;  // the answer if the user presses Escape

// Creates a folder with an unused number, which is hardly used on other computers either: a project from there would
// show the sketches of this one.
std::string MakeRunFolder() {
    const std::string all = MakeAppDataSubfolder(kFolder);
    int64_t number = std::time(nullptr);
    while (FileExists(JoinPath(all, FormatString("%d", number)))) ++number;
    const std::string folder = JoinPath(all, FormatString("%d", number));
    CreateFolderTree(folder, 0700);
    return folder;
}

}  // namespace

// Both callbacks hold the address of this object, so it must stay where it was created.
MVSketchContainer::MVSketchContainer(MVEditorSession& session, LWindow& window)
    : session_(session), window_(window), saving_(session.fileChanged.Connect([this] { KeepSaved(); })) {
    opening_ = session.changed.Connect([this](const MVChange& change) {
        if (change.kind == MVChange::Replaced) MarkSketches();
    });
}

MVSketchContainer::~MVSketchContainer() {
    for (const std::string& file : files_) std::remove(file.c_str());
}

std::vector<MVCommand> MVSketchContainer::ListCommands() {
    return {{.id = kCmdSketch,
             .isEnabled = HasComposition,
             .run = [this](MVEditorSession&) { Draw(); },
             // The button is released when the window closes.
             .isChecked = [](const MVEditorSession&) { return false; },
             .texts = {"Режим эскиза"}}};
}

void MVSketchContainer::KeepSaved() {
    // A new project may be unmodified without ever having been saved; the path tells these cases
    // apart.
    if (!session_.IsModified() && !session_.GetPath().empty()) KeepUsed();
}

void MVSketchContainer::KeepUsed() {
    // A file taken out here is never put back, so it stays on the disk even if the sketch is later
    // removed from the project.
    for (const MVMediaSource* item : CollectMediaItems(session_.GetProject())) files_.erase(item->path);
}

void MVSketchContainer::MarkSketches() {
    // The slash at the end keeps out folders whose names merely begin the same way.
    const std::string all = JoinPath(GetAppDataFolder(), kFolder) + "/";
    for (const auto& composition : session_.GetProject().compositions) {
        for (MVObject& object : composition->Objects()) {
            const auto* const source = object.Type() == MVNodeType::ImageObject ? object.GetSource() : nullptr;
            // Marks that are already set are kept. The check of the object's type above is what
            // permits the cast.
            if (source) object.isSketch |= static_cast<const MVMediaSource*>(source)->path.starts_with(all);
        }
    }
}

void MVSketchContainer::Draw() {
    OfferUnfinished();
    // The file is still there if the user put off the decision or if adding the drawing failed.
    if (FileExists(LSketchSnapshots::GetUnfinishedPath())) return;  // the new sketch would replace it
    LSketchDialog dialog(session_.GetComposition()->GetAspect());
    while (dialog.Run(&window_) && !AddSketch(dialog.GetSketchImage())) {
        // The disk may be full. The drawing is kept, so that the user can try again.
    }
}

bool MVSketchContainer::OfferUnfinished() {
    const std::string path = LSketchSnapshots::GetUnfinishedPath();
    LImageBuffer image;
    if (!LoadImageFile(image, path)) {
        std::remove(path.c_str());  // there is none, or it is damaged
        return false;
    }
    LMessageBox question{.message = "Рисование эскиза было прервано",
                         .detail = "Рисунок можно добавить в проект.",
                         .buttons = {"Добавить", "Удалить рисунок"},
                         .escapeButton = kAskAgain};
    const int answer = question.DoModal(&window_);
    if (answer == kAskAgain) return false;  // Escape may have been meant for an earlier question
    const bool isWanted = answer == 1;
    // AddSketch fails without a composition, so a project is created first.
    if (isWanted && !session_.GetComposition()) session_.CreateProject();
    // The file is kept after a failure, so that the drawing can be offered again.
    if (isWanted && !AddSketch(image)) return false;
    std::remove(path.c_str());
    return isWanted;
}

std::string MVSketchContainer::Save(const LImageBuffer& image) {
    if (folder_.empty()) folder_ = MakeRunFolder();
    // The number is used up even if saving fails, so the next attempt gets a new name.
    const std::string path = JoinPath(folder_, FormatString("Sketch_%i.png", next_++));
    if (!SaveImageFile(image, path)) return {};
    files_.insert(path);
    return path;
}

bool MVSketchContainer::AddSketch(const LImageBuffer& image) {
    const std::string path = Save(image);
    LPlainTaskContext task;
    // If the file was written but can't be loaded, its path is already in files_, and it is
    // deleted at the end.
    const auto picture = path.empty() ? nullptr : session_.GetMediaFiles().LoadFile(task, path);
    if (!picture || !session_.GetComposition()) {
        session_.requests.Send(editor::ShowFailure{"Не удалось сохранить эскиз"});
        return false;
    }
    // The edit begins only after everything that can fail, so a failure leaves no step in the
    // project.
    MVEdit edit(session_, "Добавить эскиз в проект");
    MVObject& object = AddObject(session_, edit, picture->CreateObject());
    object.isSketch = true;
    const double width = session_.GetComposition()->GetAspect();
    // Scaling both axes by the aspect makes the image as wide as the composition. With an aspect
    // of 1.5, an image of 1 x 0.667 becomes 1.5 x 1.
    object.GetTransform().GetScale().constant = {width, width};  // the image is one unit wide
    return true;
}

/*
 * Links the platform's drag and drop to handlers chosen by format. A target collects its kinds
 * through the Accept methods and then attaches to views, which get the list of formats and a
 * pointer back to the target; kinds added later are unknown to views already attached. Objects of
 * this program travel as a pointer in `dragged`, and their format only names the type. Files
 * arrive as paths or as promises that are fetched first, and both are delivered by a posted call.
 */
#include "gui/input/drag.h"

#include <algorithm>

#include "corelib/files/folder_tree.h"
#include "corelib/files/temporary.h"
#include "gui/input/promised_drop.h"
#include "gui/windows/window.h"
#include "platform/promised_files.h"
#include "platform/text.h"

using platform::DragInfo;
using platform::Point;
using platform::View;

namespace {

constexpr const char* kFiles = "text/uri-list";
// Only the address matters: it is the key under which a view keeps its LDropTarget.
const char targetKey = 0;  // in the bags of views

const void* dragged = nullptr;  // the dragged data, while StartDrag is running

LPromisedFilesReceiver receivePromisedFiles;

// Source and target must name exactly the same type; a base class gives another format and doesn't
// match.
std::string FormatOf(const std::type_info& type) { return std::string("application/x-dragged-") + type.name(); }

// Returns a new folder into which the other program writes the files, or "" if it refuses. The folder isn't a cache,
// since projects will use the files.
std::string TakePromisedFiles(const DragInfo& drag) {
    const std::string folder = MakeTemporaryFolder(MakeAppDataSubfolder("Dropped"));
    // An empty folder name means that no folder could be made, and then the other program isn't
    // asked at all.
    if (folder.empty() || platform::takePromisedFiles(drag, folder)) return folder;
    DeleteFolderTree(folder);
    return {};
}

}  // namespace

void SetPromisedFilesReceiver(LPromisedFilesReceiver receiver) { receivePromisedFiles = std::move(receiver); }

LDropTarget* LDropTarget::Of(const View& view) { return reinterpret_cast<LDropTarget*>(view.word(&targetKey)); }

void LDropTarget::AcceptObject(const std::type_info& type, ObjectHandler dropped, ObjectHandler over) {
    const auto withObject = [](ObjectHandler handler) -> DragHandler {
        // Stays empty, so that Move can tell that there is no handler.
        if (!handler) return {};
        return [handler = std::move(handler)](const DragInfo&, Point at) {
            // Null if the drag wasn't started by StartDragOfObject here, for example if another
            // running copy of the program offers the same format.
            if (dragged) handler(dragged, at);
        };
    };
    kinds_.push_back({FormatOf(type), withObject(std::move(dropped)), withObject(std::move(over))});
}

void LDropTarget::AcceptFiles(std::function<void(const std::vector<std::string>&, Point)> dropped,
                              std::function<void(Point)> over) {
    const auto moved = [over = std::move(over)](const DragInfo&, Point at) {
        if (over) over(at);
    };
    const auto deliver = [dropped = std::move(dropped)](std::vector<std::string> paths, Point at) {
        std::ranges::sort(paths, [](const std::string& a, const std::string& b) {
            return platform::collate(a, b, true, true) < 0;  // as file panels list them
        });
        dropped(paths, at);
    };
    const auto receive = [this, deliver](const DragInfo& drag, Point at) {
        // The paths are copied, since `drag` is a reference that the posted call may outlive.
        if (!drag.paths.empty()) return filesDropped_.PostNotifyData([=, paths = drag.paths] { deliver(paths, at); });
        if (!receivePromisedFiles || !platform::promisesFiles(drag)) return;
        // TakePromisedFiles runs right here, while `drag` is valid; only the receiver runs later.
        // It also gets the folder "" after a refusal. The link is captured as well, so that
        // nothing of this object is needed once the receiver returns.
        filesDropped_.PostNotifyData([=, this, folder = TakePromisedFiles(drag), link = filesDropped_.Link()] {
            LWindow* const owner = views_.empty() ? nullptr : GetWindowOfView(views_[0].get());
            std::vector<std::string> paths;
            if (receivePromisedFiles(owner, folder, paths) != LResult::Done) return;
            link.PostNotifyData([=] { deliver(paths, at); });  // not at once, since this target may be gone
        });
    };
    kinds_.push_back({kFiles, receive, moved});
}

void LDropTarget::AttachToWindow(LWindow& window) {
    if (window.GetView()) AttachToView(*window.GetView());
}

void LDropTarget::AttachToControl(LWindow& window, int id) {
    View* control = window.FindControl(id);
    // The content of a scroll view takes the drops, not the frame around it.
    if (const auto* scroller = dynamic_cast<platform::ScrollView*>(control)) control = scroller->document();
    if (control) AttachToView(*control);
}

void LDropTarget::AttachToView(View& view) {
    std::vector<std::string> formats;
    for (const Kind& kind : kinds_) formats.push_back(kind.format);
    view.acceptDrops(std::move(formats));
    // A view has room for one target, so a later one replaces this.
    view.setWord(&targetKey, reinterpret_cast<int64_t>(this));
    views_.emplace_back(&view);
}

void LDropTarget::DetachAll() {
    for (const platform::Weak<View>& view : std::exchange(views_, {})) {
        // Skips views that are gone, and those that another target has taken over since; clearing
        // these would cut off the new target.
        if (!view || Of(*view.get()) != this) continue;
        view->acceptDrops({});
        view->setWord(&targetKey, 0);
    }
}

// The order of the offered formats comes first, then the order of the Accept calls. The result
// points into `kinds_`, so it is valid only until a kind is added or the target is deleted.
const LDropTarget::Kind* LDropTarget::FindKind(const DragInfo& drag) const {
    for (const auto& offered : drag.formats) {
        for (const Kind& kind : kinds_) {
            if (std::find(offered.begin(), offered.end(), kind.format) != offered.end()) return &kind;
        }
    }
    return nullptr;
}

int LDropTarget::Enter(const DragInfo& drag, Point at) {
    if (onEnter && FindKind(drag)) onEnter(at);
    // The `over` handler thus also runs on entry, after `onEnter`.
    return Move(drag, at);
}

int LDropTarget::Move(const DragInfo& drag, Point at) {
    const Kind* const kind = FindKind(drag);
    if (kind && kind->over) kind->over(drag, at);
    return kind ? 1 : 0;
}

void LDropTarget::Leave() {
    if (onLeave) onLeave();
}

bool LDropTarget::Drop(const DragInfo& drag, Point at) {
    const Kind* const kind = FindKind(drag);
    if (!kind) return false;
    const DragHandler dropped = kind->dropped;  // a copy, since the handler may close the window and delete this object
    dropped(drag, at);
    return true;
}

bool StartDragOfObject(View& source, const std::type_info& type, const void* data, const LDragImage& shown,
                       std::function<void(Point)> moved) {
    // There is one `dragged` for the whole program, so a second drag during the first is refused.
    if (dragged) return false;
    // Handlers for objects run inside startDrag and read this pointer, so `data` must stay alive
    // until this function returns.
    dragged = data;
    const int operation =
        platform::startDrag(source, {{{{FormatOf(type), ""}}}}, shown.image, shown.pointer, std::move(moved));
    dragged = nullptr;
    return operation != 0;
}

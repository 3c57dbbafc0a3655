/*
 * Switches, adds, copies, deletes and refits whole compositions, with an MVEdit around the
 * changes. Activating, adding and copying first call LeaveEditMode, which can open an edit of its
 * own and replace the project, so pointers into the project are looked up after it. Activating and
 * copying then go through LoadComposition, which shows a progress dialog for larger compositions
 * and lets the user cancel.
 */
#include "editor/commands/composition_commands.h"

#include <algorithm>
#include <functional>

#include "corelib/text/format.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"
#include "imaging/core/rational.h"
#include "project/project_items.h"

namespace {

constexpr uint64_t kFinestAspect = 10'000;

// Runs `load`, which works on all objects of a composition. If there are many, a dialog shows the progress and lets the
// user cancel before anything has changed.
void LoadComposition(MVEditorSession& session, const MVSourceComposition& composition, const std::string& action,
                     const char* detail, const std::function<void(LTaskContext& task)>& load) {
    constexpr size_t kFewObjects = 10;     // up to this number no dialog is needed
    constexpr size_t kManyObjects = 5000;  // above this number, the dialog is painted before `load` begins
    constexpr uint32_t kFirstPaint = 50;   // in milliseconds; enough to paint the dialog
    // Counts the direct children. Up to 10 load at once without a dialog, 11 to 5000 load as soon
    // as the task starts, and from 5001 on the task sleeps 50 ms first; if Sleep reports a stop,
    // `load` isn't called at all.
    const size_t count = composition.GetChildren().size();
    if (count <= kFewObjects) {
        LPlainTaskContext task;
        return load(task);
    }
    // `run` refers to locals of this function, and `load` to those of its caller, so the task has
    // to be finished before Send returns.
    const auto run = [&](LTaskContext& task) {
        task.SetStatusLine(action, 0);
        task.SetStatusLine(detail, 1);
        task.BeginIndeterminateProgress();
        if (count <= kManyObjects || !task.Sleep(kFirstPaint)) load(task);
    };
    session.requests.Send(editor::DoLongTask{"Загрузка композиции", run});
}

// Children move together with their parents.
template <class Action>
void ForEachTopLevelObject(MVSourceComposition& composition, Action action) {
    // Scaling or shifting a child as well would apply the change twice, since its parent passes it
    // on.
    for (MVObject& object : composition.Objects()) {
        if (!composition.FindParentObject(object)) action(object.GetTransform());
    }
}

}  // namespace

void ChangeActiveComposition(MVEditorSession& session, MVSerial composition, const char* undoName) {
    const MVProject& project = session.GetProject();
    if (composition == project.activeComposition || !project.FindComposition(composition)) return;
    LeaveEditMode(session);  // may undo the beginning of a drawing, and with it replace the project
    const MVSourceComposition* const chosen = project.FindComposition(composition);
    if (!chosen) return;
    LoadComposition(session, *chosen, FormatString("Opening %s", chosen->name), "Загрузка объектов",
                    [&](LTaskContext& task) {
                        MVEdit edit(session, undoName);
                        edit.ChangeSelection(MVChange::Structure);
                        if (task.ShouldStop()) return;
                        session.GetProject().activeComposition = composition;
                        KeepSelected(session);  // nothing was clicked there yet
                    });
}

std::unique_ptr<MVSourceComposition> MakeComposition(const MVProject& project) {
    auto composition =
        std::make_unique<MVSourceComposition>(MakeDefaultCompositionName(project), LAspectRatio{16, 9}, kNewDuration);
    const MVSourceComposition* const active = project.GetActiveComposition();
    // Without an active composition the setting is off.
    composition->previousKeyOverlay = active && active->previousKeyOverlay;
    return composition;
}

void AddComposition(MVEditorSession& session, std::unique_ptr<MVSourceComposition> composition) {
    // Comes before the edit is opened, since leaving the mode can open an edit of its own and may
    // undo a drawing.
    LeaveEditMode(session);
    MVEdit edit(session, "Добавить новую композицию");
    AddActiveComposition(edit.ChangeProject(), std::move(composition));
}

void CopyComposition(MVEditorSession& session) {
    LeaveEditMode(session);
    const MVSourceComposition* const active = session.GetComposition();
    if (!active) return;
    LoadComposition(session, *active, "Создание копии композиции...", "Добавление объектов", [&](LTaskContext& task) {
        // The event loop may have run meanwhile.
        const MVSourceComposition* const composition = session.GetComposition();
        if (!composition) return;
        auto copy = CloneNode(*composition);
        RememberPhotos(*composition, *copy);
        RememberWholes(*composition, *copy);
        // A copy that was cancelled leaves the project alone, since the edit begins after this
        // check.
        if (task.ShouldStop()) return;
        MVEdit edit(session, "Добавить копию композиции");
        MVProject& project = edit.ChangeProject();
        copy->name = MakeDefaultCompositionName(project);
        AddActiveComposition(project, std::move(copy));
    });
}

std::string GetDeletionQuestion(const MVEditorSession& session) {
    const MVSourceComposition* const active = session.GetComposition();
    if (!active) return "";
    // That the composition has objects is mentioned only when nothing uses it. An unused, empty
    // one gives "", so it can be deleted without asking.
    const int compositions = CountCompositionsUsingItem(session.GetProject(), *active);
    const int copied = session.GetClipboard().CountItemsUsing(*active);
    std::string text;
    if (compositions || copied) {
        text = FormatString("%s используется в:\n", active->name);
        if (compositions) {
            text += FormatString("%d %s.\n", compositions, compositions == 1 ? "Композиция" : "композиции");
        }
        if (copied) {
            text += FormatString("%d %s.\n", copied, copied == 1 ? "элемент буфера обмена" : "элементы буфера обмена");
        }
    } else if (!active->GetChildren().empty()) {
        text = FormatString("%s не пуст.\n", active->name);
    }
    return text.empty() ? "" : text + "Вы уверены, что хотите удалить ее из проекта?";
}

void DeleteComposition(MVEditorSession& session) {
    const MVSourceComposition* const active = session.GetComposition();
    if (!active) return;
    MVEdit edit(session, "Удалить композицию");
    MVProject& project = edit.ChangeProject();
    const auto place = std::ranges::find(project.compositions, active, [](const auto& each) { return each.get(); });
    // The composition to show next is found before the removal shifts the indexes: the one before
    // the deleted one, or the new first one. Deleting index 2 of three activates index 1, and
    // deleting index 0 activates what moves to index 0.
    const auto before = place == project.compositions.begin() ? 0 : place - project.compositions.begin() - 1;
    // Needs `active`, so it comes before the removal from the project.
    session.GetClipboard().RemoveItemsUsing(*active);
    RemoveItemFromProject(project, *active);
    const bool isLast = project.compositions.empty();
    // 0 stands for no active composition.
    project.activeComposition = isLast ? 0 : project.compositions[static_cast<size_t>(before)]->Serial();
    if (!isLast) KeepSelected(session);  // nothing was clicked there yet
}

void FitCompositionToObjects(MVEditorSession& session) {
    const MVSourceComposition* const active = session.GetComposition();
    if (!active || active->GetChildren().empty()) return;
    const MVRectangle extent = ComputeObjectsExtent(*active, active->currentTime);
    const double width = extent.width(), height = extent.height();
    // Written this way, the test also rejects an extent that isn't a number.
    if (!(width > 0 && height > 0)) return;
    const LRational shape = LRational::FromDouble(width / height, kFinestAspect);
    if (shape.numerator < 1 || shape.denominator < 1) return;  // a line has no area

    MVEdit edit(session, "Подогнать соотношение сторон композиции");
    MVProject& project = edit.ChangeWithUses();
    MVSourceComposition& composition = *project.GetActiveComposition();
    // The composition is 1 high and `newWidth` wide. Objects covering 4 by 2 give a shape of 2:1,
    // a width of 2 and a factor of min(2 / 4, 1 / 2) = 0.5. The smaller factor makes both sides
    // fit if the rounded shape differs a little from the real one.
    const double newWidth = shape.ToDouble(), factor = std::min(newWidth / width, 1 / height);
    const auto scale = [=](MVPoint value) { return value * factor; };
    ForEachTopLevelObject(composition, [&](MVTransform& transform) {
        transform.GetPosition().MapValues(scale, scale);
        transform.GetScale().MapValues(scale, scale);
    });
    // Measured again after scaling. Subtracting the centre of the new frame puts it at the origin:
    // with left 3 and top 1 in the example, the offset is (4, 1.5).
    const MVRectangle now = ComputeObjectsExtent(composition, composition.currentTime);
    const MVPoint offset = {now.left + newWidth / 2, now.top + 0.5};
    ForEachTopLevelObject(composition, [&](MVTransform& transform) {
        transform.GetPosition().MapValues([=](MVPoint value) { return value - offset; },
                                          [](MVPoint value) { return value; });
    });
    SetCompositionAspect(project, composition, {shape.numerator, shape.denominator}, factor, MVPoint{} - offset);
}

/*
 * Builds the context menus of the canvas and carries out what is chosen. ShowPathMenu goes by the
 * mark under the pointer: a vertex gets its menu, a key of a motion path is deleted at once, and
 * otherwise a segment is looked for. ChangePaths gathers conversions and closing into one undo
 * step. Entries look up the composition again when they run instead of keeping a pointer to it.
 */
#include "canvas/path_menu.h"

#include <algorithm>

#include "corelib/settings/variants.h"
#include "editor/command_ids.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_list.h"
#include "editor/write_value.h"
#include "editor_dialogs/menu_parts.h"
#include "gui/paint/paint_control.h"
#include "gui/units.h"

namespace {

constexpr double kReach = UnitX(0.5);
constexpr char kChangeVertex[] = "Change vertex", kSetHandles[] = "Установить контрольные точки по умолчанию";

// Puts the handles along the line to a neighbour, half as long as that. The first two vertices use
// the next one if there is one, others the previous one, whose direction the negative divisor
// reverses: from x = 4 with the previous vertex at 2, the handle is at 4 + (2 - 4) / -2 = 5.
void ConvertVertex(MVVertexPath& path, size_t vertex, bool toCurve, double time) {
    if (!toCurve) return path.ClearHandles(vertex);
    const bool takesNext = vertex < 2 && vertex + 1 < path.GetVertexCount();
    const auto [before, after] = path.GetNeighbours(vertex, path.GetVertexCount());
    const size_t neighbour = takesNext ? after : before;
    const std::optional<MVPoint> at = path.GetVertexPoint(vertex, time), to = path.GetVertexPoint(neighbour, time);
    if (at && to) path.SetMirroredHandles(vertex, *at + (*to - *at) / (takesNext ? 2 : -2), time);
}

// Calls `change` for each edited path, if there still are any, as one undo step. The paths get the usual layout, in
// which all handles bend them.
template <class Change>
void ChangePaths(MVEditorSession& session, const char* undoName, Change change) {
    MVSourceComposition* const composition = session.GetComposition();
    // Returns before MVEdit exists, so nothing is begun without a path.
    if (!composition || ListEditedPaths(*composition).empty()) return;
    MVObject& object = *composition->GetEditedObject();
    MVEdit edit(session, undoName);
    StartWriting(edit, *composition, object, *ListEditedPaths(*composition)[0]);
    edit.KeepOnSlide(object);  // all keys of a path have the same kinds of vertices
    const double time = object.GetLocalTime(composition->currentTime);
    for (MVVertexPath* path : ListEditedPaths(*composition)) {
        path->ConvertFlatLayout();
        change(*path, time);
    }
}

template <class Change>
void ChangeSelectedVertices(MVEditorSession& session, const char* undoName, Change change) {
    ChangePaths(session, undoName, [&](MVVertexPath& path, double time) {
        // `change` may alter handles but must not add or remove vertices, since this goes by
        // index. It reaches all edited paths, not only the clicked one.
        for (size_t i = 0; i < path.GetVertexCount(); ++i) {
            if (path.IsVertexSelected(i)) change(path, i, time);
        }
    });
}

void ClosePaths(MVEditorSession& session) {
    ChangePaths(session, kChangeVertex, [](MVVertexPath& path, double) {
        // The flag is for the whole path, figureEnds for its single figures; ShowVertexMenu takes
        // either for open.
        path.openPath = false;
        std::ranges::replace(path.figureEnds, char{MVPathLayout::Open}, char{MVPathLayout::Closed});
    });
}

void ShowVertexMenu(const MVCanvasView& view, LPaintControl& canvas, const MVVertexHit& hit) {
    // A vertex outside the selection becomes the only one selected. One inside keeps the
    // selection, so that the menu acts on all of it.
    if (!hit.path->IsVertexSelected(hit.vertex)) {
        DeselectVertices(*view.session.GetComposition());
        hit.path->SelectVertex(hit.vertex);
        view.session.Notify({MVChange::Selection});
    }
    MVEditorSession& session = view.session;
    LMenu menu;
    menu.Add("Удалить выбранные вершины", [&session] {
        const MVSourceComposition* const composition = session.GetComposition();
        if (composition && !ListEditedPaths(*composition).empty()) session.commands.Run(session, kCmdDelete);
    });
    // The clicked vertex decides which entry appears, but it acts on all selected ones, with or
    // without handles.
    if (hit.path->HasHandles(hit.vertex)) {
        menu.Add("Удалить контрольные точки", [&session] {
            ChangeSelectedVertices(session, "Удалить контрольные точки вершины",
                                   [](MVVertexPath& path, size_t vertex, double) { path.ClearHandles(vertex); });
        });
    } else {
        menu.Add(kSetHandles, [&session] {
            ChangeSelectedVertices(session, kSetHandles, [](MVVertexPath& path, size_t vertex, double time) {
                path.SetDefaultControlPoints(vertex, time);
            });
        });
    }
    if (IsVariantOn("Convertvertex")) {
        const auto convert = [&session](bool toCurve) {
            // Copies toCurve, since the parameter is gone when the entry is chosen.
            return [&session, toCurve] {
                ChangeSelectedVertices(session, kChangeVertex, [=](MVVertexPath& path, size_t vertex, double time) {
                    ConvertVertex(path, vertex, toCurve, time);
                });
            };
        };
        menu.Add("Конвертировать в угол", convert(false));
        menu.Add("Конвертировать в кривую", convert(true));
    }
    if (IsVariantOn("Closepath")) {
        const auto isOpen = [](const MVVertexPath* path) {
            return path->openPath || path->flatLayout || std::ranges::count(path->figureEnds, MVPathLayout::Open) > 0;
        };
        menu.Add("Закрыть контур", [&session] { ClosePaths(session); }).enabled =
            std::ranges::any_of(ListEditedPaths(*session.GetComposition()), isOpen);
    }
    menu.ShowPopupMenuAtMouse(canvas);
}

// `at` is where the user clicked, on that segment.
void AddVertex(const MVCanvasView& view, MVSerial path, int segment, platform::Point at) {
    MVSourceComposition* const composition = view.session.GetComposition();
    if (!composition) return;
    // The serial stands in for a pointer, which might not outlive the menu. If no edited path has
    // it, nothing happens.
    for (MVVertexPath* each : ListEditedPaths(*composition)) {
        if (each->Serial() != path) continue;
        const bool isMask = composition->GetSelectionMode() == MVSelectionMode::Masks;
        MVEdit edit(view.session, isMask ? "Добавить вершину маски" : "Добавить вершину фигуры");
        MVObject& object = edit.Change(*composition->GetEditedObject());
        const double time = object.GetLocalTime(composition->currentTime);
        const MVPoint place = object.WorldToLocal(view.ViewToComposition(at), time);
        // Parts that share the vertices get the new one on the same segment, each at its own start
        // time, so that their vertices still correspond. A mask is changed alone.
        for (MVObject* const part : isMask ? std::vector<MVObject*>() : ListPartsWithSameVertices(object)) {
            auto& outline = static_cast<MVVertexPath&>(*FindLook(edit.Change(*part), MVPropertyId::VertexPath));
            outline.InsertVertex(place, static_cast<size_t>(segment), static_cast<double>(part->inPoint));
        }
        const size_t added = each->InsertVertex(place, static_cast<size_t>(segment), time);
        DeselectVertices(*composition);
        each->SelectVertex(added);
    }
}

bool ShowSegmentMenu(const MVCanvasView& view, LPaintControl& canvas, platform::Point at) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    const std::vector<MVVertexPath*> paths = ListEditedPaths(composition);
    if (paths.empty() || !view.HasMarks()) return false;
    const MVObject& object = *composition.GetEditedObject();
    const double time = object.GetLocalTime(composition.currentTime);
    // From the object to the composition and on to the canvas; the left matrix applies first.
    const MVMatrix toCanvas = object.GetTransform().GetWorldMatrix(time) * view.GetMatrix();
    // A segment 1.5 away is found in the second round, before one 2.5 away, even if the path of
    // that one comes first. Within a round the order of the paths decides.
    for (double reach = 1; reach <= kReach; ++reach) {  // so that the nearest segment is found first
        for (const MVVertexPath* path : paths) {
            const int segment = path->HitTestSegment(at, toCanvas, time, reach);
            if (segment < 0) continue;
            LMenu menu;
            // Holds the view by reference, so it must live until the menu is done.
            menu.Add("Добавить вершину",
                     [&view, serial = path->Serial(), segment, at] { AddVertex(view, serial, segment, at); });
            menu.ShowPopupMenuAtMouse(canvas);
            return true;
        }
    }
    return false;
}

// Needs a point whose key still exists in the position of its object.
void DeleteKey(MVEditorSession& session, const MVMotionPoint& point) {
    MVEdit edit(session, "Удалить ключ анимации");
    MVPointParameter& position = edit.Change(*point.object).GetTransform().GetPosition();
    position.RemoveKey(*position.FindKey(point.key));
    session.GetComposition()->KeepObjects();
}

}  // namespace

// True means that the click is used up, also by deleting a key. The end of a handle is neither
// vertex nor key and falls through to the segments.
bool ShowPathMenu(const MVCanvasView& view, LPaintControl& canvas, platform::Point at, const MVCanvasMark& mark) {
    if (mark.vertex && mark.vertex.part == MVVertexHit::Vertex) {
        ShowVertexMenu(view, canvas, mark.vertex);
    } else if (mark.point && mark.point.part == MVMotionPoint::Key) {
        DeleteKey(view.session, mark.point);
    } else {
        return ShowSegmentMenu(view, canvas, at);
    }
    return true;
}

void ShowCanvasMenu(const MVCanvasView& view, LPaintControl& canvas) {
    MVEditorSession& session = view.session;
    if (!session.GetComposition()) return;
    LMenu menu;
    const auto add = [&](int command, const char* title) {
        // Unknown commands are left out; known ones that can't run now appear disabled.
        if (!session.commands.Find(command)) return;
        AddCommand(menu, session, {command, title}).enabled = session.commands.IsEnabled(session, command);
    };
    add(kCmdPaste, "Вставить");
    menu.AddSeparator();
    add(kCmdCompositionSettings, "Настройки композиции");
    add(kCmdBackground, "Фон композиции");
    menu.Add(session.GetComposition()->previousKeyOverlay ? "Скрыть предыдущий ключ в качестве наложения"
                                                          : "Показать предыдущий ключ в качестве наложения",
             [&session] {
                 if (!session.GetComposition()) return;
                 // Flips the value found now; the title shows the one from when the menu was
                 // built.
                 session.GetComposition()->previousKeyOverlay ^= true;
                 session.Notify({MVChange::View});
             });
    menu.ShowPopupMenuAtMouse(canvas);
}

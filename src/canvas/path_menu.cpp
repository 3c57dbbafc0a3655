#include "canvas/path_menu.h"

#include <algorithm>

#include "canvas/edited_paths.h"
#include "canvas/motion_path.h"
#include "corelib/settings/variants.h"
#include "editor/command_ids.h"
#include "editor/edit.h"
#include "gui/input/menu.h"
#include "gui/paint/paint_control.h"
#include "gui/units.h"

namespace {

enum Command {
    kAddVertex = 1,
    kDeleteVertices,
    kSetHandles,
    kRemoveHandles,
    kToggleOverlay = 7,
    kToCurve = 9,
    kToCorner,
    kClosePath,
};

constexpr double kReach = UnitX(0.5);

// Marks the segments at the vertex as curves or lines, for paths that store this for each segment.
void MarkSegments(MVVertexPath& path, size_t vertex, bool areCurves) {
    if (!path.flatLayout && path.curveFlags.empty()) return;
    path.curveFlags.resize(path.GetVertexCount());
    if (vertex > 0) path.curveFlags[vertex - 1] = areCurves;
    path.curveFlags[vertex] = areCurves;
    path.smoothedStroke = true;
}

void ConvertVertex(MVVertexPath& path, size_t vertex, bool toCurve, double time) {
    if (!toCurve) {
        path.ClearHandles(vertex);
    } else {
        const bool takesNext = vertex < 2 && vertex + 1 < path.GetVertexCount();
        const size_t neighbour = takesNext ? vertex + 1 : vertex - 1;
        const std::optional<MVPoint> at = path.GetVertexPoint(vertex, time), to = path.GetVertexPoint(neighbour, time);
        if (!at || !to) return;
        path.SetMirroredHandles(vertex, (*at + *to) / 2, time);
    }
    MarkSegments(path, vertex, toCurve);
}

template <class Action>
void ForEachSelected(const MVSourceComposition& composition, Action action) {
    for (MVVertexPath* path : ListEditedPaths(composition)) {
        for (size_t i = 0; i < path->GetVertexCount(); ++i) {
            if (path->IsVertexSelected(i)) action(*path, i);
        }
    }
}

const char* GetName(int command, bool isMask) {
    switch (command) {
        case kAddVertex: return isMask ? "Добавить вершину маски" : "Добавить вершину фигуры";
        case kSetHandles: return "Установить контрольные точки по умолчанию";
        case kRemoveHandles: return "Удалить контрольные точки вершины";
        default: return "Change vertex";
    }
}

void Run(MVEditorSession& session, int command) {
    MVSourceComposition* const composition = session.GetComposition();
    if (!command || !composition || ListEditedPaths(*composition).empty()) return;
    if (command == kDeleteVertices) {
        session.commands.Run(session, kCmdDelete);
        return;
    }
    MVEdit edit(session, GetName(command, composition->GetSelectionMode() == MVSelectionMode::Masks));
    const double time = edit.Change(*composition->GetEditedObject()).GetLocalTime(composition->currentTime);
    ForEachSelected(*composition, [&](MVVertexPath& path, size_t vertex) {
        switch (command) {
            case kSetHandles: return path.SetDefaultControlPoints(vertex, time);
            case kRemoveHandles: return path.ClearHandles(vertex);
            case kToCurve:
            case kToCorner: return ConvertVertex(path, vertex, command == kToCurve, time);
            default: return;
        }
    });
    if (command != kClosePath) return;
    for (MVVertexPath* path : ListEditedPaths(*composition)) {
        path->openPath = path->flatLayout = path->smoothedStroke = false;
        path->curveFlags.clear();
        std::ranges::replace(path->figureEnds, char{MVPathLayout::Open}, char{MVPathLayout::Closed});
    }
}

void ShowVertexMenu(const MVCanvasView& view, LPaintControl& canvas, const MVVertexHit& hit) {
    if (!hit.path->IsVertexSelected(hit.vertex)) {
        DeselectVertices(*view.session.GetComposition());
        hit.path->SelectVertex(hit.vertex);
        view.session.Notify({MVChange::Selection});
    }
    LMenu menu;
    menu.AddItem(kDeleteVertices, "Удалить выбранные вершины");
    if (hit.path->HasHandles(hit.vertex)) {
        menu.AddItem(kRemoveHandles, "Удалить контрольные точки");
    } else {
        menu.AddItem(kSetHandles, "Установить контрольные точки по умолчанию");
    }
    if (IsVariantOn("Convertvertex")) {
        menu.AddItem(kToCorner, "Конвертировать в угол");
        menu.AddItem(kToCurve, "Конвертировать в кривую");
    }
    if (IsVariantOn("Closepath")) {
        const auto isOpen = [](const MVVertexPath* path) {
            return path->openPath || path->flatLayout || std::ranges::count(path->figureEnds, MVPathLayout::Open) > 0;
        };
        menu.AddItem(kClosePath, "Закрыть контур");
        menu.EnableItem(kClosePath, std::ranges::any_of(ListEditedPaths(*view.session.GetComposition()), isOpen));
    }
    Run(view.session, menu.ChooseAtMouse(canvas));
}

bool ShowSegmentMenu(const MVCanvasView& view, LPaintControl& canvas, platform::Point at) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    for (const MVVertexPath* path : ListEditedPaths(composition)) {
        const MVObject& object = *composition.GetEditedObject();
        const double time = object.GetLocalTime(composition.currentTime);
        const MVMatrix toCanvas = object.GetTransform().GetWorldMatrix(time) * view.GetMatrix();
        const int segment = path->HitTestSegment(at, toCanvas, time, kReach);
        if (segment < 0) continue;

        const MVSerial serial = path->Serial();
        LMenu menu;
        menu.AddItem(kAddVertex, "Добавить вершину");
        if (menu.ChooseAtMouse(canvas) != kAddVertex || !view.session.GetComposition()) return true;
        for (MVVertexPath* each : ListEditedPaths(*view.session.GetComposition())) {
            if (each->Serial() != serial) continue;
            MVSourceComposition& now = *view.session.GetComposition();
            MVEdit edit(view.session, GetName(kAddVertex, now.GetSelectionMode() == MVSelectionMode::Masks));
            const MVPoint place = edit.Change(*now.GetEditedObject()).WorldToLocal(view.ViewToComposition(at), time);
            const size_t added = each->InsertVertex(place, static_cast<size_t>(segment), time);
            DeselectVertices(now);
            each->SelectVertex(added);
        }
        return true;
    }
    return false;
}

bool DeleteKey(const MVCanvasView& view, platform::Point at) {
    const MVMotionPoint point = HitTestMotionPath(view, at);
    if (!point || point.part != MVMotionPoint::Key) return false;
    MVEdit edit(view.session, "Удалить ключ анимации");
    MVPointParameter& position = edit.Change(*point.object).GetTransform().GetPosition();
    position.RemoveKey(*position.FindKey(point.key));
    return true;
}

}  // namespace

bool ShowPathMenu(const MVCanvasView& view, LPaintControl& canvas, platform::Point at) {
    if (!view.session.GetComposition()) return false;
    if (const MVVertexHit hit = HitTestVertices(view, at); hit && hit.part == MVVertexHit::Vertex) {
        ShowVertexMenu(view, canvas, hit);
        return true;
    }
    return ShowSegmentMenu(view, canvas, at) || DeleteKey(view, at);
}

void ShowCanvasMenu(const MVCanvasView& view, LPaintControl& canvas) {
    MVEditorSession& session = view.session;
    if (!session.GetComposition()) return;
    LMenu menu;
    const auto add = [&](int command, const char* title) {
        if (!session.commands.Find(command)) return;
        menu.AddItem(command, title);
        menu.EnableItem(command, session.commands.IsEnabled(session, command));
    };
    add(kCmdPaste, "Вставить");
    menu.AddSeparator();
    add(kCmdCompositionSettings, "Настройки композиции");
    add(kCmdBackground, "Фон композиции");
    menu.AddItem(kToggleOverlay, session.GetComposition()->previousKeyOverlay
                                     ? "Скрыть предыдущий ключ в качестве наложения"
                                     : "Показать предыдущий ключ в качестве наложения");
    const int chosen = menu.ChooseAtMouse(canvas);
    if (chosen == kToggleOverlay && session.GetComposition()) {
        session.GetComposition()->previousKeyOverlay ^= true;
        session.Notify({MVChange::View});
    } else if (chosen) {
        session.commands.Run(session, chosen);
    }
}

/*
 * Holds the table of canvas tools and derives from it the tool commands, the cursors and the
 * canvas hint. Choosing a tool through its command stores it in the session. A press on the canvas
 * belongs to the press function of a row, which returns the gesture that follows the pointer, or
 * null when there is nothing to drag. The session's current tool and its selection are the shared
 * state: the eraser and fill commands test the selection before they are enabled, and
 * GetCanvasHint reads both to pick its text.
 */
#include "canvas/tools/tools.h"

#include <algorithm>

#include "canvas/gestures/draw_shape.h"
#include "canvas/gestures/edit_path.h"
#include "canvas/gestures/erase.h"
#include "canvas/tools/fill_tool.h"
#include "canvas/tools/select_tool.h"
#include "canvas/tools/text_tool.h"
#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/conditions.h"
#include "gui/paint/pictures.h"

using platform::Cursor;

namespace {

constexpr char kPathHint[] =
    "Нажмите на холст для добавления вершины.\nНажмите и перетащите курсор, чтобы начать кривую. Нажмите Esc для "
    "завершения редактирования.";

constexpr char kEndTextHint[] = "Нажмите (Esc), чтобы завершить редактирование текста.";

// The extra constructor arguments are template parameters, so each instance has the plain
// signature of MVToolRow::press and fits into a constexpr row. Start<MVDrawLine, true>, for
// example, passes true as the third argument.
template <class Gesture, auto... arguments>
std::unique_ptr<MVGesture> Start(const MVCanvasView& view, const MVPointer& pointer) {
    return std::make_unique<Gesture>(view, pointer, arguments...);
}

void SetRectangle(MVVertexPath& path, double width, double height) { path.SetRectangle(0, 0, width, height); }
// The path gets a centre and two radii here, not a corner and a size. A box of 40 by 20 gives the
// centre (20, 10) and the radii 20 and 10, which keeps the top left corner of the box at 0.
void SetEllipse(MVVertexPath& path, double width, double height) {
    path.SetEllipse({width / 2, height / 2}, width / 2, height / 2);
}

// While a path is drawn, its vertices can be dragged, so a double click adds only one. The first one closes the path.
MVVertexHit FindVertexToDrag(const MVCanvasView& view, const MVPointer& pointer) {
    // An empty hit counts as false, so at the closing spot the callers add a vertex or show the
    // pencil.
    return ClosesPath(view, pointer.at) ? MVVertexHit() : HitTestVertices(view, pointer.at);
}

template <MVTool tool>
std::unique_ptr<MVGesture> AddVertex(const MVCanvasView& view, const MVPointer& pointer) {
    // The count is read after the test of the hit, because an empty hit has no path to ask.
    const MVVertexHit dragged = FindVertexToDrag(view, pointer);
    // A polyline can lead back to its earlier vertices.
    const bool isLast = dragged && dragged.vertex + 1 == dragged.path->GetVertexCount();
    // With five vertices, a polyline drags just vertex 4, and a press on vertex 2 adds a new
    // vertex there. The other path tools drag whichever vertex was hit.
    if (dragged && (tool != MVTool::Polyline || isLast)) {
        return std::make_unique<MVMoveVertices>(view, pointer, dragged);
    }
    return std::make_unique<MVAddVertex>(view, pointer, tool);
}

// Uses the same test as AddVertex, so that the hand appears where a press would move a vertex. The
// polyline has a fixed cross instead, since it doesn't drag its earlier vertices.
Cursor ShowPathPencil(const MVCanvasView& view, const MVPointer& pointer) {
    return FindVertexToDrag(view, pointer) ? Cursor::Hand : GetResourceCursor(LPicture::CursorPencil);
}

// Returns "" if the selection can be erased.
const char* GetEraserDisabledReason(const MVEditorSession& session) {
    const std::vector<MVObject*> selected = session.GetSelectedObjects();
    // The empty selection has to be ruled out first, because front() below needs an element.
    if (selected.empty()) return "Выделить изображение, видео или фигуру, чтобы использовать «Ластик»";
    if (selected.size() > 1) return "Выберите один объект для использования инструмента «Ластик»";
    const MVNodeType type = selected.front()->Type();
    const bool canErase =
        type == MVNodeType::ImageObject || type == MVNodeType::VideoObject || type == MVNodeType::ShapeObject;
    return canErase ? "" : "«Ластик» доступен только для изображений, видео или фигур";
}

// Erases the object under the pointer. A press beside all objects, or on one that can't be erased, ends the tool.
std::unique_ptr<MVGesture> PressWithEraser(const MVCanvasView& view, const MVPointer& pointer) {
    MVObject* object = view.FindSelectedObject(pointer.at);  // although others may lie on it
    if (!object) object = view.FindFrontObject(pointer.at, false);
    // The object must be selected before the next check, which judges the session's selection and
    // not this pointer. For the same reason, a press on one of two selected objects ends the tool.
    if (object && !object->selected) {
        view.session.GetComposition()->SelectObject(*object);
        view.session.Notify({MVChange::Selection, object->Serial()});
    }
    // The star reads the first character of the reason, which is the terminating zero for "", so
    // the condition holds when there is no reason against erasing.
    if (object && !*GetEraserDisabledReason(view.session)) return std::make_unique<MVErase>(view, pointer, false);
    view.session.SetTool(MVTool::Select);
    return nullptr;
}

Cursor ShowEraser(const MVCanvasView& view, const MVPointer&) { return GetEraserCursor(view); }

// Follows the same contract as GetEraserDisabledReason: "" means that the tool can be used, and
// other texts are shown as the explanation of the disabled command.
const char* GetFillDisabledReason(const MVEditorSession& session) {
    const std::vector<MVObject*> selected = session.GetSelectedObjects();
    if (selected.empty()) return "Select a shape object to use the fill tool";
    if (selected.size() > 1) return "Select a single object to use the Fill tool";
    return selected.front()->Type() == MVNodeType::ShapeObject ? ""
                                                               : "The Fill Tool is only available for shape objects";
}

template <Cursor::Shape shape>
Cursor Always(const MVCanvasView&, const MVPointer&) {
    return shape;
}

template <LPicture::Id picture>
Cursor ShowPicture(const MVCanvasView&, const MVPointer&) {
    return GetResourceCursor(picture);
}

// The command id doubles as the MVTool value, so whole shapes need no enumerator of their own.
// FindTool searches by that value, so a shape's command id must not equal the value of another
// tool.
constexpr MVToolRow Shape(int command, const char* name, const char* addCaption,
                          decltype(MVToolRow::setOutline) setOutline, const char* hint) {
    return {MVTool{command}, command, name, hint, Always<Cursor::Cross>, Start<MVDrawShape>, addCaption, setOutline};
}

// Edit mode is left before the new tool is set. MVUnfinishedObject switches to Select when editing
// ends under a path tool, so in the other order it could undo the choice of such a tool.
void ChooseTool(MVEditorSession& session, MVTool tool) {
    LeaveEditMode(session);
    session.SetTool(tool);
}

// Fills the shape that is clicked next.
void StartFilling(MVEditorSession& session) {
    ChooseTool(session, MVTool::Fill);
    session.GetComposition()->ClearSelection();
    session.Notify({MVChange::Selection});
}

// The new size applies to the next stroke.
void ResizeBrush(MVEditorSession& session, int index) {
    int& size = session.toolSettings.brush.size;
    // Index 0 makes the brush thinner and other values make it thicker, by one step. At size 100 a
    // further step gives 101, which is clamped back to 100.
    size = std::clamp(size + (index ? 1 : -1), 1, 100);
    session.Notify({MVChange::View});
}

}  // namespace

std::span<const MVToolRow> GetTools() {
    // The table is static because the span, and the references that FindTool returns, outlive the
    // call. Select has to stay the first row, since FindTool falls back to it.
    static constexpr MVToolRow kTools[] = {
        {MVTool::Select, 0, "", "", GetSelectToolCursor, PressWithSelectTool},
        Shape(kCmdRectangle, "Прямоугольник", "Добавить прямоугольник", SetRectangle,
              "Нажмите на холст и перетащите курсор для добавления фигуры.\n"
              "Удерживайте Shift, чтобы добавить квадрат."),
        Shape(kCmdEllipse, "Эллипс", "Добавить эллипс", SetEllipse,
              "Нажмите на холст и перетащите курсор для добавления фигуры.\n"
              "Удерживайте Shift, чтобы добавить круг."),
        {MVTool::Freeform, kCmdFreeform, "Произвольная форма", kPathHint, ShowPathPencil, AddVertex<MVTool::Freeform>},
        {MVTool::Polyline, kCmdPolyline, "Полилиния", kPathHint, Always<Cursor::Cross>, AddVertex<MVTool::Polyline>},
        {MVTool::Bezier, kCmdBezier, "Кривая Безье", kPathHint, ShowPathPencil, AddVertex<MVTool::Bezier>},
        {MVTool::Text, kCmdAddText, "Текст", "Нажмите на холст для добавления текста.", Always<Cursor::IBeam>,
         PressWithTextTool},
        {MVTool::AnimatedText, kCmdAnimatedText, "Анимированный текст", "Нажмите на холст для добавления текста.",
         Always<Cursor::IBeam>, PressWithAnimatedTextTool},
        {MVTool::Pencil, kCmdPencil, "Карандаш", "", ShowPicture<LPicture::CursorPencil>, Start<MVDrawLine, true>},
        {MVTool::Line, kCmdLine, "Линия", "", Always<Cursor::Cross>, Start<MVDrawLine, false>},
        {MVTool::Eraser, kCmdEraser, "Ластик", "", ShowEraser, PressWithEraser},
        {MVTool::Restore, 0, "", "", ShowEraser, Start<MVErase, true>},
        {MVTool::Fill, kCmdFill, "Заполнить", "", ShowPicture<LPicture::CursorFill>, PressWithFillTool},
    };
    return kTools;
}

const MVToolRow& FindTool(MVTool tool) {
    // The two calls of GetTools return spans over the same static array, so their iterators can be
    // compared.
    const auto found = std::ranges::find(GetTools(), tool, &MVToolRow::tool);
    return found == GetTools().end() ? GetTools().front() : *found;
}

bool DrawsPaths(MVTool tool) { return tool == MVTool::Freeform || tool == MVTool::Polyline || tool == MVTool::Bezier; }

// Builds the commands from the table and then adjusts a few of them, found again by id. The
// searches are dereferenced without a check, so the rows for text, eraser and fill must stay in
// the table.
std::vector<MVCommand> ListToolCommands() {
    std::vector<MVCommand> commands;
    for (const MVToolRow& row : GetTools()) {
        // Select and Restore have command 0, so they get no entry here.
        if (!row.command) continue;
        commands.push_back(
            {.id = row.command,
             .isEnabled = HasComposition,
             .run = [tool = row.tool](MVEditorSession& session) { ChooseTool(session, tool); },
             .isChecked = [tool = row.tool](const MVEditorSession& session) { return session.GetTool() == tool; },
             .texts = {row.name}});
    }
    // This is a copy and not a reference, because push_back below may move the elements of the
    // vector.
    const MVCommand text = *std::ranges::find(commands, kCmdAddText, &MVCommand::id);
    for (const int id : {kCmdText, kCmdTextOnCanvas, kCmdTextOfMenu}) {  // the same command in other menus and toolbars
        commands.push_back(text);
        commands.back().id = id;
    }
    // Set after the copies were made, so the text for a missing project applies to kCmdAddText and
    // not to its three copies.
    std::ranges::find(commands, kCmdAddText, &MVCommand::id)->texts.noProject =
        "Создать новый проект с помощью инструмента «Добавить текст»";
    // This iterator and the next are valid until the vector grows again, so the brush command is
    // appended after their last use.
    const auto eraser = std::ranges::find(commands, kCmdEraser, &MVCommand::id);
    eraser->isEnabled = [](const MVEditorSession& session) { return !*GetEraserDisabledReason(session); };
    eraser->explain = GetEraserDisabledReason;
    eraser->texts.nothingThere = "Стирать нечего";
    const auto fill = std::ranges::find(commands, kCmdFill, &MVCommand::id);
    // StartFilling clears the selection, after which there is a reason against filling. Without
    // the test for the current tool, the command would be disabled as soon as it had been chosen.
    fill->isEnabled = [](const MVEditorSession& session) {
        return session.GetTool() == MVTool::Fill || !*GetFillDisabledReason(session);
    };
    fill->run = StartFilling;
    fill->explain = GetFillDisabledReason;
    fill->texts.nothingThere = "There is nothing to fill";
    // One entry covers both brush commands, and ResizeBrush tells them apart by its index.
    commands.push_back(
        {.id = kCmdThinnerBrush, .lastId = kCmdThickerBrush, .isEnabled = HasSelection, .run = ResizeBrush});
    return commands;
}

// The first case that applies wins: typing, then the hint of the tool, then the state of the
// selection. Panning is the fallback when nothing more specific can be said.
std::string GetCanvasHint(const MVEditorSession& session) {
    const MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return "";
    const MVSelectionMode mode = composition->GetSelectionMode();
    if (composition->GetEditedObject() && mode == MVSelectionMode::Text) {
        return kEndTextHint;
    }
    const MVToolRow& tool = FindTool(session.GetTool());
    const bool addsText = tool.tool == MVTool::Text || tool.tool == MVTool::AnimatedText;
    // The text tools get two lines, their own hint and how to finish typing, while the other tools
    // with a hint show it alone.
    if (*tool.hint) return addsText ? FormatString("%s\n%s", tool.hint, kEndTextHint) : tool.hint;
    if (tool.tool != MVTool::Select) return kPanningHint;  // the other hints are about what the select tool does
    if (!ListEditedPaths(*composition).empty()) {
        return "Удерживая Ctrl, нажмите и перетащите вершину, чтобы начать кривую.\nЩелкните правой кнопкой мыши по "
               "ребру для добавления вершины. Нажмите Esc для завершения редактирования.";
    }
    // Sounds are skipped, so with a sound and an image selected the hint is about the image.
    for (const MVObject* selected : composition->GetSelectedObjects()) {
        if (selected->Type() != MVNodeType::SoundObject) return BuildCanvasSelectionHint(*composition, *selected);
    }
    return kPanningHint;
}

#include "canvas/tools/tools.h"

#include <algorithm>

#include "canvas/gestures/draw_shape.h"
#include "canvas/tools/select_tool.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"

using platform::Cursor;

namespace {

template <class Gesture, auto... arguments>
std::unique_ptr<MVGesture> Start(const MVCanvasView& view, const MVPointer& pointer) {
    return std::make_unique<Gesture>(view, pointer, arguments...);
}

}  // namespace

std::span<const MVToolRow> GetTools() {
    static constexpr MVToolRow kTools[] = {
        {MVTool::Select, 0, "", "", Cursor::Arrow, PressWithSelectTool},
        {MVTool::Rectangle, kCmdRectangle, "Прямоугольник",
         "Нажмите на холст и перетащите курсор для добавления фигуры. Удерживайте Shift, чтобы добавить квадрат.",
         Cursor::Cross, Start<MVDrawShape, false>},
        {MVTool::Ellipse, kCmdEllipse, "Эллипс",
         "Нажмите на холст и перетащите курсор для добавления фигуры. Удерживайте Shift, чтобы добавить круг.",
         Cursor::Cross, Start<MVDrawShape, true>},
    };
    return kTools;
}

const MVToolRow& FindTool(MVTool tool) {
    const auto found = std::ranges::find(GetTools(), tool, &MVToolRow::tool);
    return found == GetTools().end() ? GetTools().front() : *found;
}

std::vector<MVCommand> ListToolCommands() {
    std::vector<MVCommand> commands;
    for (const MVToolRow& row : GetTools()) {
        if (!row.command) continue;
        commands.push_back(
            {.id = row.command,
             .isEnabled = HasComposition,
             .run = [tool = row.tool](MVEditorSession& session) { session.SetTool(tool); },
             .isChecked = [tool = row.tool](const MVEditorSession& session) { return session.GetTool() == tool; },
             .texts = {row.name}});
    }
    return commands;
}

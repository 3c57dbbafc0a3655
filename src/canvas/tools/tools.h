// The tools of the canvas, a row each: what chooses one, what it tells the user, and what a press with it starts.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

struct MVToolRow {
    MVTool tool;
    int command;  // that chooses it
    const char* name;
    const char* hint;  // "": what is selected tells more
    platform::Cursor (*getCursor)(const MVCanvasView& view, const MVPointer& pointer);
    std::unique_ptr<MVGesture> (*press)(const MVCanvasView& view, const MVPointer& pointer);  // null: it was a click
};

std::span<const MVToolRow> GetTools();
const MVToolRow& FindTool(MVTool tool);

std::vector<MVCommand> ListToolCommands();

inline constexpr char kPanningHint[] =
    "Удерживая клавишу (Пробел) или (Среднюю) кнопку мыши, перетащите мышью, чтобы панорамировать отображение холста.";

// What the user can do on the canvas now; a line each.
std::string GetCanvasHint(const MVEditorSession& session);

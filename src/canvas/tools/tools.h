// The table of drawing tools: the command that selects a tool, its hint, and the gesture that a press starts.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

struct MVToolRow {
    MVTool tool;
    int command;  // selects the tool
    const char* name;
    const char* hint;  // "" if the hint depends on the selection
    platform::Cursor (*getCursor)(const MVCanvasView& view, const MVPointer& pointer);
    // Null if the press was only a click.
    std::unique_ptr<MVGesture> (*press)(const MVCanvasView& view, const MVPointer& pointer);

    // Only for whole shapes. The menus list them by themselves.
    const char* addCaption = "";                                                    // the menu bar's item, and undo's
    void (*setOutline)(MVVertexPath& path, double width, double height) = nullptr;  // with the top left corner at 0
};

std::span<const MVToolRow> GetTools();
const MVToolRow& FindTool(MVTool tool);
bool DrawsPaths(MVTool tool);  // with several clicks

std::vector<MVCommand> ListToolCommands();

inline constexpr char kPanningHint[] =
    "Удерживая клавишу (Пробел) или (Среднюю) кнопку мыши, перетащите мышью, чтобы панорамировать отображение холста.";

// Describes what the user can do on the canvas now, with one hint on each line.
std::string GetCanvasHint(const MVEditorSession& session);

// The drawing tools: each decides what a press on the canvas starts. Those that draw a whole shape, such as a
// rectangle, have no names here, but the numbers of their commands: MVTool{kCmdRectangle}.
#pragma once

enum class MVTool {
    Select,  // selects, moves, rotates and scales objects, and edits vertices
    Freeform,
    Text,
    Pencil,
    Line,
    Eraser,
    Fill,
    Restore,  // restores erased areas
    Polyline,
    Bezier,
    AnimatedText,
};

// Restoring erased areas is part of the eraser, and has the same settings.
constexpr MVTool GetSettingsOwner(MVTool tool) { return tool == MVTool::Restore ? MVTool::Eraser : tool; }

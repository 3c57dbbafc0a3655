// The drawing tools: each decides what a press on the canvas starts.
#pragma once

enum class MVTool {
    Select,  // selects, moves, rotates and scales objects, and edits vertices
    Rectangle,
    Ellipse,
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

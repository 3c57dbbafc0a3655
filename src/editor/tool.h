// What a press on the canvas starts.
#pragma once

enum class MVTool {
    Select,  // and move, turn, scale, or edit vertices
    Rectangle,
    Ellipse,
    Freeform,
    Text,
    Pencil,
    Line,
    Eraser,
    Fill,
    Restore,  // what was erased
    Polyline,
    Bezier,
    AnimatedText,
};

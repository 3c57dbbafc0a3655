// The look of all controls: one palette, a grid of 4 points, and the basic shapes that controls are made of. Edges lie
// on whole points, so they are sharp on every screen. Controls outside platform/ that paint themselves use it, too.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/geometry.h"
#include "platform/paint.h"
#include "platform/text.h"

namespace platform::look {

constexpr Colour rgb(uint32_t hex, float alpha = 1) {  // 0xRRGGBB
    return {static_cast<float>(hex >> 16 & 255) / 255, static_cast<float>(hex >> 8 & 255) / 255,
            static_cast<float>(hex & 255) / 255, alpha};
}

inline constexpr Colour kWindow = rgb(0xF4F5F7);   // behind the controls
inline constexpr Colour kControl = rgb(0xFFFFFF);  // fields, lists, buttons, panes
inline constexpr Colour kText = rgb(0x1F2329);
inline constexpr Colour kQuietText = rgb(0x636B78);  // details, captions
inline constexpr Colour kDisabledText = rgb(0xA0A6B0);
inline constexpr Colour kPrompt = rgb(0xB4BAC4);   // in empty fields
inline constexpr Colour kLine = rgb(0xE3E6EB);     // between areas
inline constexpr Colour kOutline = rgb(0xCBD0D8);  // around controls
inline constexpr Colour kOutlineHover = rgb(0x98A0AC);
inline constexpr Colour kGlyph = rgb(0x4E5663);  // arrows and other signs
inline constexpr Colour kAccent = rgb(0x2B6BE3);
inline constexpr Colour kAccentHover = rgb(0x1F5FD6);
inline constexpr Colour kAccentPressed = rgb(0x184FB8);
// For the focus and selected rows; both white and black text are readable on it.
inline constexpr Colour kAccentLight = rgb(0x4A8CF0);
inline constexpr Colour kRowSelection = rgb(0xDDE1E8);  // for selected rows of a list without the focus
inline constexpr Colour kTextSelection = rgb(0xB8D4FF);
inline constexpr Colour kWarning = rgb(0xF0A020);
inline constexpr Colour kError = rgb(0xD93F3F);

inline constexpr double kGrid = 4;
inline constexpr double kGap = 2 * kGrid;      // between neighbouring controls
inline constexpr double kMargin = 5 * kGrid;   // around a dialog's contents
inline constexpr double kRadius = 5;           // of corners
inline constexpr double kHeight = 6 * kGrid;   // of controls with text, unless their frame is higher
inline constexpr double kPadding = 2 * kGrid;  // between the ends of a control and its text
inline constexpr double kFaded = 0.4;          // opacity of images on disabled controls
inline constexpr double kMarkSize = 16;        // of check boxes and radio buttons

struct State {
    bool enabled = true, hovered = false, pressed = false, focused = false;
};

Path rounded(Rect area, double radius = kRadius);
void drawOutline(Painter& painter, Rect area, Colour colour, double width = 1,
                 double radius = kRadius);  // inside `area`

// The body of a control.
enum class Plate {
    Button,
    Primary,  // for the button that Return presses, and for marks that are set
    Chosen,   // for a button that is switched on
    Field,    // for text fields
    Flat,     // visible only under the pointer
};
void drawPlate(Painter& painter, Rect area, Plate kind, const State& state, double radius = kRadius);
Colour textOn(Plate kind, const State& state);

// Small symbols, 8 points wide.
enum class Direction { Up, Down, Left, Right };
void drawChevron(Painter& painter, Point centre, Direction direction, Colour colour);
void drawCheckMark(Painter& painter, Point centre, Colour colour);

void drawCheckBox(Painter& painter, Point centre, bool on, const State& state);
void drawRadio(Painter& painter, Point centre, bool on, const State& state);

// Draws one tab. The caller draws the line below the row of tabs, in kOutline.
void drawTab(Painter& painter, Rect area, bool chosen, const State& state);

// Draws the knob of a scroll bar. `knob` is as thick as the whole bar; the drawn shape is a little smaller.
void drawScroller(Painter& painter, Rect knob, bool upright, const State& state);

// Makes an image of 16 x 16 points, for lists and menus.
Image icon(const std::function<void(Painter&)>& draw);

// Draws one line of text, vertically centred in `area`. Text that is too long ends in dots.
void drawText(Painter& painter, const std::string& text, Rect area, const Font& font, Colour colour,
              int align = TextBox::Left);

}  // namespace platform::look

// Layouts use character cells as units. Positions are rounded to whole points.
#pragma once

inline constexpr double kCellWidth = 8, kCellHeight = 17;

constexpr double RoundToPoint(double points) { return static_cast<int>(points + 0.5); }
constexpr double UnitX(double cells) { return RoundToPoint(cells * kCellWidth); }
constexpr double UnitY(double cells) { return RoundToPoint(cells * kCellHeight); }

inline constexpr double kRowGap = UnitY(0.59);  // between the rows of a dialog

// The standard row of buttons at a dialog's lower edge.
inline constexpr double kButtonHeight = UnitY(1.23);
inline constexpr double kButtonMinWidth = 96;
inline constexpr double kButtonGap = UnitX(1.25);
inline constexpr double kDialogMargin = UnitX(2);
inline constexpr double kButtonRowMargin = UnitY(0.94);  // below the buttons

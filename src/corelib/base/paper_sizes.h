// The paper sizes that all our programs share. Settings store their index in this table.
#pragma once

// One row of the table below. Sizes are upright, with the width smaller than the height, except in
// the rows of kind None, where both are 0 and must not be used as divisors.
struct LPaperSize {
    enum Kind { None, IsoA, IsoB, American, Manual, Roll };

    // The key is different in each row. The size isn't: Ledger and Tabloid are equal, so a search
    // by size can't tell them apart.
    const char *key, *name;
    double width, height;  // in millimetres
    Kind kind;
};

// Rows must keep their places, because a stored index such as 5 for A4 would otherwise mean
// another paper. This also applies to the last row, which moves if one is inserted before it.
// Index 0 is the invalid size.
inline constexpr LPaperSize kPaperSizes[] = {
    {"invalid", "Invalid", 0, 0, LPaperSize::None},
    {"a0", "A0", 841, 1189, LPaperSize::IsoA},
    {"a1", "A1", 594, 841, LPaperSize::IsoA},
    {"a2", "A2", 420, 594, LPaperSize::IsoA},
    {"a3", "A3", 297, 420, LPaperSize::IsoA},
    {"a4", "A4", 210, 297, LPaperSize::IsoA},
    {"a5", "A5", 148, 210, LPaperSize::IsoA},
    {"a6", "A6", 105, 148, LPaperSize::IsoA},
    {"a7", "A7", 75, 105, LPaperSize::IsoA},
    {"b0", "B0", 1000, 1414, LPaperSize::IsoB},
    {"b1", "B1", 707, 1000, LPaperSize::IsoB},
    {"b2", "B2", 500, 707, LPaperSize::IsoB},
    {"b3", "B3", 353, 500, LPaperSize::IsoB},
    {"b4", "B4", 250, 353, LPaperSize::IsoB},
    {"b5", "B5", 176, 250, LPaperSize::IsoB},
    {"b6", "B6", 125, 176, LPaperSize::IsoB},
    {"b7", "B7", 88, 125, LPaperSize::IsoB},
    {"usstatement", "Statement", 140, 216, LPaperSize::American},
    {"usletter", "Letter", 216, 279, LPaperSize::American},
    {"uslegal", "Legal", 216, 356, LPaperSize::American},
    {"usledger", "Ledger", 279, 432, LPaperSize::American},
    {"ustabloid", "Tabloid", 279, 432, LPaperSize::American},
    {"tessalymanual", "Manual", 127.54, 178.54, LPaperSize::Manual},
    {"thermal56", "Термобумага - 56мм", 56, 5000, LPaperSize::Roll},
    {"thermal57", "Термобумага - 57мм", 57, 5000, LPaperSize::Roll},
    {"thermal58", "Термобумага - 58мм", 58, 5000, LPaperSize::Roll},
    {"thermal80", "Термобумага - 80мм", 80, 5000, LPaperSize::Roll},
    {"max", "Max", 0, 0, LPaperSize::None},
};

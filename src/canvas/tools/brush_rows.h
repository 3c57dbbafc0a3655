// Rows of controls for the size, smoothing and colour of a brush.
//
//   brush_.Build(*this, *table, {.size = "Размер кисти", .color = "Цвет кисти"});
//   ...
//   void OnCommand(...) { if (brush_.OnCommand(id)) return; ... }
#pragma once

#include <functional>

#include "editor/tool_settings.h"
#include "editor_dialogs/fill/fill_button.h"
#include "gui/layout/layout.h"

class MVBrushRows {
public:
    struct Captions {
        const char *size = nullptr, *smoothing = nullptr, *color = nullptr;  // null if there is no such row
    };

    explicit MVBrushRows(MVToolSettings& settings) : settings_(settings) {}

    void Build(LWindow& panel, LGUILayoutTable& table, const Captions& captions);
    void ShowSettings();     // call it after the settings have changed elsewhere
    bool OnCommand(int id);  // false for commands of other controls
    // True while the colour dialog is open; the panel must stay open meanwhile.
    bool IsChoosingColor() const { return isChoosing_; }
    std::function<void()> onChange;

    // Adds a row for other controls, with the same margins.
    static LGUILayoutTable& AddRow(LGUILayoutTable& table);
    static constexpr double kPanelWidth = 300;

private:
    void ShowNumbers();  // the numbers beside the sliders
    void ChooseColor();

    MVToolSettings& settings_;
    LWindow* panel_ = nullptr;
    MVFillButton color_;
    bool isChoosing_ = false;
};

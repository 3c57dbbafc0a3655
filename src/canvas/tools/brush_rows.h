// The rows of a panel that say what a brush is like: how thick, how smooth, in which colour.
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
        const char *size = nullptr, *smoothing = nullptr, *color = nullptr;  // null: there is no such row
    };

    explicit MVBrushRows(MVToolSettings& settings) : settings_(settings) {}

    void Build(LWindow& panel, LGUILayoutTable& table, const Captions& captions);
    void ShowSettings();                                  // after they have changed elsewhere
    bool OnCommand(int id);                               // false: it is none of the rows'
    bool IsChoosingColor() const { return isChoosing_; }  // in a dialog over the panel, which has to stay
    std::function<void()> onChange;

    // A row of a control alone, with the same margins.
    static LGUILayoutTable& AddRow(LGUILayoutTable& table);
    static constexpr double kPanelWidth = 300;

private:
    void ShowNumbers();  // beside the sliders
    void ChooseColor();

    MVToolSettings& settings_;
    LWindow* panel_ = nullptr;
    MVFillButton color_;
    bool isChoosing_ = false;
};

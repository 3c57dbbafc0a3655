/*
 * Builds the rows for size, smoothing and colour in a panel's table and keeps them in step with
 * the settings it refers to. Build has to come first, as it stores the panel that the other
 * methods use. Changes by the user go through OnCommand or ChooseColor into the settings and then
 * to onChange; ShowSettings goes the other way, from the settings to the controls, without calling
 * onChange.
 */
#include "canvas/tools/brush_rows.h"

#include "editor_dialogs/color/color_picker.h"
#include "gui/units.h"
#include "gui/windows/window.h"
#include "platform/look.h"

namespace {

enum Control {
    kSize = 101,
    kSizeLabel,
    kSizeText,
    kSmoothing,
    kSmoothingLabel,
    kSmoothingText,
    kColor,
    kColorLabel,
};

constexpr double kRowHeight = platform::look::kHeight, kSwatchWidth = 48, kLabelWidth = 110;
constexpr double kNumberWidth = 24;

}  // namespace

LGUILayoutTable& MVBrushRows::AddRow(LGUILayoutTable& table) {
    table.NewRow();
    LGUILayoutTable& row = table.AddTable();
    row.margins = {kButtonRowMargin, kButtonRowMargin, kButtonRowMargin, 0};
    return row;
}

void MVBrushRows::Build(LWindow& panel, LGUILayoutTable& table, const Captions& captions) {
    panel_ = &panel;
    const auto addSlider = [&](int control, int label, int text, const char* caption) {
        if (!caption) return;
        panel.CreateStaticText(label, caption);
        panel.CreateTrackBar(control);
        panel.CreateStaticText(text, "", {.align = LStaticTextFormat::Right, .valign = LStaticTextFormat::Middle});
        panel.SetTrackBarRange(control, 1, 100);
        // The label and the number have fixed widths, so the slider between them gets what is left
        // of the row.
        AddRow(table).AddLayoutItemsWithGaps({{label, {kLabelWidth, kRowHeight, 0, 0}},
                                              {control, {.height = kRowHeight, .verticalWeight = 0}},
                                              {text, {kNumberWidth, kRowHeight, 0, 0}}});
    };
    addSlider(kSize, kSizeLabel, kSizeText, captions.size);
    addSlider(kSmoothing, kSmoothingLabel, kSmoothingText, captions.smoothing);
    if (captions.color) {
        panel.CreateStaticText(kColorLabel, captions.color);
        color_.onClick = [this] { ChooseColor(); };
        color_.Attach(panel, kColor);
        LGUILayoutTable& row = AddRow(table);
        row.AddLayoutItemsWithGaps(
            {{kColorLabel, {kLabelWidth, kRowHeight, 0, 0}}, {kColor, {kSwatchWidth, kRowHeight, 0, 0}}});
        row.AddSpacer({});
    }
    // The controls were made without values; this fills them all in the same way as a later
    // refresh.
    ShowSettings();
}

void MVBrushRows::ShowSettings() {
    // panel_ is never cleared, so this covers only calls before the first Build. Whether the
    // window still exists is for the caller to check.
    if (!panel_) return;
    panel_->SetTrackBarPos(kSize, settings_.brush.size);
    panel_->SetTrackBarPos(kSmoothing, settings_.smoothing);
    ShowNumbers();
    color_.SetColor(settings_.brush.color);
}

// The colour button has no case here, since its clicks arrive through color_.onClick.
bool MVBrushRows::OnCommand(int id) {
    switch (id) {
        case kSize: settings_.brush.size = panel_->GetTrackBarPos(kSize); break;
        case kSmoothing: settings_.smoothing = panel_->GetTrackBarPos(kSmoothing); break;
        default: return false;
    }
    ShowNumbers();
    if (onChange) onChange();
    return true;
}

void MVBrushRows::ShowNumbers() {
    panel_->SetStaticText(kSizeText, std::to_string(settings_.brush.size));
    panel_->SetStaticText(kSmoothingText, std::to_string(settings_.smoothing));
}

void MVBrushRows::ChooseColor() {
    isChoosing_ = true;
    const auto chosen = RunColorPickerDialog(panel_, settings_.brush.color.ToGuiColor());
    // Reset before the test of the result, so that a cancelled dialog doesn't leave the flag on.
    isChoosing_ = false;
    if (!chosen) return;
    settings_.brush.color = MVColor::FromGuiColor(*chosen);
    color_.SetColor(settings_.brush.color);
    if (onChange) onChange();
}

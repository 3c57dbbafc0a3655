/*
 * Shows a floating window with the settings of the session's current tool and writes each change
 * straight into the session's toolSettings. Update compares the session's tool with tool_; when
 * they differ it destroys the window and creates another, and Build fills that from the tool's row
 * in kPanels. Afterwards the controls report to OnCommand, ChooseColor or the fill editor's
 * onChange. The check box and EndDialog change the session's tool rather than the window, which
 * follows through Update.
 */
#include "canvas/tool_panel.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "editor_dialogs/color_picker.h"
#include "platform/look.h"

namespace {

enum Control { kSize = 101, kSizeLabel, kSmoothing, kSmoothingLabel, kColor, kColorLabel, kRestores, kFill = 1100 };

struct Panel {
    MVTool tool;
    const char *title, *size, *smoothing, *color;  // captions; null: it has no such setting
    const char* help;
};
// A tool without a row has no panel: FindPanel gives null and Update leaves the window closed.
// Restore needs none, since GetPanelTool turns it into Eraser.
constexpr Panel kPanels[] = {
    {MVTool::Pencil, "Параметры карандаша", "Размер кисти", "Сглаживание", "Цвет кисти", "brushsettingsstyle"},
    {MVTool::Eraser, "Параметры ластика", "Размер кисти", nullptr, nullptr, "brushstyle"},
    {MVTool::Line, "Настройки линии", "Размер линии", nullptr, "Цвет линии", "brushstyle"},
    {MVTool::Fill, "Параметры заливки", nullptr, nullptr, nullptr, "objectfill"},
};

constexpr double kWidth = 300, kRowHeight = platform::look::kHeight, kSwatchWidth = 48, kLabelWidth = 110;

// The eraser also brings back what it has wiped away.
MVTool GetPanelTool(MVTool tool) { return tool == MVTool::Restore ? MVTool::Eraser : tool; }

const Panel* FindPanel(MVTool tool) {
    const auto* const found = std::ranges::find(kPanels, tool, &Panel::tool);
    return found == std::end(kPanels) ? nullptr : found;
}

}  // namespace

void MVToolPanel::Update(LWindow& owner, platform::Point topLeft) {
    const MVTool tool = GetPanelTool(session_.GetTool());
    // The new tool is stored before the comparison, so Build already finds it in tool_. Going from
    // Pencil to Line continues below; going from Eraser to Restore stops here, as both count as
    // Eraser, and the window with the check box stays.
    if (std::exchange(tool_, tool) == tool) return;
    if (IsCreated()) DestroyWindow();
    const Panel* const panel = FindPanel(tool_);
    if (!panel || !CreateFloating(owner)) return;
    const double width = std::max(kWidth, GetLayout()->size.width);
    // The width is set first, so that the height read in the next line belongs to it.
    GetLayout()->SetWidth(width);
    SetClientSize({width, GetLayout()->size.height});
    // SetClientSize set the inner size; the outer size is read back so that MoveWindow changes
    // only the position.
    const platform::Rect frame = GetWindowRect();
    MoveWindow({topLeft.x, topLeft.y, frame.w, frame.h}, true);
    ShowWindow(true);
}

// Needs a tool_ that has a row in kPanels, as the pointer is used unchecked. Update tests this
// before it creates the window.
void MVToolPanel::Build() {
    const Panel& panel = *FindPanel(tool_);
    const MVToolSettings& settings = session_.toolSettings;
    SetTitle(panel.title);
    if (tool_ == MVTool::Fill) return SetLayout(BuildFill());
    auto table = std::make_unique<LGUILayoutTable>(this);
    // Each row is a nested table. A control with weight 0, such as the colour swatch, keeps its
    // width, so a spacer takes up the rest of the row.
    const auto addRow = [&](int label, int control, const LLayoutSize& size) {
        table->NewRow();
        LGUILayoutTable& row = table->AddTable();
        row.margins = {kButtonRowMargin, kButtonRowMargin, kButtonRowMargin, 0};
        row.AddLayoutItemsWithGaps({{label, {kLabelWidth, kRowHeight, 0, 0}}, {control, size}});
        if (size.horizontalWeight == 0) row.AddSpacer({});
    };
    const auto addSlider = [&](int control, int label, const char* caption, int value) {
        if (!caption) return;
        CreateStaticText(label, caption);
        CreateTrackBar(control, true);
        SetTrackBarRange(control, 1, 100);
        SetTrackBarPos(control, value);
        addRow(label, control, {.height = kRowHeight, .verticalWeight = 0});
    };
    addSlider(kSize, kSizeLabel, panel.size, settings.brushSize);
    addSlider(kSmoothing, kSmoothingLabel, panel.smoothing, settings.smoothing);
    if (panel.color) {
        CreateStaticText(kColorLabel, panel.color);
        color_.SetColor(settings.strokeColor);
        color_.onClick = [this] { ChooseColor(); };
        color_.Attach(*this, kColor);
        addRow(kColorLabel, kColor, {kSwatchWidth, kRowHeight, 0, 0});
    }
    if (tool_ == MVTool::Eraser) {
        CreateCheckBox(kRestores, "Восстановление частей объекта");
        // tool_ is Eraser for both modes, so the session has to tell which of them is on.
        SetCheck(kRestores, session_.GetTool() == MVTool::Restore);
        table->NewRow();
        LGUILayoutTable& row = table->AddTable();
        row.margins = {kButtonRowMargin, kButtonRowMargin, kButtonRowMargin, 0};
        row.AddControl(kRestores, {.height = kRowHeight, .verticalWeight = 0});
    }
    table->NewRow();
    // The rows have no bottom margin, so this makes the gap below the last one.
    table->AddSpacer({.height = kButtonRowMargin, .verticalWeight = 0});
    SetLayout(std::move(table));
}

std::unique_ptr<LGUILayoutTable> MVToolPanel::BuildFill() {
    MVToolSettings& settings = session_.toolSettings;
    fill_ = std::make_unique<MVFillEditor>(
        MVFill{.kind = settings.fillKind, .color = settings.fillColor, .gradient = settings.fillGradient});
    // Capturing the reference binds the lambda to the session's own settings, not to a local of
    // BuildFill, so it can write to them after BuildFill has returned.
    fill_->onChange = [this, &settings] {
        const MVFill& fill = fill_->GetFill();
        settings.fillKind = static_cast<MVObjectShape::Fill>(fill.kind);
        settings.fillColor = fill.color;
        settings.fillGradient = fill.gradient;
    };
    fill_->Create(*this, kFill, {.title = "Заливка:"});
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, kButtonRowMargin};
    fill_->AddTo(rows);
    return table;
}

// fill_ keeps its editor after the panel has gone on to another tool, hence the test of tool_
// besides the one for null.
void MVToolPanel::UpdateControls() {
    if (tool_ == MVTool::Fill && fill_) fill_->UpdateControls();
}

void MVToolPanel::OnCommand(int id, int notifyCode) {
    if (tool_ == MVTool::Fill && fill_->OnCommand(id)) return;
    switch (id) {
        case kSize: session_.toolSettings.brushSize = GetTrackBarPos(kSize); return;
        case kSmoothing: session_.toolSettings.smoothing = GetTrackBarPos(kSmoothing); return;
        case kRestores: return session_.SetTool(IsChecked(kRestores) ? MVTool::Restore : MVTool::Eraser);
        default: LModelessDialog::OnCommand(id, notifyCode);
    }
}

void MVToolPanel::ChooseColor() {
    MVColor& color = session_.toolSettings.strokeColor;
    const auto chosen = RunColorPickerDialog(this, color.ToGuiColor());
    if (!chosen) return;
    color = MVColor::FromGuiColor(*chosen);
    color_.SetColor(color);
}

// SetTool can already have destroyed the window by the time it returns, so the base class is
// called only if the window still exists.
void MVToolPanel::EndDialog(int code) {
    if (tool_ != MVTool::Select) session_.SetTool(MVTool::Select);  // which closes it
    if (IsCreated()) LModelessDialog::EndDialog(code);
}

void MVToolPanel::ShowHelp() {
    if (const Panel* panel = FindPanel(tool_)) OpenHelpTopic(panel->help);
}

#include "canvas/tool_panel.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "editor_dialogs/color_picker.h"
#include "editor_dialogs/fill_dialog.h"
#include "platform/look.h"

namespace {

enum Control { kSize = 101, kSizeLabel, kSmoothing, kSmoothingLabel, kColor, kColorLabel };

struct Panel {
    MVTool tool;
    const char *title, *size, *smoothing, *color;  // captions; null: it has no such setting
    const char* help;
};
constexpr Panel kPanels[] = {
    {MVTool::Pencil, "Параметры карандаша", "Размер кисти", "Сглаживание", "Цвет кисти", "brushsettingsstyle"},
    {MVTool::Eraser, "Параметры ластика", "Размер кисти", nullptr, nullptr, "brushstyle"},
    {MVTool::Line, "Настройки линии", "Размер линии", nullptr, "Цвет линии", "brushstyle"},
    {MVTool::Fill, "Параметры заливки", nullptr, nullptr, "Цвет заливки", "objectfill"},
};

constexpr double kWidth = 300, kRowHeight = platform::look::kHeight, kSwatchWidth = 48, kLabelWidth = 110;

const Panel* FindPanel(MVTool tool) {
    const auto* const found = std::ranges::find(kPanels, tool, &Panel::tool);
    return found == std::end(kPanels) ? nullptr : found;
}

MVFill GetFill(const MVToolSettings& settings, MVTool tool) {
    if (tool != MVTool::Fill) return {.color = settings.strokeColor};
    return {.kind = settings.fillKind, .color = settings.fillColor, .gradient = settings.fillGradient};
}

}  // namespace

void MVToolPanel::Update(LWindow& owner, platform::Point topLeft) {
    if (std::exchange(tool_, session_.GetTool()) == session_.GetTool()) return;
    if (IsCreated()) DestroyWindow();
    const Panel* const panel = FindPanel(tool_);
    if (!panel || !CreateFloating(owner)) return;
    const int rows = (panel->size != nullptr) + (panel->smoothing != nullptr) + (panel->color != nullptr);
    SetClientSize({kWidth, kDialogMargin + rows * (kRowHeight + kButtonRowMargin)});
    const platform::Rect frame = GetWindowRect();
    MoveWindow({topLeft.x, topLeft.y, frame.w, frame.h}, true);
    ShowWindow(true);
}

void MVToolPanel::Build() {
    const Panel& panel = *FindPanel(tool_);
    const MVToolSettings& settings = session_.toolSettings;
    SetTitle(panel.title);
    auto table = std::make_unique<LGUILayoutTable>(this);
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
        color_.SetFill(GetFill(settings, tool_));
        color_.onClick = [this] { ChooseColor(); };
        color_.Attach(*this, kColor);
        addRow(kColorLabel, kColor, {kSwatchWidth, kRowHeight, 0, 0});
    }
    SetLayout(std::move(table));
}

void MVToolPanel::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kSize: session_.toolSettings.brushSize = GetTrackBarPos(kSize); return;
        case kSmoothing: session_.toolSettings.smoothing = GetTrackBarPos(kSmoothing); return;
        default: LModelessDialog::OnCommand(id, notifyCode);
    }
}

void MVToolPanel::ChooseColor() {
    MVToolSettings& settings = session_.toolSettings;
    if (tool_ == MVTool::Fill) {
        const std::optional<MVFill> fill = RunFillDialog(this, GetFill(settings, tool_));
        if (!fill) return;
        settings.fillKind = static_cast<MVObjectShape::Fill>(fill->kind);
        settings.fillColor = fill->color;
        settings.fillGradient = fill->gradient;
    } else {
        const auto color = RunColorPickerDialog(this, settings.strokeColor.ToGuiColor());
        if (!color) return;
        settings.strokeColor = MVColor::FromGuiColor(*color);
    }
    color_.SetFill(GetFill(settings, tool_));
}

void MVToolPanel::EndDialog(int code) {
    if (tool_ != MVTool::Select) session_.SetTool(MVTool::Select);  // which closes it
    if (IsCreated()) LModelessDialog::EndDialog(code);
}

void MVToolPanel::ShowHelp() {
    if (const Panel* panel = FindPanel(tool_)) OpenHelpTopic(panel->help);
}

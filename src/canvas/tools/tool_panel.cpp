/*
 * Keeps a floating panel in step with the session's tool. Update rebuilds the window when the
 * settings belong to another tool, and otherwise just refreshes the brush rows. Build takes its
 * controls from MVBrushRows or, for the fill tool, from MVFillEditor, and OnCommand asks the one
 * in use before it looks at the check box. EndDialog works through the session's tool, and nearly
 * all keys go on to the editor's window.
 */
#include "canvas/tools/tool_panel.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "editor/commands/selection_commands.h"
#include "platform/look.h"

namespace {

// These ids share the window with those of MVBrushRows, whose colour button has 107 too. So the
// eraser, the only tool with the check box, must have no colour row.
enum Control { kRestores = 107, kFill = 1100 };

struct Panel {
    MVTool tool;
    const char* title;
    MVBrushRows::Captions captions;
    const char* help;
};
// Captions left out here are null by default, and MVBrushRows then makes no row: the eraser gets
// just the size.
constexpr Panel kPanels[] = {
    {MVTool::Pencil, "Параметры карандаша", {"Размер кисти", "Сглаживание", "Цвет кисти"}, "brushsettingsstyle"},
    {MVTool::Eraser, "Параметры ластика", {"Размер кисти"}, "brushstyle"},
    {MVTool::Line, "Настройки линии", {"Размер линии", nullptr, "Цвет линии"}, "brushstyle"},
    {MVTool::Fill, "Параметры заливки", {}, "objectfill"},
};

const Panel* FindPanel(MVTool tool) {
    const auto* const found = std::ranges::find(kPanels, tool, &Panel::tool);
    return found == std::end(kPanels) ? nullptr : found;
}

}  // namespace

void MVToolPanel::Update(LWindow& owner, platform::Point topLeft) {
    const MVTool tool = GetSettingsOwner(session_.GetTool());
    // Switching between Eraser and Restore ends here, as they share one owner, so a click on the
    // check box doesn't rebuild the window it is in.
    if (std::exchange(tool_, tool) == tool) {
        // The fill panel has no brush rows, and brush_ may still refer to those of an earlier
        // tool.
        if (IsCreated() && tool != MVTool::Fill) brush_.ShowSettings();  // commands may have changed the settings
        return;
    }
    if (IsCreated()) DestroyWindow();
    const Panel* const panel = FindPanel(tool_);
    if (!panel || !CreateFloating(owner)) return;
    const double width = std::max(MVBrushRows::kPanelWidth, GetLayout()->size.width);
    GetLayout()->SetWidth(width);
    SetClientSize({width, GetLayout()->size.height});
    const platform::Rect frame = GetWindowRect();
    MoveWindow({topLeft.x, topLeft.y, frame.w, frame.h}, true);
    ShowWindow(true);
}

// Relies on Update, which creates the window only for a tool that FindPanel knows.
void MVToolPanel::Build() {
    const Panel& panel = *FindPanel(tool_);
    SetTitle(panel.title);
    if (tool_ == MVTool::Fill) return SetLayout(BuildFill());
    auto table = std::make_unique<LGUILayoutTable>(this);
    brush_.Build(*this, *table, panel.captions);
    brush_.onChange = [this] {
        if (session_.GetComposition()) KeepSelected(session_);  // Delete isn't meant for the object to be erased
    };
    if (tool_ == MVTool::Eraser) {
        CreateCheckBox(kRestores, "Восстановление частей объекта");
        // Both modes have the same tool_, so only the session knows which one is on.
        SetCheck(kRestores, session_.GetTool() == MVTool::Restore);
        MVBrushRows::AddRow(*table).AddControl(kRestores, {.height = platform::look::kHeight, .verticalWeight = 0});
    }
    table->NewRow();
    table->AddSpacer({.height = kButtonRowMargin, .verticalWeight = 0});
    SetLayout(std::move(table));
}

std::unique_ptr<LGUILayoutTable> MVToolPanel::BuildFill() {
    MVToolSettings& settings = session_.toolSettings;
    // Takes the place of the editor from an earlier fill panel, whose window Update has destroyed
    // before.
    fill_ = std::make_unique<MVFillEditor>(
        MVFill{.kind = settings.fillKind, .color = settings.fillColor, .gradient = settings.fillGradient});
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

void MVToolPanel::UpdateControls() {
    // fill_ can be null before BuildFill has run, and can be left over from an earlier panel, so
    // both conditions are needed.
    if (tool_ == MVTool::Fill && fill_) fill_->UpdateControls();
}

void MVToolPanel::OnCommand(int id, int notifyCode) {
    if (tool_ == MVTool::Fill && fill_->OnCommand(id)) return;
    if (tool_ != MVTool::Fill && brush_.OnCommand(id)) return;
    if (id != kRestores) return LModelessDialog::OnCommand(id, notifyCode);
    session_.SetTool(IsChecked(kRestores) ? MVTool::Restore : MVTool::Eraser);
}

void MVToolPanel::EndDialog(int code) {
    // The window may be gone when SetTool returns, which is why IsCreated is asked only
    // afterwards.
    if (tool_ != MVTool::Select) session_.SetTool(MVTool::Select);  // this also closes the panel
    if (IsCreated()) LModelessDialog::EndDialog(code);
}

void MVToolPanel::ShowHelp() {
    if (const Panel* panel = FindPanel(tool_)) OpenHelpTopic(panel->help);
}

// Shortcuts continue to work while the panel has the keyboard focus: P, then L changes the tool, and Escape takes back
// what is being drawn.
bool MVToolPanel::OnKeyDown(LKey key) {
    // After a click on a colour of the gradient, the filled shape isn't what the user wants to delete.
    const bool deletes = key == LKey(LKey::Delete) || key == LKey(LKey::Backspace);
    // Returning true marks the key as handled, so it doesn't reach the editor, which would delete
    // the selected object.
    if (deletes && tool_ == MVTool::Fill) return true;
    // Command+W is the only key left to the dialog itself.
    return key == LKey(LKey::Command | 'W') ? LModelessDialog::OnKeyDown(key) : PassKeyToEditor();
}
bool MVToolPanel::OnKeyRepeat(LKey) { return PassKeyToEditor(); }
// The editor has received the press, so it needs the release as well.
bool MVToolPanel::OnKeyUp(LKey) { return PassKeyToEditor(); }

// Passes on the platform's event that is being handled rather than the LKey. Without such an event
// or an owner it returns false, so the key counts as unhandled. The owner may be a window inside
// the editor, hence the step up to the top-level one.
bool MVToolPanel::PassKeyToEditor() {
    const platform::KeyEvent* const key = platform::currentKey();
    LWindow* const editor = GetOwnerWindow() ? GetOwnerWindow()->GetTopLevelWindow() : nullptr;
    return key && editor && editor->HandleKey(*key);
}

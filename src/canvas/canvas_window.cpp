#include "canvas/canvas_window.h"

#include <algorithm>

#include "editor/messages.h"

namespace {

enum ControlId { kDisplay = 100 };

}  // namespace

MVCanvas::MVCanvas(MVProject& project, MVManagerRender& render) : display_(project, render), bar_(project) {
    drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point) {
        for (const std::string& path : paths) {
            display_.NotifyParent(editor::AddFile{.path = path, .createComposition = true});
        }
    });
}

void MVCanvas::Build() {
    display_.Attach(*this, kDisplay);
    bar_.CreateAndFit(*this);
    drops_.AttachToWindow(*this);
}

void MVCanvas::Layout(platform::Rect area) {
    const double height = std::max(0.0, area.h - MVToolbarCanvas::kHeight);
    SetControlRect(kDisplay, {area.x, area.y, area.w, height});
    bar_.MoveWindow({area.x, area.y + height, area.w, MVToolbarCanvas::kHeight});
}

void MVCanvas::RefreshCanvas() {
    display_.Rerender();
    bar_.UpdateInfoBar();
}

bool MVCanvas::OnMessage(const LWindowMessage& message) {
    return message.Handle([&](const editor::ShowGrid& grid) { display_.SetGridVisible(grid.on); });
}

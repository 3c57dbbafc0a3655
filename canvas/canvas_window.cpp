/*
 * Hosts the canvas display as the one control of a pane, filling its whole area, and turns each
 * dropped file into a request to the parent to add it.
 */
#include "canvas/canvas_window.h"

#include "corelib/settings/settings.h"
#include "gui/editor_commands.h"

namespace {

enum ControlId { kDisplay = 100 };

}  // namespace

MVCanvas::MVCanvas(MVProject& project, MVManagerRender& render) : display_(project, render) {
    drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point) {
        for (const std::string& path : paths) {
            display_.NotifyParent(editor::AddFile{.path = path, .createComposition = true});
        }
    });
}

void MVCanvas::Build() {
    display_.Attach(*this, kDisplay);
    // The grid stays hidden unless the setting turns it on.
    display_.SetGridVisible(ReadSettingBool("Settings", "EnableCanvasGrid", false));
    drops_.AttachToWindow(*this);
}

void MVCanvas::Layout(platform::Rect area) { SetControlRect(kDisplay, area); }

void MVCanvas::RefreshCanvas() { display_.Rerender(); }

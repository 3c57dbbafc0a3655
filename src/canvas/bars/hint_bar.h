// The strip above the canvas: a line that says what can be done there now.
#pragma once

#include "editor/pane_refresh.h"
#include "gui/windows/embedded_window.h"

inline constexpr char kHintBarTip[] = "BTHintBarShows";  // the bubble that explains it: ShouldShowBubbleTip

class MVHintbar : public LEmbeddedWindow {
public:
    MVHintbar(MVEditorSession& session, std::function<std::string()> getHint)
        : session_(session), getHint_(std::move(getHint)) {}

    static double GetHeight();

    void SetHintText(const std::string& text);
    void ShowHintBarTip();  // explains what the strip is for

    void Build() override;
    void Layout(platform::Rect area) override;

private:
    void Update();

    MVEditorSession& session_;
    const std::function<std::string()> getHint_;
    std::string hint_;
    MVPaneRefresh refresh_{session_, [this](const MVChange& change) {
                               if (change.kind != MVChange::Time) Update();
                           }};
};

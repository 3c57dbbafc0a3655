// The bar above the canvas, with a hint about what the user can do now.
#pragma once

#include "editor/pane_refresh.h"
#include "gui/windows/embedded_window.h"

// Settings key of the bubble that explains the bar (see ShouldShowBubbleTip).
inline constexpr char kHintBarTip[] = "BTHintBarShows";

class MVHintBar : public LEmbeddedWindow {
public:
    MVHintBar(MVEditorSession& session, std::function<std::string()> getHint)
        : session_(session), getHint_(std::move(getHint)) {}

    static double GetHeight();

    void SetHintText(const std::string& text);
    void ShowHintBarTip();  // explains the purpose of the bar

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

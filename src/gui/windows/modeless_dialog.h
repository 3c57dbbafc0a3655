// Panels that stay above their owner while the user goes on working there.
#pragma once

#include <vector>

#include "gui/windows/dialog.h"

class LModelessDialog : public LDialog {
public:
    LModelessDialog() { panel_ = true; }

    // The new window is hidden: place it, then call ShowWindow. A pop-up closes itself, see SetAutoClose.
    bool CreatePopup(LWindow& owner);
    bool CreateFloating(LWindow& owner, bool resizable = false);

    // Cancels the dialog when the user clicks another window, or closes, minimises or resizes the owner.
    void SetAutoClose(bool on);

    bool DoModal(LWindow* owner, LPlacement placement) override;  // returns at once, while the dialog stays open
    void EndDialog(int code) override;
    void OnDeactivate() override;

private:
    void WatchOwner();

    bool autoClose_ = false, showOnRun_ = true;
    std::vector<LConnection> watching_;
};

// Pop-ups that float over their owner while the user goes on working.
#pragma once

#include <vector>

#include "gui/windows/dialog.h"

class LModelessDialog : public LDialog {
public:
    LModelessDialog() { panel_ = true; }

    // Both are built but hidden: call ShowWindow once it has its place. A pop-up closes itself.
    bool CreatePopup(LWindow& owner);
    bool CreateFloating(LWindow& owner, bool resizable = false);

    // Ends with Cancel when the user turns to another window, or closes, minimises or resizes the owner.
    void SetAutoClose(bool on);

    bool DoModal(LWindow* owner, LPlacement placement) override;  // shows it and returns: there is no modal run
    void EndDialog(int code) override;
    void OnDeactivate() override;

private:
    void WatchOwner();

    bool autoClose_ = false, showOnRun_ = true;
    std::vector<LConnection> watching_;
};

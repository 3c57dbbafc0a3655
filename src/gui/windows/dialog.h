// Dialogs: windows with a layout table for the controls, and a row of buttons below it.
//
//   struct LRenameDialog : LDialog {
//       void Build() override {
//           CreateOkCancelButtons();
//           ...
//           SetLayout(std::move(table));
//       }
//       bool OnOK() override { return !(name = GetEditText(kName)).empty(); }
//       std::string name;
//   };
//
//   LRenameDialog dialog;
//   if (dialog.RunModal(owner, {.width = 300, .title = "Переименовать"})) object.Rename(dialog.name);
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "gui/layout/layout.h"
#include "gui/units.h"
#include "gui/windows/window.h"

struct LDialogData {
    double width = 0, height = 0;  // of the content; it grows if the layout needs more
    std::string title;
    bool closable = true;
    std::function<void(LWindow&, bool withButtons)> build = {};  // makes controls before the dialog's own Build
};

class LDialog : public LWindow {
public:
    // Opens it above the owner, if there is one. True: it was closed with OK.
    bool RunModal(LWindow* owner, const LDialogData& data);
    virtual bool DoModal(LWindow* owner, LPlacement placement);  // for a window that is already created

    void DestroyWindow() override;
    void OnSize(platform::Size content) override;
    virtual void Layout(platform::Rect area);

    // For dialogs that place their controls by hand: help at the left; at the right the extra one, Cancel and OK.
    void PlaceDialogButtons(platform::Rect area, int extraButton = 0);
    virtual double GetButtonRowHeight() const { return kButtonHeight + kButtonRowMargin; }

protected:
    // Call it in Build. A window that was made from dialog data grows until the table fits.
    void SetLayout(std::unique_ptr<LGUILayoutTable> layout);
    LGUILayoutTable* GetLayout() const { return layout_.get(); }

    void CreateFromDialogData(const LDialogData& data, LWindow* parent);

    bool panel_ = false;       // it stays above the program's other windows
    bool fitsLayout_ = false;  // it was made from dialog data

private:
    std::unique_ptr<LGUILayoutTable> layout_;
};

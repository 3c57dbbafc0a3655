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
    // Opens the dialog above the owner, if there is one. Returns true if it was closed with OK.
    bool RunModal(LWindow* owner, const LDialogData& data);
    virtual bool DoModal(LWindow* owner, LPlacement placement);  // for a window that is already created

    void DestroyWindow() override;
    void OnSize(platform::Size content) override;
    virtual void Layout(platform::Rect area);

    // For dialogs without a layout: places the help button on the left, and the extra button, Cancel and OK on the
    // right.
    void PlaceDialogButtons(platform::Rect area, int extraButton = 0);
    virtual double GetButtonRowHeight() const { return kButtonHeight + kButtonRowMargin; }

protected:
    // Call it in Build. A window that was made from dialog data grows until the table fits.
    void SetLayout(std::unique_ptr<LGUILayoutTable> layout);
    LGUILayoutTable* GetLayout() const { return layout_.get(); }

    void CreateFromDialogData(const LDialogData& data, LWindow* parent);

    bool panel_ = false;       // true if the dialog stays above the program's other windows
    bool fitsLayout_ = false;  // true if the dialog was made from dialog data

private:
    std::unique_ptr<LGUILayoutTable> layout_;
};

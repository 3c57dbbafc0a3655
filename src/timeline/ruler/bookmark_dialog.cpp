/*
 * Lets the user edit the name and the colour of a bookmark in a modal dialog. The dialog works on
 * its own copy: Build fills the controls from it, OnOK writes them back, and the caller gets the
 * copy only if the dialog was accepted.
 */
#include "timeline/ruler/bookmark_dialog.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "corelib/text/strings.h"
#include "editor_dialogs/color/color_picker.h"
#include "editor_dialogs/color/color_swatch.h"
#include "gui/windows/dialog.h"
#include "platform/look.h"

namespace {

enum Control { kName = 101, kNameLabel, kColor, kColorLabel };

constexpr double kWidth = 360, kRowHeight = platform::look::kHeight;

class LBookmarkDialog : public LDialog {
public:
    explicit LBookmarkDialog(LTimeLineBookmark edited) : bookmark(std::move(edited)) {}

    LTimeLineBookmark bookmark;

protected:
    void Build() override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("bookmarks"); }

private:
    LColorSwatchControl color_;
};

void LBookmarkDialog::Build() {
    CreateStaticText(kNameLabel, "Имя:");
    CreateEdit(kName);
    CreateStaticText(kColorLabel, "Цвет:");
    SetControlText(kName, bookmark.name);
    color_.SetColor(bookmark.color);
    // The chosen colour stays in the swatch until OnOK reads it. Cancelling the picker keeps the
    // previous one.
    color_.onClick = [this] {
        if (const auto chosen = RunColorPickerDialog(this, color_.GetColor())) color_.SetColor(*chosen);
    };
    color_.Attach(*this, kColor);
    CreateOkCancelButtons();

    // Each row is a table of its own, so both captions get the width of the wider one to line up
    // the fields.
    const double labels = std::max(GetControlTextWidth(kNameLabel), GetControlTextWidth(kColorLabel));
    const LLayoutSize label{labels, kRowHeight, 0, 0}, field{.height = kRowHeight, .verticalWeight = 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    for (const auto& [caption, control] : {std::pair(kNameLabel, kName), std::pair(kColorLabel, kColor)}) {
        table->NewRow();
        LGUILayoutTable& row = table->AddTable();
        row.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
        row.AddLayoutItemsWithGaps({{caption, label}, {control, field}});
    }
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

// The name is checked after trimming, so one of spaces alone is refused. The copy has changed by
// then, which has no effect unless the dialog is accepted later.
bool LBookmarkDialog::OnOK() {
    bookmark.name = std::string(TrimSpaces(GetEditText(kName)));
    bookmark.color = color_.GetColor();
    if (!bookmark.name.empty()) return true;
    ShowBubbleTip(kName, "Вы должны ввести имя для своей закладки.");
    return false;
}

}  // namespace

// Members that the dialog doesn't show, such as the time, come back unchanged.
std::optional<LTimeLineBookmark> RunBookmarkDialog(LWindow* owner, const LTimeLineBookmark& bookmark) {
    LBookmarkDialog dialog(bookmark);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .title = "Редактировать закладку"});
    return accepted ? std::optional(dialog.bookmark) : std::nullopt;
}

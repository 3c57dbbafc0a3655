/*
 * Provides what the upload panels share: labels, tooltips and layout for a list of fields, and the
 * tidying of a typed description. A panel creates its edit controls first, then calls
 * CreateLabels, GetLabelWidth and AddFields in this order, since the width is measured on existing
 * labels and the rows need it.
 */
#include "export/pages/upload_panel.h"

#include <algorithm>

#include "corelib/text/strings.h"
#include "gui/paint/picture_ids.h"

void LUploadPanel::CreateLabels(std::span<const Field> fields) {
    for (const Field& field : fields) {
        CreateStaticText(field.labelId, field.label);
        SetToolTip(field.id, field.toolTip);
        // With a command, the Return key ends typing. Without one it would press "Создать", and start the export.
        SetControlCommandId(field.id, field.id, LControlEvent::Commit);
    }
}

double LUploadPanel::GetLabelWidth(std::span<const Field> fields) const {
    double width = 0;
    for (const Field& field : fields) width = std::max(width, GetControlTextWidth(field.labelId));
    return width;
}

// If firstHelp isn't 0, each row also gets a help button, with ids counting up in field order: 3
// fields and a firstHelp of 100 give 100, 101 and 102.
void LUploadPanel::AddFields(LGUILayoutTable& rows, std::span<const Field> fields, double labelWidth, int firstHelp) {
    for (const Field& field : fields) {
        LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
        row.AddLayoutItemsWithGaps({{field.labelId, {labelWidth, field.height, 0, 0}},
                                    {field.id, {.height = field.height, .verticalWeight = 0}}});
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
        if (firstHelp == 0) continue;
        const int help = firstHelp++;
        CreateButton(help, "", {.image = LPicture::SmallHelp, .flat = true});
        SetToolTip(help, "Щелкните, чтобы открыть раздел справки по данному пункту");
        row.AddSpacer({kButtonGap, 0, 0, 0});
        row.AddControl(help, {platform::look::kHeight, platform::look::kHeight, 0, 0});
    }
}

std::string CleanDescription(std::string_view typed) {
    std::string text;
    for (std::string_view rest = TrimSpaces(typed); !rest.empty();) {
        text += rest[0];
        // Copies one character but skips two when both are spaces, so a pair becomes a single
        // space and four spaces become two.
        rest.remove_prefix(rest.starts_with("  ") ? 2 : 1);
    }
    return text;
}

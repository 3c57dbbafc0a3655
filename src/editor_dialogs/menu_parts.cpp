/*
 * Makes the rows and items that several menus share.
 */
#include "editor_dialogs/menu_parts.h"

#include "editor/session.h"
#include "effects/records/effect_types.h"

std::vector<MenuTableRow> ListSoundEffects() {
    std::vector<MenuTableRow> rows;
    for (int command = kCmdFirstSoundEffect; command <= kCmdLastSoundEffect; ++command) {
        const int effect = command - kCmdSoundEffectBase;
        // Numbers in the range without a known effect get no row.
        if (IsKnownEffectId(effect)) rows.push_back({command, GetEffectName(effect)});
    }
    rows.push_back(kMenuSeparator);
    return rows;
}

platform::MenuItem& AddCommand(LMenu& menu, MVEditorSession& session, const MenuTableRow& row) {
    // The command is copied, so `row` may be a temporary; the session is referenced and must
    // outlive the menu.
    return menu.Add(row.title, [&session, command = row.command] { session.commands.Run(session, command); });
}

#include "editor_dialogs/menu_parts.h"

#include "effects/records/effect_types.h"

std::vector<MenuTableRow> ListSoundEffects() {
    std::vector<MenuTableRow> rows;
    for (int command = kCmdFirstSoundEffect; command <= kCmdLastSoundEffect; ++command) {
        const int effect = command - kCmdSoundEffectBase;
        if (IsKnownEffectId(effect)) rows.push_back({command, GetEffectName(effect)});
    }
    rows.push_back(kMenuSeparator);
    return rows;
}

/*
 * Looks up commands by id and runs them, or tells the user why they can't run. The other lookups
 * and Run resolve an id to its row through Find; Run then asks IsEnabled, and GetDisabledReason
 * for a hint.
 */
#include "editor/command_table.h"

#include <cassert>

#include "corelib/text/format.h"
#include "editor/conditions.h"
#include "editor/messages.h"
#include "editor/session.h"

void MVCommandTable::Add(std::vector<MVCommand> group) {
    for (MVCommand& command : group) {
        // An id inside the range of an earlier row counts as taken, too.
        [[maybe_unused]] const bool isNew = !Find(command.id);
        assert(isNew);
        commands_[command.id] = std::move(command);
    }
}

const MVCommand* MVCommandTable::Find(int id) const {
    // The row with the greatest first id up to `id` is the sole candidate. With a row for 3200 to
    // 3219, 3207 finds that row, and Run passes it index 7.
    const auto next = commands_.upper_bound(id);
    if (next == commands_.begin()) return nullptr;
    const MVCommand& command = std::prev(next)->second;
    return id == command.id || id <= command.lastId ? &command : nullptr;
}

bool MVCommandTable::IsEnabled(const MVEditorSession& session, int id) const {
    const MVCommand* const command = Find(id);
    return command && (!command->isEnabled || command->isEnabled(session));
}

std::string MVCommandTable::GetDisabledReason(const MVEditorSession& session, int id) const {
    const MVCommand* const command = Find(id);
    if (!command || IsEnabled(session, id)) return "";
    const auto& [tool, nothingThere, notNow, noProject] = command->texts;
    // The explanation for the selection comes first, but is asked for only when the composition
    // has objects.
    const char* const reason = HasObjects(session) && command->explain ? command->explain(session) : "";
    if (*reason) return reason;
    if (!*tool) return nothingThere;
    if (!HasComposition(session)) {
        if (*noProject) return noProject;
        return FormatString("Создать новый проект для использования инструмента «%s»", tool);
    }
    if (!HasObjects(session)) {
        return *nothingThere ? nothingThere
                             : FormatString("Добавить новый объект для использования инструмента «%s»", tool);
    }
    return *notNow ? notNow : FormatString("Выберите объект для использования инструмента «%s»", tool);
}

bool MVCommandTable::Run(MVEditorSession& session, int id) const {
    const MVCommand* const command = Find(id);
    if (!command) return false;
    if (IsEnabled(session, id)) {
        command->run(session, id - command->id);
    } else if (*command->texts.tool && !HasComposition(session)) {
        session.requests.Send(editor::ShowToolNeedsProject{command->texts.tool});
    } else if (const std::string reason = GetDisabledReason(session, id); !reason.empty()) {
        session.requests.Send(editor::ShowCommandHint{id, reason});
    }
    // A disabled command counts as handled, too.
    return true;
}

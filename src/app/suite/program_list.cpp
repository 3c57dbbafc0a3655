/*
 * Turns the task table into what the launcher shows: categories, the tasks of one category, their
 * programs in display order and a random few to feature. It also counts in the settings what users
 * start. The lists hold pointers into the catalogue.
 */
#include "app/suite/program_list.h"

#include <algorithm>
#include <random>
#include <tuple>

#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "platform/text.h"

namespace {

constexpr char kUsage[] = "SuiteUsage";

void CountUp(const std::string& section, const char* key) {
    WriteSettingNumber(section, key, ReadSettingNumber(section, key, 0) + 1);
}

// Programs not yet installed come first, then higher order numbers, then titles by collation. An
// installed program with 100 thus follows a missing one with 0.
bool ComesBefore(const LSuiteEntry& a, const LSuiteEntry& b) {
    if (a.isInstalled != b.isInstalled) return b.isInstalled;
    if (a.program->order != b.program->order) return a.program->order > b.program->order;
    return platform::collate(a.program->title, b.program->title, false, true) < 0;
}

}  // namespace

std::vector<std::string> ListSuiteCategories() {
    std::vector<std::string> categories;
    for (const LSuiteTask& task : GetSuiteTasks()) {
        if (std::ranges::find(categories, task.category) == categories.end()) categories.emplace_back(task.category);
    }
    return categories;
}

std::vector<const LSuiteTask*> ListSuiteTasks(const std::string& category) {
    std::vector<const LSuiteTask*> tasks;
    for (const LSuiteTask& task : GetSuiteTasks()) {
        if (task.category == category && task.program != std::string_view(kProgramName)) tasks.push_back(&task);
    }
    return tasks;
}

std::vector<LSuiteEntry> ListSuitePrograms(const std::vector<const LSuiteTask*>& tasks,
                                           const std::function<bool(const std::string& program)>& isInstalled) {
    std::vector<LSuiteEntry> entries;
    for (const LSuiteTask* task : tasks) {
        const LSuiteProgram* const program = FindSuiteProgram(task->program);
        if (!program) continue;
        auto entry = std::ranges::find(entries, program, &LSuiteEntry::program);
        // Asks about the installation only once per program, at its first task.
        if (entry == entries.end()) entry = entries.insert(entry, {program, {}, isInstalled(program->name)});
        entry->tasks.push_back(task);
    }
    std::ranges::stable_sort(entries, ComesBefore);
    return entries;
}

std::vector<const LSuiteTask*> ChooseFeaturedTasks(const std::vector<const LSuiteTask*>& tasks) {
    constexpr size_t kMost = 3;
    std::vector<const LSuiteTask*> chosen;
    // Picks at most three tasks, or all if there are fewer, and keeps their order.
    std::ranges::sample(tasks, std::back_inserter(chosen), kMost, std::mt19937(std::random_device()()));
    return chosen;
}

void RecordSuiteUsage(const LSuiteEntry& entry, const std::string& category, const std::string& task) {
    CountUp(kUsage, entry.isInstalled ? "ar" : "ai");
    const std::string links = std::string(kUsage) + "/Links/";
    std::string link;
    // Looks for the numbered section with the same program, category and task, and takes the first
    // free number if there is none. With 1 and 2 used by other combinations, it creates 3. The
    // numbers must have no gaps, because the search stops at the first missing section.
    for (int number = 1;; ++number) {
        link = FormatString("%s%d", links, number);
        const auto stored = std::tuple(ReadSetting(link, "lk"), ReadSetting(link, "lt"), ReadSetting(link, "lf"));
        if (stored == std::tuple(entry.program->name, category, task)) break;
        if (!SettingSectionExists(link)) {
            LParamMap names;
            names.Set("lk", entry.program->name);
            names.Set("lt", category);
            names.Set("lf", task);
            WriteSettings(link, names);
            break;
        }
    }
    CountUp(link, "lc");
}

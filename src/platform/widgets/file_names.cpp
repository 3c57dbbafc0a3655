/*
 * Checks the path chosen for saving and gives it an extension that fits the filters of the panel.
 * If something is wrong, pathToSave() tells the user and returns an empty path, so that the caller
 * can ask again. Otherwise it returns the final path and stores the filter that matches it.
 */
#include "platform/widgets/file_names.h"

#include <algorithm>

#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace platform {

namespace {

bool mayReplace(const std::string& path, Window* owner) {
    Alert question{.message = FormatString("Файл «%s» уже существует", GetFileName(path)),
                   .detail = "Если заменить его, прежнее содержимое будет потеряно.",
                   .buttons = {"Отмена", "Заменить"},
                   .style = Alert::Warning,
                   .escapeButton = 1};
    // Buttons count from 1, so 2 is the second one, which replaces the file. Escape gives 1, which
    // cancels.
    return question.run(owner) == 2;
}

}  // namespace

bool has(const FileFilter& filter, const std::string& extension) {
    return std::any_of(filter.extensions.begin(), filter.extensions.end(),
                       [&](const std::string& e) { return EqualNoCase("." + e, extension); });
}

int filterOf(const std::vector<FileFilter>& filters, int chosen, const std::string& name) {
    const std::string extension = PathExtension(name);
    const int count = static_cast<int>(filters.size());
    for (int i = 0; i <= count; ++i) {
        // The chosen filter comes first, so it wins if several have the extension. With 2 chosen
        // out of three, the order is 2, 0, 1, 2.
        const int index = i ? i - 1 : chosen;
        if (index >= 0 && index < count && has(filters[static_cast<size_t>(index)], extension)) return index;
    }
    return -1;
}

void refuse(Window* owner, const std::string& message, const std::string& detail) {
    Alert{.message = message, .detail = detail, .style = Alert::Warning}.run(owner);
}

std::string pathToSave(std::string path, FilePanel& panel, Window* owner, const std::string& agreed) {
    const auto no = [owner](const std::string& message, const std::string& detail = {}) {
        refuse(owner, message, detail);
        return std::string();
    };
    const std::string problem = CheckFileNameMessage(GetFileName(path)), folder = GetParentFolder(path);
    if (!problem.empty()) return no(problem);
    if (!IsFolder(folder)) return no("Папка не найдена", FormatString("Папки «%s» нет.", folder));

    int filter = panel.filter;
    if (!panel.filters.empty() && !panel.filters[static_cast<size_t>(filter)].extensions.empty()) {
        const int known = filterOf(panel.filters, filter, path);
        if (known >= 0) {
            filter = known;
        } else {
            // An unknown ending stays part of the name: "film.txt" becomes "film.txt.mp4". The
            // name is now longer, so it is checked again.
            path += "." + panel.filters[static_cast<size_t>(filter)].extensions[0];
            const std::string tooLong = CheckFileNameMessage(GetFileName(path));
            if (!tooLong.empty()) return no(tooLong);
        }
    }
    if (IsFolder(path)) return no(FormatString("«%s» — это папка", GetFileName(path)));
    if (path != agreed && FileExists(path) && !mayReplace(path, owner)) return {};
    // Stored only now, so a refusal leaves the panel's filter as it was.
    panel.filter = filter;
    return path;
}

}  // namespace platform

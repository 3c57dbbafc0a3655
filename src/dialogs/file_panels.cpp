/*
 * Translates the callers' requests into the platform's panels and brings the answers back.
 * MakePanel fills a file panel, RunPanel shows it, and TakeAnswer stores the folder and the type
 * in the request, so its next use begins there. Arguments are written only after the user has
 * confirmed, which is why the functions return early on a cancel. The save panel can run several
 * times, until CheckExtension or the user settles on a name.
 */
#include "dialogs/file_panels.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/eyedropper.h"
#include "dialogs/message_box.h"
#include "dialogs/panel_owner.h"
#include "paint/brush.h"
#include "platform/panels.h"

using platform::FileFilter;
using platform::FilePanel;

namespace {

// Reads patterns such as "*.mp4;*.mov". If they begin with "*.*", any file matches.
FileFilter ParseFileTypeFilter(const LFileTypes& types) {
    FileFilter filter{types.name, {}};
    // TakeUntil leaves the rest at its ";", which the step removes. An empty rest has nothing to
    // remove, and taking one character from it would be undefined.
    for (std::string_view rest = types.patterns; !rest.empty(); rest.remove_prefix(!rest.empty())) {
        std::string_view pattern = TakeUntil(rest, ";");
        // Also skips patterns with a space in front, so the list must have none after ";".
        if (!pattern.starts_with("*.")) continue;
        pattern.remove_prefix(2);
        if (pattern != "*") {
            filter.extensions.emplace_back(pattern);
        } else if (filter.extensions.empty()) {
            // "*.*" in front leaves the list empty, which stands for any file. In "*.mp4;*.*" it
            // comes too late and is ignored, so only mp4 remains.
            break;
        }
    }
    return filter;
}

// Turns "mp4" into ".mp4". An empty extension stays empty, so that a name doesn't end in a dot.
std::string WithDot(const std::string& extension) {
    return extension.empty() || extension[0] == '.' ? extension : "." + extension;
}

FilePanel MakePanel(const LFilePanel& request, FilePanel::Mode mode) {
    FilePanel panel{.mode = mode, .title = request.title, .prompt = request.prompt, .folder = request.folder};
    const std::string usual = WithDot(request.extension);
    int withUsual = 0;  // the first type with the usual extension, counted from 1
    for (const LFileTypes& types : request.types) {
        FileFilter& filter = panel.filters.emplace_back(ParseFileTypeFilter(types));
        const auto found = std::ranges::find_if(
            filter.extensions, [&](const std::string& extension) { return EqualNoCase("." + extension, usual); });
        if (found == filter.extensions.end()) continue;
        // With mp4 as the default, the order mov, mp4, avi becomes mp4, mov, avi.
        std::rotate(filter.extensions.begin(), found, found + 1);  // names get the first extension
        if (!withUsual) withUsual = static_cast<int>(panel.filters.size());
    }
    // The request counts types from 1 and the panel from 0: type 2 becomes 1, and 0 without a
    // match becomes 0, the first type. A caller's number must not exceed the number of types.
    panel.filter = std::max(request.selectedType ? request.selectedType : withUsual, 1) - 1;
    return panel;
}

void TakeAnswer(LFilePanel& request, const FilePanel& panel) {
    request.folder = panel.folder;
    request.selectedType = panel.filters.empty() ? 0 : panel.filter + 1;
}

// The values are the positions of the buttons in Ask, counted from 1, so both orders have to
// change together.
enum class Answer { Again = 1, Cancel, GoOn };

Answer Ask(LWindow* owner, const std::string& message, const std::string& detail, const std::string& goOn) {
    LMessageBox box{.message = message, .detail = detail, .buttons = {"Выбрать заново", "Отмена", goOn}};
    return static_cast<Answer>(box.DoModal(owner));
}

// The panel adds the extension of the chosen type. If there is no type to choose, the user may have typed another
// extension, or none.
Answer CheckExtension(LWindow* owner, const FilePanel& panel, const LFilePanel& request) {
    const std::string &usual = request.extension, extension = PathExtension(panel.paths[0]);
    // An extension that the caller doesn't accept counts as part of the name: for "Lesson 1.2",
    // `accepts` gets ".2", and its refusal means that no question is asked.
    if (usual.empty() || (request.accepts && !request.accepts(extension))) return Answer::GoOn;
    if (extension.empty())
        return Ask(owner, "У выбранного файла нет расширения",
                   "Вы загрузили файл без расширения. Хотите выбрать заново, чтобы вы могли его добавить?",
                   "Продолжить без расширения");
    size_t offered = 0;
    for (const FileFilter& filter : panel.filters) offered += filter.extensions.size();
    // With several extensions on offer, a different one can be the user's choice of type. With
    // only mp4 on offer, "a.avi" leads to the question.
    if (offered > 1 || EqualNoCase(extension, WithDot(usual))) return Answer::GoOn;
    return Ask(
        owner, "Выбран файл с другим расширением",
        FormatString("Вы выбрали файл с расширением \"%s\" хотя по умолчанию обычно \"%s\". Хотите выбрать заново?",
                     extension, usual),
        FormatString("Использовать %s", extension));
}

}  // namespace

bool ShowOpenFileDialog(LWindow* owner, LFilePanel& request, std::string& path) {
    FilePanel panel = MakePanel(request, FilePanel::Open);
    if (!RunPanel(owner, panel)) return false;
    TakeAnswer(request, panel);
    path = panel.paths[0];
    return true;
}

bool ShowOpenPanel(LWindow* owner, LFilePanel& request, std::vector<std::string>& paths, bool foldersToo) {
    FilePanel panel = MakePanel(request, FilePanel::OpenMany);
    panel.foldersToo = foldersToo;
    if (!RunPanel(owner, panel)) return false;
    TakeAnswer(request, panel);
    paths = panel.paths;
    return true;
}

bool ShowSavePanel(LWindow* owner, LFilePanel& request, std::string& path) {
    const std::string title = FileTitle(path);
    FilePanel proposal = MakePanel(request, FilePanel::Save);
    proposal.name = (title.empty() ? "Без имени" : title) + WithDot(request.extension);
    while (true) {
        // Each round begins with the first proposal, so a rejected name or folder isn't kept.
        FilePanel panel = proposal;
        if (!RunPanel(owner, panel)) return false;
        const Answer answer = CheckExtension(owner, panel, request);
        if (answer == Answer::Cancel) return false;
        if (answer == Answer::Again) continue;
        TakeAnswer(request, panel);
        path = panel.paths[0];
        return true;
    }
}

bool ShowSavePanelInFolderOf(LWindow* owner, std::string& path, const std::string& title, const std::string& extension,
                             std::function<bool(const std::string& extension)> accepts) {
    const std::string folder = GetParentFolder(path);
    // The path may name a folder that doesn't exist, or none at all; then the panel begins at the
    // desktop.
    LFilePanel panel{.title = title,
                     .folder = IsFolder(folder) ? folder : GetUserFolder(LUserFolder::Desktop),
                     .extension = extension,
                     .accepts = std::move(accepts)};
    return ShowSavePanel(owner, panel, path);
}

bool ShowChooseFolderPanel(LWindow* owner, const LFolderPanel& request, std::string& folder) {
    // The first existing folder wins: the caller's start folder, then the current one. The
    // documents folder is the last resort.
    FilePanel panel{.mode = FilePanel::Folder,
                    .title = request.title,
                    .prompt = request.prompt,
                    .folder = IsFolder(request.startFolder) ? request.startFolder
                              : IsFolder(folder)            ? folder
                                                            : GetUserFolder(LUserFolder::Documents),
                    .mayCreateFolder = request.mayCreateFolders};
    if (!RunPanel(owner, panel)) return false;
    folder = panel.paths[0];
    return true;
}

bool ChooseColor(LWindow* owner, LGuiColor& color) {
    // Gives the colour panel a `run` for RunPanel, which hands its optional result back.
    struct {
        std::optional<platform::Colour> run(platform::Window* over) {
            // The panel calls this to pick from the screen, and passes itself as the owner of the
            // overlay. If nothing is picked, it gets no colour.
            return platform::runColourPanel(start, over, [](platform::Window* panel) {
                const std::optional<LGuiColor> picked = PickScreenColor(panel);
                return picked ? std::optional(ToNativeColor(*picked)) : std::nullopt;
            });
        }
        platform::Colour start;
    } panel{ToNativeColor(color)};
    const std::optional<platform::Colour> chosen = RunPanel(owner, panel);
    if (chosen) color = FromNativeColor(*chosen);
    return chosen.has_value();
}

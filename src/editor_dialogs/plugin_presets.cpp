/*
 * Asks for a preset's name, or for the path to export it to or import it from, and leaves reading
 * and writing the preset to the caller. The name dialog checks its text with AcceptName. Both path
 * functions go through AskPath and differ in title, settings key and the panel they show. An empty
 * optional means that the user cancelled.
 */
#include "editor_dialogs/plugin_presets.h"

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/strings.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "dialogs/text_input_dialog.h"

namespace {

constexpr char kSection[] = "Settings", kSaveFolder[] = "AUPresetsFolder", kImportFolder[] = "AUPresetImportFolder";

// Returns false to refuse the text. A name with invalid characters is first replaced by its
// corrected form, so the user can simply confirm the proposal or type another.
bool AcceptName(LWindow&, std::string& text) {
    const std::string valid = SanitizeFileName(text);
    if (valid != text) {
        text = valid;
        ShowMessageBox(
            "Выбранное вами имя содержит какие-то недопустимые символы: \\ / < > | : \" * ? Пожалуйста, выберите "
            "другое имя или примите новое предлагаемое имя.",
            "Неверное имя");
        return false;
    }
    // A name of nothing but spaces counts as empty.
    if (!TrimSpaces(text).empty()) return true;
    ShowMessageBox("Введите имя шаблона", "Нет имени");
    return false;
}

template <class Show>
std::optional<std::string> AskPath(const char* title, const char* folderKey, Show show) {
    LFilePanel panel{.title = title,
                     .folder = ReadSetting(kSection, folderKey, GetUserFolder(LUserFolder::Documents)),
                     .types = {{"Программный файл (*.aupreset)", "*.aupreset"}},
                     .extension = "aupreset"};
    std::string path;
    if (!show(panel, path)) return {};
    // Runs only after a path was chosen, so a cancelled panel leaves the remembered folder alone.
    // Saving and importing use different keys and therefore remember their folders separately.
    WriteSetting(kSection, folderKey, panel.folder);
    return path;
}

}  // namespace

std::optional<std::string> AskPresetName(LWindow* owner) {
    std::string name;
    const LTextInputDialog dialog{
        .title = "Имя шаблона", .label = "Введите имя шаблона:", .helpTopic = "effects", .accept = AcceptName};
    return RunTextInputDialog(owner, dialog, name) ? std::optional(name) : std::nullopt;
}

std::optional<std::string> AskSavePresetPath(LWindow* owner) {
    return AskPath("Сохранить шаблон(ы)", kSaveFolder,
                   [&](LFilePanel& panel, std::string& path) { return ShowSavePanel(owner, panel, path); });
}

std::optional<std::string> AskImportPresetPath(LWindow* owner) {
    return AskPath("Импортировать шаблон", kImportFolder,
                   [&](LFilePanel& panel, std::string& path) { return ShowOpenFileDialog(owner, panel, path); });
}

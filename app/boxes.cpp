#include "app/boxes.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "corelib/settings/usage.h"
#include "gui/dialog.h"
#include "gui/menu_lock.h"
#include "platform/desktop.h"
#include "platform/panels.h"

using platform::Alert;
using platform::FilePanel;

namespace {

const platform::FileFilter kProjectFiles{"Morvane Редактор анимации Проект(*.apj)", {"apj"}};

int Run(LWindow& window, Alert alert) {
    const LModalMenuLock lock;
    return alert.run(window.GetNativeWindow());
}

std::string Run(LWindow& window, FilePanel panel) {
    const LModalMenuLock lock;
    return panel.run(window.GetNativeWindow()) ? panel.paths.front() : "";
}

struct RenameDialog : LDialog {
    static constexpr int kName = 1;

    void Build() override {
        CreateEdit(kName);
        CreateOkCancelButtons();
        auto table = std::make_unique<LGUILayoutTable>(this);
        LGUILayoutTable& rows = table->AddTable();
        rows.margins = {kDialogMargin, kDialogMargin, kDialogMargin, 0};
        rows.AddControl(kName, {300, kButtonHeight, 100, 0});
        table->AddDialogButtons({.help = true});
        SetLayout(std::move(table));
        SetControlText(kName, name);
        SetDefaultControl(kName);
    }
    bool OnOK() override {
        const std::string typed = GetEditText(kName);
        const auto isSeen = [](char c) { return static_cast<unsigned char>(c) > ' '; };
        name.assign(std::ranges::find_if(typed, isSeen), typed.end());
        if (name.empty()) ShowError(*this, "Имя объекта не может быть пустым", "Переименовать объект");
        return !name.empty();
    }
    void ShowHelp() override { OpenHelpTopic("rename"); }

    std::string name;
};

}  // namespace

std::string AskForObjectName(LWindow& window, const std::string& name) {
    RenameDialog dialog;
    dialog.name = name;
    return dialog.RunModal(&window, {.title = "Переименовать объект"}) ? dialog.name : "";
}

void ShowError(LWindow& window, const std::string& text, const std::string& headline) {
    Run(window, Alert{.message = headline, .detail = text, .buttons = {"OK"}, .style = Alert::Error});
}

void ShowWarning(LWindow& window, const std::string& headline, const std::string& text) {
    Run(window, Alert{.message = headline, .detail = text, .buttons = {"OK"}, .style = Alert::Warning});
}

int AskUser(LWindow& window, const LQuestion& question) {
    const auto& [first, second, third] = question.buttons;
    return Run(window, Alert{.message = question.headline, .detail = question.text, .buttons = {first, second, third}});
}

std::string ChooseProjectToOpen(LWindow& window, const std::string& folder, const std::string& name) {
    return Run(window,
               FilePanel{.title = "Выбрать проект", .folder = folder, .name = name, .filters = {kProjectFiles}});
}

std::string ChooseProjectToSave(LWindow& window, const std::string& folder, const std::string& name) {
    return Run(window, FilePanel{.mode = FilePanel::Save,
                                 .title = "Выберите раположение файла проекта",
                                 .folder = folder,
                                 .name = name,
                                 .filters = {kProjectFiles}});
}

std::string ChooseFolder(LWindow& window, const std::string& folder) {
    return Run(window, FilePanel{.mode = FilePanel::Folder, .prompt = "Выбрать", .folder = folder});
}

LResult RunWaitJob(LWindow&, const std::string&, const std::function<LResult(LTaskContext&)>& job) {
    LPlainTaskContext task;
    return job(task);
}

LLowDiskAnswer HandleLowDiskSpace(LWindow& window) {
    constexpr char kFeature[] = "LowDiskSpc";
    switch (AskUser(window, {"Не удалось сохранить",
                             "Сохранение не сработало из-за недостатка свободного места",
                             {"Очистите корзину и попробуйте снова", "Отмена", "Выберите другое место"}})) {
        case 1:
            if (platform::emptyTrash()) IncrementUsageCounter(kFeature);
            RecordLastFailure(kFeature, "EmptyRecycleBin");
            return LLowDiskAnswer::TryAgain;
        case 3: return LLowDiskAnswer::ChooseOtherPlace;
        default: RecordLastFailure(kFeature, "NoFreeSpace"); return LLowDiskAnswer::GiveUp;
    }
}

/*
 * Offers the user a build in the language of the system, and downloads and starts it if the user
 * agrees. OfferOtherLanguage finds the row in kBuilds and shows a wizard with one page, built from
 * that row's texts. The page runs InstallLanguageBuild as a task, which gets its addresses and
 * checksum name from GetArchive. The outcome comes back through hasStartedOther, and if the
 * download fails or is cancelled the page stays open for another choice.
 */
#include "app/install/language_page.h"

#include <algorithm>

#include "app/program/web_links.h"
#include "corelib/os/process.h"
#include "corelib/os/program.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "dialogs/wizard.h"

namespace {

// The maker offers more languages than these, but we have no texts for them.
constexpr LLanguageBuild kBuilds[] = {
    {"cn", "7.47", "您希望下载并安装中文版本Morvane?", "下载并使用中文安装(v %s)", "正在下载安装文件",
     "正在下载中文安装文件"},
    {"de", "7.47", "Möchten Sie die deutsche Version von Morvane herunterladen und installieren?",
     "Auf Deutsch (V %s) herunterladen und installieren", "Installer wird heruntergeladen",
     "Deutscher Installer wird heruntergeladen"},
    {"en", "7.54",
     "Would you like to download and install the English version of Morvane? This non English version uses machine "
     "translation for all text in the application. There may be some translation errors. The English text is "
     "completely accurate. Both versions have the same functionality.",
     "Download and install in English", "Downloading Installer", "Downloading English installer"},
    {"es", "7.47", "¿Desea descargar e instalar la versión de Morvane en Español?",
     "Descargar e instalar en Español (v %s)", "Descargando instalador", "Descargando instalador en Español"},
    {"fr", "7.47", "Souhaitez-vous télécharger et installer la version française de Morvane?",
     "Télécharger et installer en français (v %s)", "Téléchargement du fichier d'installation",
     "Téléchargement du fichier d'installation version française"},
    {"it", "7.47", "Si desidera scaricare e installare la versione Italiana di Morvane?",
     "Scarica e installa in Italiano (v %s)", "Scaricamento file di installazione in corso",
     "Scaricamento file di installazione in Italiano in corso"},
    {"jp", "7.47", "日本語版のMorvaneをダウンロードしてインストールしますか？",
     "日本語版をダウンロードしてインストールする (v %s)", "インストーラをダウンロード中",
     "日本語版インストーラをダウンロード中"},
    {"ko", "7.47", "Morvane 다운로드 및 설치를 한글 버전으로 하시겠습니까?", "다운로드 및 설치를 한글 (v %s)",
     "설치자 다운로딩", "한글 설치자 다운로딩"},
    {"nl", "7.46", "Wilt u de Nederlandse versie van Morvane downloaden en installeren?",
     "Downloaden en installeren in het Nederlands (v %s)", "Installatieprogramma downloaden",
     "Nederlands installatieprogramma downloaden"},
    {"ru", "7.43", "Хотите скачать и установить русскую версию Morvane?", "Скачать и установить на русском (v %s)",
     "Загрузка установщика", "Загрузка русскоязычного установщика"},
};

enum Control { kQuestion = 1001, kOtherLanguage, kRussian };

constexpr platform::Size kPageSize{UnitX(81.25), UnitY(14)};
constexpr double kMargin = UnitX(2), kTop = UnitY(0.94), kLargeButton = 2 * UnitY(1.23);

// Downloads the program in that language, and starts it.
LResult InstallLanguageBuild(LTaskContext& task, const LLanguageBuild& build) {
    task.SetStatusLine(build.progress);
    const LProgramArchive archive = build.GetArchive();
    const LResult installed = InstallProgramArchive(task, archive);
    // Only a failure gets a message; a cancelled download returns without one, since the user
    // asked for it.
    if (installed == LResult::Failed) task.SetStatus("Не удалось загрузить установочный файл.");
    if (installed != LResult::Done) return installed;
    // Done means that the other program was also started, not just unpacked. If the start fails,
    // the unpacked program stays among the applications.
    if (LaunchProgram({archive.GetProgramPath()})) return LResult::Done;
    task.SetStatus("Morvane не запущен.");
    return LResult::Failed;
}

// The page with the two choices. It keeps a reference to the offer, which must outlive it; the
// rows of kBuilds do, as they are static.
class LInstallLanguageDialog : public LPagedDialog {
public:
    explicit LInstallLanguageDialog(const LLanguageBuild& offer) : offer_(offer) {}

    // Read after the wizard has closed. It stays false if the user goes on in Russian.
    bool hasStartedOther = false;

protected:
    void Build() override {
        CreateStaticText(kQuestion, offer_.question);
        // The version fills the %s in the button's text. The English text has none, so that button
        // shows no version.
        CreateButton(kOtherLanguage, FormatString(offer_.button, offer_.version));
        CreateCommandLinkButton(kRussian, "Продолжить установку на русском (машинный перевод)",
                                "Русская версия использует русский язык для всего текста в приложении.");
    }

    void Layout(platform::Rect area) override {
        const double width = area.w - 2 * kMargin;
        // The height of the question depends on the width at which it wraps, so it is measured
        // before the buttons are placed below it.
        const double textHeight = GetControlTextHeight(kQuestion, width);
        platform::Rect place{area.x + kMargin, area.y + kTop, width, textHeight};
        SetControlRect(kQuestion, place);
        // The right side is evaluated before the assignment, so bottom() is still that of the
        // question.
        place = {place.x, place.bottom() + 2 * kTop, width, kLargeButton};
        SetControlRect(kOtherLanguage, place);
        // The second button has a title and a description, and grows beyond the usual height if
        // they need it.
        const double height = std::max(kLargeButton, GetCommandLinkButtonSize(kRussian).h);
        SetControlRect(kRussian, {place.x, place.bottom() + kRowGap, width, height});
    }

    // The page has its own buttons for going on.
    void OnPageEntered() override { ShowWizardButtons(false); }
    // The buttons belong to the wizard and not to this page, so they must be shown again when the
    // page is left.
    void OnPageLeft() override { ShowWizardButtons(true); }

    void OnCommand(int id, int notifyCode) override {
        switch (id) {
            case kRussian: return GetWizard()->NextPage();
            case kOtherLanguage: return DownloadOtherLanguageBuild();
            default: LPagedDialog::OnCommand(id, notifyCode);
        }
    }

    bool CanCancel() override {
        LMessageBox question{.message = "Выйти",
                             .detail = "Это отменит вашу Morvane установку.",
                             .buttons = {"Продолжить установку", "Не устанавливать"},
                             .escapeButton = 1};
        return question.DoModal(this) != 1;
    }

private:
    void ShowWizardButtons(bool show) {
        // The cast gives both ids the same type, which a list in a range-based for needs.
        for (const int id : {static_cast<int>(kCommandCancel), LWizard::kFinish}) GetWizard()->ShowControl(id, show);
    }

    void DownloadOtherLanguageBuild() {
        // The task uses offer_ through this page, so the page has to exist until RunTask returns
        // with the result.
        const LResult result = RunTask(this, {.title = offer_.progressTitle},
                                       [&](LTaskContext& task) { return InstallLanguageBuild(task, offer_); });
        hasStartedOther = result == LResult::Done;
        // The wizard is closed only after a successful start, because this program then has
        // nothing left to install.
        if (hasStartedOther && GetWizard()) GetWizard()->Finish();
    }

    const LLanguageBuild& offer_;
};

}  // namespace

// Derives everything from the language code. For "de" the file is "de/morvane-language.zip",
// looked for under /animation/ on the first host and then under /components/ on the second, with
// the checksum name MorvaneChecksum_de. English has no subfolder, so its file is just
// "morvane-language.zip".
LProgramArchive LLanguageBuild::GetArchive() const {
    const std::string name = EqualNoCase(code, "en") ? "" : std::string(code) + "/";
    const std::string file = name + "morvane-language.zip";
    // The code in the folder name keeps this build beside the installed "morvane" folder instead
    // of replacing it.
    return {.name = FormatString("morvane-%s", code),
            .program = "morvane",
            .addresses = {BuildMakerUrl(LMakerHost::Site, "/animation/" + file),
                          BuildMakerUrl(LMakerHost::Downloads, "/components/" + file)},
            .checksumName = FormatString("MorvaneChecksum_%s", code)};
}

// Returns a pointer into the static table, which stays valid for the whole run, or null if there
// is nothing to offer.
const LLanguageBuild* FindLanguageBuild(const std::string& language) {
    // Russian has a row but is turned down here, because this program is already in Russian. The
    // other two codes match no row.
    if (language == "ru" || language == "pt" || language == "zh") return nullptr;
    // The locale's code for Japanese is "ja", but the table and the server's folders use "jp".
    const std::string code = language == "ja" ? "jp" : language;
    for (const LLanguageBuild& build : kBuilds) {
        if (EqualNoCase(build.code, code)) return &build;
    }
    return nullptr;
}

bool OfferOtherLanguage() {
    const LLanguageBuild* const build = FindLanguageBuild(GetLocaleLanguageCode());
    // Without an address or a checksum the installation would fail at once, so the question isn't
    // asked.
    if (!build || !build->GetArchive().IsSetUp()) return false;  // there is nothing to download
    LInstallLanguageDialog page(*build);
    // The wizard is declared after the page and is therefore destroyed first, while the page it
    // shows still exists.
    LWizard wizard;
    wizard.AddPage(page, kPageSize, "Выбор языка");
    wizard.DoModal(nullptr, FormatString("Установка Morvane v %s", kProgramVersion));
    // True makes RunFirstRunInstallation return false, so that its caller can tell that the other
    // program has taken over.
    return page.hasStartedOther;
}

/*
 * Joins the page for encoding a video with a name field and a sign-in button for one cloud
 * service. The constructor picks the service's record, and texts, client, folder and settings all
 * follow from it. Tasks and messages can outlast the window, so methods take its Id() before them
 * and go on only if FindWindow still finds it. ValidateAndStore checks the name, the encoding, the
 * account and the remote file in this order, and stores the title only when all have passed.
 */
#include "export/cloud/cloud_upload_panel.h"

#include <algorithm>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"

namespace {

enum Control { kLink = 200, kNameLabel = 202, kName };

constexpr char kNameTip[] = "Имя файла, как оно будет отображено на вашем аккаунте";

}  // namespace

// The other members are initialized from service_, so it must stay declared before them. upload_
// refers into the export settings: what the panel stores changes them directly, and they must
// outlive it.
LCloudUploadPanel::LCloudUploadPanel(const MVExportContext& context)
    : LUploadPanel(context),
      service_(GetCloudService(context.settings.destination)),
      upload_(context.settings.*service_.settings),
      cloud_(service_.makeClient({})),
      video_(context.settings, context.source, FindDestination(service_.destination)->presetList) {}

void LCloudUploadPanel::Build() {
    // The page has to exist before its label width can be compared with that of the name field
    // below.
    video_.CreateAndFit(*this);
    video_.SelectTemplate(upload_.preset);
    const std::string caches = GetCachesFolder();
    video_.SetFreeSpace(GetVolumeRoot(caches), GetFreeMegabytes(caches));

    CreateButton(kLink, service_.linkTitle);
    SetToolTip(kLink,
               FormatString("Войдите в ваш %s аккаунт и авторизуйте Morvane чтобы загрузить видео.", service_.name));
    CreateEdit(kName);
    SetInputPrompt(kName, "Введите сюда имя файла...");
    SetControlText(kName, upload_.title);
    const Field name[] = {{kNameLabel, "Имя файла:", kName, kNameTip}};
    CreateLabels(name);
    SetToolTip(kNameLabel, kNameTip);

    const double labelWidth = std::max(video_.GetLabelColumnWidth(), GetLabelWidth(name));
    video_.SetLabelColumnWidth(labelWidth);
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.Add(std::make_unique<LEmbeddedWindowItem>(video_));
    rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    LGUILayoutTable& link = rows.AddTable({.verticalWeight = 0});
    // Moves the button to the right by the label column, so that it lines up with the fields.
    link.AddSpacer({labelWidth + kButtonGap, 0, 0, 0});
    link.AddControl(kLink, {GetButtonWidth(kLink), kButtonHeight, 0, 0});
    link.AddSpacer({.verticalWeight = 0});
    rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    AddFields(rows, name, labelWidth);
    SetLayout(std::move(table));
}

void LCloudUploadPanel::ShowHelp() { OpenHelpTopic(service_.helpTopic); }

void LCloudUploadPanel::OnCommand(int id, int notifyCode) {
    if (id == kLink) return SignIn();
    LUploadPanel::OnCommand(id, notifyCode);
}

void LCloudUploadPanel::ShowFailure(LResult result) {
    if (result == LResult::Failed && !cloud_->LastError().empty()) ShowError(this, cloud_->LastError());
}

// The account

void LCloudUploadPanel::RefreshAuthorization() {
    const LWindowId self = Id();
    // Starts as Refused, so a task that ends without an answer can't count as access.
    LCloudAccess access = LCloudAccess::Refused;
    const LResult result =
        RunTask(this, {.title = "Проверка авторизации", .delay = kWaitDelay},
                [&](LTaskContext& task) { return cloud_->CheckAuthorization(task, access, LCloudScope::OwnFiles); });
    if (!FindWindow(self)) return;
    authorized_ = result == LResult::Done && access == LCloudAccess::Granted;
    ShowControl(kLink, !authorized_);
    // The layout item is hidden along with the control, or the row would keep its place empty.
    GetLayout()->FindItem(kLink)->visible = !authorized_;
    Relayout();
    // A missing sign-in is no error: the button that has just appeared says enough.
    if (access != LCloudAccess::SignInNeeded) ShowFailure(result);
}

void LCloudUploadPanel::SignIn() {
    const LWindowId self = Id();
    LMessageBox question{.message = "Не удалось выполнить проверку подлинности",
                         .detail = "Не удалось выполнить проверку подлинности. Попробовать снова?",
                         .buttons = {"Повторить", "Нет"}};
    do {
        const LResult result = RunTask(this, {.title = "Авторизация"}, [&](LTaskContext& task) {
            return cloud_->Authorize(task, LCloudScope::OwnFiles);
        });
        if (!FindWindow(self)) return;
        // A cancelled sign-in is checked too; only a failed one goes straight to the question. The
        // loop ends with access, with an answer other than the first button, or with the window.
        if (result != LResult::Failed) RefreshAuthorization();
    } while (FindWindow(self) && !authorized_ && question.DoModal(this) == 1 && FindWindow(self));
}

// The video

bool LCloudUploadPanel::IsNameFree(const std::string& name) {
    const LWindowId self = Id();
    bool exists = false;
    const LResult result = RunTask(this, {.title = "Проверка файла", .delay = kWaitDelay}, [&](LTaskContext& task) {
        // The name must already have its extension, since the complete path is looked up, such as
        // "/Morvane/Lesson.mp4".
        return cloud_->RemoteFileExists(task, JoinPath(service_.videoFolder, name), exists);
    });
    if (!FindWindow(self)) return false;
    if (result == LResult::Done && exists) ShowBubbleTip(kName, "Файл с таким именем уже существует.");
    ShowFailure(result);
    // If the service can't answer, a file might exist, and must not be replaced.
    return result == LResult::Done && !exists;
}

bool LCloudUploadPanel::ValidateAndStore() {
    const std::string typed = SanitizeFileName(TrimWhitespace(GetEditText(kName)));
    if (typed.empty()) {
        ShowBubbleTip(kName, "Требуется имя файла.");
        return false;
    }
    const LWindowId self = Id();
    if (!video_.ValidateAndStore(upload_.preset) || !FindWindow(self)) return false;
    // Asks again, because access may have been withdrawn since the panel was entered.
    RefreshAuthorization();
    if (!FindWindow(self)) return false;
    if (!authorized_) {
        ShowBubbleTip(kLink, FormatString("Вы должны сначала прицепить %s", service_.name));
        return false;
    }
    // Only the extension of another format is replaced: "Lesson 1.2" becomes "Lesson 1.2.mp4".
    const std::string title = video_.HasFormat(PathExtension(typed)) ? FileTitle(typed) : typed;
    const std::string name = title + video_.GetFormatText();
    if (!IsNameFree(name)) return false;
    // Kept with its extension. Next time "Lesson.mp4" is first cut to "Lesson", so the extension
    // isn't doubled.
    upload_.title = name;
    SetControlText(kName, name);
    return true;
}

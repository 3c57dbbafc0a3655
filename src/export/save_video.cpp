/*
 * Takes a composition through the whole video export: checks, wizard, rendering with its upload or
 * disc step, and the final message. Menu commands and the hand-over to another program both go
 * through SaveVideoCommand and differ only in its arguments. Settings are loaded from the last
 * export, changed by the wizard, stored, and then given to the job. The host's callbacks and the
 * wizard may leave the session without a composition, so it's looked up again after each of them.
 */
#include "export/save_video.h"

#include <mutex>

#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/usage.h"
#include "corelib/settings/xml_settings.h"
#include "dialogs/message_box.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"
#include "editor/typed_duration.h"
#include "export/export_kinds.h"
#include "export/run/run_export.h"
#include "export/wizard.h"
#include "gui/paint/pictures.h"
#include "gui/system_services.h"

namespace {

constexpr char kUntitled[] = "Без имени", kKindKey[] = "SelectedType";
constexpr LSize kDetectedSize{1920, 1080};  // compositions have no size of their own, and are fitted into this one

// Indexed by the stored number of the picture format, so the order here must match those numbers.
constexpr const char* kPictureFeatures[] = {"expjpg", "exppng", "expjpeg2k", "expgif", "exptiff", "exppng2"};

void CountExportFormatUsage() {
    const auto kind =
        static_cast<LOutputKind>(ReadSettingInt(kOutputProfile, kKindKey, static_cast<int>(LOutputKind::Mp4)));
    if (const char* const counter = FindExportKind(kind).counter) IncrementUsageCounter(counter);
    const auto pictures = static_cast<size_t>(ReadSettingInt(kExportSection, "ImageSequence_Format", 0));
    // The cast turns a negative number into a huge one, so this single comparison rejects both
    // ends of the range.
    if (pictures < std::size(kPictureFeatures)) IncrementUsageCounter(kPictureFeatures[pictures]);
    WriteSettingNumber("Settings", "ExportCount", ReadSettingNumber("Settings", "ExportCount", 0) + 1);
}

// False if the composition has no duration, or the user doesn't want an empty video.
bool CheckLength(LWindow& window, const MVSourceComposition& composition) {
    if (composition.duration <= 0) {
        LMessageBox{.message = "Длительность композиции",
                    .detail = "Продолжительность активной композиции равна нулю. Сохранить нечего."}
            .DoModal(&window);
        return false;
    }
    // The composition has a duration here, but the end of its last object may still be 0, which
    // means there is nothing to see. That is allowed if the user confirms it.
    if (GetLastEnd(composition) > 0) return true;
    LMessageBox question{.message = "Пустая композиция",
                         .detail = "В активной композиции нет объектов. Вы все еще хотите экспортировать ее?",
                         .buttons = {"Да", "Нет"}};
    return question.DoModal(&window) == 1;
}

void TellSaved() { ShowMessageBox("Видео успешно сохранено", "Видео сохранено"); }

void TellResult(LWindow& window, const MVExportJob& job, LResult result) {
    if (result == LResult::Cancelled || job.isCopyKept) return;  // the user has been told
    if (result == LResult::Failed) {
        const std::string reason =
            job.error.empty() ? "Проверьте, доступен ли диск, и повторите попытку:\n" + job.path : job.error;
        return ShowError(&window, "Не удалось сохранить видео.\n" + reason, "Экспорт видео");
    }
    // The destination must have a row in the table, as the result isn't checked for null.
    // LoadRemembered keeps this rule by ignoring unknown stored numbers.
    switch (FindDestination(job.settings.destination)->step) {
        case MVExportStep::File: {
            LMessageBox news{.message = "Видео сохранено",
                             .detail = "Видеофайл успешно сохранен:\n" + job.path,
                             .buttons = {"Перейти к файлу", "Закрыть"}};
            if (news.DoModal(&window) == 1) RevealInFinder(job.path);
            break;
        }
        case MVExportStep::Pictures: {
            LMessageBox news{.message = "Последовательность изображений сохранена",
                             .detail = "Последовательность изображений успешно сохранена:\n" + job.path,
                             .buttons = {"Перейти к папке", "Закрыть"}};
            if (news.DoModal(&window) == 1) RevealInFinder(job.path);
            break;
        }
        case MVExportStep::Upload:
            if (job.settings.destination == MVDestination::Vimeo) return TellSaved();
            return ShowMessageBox("Видео успешно загружено", "Видео загружено");
        case MVExportStep::Disc: return TellSaved();
    }
}

LOutputSettings MakeClipvaneSettings(const MVExportSource& source) {
    LOutputSettings output;
    output.SelectProfile(LOutputKind::Apng, "ClipvaneExport");
    // Both flags are tested before they are forced to true below. With a 1920x1080 source at 25
    // frames, a profile that resizes to 640x360 but keeps the rate gives 640x360 at 25; one
    // without either gives 1920x1080 at 25.
    if (!output.resize) {
        output.width = source.size.width;
        output.height = source.size.height;
    }
    if (!output.changeFrameRate) output.frameRate = source.frameRate;
    output.resize = output.changeFrameRate = output.fixedFrameRate = true;
    return output;
}

// Returns true if the video has been made. Without a destination, the wizard asks for one.
bool SaveVideoCommand(MVEditorSession& session, LWindow& window, const MVExportHost& host,
                      std::optional<MVDestination> destination, bool isForClipvane = false) {
    session.GetPlayback().Stop();
    // The order matters: an unusable composition is refused before the host does any work, and
    // prepare may change the session, so the composition is tested again after it.
    if (!CheckLength(window, *session.GetComposition()) || !host.prepare() || !session.GetComposition()) return false;

    const MVSourceComposition& composition = *session.GetComposition();
    MVMediaWatch media(composition);
    const int64_t length = GetLastEnd(composition);
    // The video ends with the last object, not with the composition: if the composition lasts
    // 10000 and the last object ends at 8000, the duration is 8000. An empty composition that the
    // user has confirmed keeps its full 10000.
    const MVExportSource source{.size = FitComposition(composition, kDetectedSize),
                                .aspect = composition.aspect,
                                .frameRate = composition.format.frameRate,
                                .keepsFrameRate = AreTimesTyped(),
                                .duration = length > 0 ? length : composition.duration};
    static std::once_flag presetsAreWritten;
    // Done at the first export of a program run, and skipped by later ones.
    std::call_once(presetsAreWritten, WriteAllPresets);
    MVExportSettings settings;
    settings.LoadRemembered(session.GetPath().empty() ? kUntitled : FileTitle(session.GetPath()));
    if (destination) settings.destination = *destination;
    // Comes after both sources of the destination, the remembered one and the command's, because
    // either may need a service that the program hasn't passed.
    if (!host.services.Serve(*FindDestination(settings.destination))) settings.destination = MVDestination::Computer;
    const std::string usualPreset = settings.computer.preset;
    if (isForClipvane) {
        settings.output = MakeClipvaneSettings(source);
        settings.computer.preset = kCustomPreset;
    }
    if (!RunExportWizard(&window, {settings, source}, host.services, !destination) || !session.GetComposition())
        return false;

    // Must come before SaveRemembered, or the next normal export would start with the custom
    // preset. The current export isn't affected: settings.output has a kind, and
    // ApplyDestinationPreset prefers it to any preset.
    if (isForClipvane) settings.computer.preset = usualPreset;  // restores the preset of normal exports
    settings.SaveRemembered();
    // None means that no output settings of the user's own were chosen, so the remembered kind
    // stays. The kind used for the hand-over isn't remembered either.
    if (settings.output.kind != LOutputKind::None && !isForClipvane)
        WriteSettingNumber(kOutputProfile, kKindKey, static_cast<int>(settings.output.kind));
    host.readChangedFiles();
    media.FilesChanged();
    // Reading changed files may have removed the composition. The job is created only after this,
    // so that it starts from the project as it is now.
    if (!session.GetComposition()) return false;
    MVExportJob job(session.GetProject(), session.GetFileCache(), settings);
    job.media = media;
    const LResult result = RunExportWithProgress(&window, job, host.services);
    CountExportFormatUsage();
    // Written before the final message, so the path is already there while the dialog waits for
    // the user.
    if (isForClipvane && result == LResult::Done) WriteXmlSetting(kHandOverSection, kHandOverPath, job.path);
    TellResult(window, job, result);
    return result == LResult::Done;
}

// The largest destination number is 16, so the command numbers from kCmdFirstExportKind to 16
// above it must stay free for this.
int CommandOf(MVDestination destination) { return kCmdFirstExportKind + static_cast<int>(destination); }

}  // namespace

std::vector<MVCommand> ListExportCommands(LWindow& window, const MVExportHost& host) {
    std::vector<MVCommand> commands;
    const auto add = [&](int id, std::optional<MVDestination> destination) {
        commands.push_back(
            {.id = id,
             .isEnabled = HasComposition,
             .run = [&window, host,
                     destination](MVEditorSession& session) { SaveVideoCommand(session, window, host, destination); },
             .texts = {"Сохранить видео"}});
    };
    add(kCmdSaveVideo, {});
    add(kCmdExportDialog, {});
    for (const MVDestinationInfo& info : ListDestinations()) {
        if (host.services.Serve(info)) add(CommandOf(info.destination), info.destination);
    }
    return commands;
}

bool ExportToClipvane(MVEditorSession& session, LWindow& window, const MVExportHost& host) {
    return SaveVideoCommand(session, window, host, MVDestination::Computer, true);
}

void FillExportMenu(LMenu& menu, const MVCommandTable& commands) {
    std::optional<MVExportStep> group;
    for (const MVDestinationInfo& info : ListDestinations()) {
        if (!info.name || !commands.Find(CommandOf(info.destination))) continue;
        if (group && *group != info.step) menu.AddSeparator();
        // Set only for rows that are listed, so skipped ones cause no extra separator. Without a
        // disc service the menu has files, a separator, pictures, a separator and uploads.
        group = info.step;
        menu.AddItem(CommandOf(info.destination), info.name, LoadResourceImage(info.picture));
    }
    menu.AddSeparator();
    menu.AddItem(kCmdExportDialog, "Диалог экспорта", LoadResourceImage(LPicture::ExportDialog));
}

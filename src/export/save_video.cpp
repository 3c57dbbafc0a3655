#include "export/save_video.h"

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"
#include "export/film_job.h"

namespace {

constexpr int kHeight = 1080;

void SaveVideo(MVEditorSession& session, LWindow& window) {
    const MVSourceComposition& scene = *session.GetScene();
    const std::string title = session.GetPath().empty() ? scene.name : FileTitle(session.GetPath());
    LFilePanel panel{.title = "Сохранить видео",
                     .folder = ReadSetting("Settings", "ExportFolder"),
                     .types = {{"MP4", "*.mp4"}},
                     .extension = "mp4"};
    MVFilmJob job{.path = title + ".mp4"};
    if (!ShowSavePanel(&window, panel, job.path) || !session.GetScene()) return;
    WriteSetting("Settings", "ExportFolder", panel.folder);
    job.settings.SelectProfile(LOutputKind::Mp4, "VideoOutput");
    const int width = static_cast<int>(kHeight * session.GetScene()->GetAspect() / 2 + 0.5) * 2;
    job.format = LMediaVideoFormat(LImageFormat(PixelBGRA32, width, kHeight), session.GetScene()->format.frameRate);

    const LResult result = RunTask(
        &window, {.title = "Сохранить видео", .showsTimeLeft = true},
        [&](LTaskContext& task) { return ExportFilm(task, session.GetProject(), session.GetFileCache(), job); });
    if (result == LResult::Done) {
        ShowMessageBox(FormatString("Видео сохранено в %s", job.path), "Сохранить видео");
    } else if (result == LResult::Failed) {
        ShowError(&window, "Не удалось сохранить видео\n" + job.path);
    }
}

}  // namespace

std::vector<MVCommand> ListExportCommands(LWindow& window) {
    return {{.id = kCmdSaveVideo,
             .isEnabled = HasComposition,
             .run = [&window](MVEditorSession& session) { SaveVideo(session, window); },
             .texts = {"Сохранить видео"}}};
}

// Journey: photos and a song become a slide show, which is burned to a disc image and uploaded.
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings_file.h"
#include "net/http/client.h"
#include "tests/app/journeys/journey.h"
#include "tests/net/server.h"
#include "tests/support/scratch.h"
#include "tests/support/videos.h"

using testing::ContainsRegex;

class SlideShow : public Journey {
protected:
    // The members below are ready before this body runs, so folder_ and the server's address can
    // be used. The hosts must be in the settings before Start, so that the program talks to the
    // local server.
    SlideShow() {
        CreateFolderTree(folder_);
        // Each photo has its own colour, so a single pixel tells which slide is shown. The song is
        // longer than the finished show.
        RunTool("cd '" + folder_ +
                "' && ffmpeg -v error -f lavfi -i color=red:s=64x36 -f lavfi -i color=lime:s=64x36 "
                "-f lavfi -i color=blue:s=640x360 -f lavfi -i sine=220:d=20 "
                "-map 0 -frames:v 1 1.png -map 1 -frames:v 1 2.png -map 2 -frames:v 1 3.png -map 3 Песня.wav 2>&1");
        LSettingsFile settings(JoinPath(GetSettingsFolder(), "morvane.settings"));
        for (const char* host : {"DropboxApi", "DropboxContent", "DropboxSignIn"}) {
            settings.Write(JoinPath("ServiceHosts", host), dropbox_.Host());
        }
    }

    // The slides are 143 points apart: Slide(0) is at 71 and Slide(2) at 357.
    static Place Slide(int index) { return {325, 71 + 143.0 * index, 40}; }

    const std::string folder_ = PathOf("Фото");
    const Server dropbox_{"dropbox_server.py", {}};
};

TEST_F(SlideShow, IsPutInOrderAndSharedTwice) {
    Start();
    MakeNewProject();
    OpenMenu(Ruler("5s"));
    Choose("Открыть редактор раскадровки");
    Key("Ctrl+I");
    Await("Включить:");
    Enter(folder_);
    Await("Песня.wav");
    Key("Ctrl+A");
    Press("Открыть");
    Press("Включить режим воспроизведения в реальном времени");

    // Turns red, green, blue into blue, red, green, which the colours at the end confirm.
    Drag(Slide(2), Slide(0));
    // One second for each slide makes three in all, so slide i is on the screen at i + 0.5
    // seconds.
    for (int i = 0; i < 3; ++i) {
        OpenMenu(Slide(i));
        Choose("Длительность этого слайда...");
        // Type doesn't wait for a field, so the dialog must be there first.
        Await("Таймкод:");
        Type("1");
        Key("Return");
    }
    // The project has no file yet, so the order and the durations must come from the recovery.
    KillAndRecover();
    Key("Ctrl+S");
    Enter("Отпуск");

    Choose("Файл/Сохранить видео...");
    Press("Диск");
    Press("Диск с фильмом");
    Await("Otpusk");  // the disc's name in Latin letters, since players can't show others
    Press("Создать");
    Await("Видео сохранено");
    Press("OK");

    Choose("Файл/Сохранить видео...");
    Press("Загрузить");
    Press("Dropbox...");
    Press("Связать с Dropbox...");
    SignIn();
    // The button goes away once the program has taken the token; only then can the upload begin.
    AwaitEndOf("Связать с Dropbox...");
    Press("Создать");
    Await("Видео загружено");
    Press("OK");
    Quit();

    const std::string image = PathOf("Videos/Otpusk.iso"), disc = PathOf("disc.vob"), video = PathOf("video.mp4");
    // Three slides of one second: the film ends with them, not with the song of 20 seconds.
    EXPECT_THAT(RunTool("lsdvd '" + image + "' 2>/dev/null"), ContainsRegex("Length: 00:00:03.*Audio streams: 01"));
    RunTool("7z x -so '" + image + "' VIDEO_TS/VTS_01_1.VOB > '" + disc + "'");
    EXPECT_EQ(ColorInVideo(disc, 0.5, 50, 50), "004");

    LPlainTaskContext task;
    LHttpReply reply;
    // Asks the server for what was uploaded, with the token that SignIn handed over. The JSON
    // escapes spell "Отпуск", the name under which the project was saved, and keep the header in
    // ASCII.
    const LHttpRequest download{
        .method = "POST",
        .url = dropbox_.Url("/2/files/download"),
        .headers = {{"Authorization", "Bearer good"},
                    {"Dropbox-API-Arg", R"({"path":"/\u041e\u0442\u043f\u0443\u0441\u043a.mp4"})"}}};
    EXPECT_EQ(LHttpClient().Download(task, download, video, reply), LResult::Done) << reply.error;
    EXPECT_EQ(ProbeVideo(video, "stream=codec_name,width,height"), "h264,1280,720\naac\n");
    EXPECT_EQ(ColorInVideo(video, 0.5, 50, 50), "004") << "the last photo is the first slide";
    EXPECT_EQ(ColorInVideo(video, 1.5, 50, 50), "400");
    // Near the corner, where a photo of 64 by 36 shown at its own size would leave the background
    // visible.
    EXPECT_EQ(ColorInVideo(video, 2.5, 2, 2), "040") << "small photos fill the frame, too";
}

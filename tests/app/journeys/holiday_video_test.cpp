// Journey: a video, a photo and music from outside become a holiday video with a narration, a mask, effects and
// fades.
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "tests/app/journeys/journey.h"
#include "tests/support/scratch.h"
#include "tests/support/videos.h"

using testing::ContainsRegex;

class HolidayVideo : public Journey {
protected:
    // Makes the media with ffmpeg's own generators: a red video with a tone, a blue picture and a
    // lower tone as music. The plain colours make the checks at the end predictable. folder_ has
    // its value already, since members are initialised before this body runs.
    HolidayVideo() {
        CreateFolderTree(folder_);
        const auto make = [&](const std::string& options, const std::string& name) {
            RunTool("ffmpeg -v error " + options + " '" + JoinPath(folder_, name) + "' 2>&1");
        };
        make("-f lavfi -i color=red:s=1280x720:d=1 -f lavfi -i sine=440:d=1 -preset ultrafast", "Море.mp4");
        make("-f lavfi -i color=blue:s=1280x720 -frames:v 1", "Фото.png");
        make("-f lavfi -i sine=220:d=1", "Музыка.wav");
    }

    const std::string folder_ = PathOf("Отпуск");
};

TEST_F(HolidayVideo, IsCutAndTold) {
    Start();
    MakeNewProject();
    Choose("Объект/Запись аудио");
    Press("Запись");
    // Waits until the counter leaves zero, so that something is recorded before the stop.
    AwaitEndOf("0:00:00.0");
    Press("Стоп");
    Press("Включить режим воспроизведения в реальном времени");
    Press("Закрыть");

    SetDuration("00:00:01.00");
    for (const std::string name : {"Море.mp4", "Фото.png", "Музыка.wav"}) {
        Press("Загрузить медиа");
        Enter(JoinPath(folder_, name));
        // The row shows that the file has been loaded; only then does the next one follow.
        Await(Row(FileTitle(name)));
    }
    Press(Canvas(20, 20));  // deselects all

    Drag(Row("Море", "01s"), Row("Море", "15f"));  // shortens it
    // Drags by 21 - 6 = 15 frames, the length that the video was just cut to, so the photo begins
    // where the video stops.
    Drag(Row("Фото", "06f"), Row("Фото", "21f"));
    // Selects the video, so that the mask and the negative apply to it alone.
    Press(Row("Море"));
    Press("Маска");
    Drag(Canvas(340, 73), Canvas(507, 167));
    Key("Escape");
    Choose("Объект/Эффекты/Негатив");
    Press(Triangle("Море"));

    Press(Ruler("15f"));
    Press(Triangle("Фото"));
    // Turns on keys at frame 15. The values 0 here and 100 at the end then make the photo fade in.
    Press(KeyMark("Прозрачность"));
    Press(Value("Прозрачность"));
    Enter("0");
    Press("Перейти к концу");
    Press(Value("Прозрачность"));
    Enter("100");
    // Each pair names the choice shown and the one to take instead.
    ExportVideo("Проба", {{".mp4", ".gif"}, {"1024 x 576 - ТВ Широкоформат", "320 x 240 - Низкое разрешение"}});

    KillAndRecover();
    // No choices are given, yet a small GIF is expected below: the settings of the first export
    // must outlast the crash.
    ExportVideo("Картинка");
    ExportVideo("Фильм", {{".gif", ".webm"}});
    Key("Ctrl+S");
    Enter("Отпуск");
    Quit();

    const std::string video = PathOf("Videos/Фильм.webm"), picture = PathOf("Videos/Картинка.gif");
    EXPECT_EQ(ProbeVideo(video, "stream=codec_name,width,height"), "vp8,320,240\nvorbis\n");
    EXPECT_EQ(ProbeVideo(picture, "stream=codec_name,width,height"), "gif,320,240\n");
    // Accepts a peak between -9.9 and 0 dB, that is, one digit before the point. The picture is
    // left out of the measurement.
    EXPECT_THAT(RunTool("ffmpeg -i '" + video + "' -vn -af volumedetect -f null - 2>&1"),
                ContainsRegex("max_volume: -[0-9]\\."))
        << "the voice is louder than the music";
    EXPECT_EQ(ColorInVideo(video, 0.25, 60, 60), "044") << "red, as a negative";
    EXPECT_EQ(ColorInVideo(picture, 0.25, 60, 60), "044");
    // This spot lies outside the mask and the one above inside it, at the same moment.
    EXPECT_EQ(ColorInVideo(picture, 0.25, 30, 40), "444") << "hidden by the mask";
    EXPECT_EQ(ColorInVideo(picture, 0.75, 60, 60), "224") << "the photo comes up";
    EXPECT_TRUE(LookTheSame(picture, PathOf("Videos/Проба.gif"))) << "after the crash";
}

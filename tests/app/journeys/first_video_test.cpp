// The journey of a new user: from the welcome to a first exported video.
#include "tests/app/journeys/journey.h"
#include "tests/support/videos.h"

using FirstVideo = Journey;

TEST_F(FirstVideo, IsMadeFromNothing) {
    Start();
    MakeNewProject();
    SetDuration("00:00:02.00");
    Press("Новый объект");
    Choose("Прямоугольник");
    Drag(Canvas(250, 50), Canvas(350, 120));
    Press("Добавить текст");
    Press(Canvas(300, 180));
    Type("Привет, мир");
    LeaveText();

    Press(Ruler("01s"));
    Press(Canvas(300, 80));
    Drag(Canvas(300, 80), Canvas(600, 80));
    Press("Включить");  // turns on keys
    Press("Проиграть");
    Await("00:00:02.00");
    // This export, made before the crash, is the reference for the last check.
    ExportVideo("Проба");

    // The program is killed after an export has been started and before the project was ever
    // saved, so all that follows relies on what recovery brings back.
    StartExport("Никогда");
    KillAndRecover();
    Key("Ctrl+S");
    Enter("Мой фильм");
    ExportVideo("Мой фильм");
    Quit();

    const std::string video = PathOf("Videos/Мой фильм.mp4");
    // The picture comes first, with its size, then the sound, which has only a codec name.
    EXPECT_EQ(ProbeVideo(video, "stream=codec_name,width,height"), "h264,1024,576\naac\n");
    EXPECT_EQ(ColorInVideo(video, 0, 15, 20), "020") << "the shape stands at its first key";
    EXPECT_EQ(ColorInVideo(video, 1.9, 15, 20), "444");
    // Equal videos mean that shape, text and keys all came through the crash.
    EXPECT_TRUE(LookTheSame(video, PathOf("Videos/Проба.mp4"))) << "after the crash";
}

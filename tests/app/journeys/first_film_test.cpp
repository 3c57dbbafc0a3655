// A newcomer's first evening: from the welcome to a film that can be shown around.
#include "tests/app/journeys/journey.h"
#include "tests/support/films.h"

using FirstFilm = Journey;

TEST_F(FirstFilm, IsMadeFromNothing) {
    Start();
    Await("Показывать этот диалог при запуске");
    Press("Новый проект");
    Await("Композиция пуста.");
    Press("Изменить продолжительность композиции");
    Press("00:00:30.00");
    // Selects the old duration, so that typing replaces it.
    Key("Ctrl+A");
    Type("00:00:02.00");
    Key("Return");
    Press("OK");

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
    Press("Включить");
    Press("Проиграть");
    // Playing has reached the end when the time shows the duration that was typed above.
    Await("00:00:02.00");

    Key("Ctrl+S");
    // The project had no file until now, so saving asks for a name. The exported film takes the
    // same name.
    ChooseFile("Мой фильм");
    Choose("Файл/Сохранить видео...");
    Press("Файл");
    Press("Видео файл...");
    Press("Создать");
    Await("Видео сохранено");
    Press("Закрыть");
    Quit();

    const std::string film = PathOf("Videos/Мой фильм.mp4");
    EXPECT_EQ(ProbeFilm(film, "stream=codec_name,width,height"), "h264,1024,576\naac\n");
    EXPECT_EQ(ColourInFilm(film, 0, 15, 20), "020") << "the shape stands at its first key";
    // The same spot is sampled at the start and near the end. The different colour shows that the
    // shape has moved away from it.
    EXPECT_EQ(ColourInFilm(film, 1.9, 15, 20), "444");
}

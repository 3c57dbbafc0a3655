// Journey: an imported drawing and a character are animated in a nested composition and exported as a web page.
#include <filesystem>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "tests/app/journeys/journey.h"
#include "tests/support/scratch.h"

class PuppetShow : public Journey {
protected:
    // Runs before Start, which turns hasNewFeatures_ into the program's environment. The drawing
    // must lie in the home folder before the test imports it.
    PuppetShow() {
        hasNewFeatures_ = true;
        EXPECT_TRUE(WriteWholeFile(
            PathOf("Мяч.svg"), "<svg width='800' height='600'><circle cx='400' cy='300' r='90' fill='red'/></svg>"));
    }

    std::string ExportPage(const std::string& name) {  // returns the page's folder
        Press("Сохранить HTML5");
        Press("Сохранить");
        Press("Закрыть");
        const std::string page = PathOf(name);
        // The export's name isn't needed, as it is the only entry expected here. Moving it away
        // empties the folder for the next export and keeps both pages for comparison.
        for (const auto& entry : std::filesystem::directory_iterator(PathOf("Documents"))) {
            std::filesystem::rename(entry.path(), page);
        }
        return page;
    }
};

TEST_F(PuppetShow, PlaysInABrowser) {
    Start();
    MakeNewProject();
    Press("Щелкните, чтобы начать работу");
    SetDuration("00:00:01.00");
    Press("Персонаж");
    Press("Мужчина");
    for (const char* page : {"Лицо", "Тело", "Стиль"}) {
        Press("Далее");
        Await(page);
    }
    Press("Создать");
    Await(ListedObject("Мужчина"));
    Choose("Объект/Добавить Pictavo проект");
    Enter(PathOf("Мяч.svg"));
    Drag(ListedObject("Круг"), ListedObject("Мужчина"));  // makes it the parent

    Press(Triangle("Мужчина"));
    Press(KeyMark("Позиция"));
    Press(Ruler("15f"));
    Press(Value("Позиция"));
    Enter("-30");
    Press("Открыть редактор кривых для выбранных ключей анимации");
    Drag(Curves(412, 82), Curves(100, 95));  // the handle of the last key; the movement now starts fast

    Press("Новая композиция");
    Press("OK");
    Press("Добавить объекты");
    Choose("Вложенная композиция/Композиция 1");
    const std::string before = ExportPage("Проба");
    KillAndRecover();
    const std::string page = ExportPage("Сайт");
    // The first page was exported before the kill, so equal data shows that the recovered project
    // lost nothing that the page contains.
    EXPECT_EQ(ReadWholeFile(JoinPath(page, "data.js")), ReadWholeFile(JoinPath(before, "data.js")));
    // Saved before Quit, which can't answer a question about unsaved changes.
    Key("Ctrl+S");
    Enter("Театр");
    Quit();

    // The page is shown at 0 and 250 milliseconds, which gives the pictures 0.png and 250.png.
    // Empty output means that the browser had nothing to report.
    EXPECT_EQ(RunTool(BROWSER " 'file://" + page + "/index.html' '" + page + "' 0 250"), "");
    const std::string start = JoinPath(page, "0.png"), middle = JoinPath(page, "250.png");
    // ColorInVideo reads a still picture like a video of one frame, so the time is 0. The ball's
    // centre, 400 of 800, is at 50 percent.
    EXPECT_EQ(ColorInVideo(start, 0, 50, 50), "400") << "the ball";
    EXPECT_EQ(ColorInVideo(middle, 0, 40, 50), "400") << "it goes with him";
    // White here and red at 40 percent: the ball has already passed this place, which proves that
    // the curve's handle survived the export.
    EXPECT_EQ(ColorInVideo(middle, 0, 47, 50), "444") << "where it would be at an even pace";
}

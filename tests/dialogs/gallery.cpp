// Saves pictures of every dialog:
//   GALLERY=folder dialogs_tests --gtest_filter='*Gallery*'      QT_SCALE_FACTOR=2 for fine screens
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "dialogs/back_button_page.h"
#include "dialogs/command_link_dialog.h"
#include "dialogs/file_panels.h"
#include "dialogs/jpeg_quality.h"
#include "dialogs/message_box.h"
#include "dialogs/text_input_dialog.h"
#include "dialogs/wait_dialog.h"
#include "dialogs/wizard.h"
#include "gui/layout/layout_items.h"
#include "tests/dialogs/dialogs_test.h"

namespace {

// Each test opens dialogs with sample content and takes a picture of them. Little is checked apart
// from the dialogs opening and closing, so a change in appearance has to be seen by eye.
class Gallery : public DialogsTest {
protected:
    // Runs the dialog through Drive, saves its picture and leaves with Escape. The dialog must
    // close on Escape, because Drive waits until `dialog` has returned.
    void Show(const char* file, const std::function<void()>& dialog) {
        Drive(dialog, [&](platform::Driver& user) {
            user.waitFor([] { return false; }, 100);  // gives a thread the time to read the folder
            user.grab({}, GalleryPath(file));
            user.key("Escape");
        });
    }
};

}  // namespace

TEST_F(Gallery, Prompts) {
    // The text has a heading, a blank line and then details with a path, so the picture shows how
    // the box sets them apart.
    Show("message", [&] {
        ShowError(&owner, "Не удалось сохранить файл проекта\n\nНа диске не осталось места.\n/home/anna/Отпуск.apj");
    });
    Show("confirm", [&] {
        ConfirmBox(&owner, "Отменить это действие будет нельзя.", "Удалить все файлы кэша?", "Удалить файлы");
    });
    Show("choices", [&] {
        // The dialog is a temporary that lives until the end of the statement, which covers the
        // whole DoModal call. The second note is long enough to show how the text wraps.
        LCommandLinkDialog{
            .title = "Мало места на диске",
            .message = "Не удалось сохранить",
            .detail = "Сохранение не сработало из-за недостатка свободного места",
            .choices = {{300, "Очистите корзину и попробуйте снова",
                         "Освободите место, очистив корзину, и попробуйте снова"},
                        {301, "Выберите другое место",
                         "Выберите другой диск, например, USB устройство, на котором достаточно свободного места."},
                        {303, "Попробовать снова", "Освободить место вручную и попробовать снова"}},
            .checkText = kShowAgainText}
            .DoModal(&owner);
    });
    Show("text", [&] {
        std::string name = "Летний отпуск";
        RenameObjectDialog(&owner, name);
    });
    Show("jpeg", [&] {
        int quality = 75;
        EditJpegQuality(&owner, quality);
    });
}

TEST_F(Gallery, Jobs) {
    // Two pictures of the same job: one with indeterminate progress first, one with an estimate of
    // the time left.
    for (const bool showsTimeLeft : {false, true}) {
        const auto job = [&](LTaskContext& task) {
            task.SetStatusLine("Сохранение видео");
            // Goes to the second status line, as lines count from 0. The long path shows what
            // happens to text that doesn't fit.
            task.SetStatusLine("/home/anna/Видео/Отпуск на море летом две тысячи двадцать третьего года.mp4", 1);
            if (!showsTimeLeft) task.BeginIndeterminateProgress();
            // Lets time pass before the first progress report, so that an estimate has something
            // to go by.
            task.Sleep(showsTimeLeft ? 1100 : 0);
            task.SetProgress(0.42);
            // Keeps the window open for the picture. Escape should end the sleep long before the
            // ten seconds are over.
            task.Sleep(10'000);
            return LResult::Cancelled;
        };
        // The result is dropped on purpose, since the job is always cancelled.
        Drive([&] { (void)RunTask(&owner, {.title = "Экспорт видео", .showsTimeLeft = showsTimeLeft}, job); },
              [&](platform::Driver& user) {
                  // Longer than the 1100 ms sleep of the job, so the picture is taken after
                  // progress has reached 42 percent.
                  user.waitFor([] { return false; }, 1500);
                  user.grab({}, GalleryPath(showsTimeLeft ? "time_left" : "wait"));
                  user.key("Escape");
              });
    }
}

TEST_F(Gallery, FilePanels) {
    const std::string folder = ScratchFolder() + "/Фильмы";
    CreateFolderTree(folder + "/Черновики");
    // "10" and "2" in the names make the order of numbers visible in the list, and 1.5 million
    // bytes give the files a size worth showing.
    for (const char* name : {"Отпуск 10.mp4", "Отпуск 2.mp4", "Титры.mov"})
        EXPECT_TRUE(WriteWholeFile(folder + "/" + name, std::string(1'500'000, ' ')));
    LFilePanel panel{.title = "Экспорт видео", .folder = folder, .types = {{"Видео (*.mp4;*.mov)", "*.mp4;*.mov"}}};
    panel.extension = "mp4";
    Show("save", [&] {
        // The suggestion has an extension that isn't among the types, as when a project's name is
        // offered for an exported video.
        std::string path = "Летний отпуск.apj";
        ShowSavePanel(&owner, panel, path);
    });
    Show("open", [&] {
        std::vector<std::string> paths;
        ShowOpenPanel(&owner, panel, paths);
    });
}

namespace {

// A page of sample settings, placed by hand as x, y, width and height. The group boxes end at 18 +
// 616 = 634, which leaves the same margin of 18 on a page 652 wide. Fields and check boxes end at
// 620, so their right edges line up.
struct GeneralPage : LDialogPage {
    void Build() override {
        CreateGroupBox(1, "Память для кэша и предварительного просмотра", {18, 14, 616, 94});
        CreateStaticText(2, "Максимальный объем ОЗУ для предварительного просмотра (МБ):", {}, {30, 40, 488, 21});
        CreateUpDownInput(3, {}, {524, 40, 96, 21});
        CreateStaticText(4, "Максимальный объем ОЗУ для кэша (МБ):", {}, {30, 72, 488, 21});
        CreateUpDownInput(5, {}, {524, 72, 96, 21});
        CreateGroupBox(6, "Плавное масштабирование растрового изображения", {18, 118, 616, 56});
        CreateCheckBox(7, "Предварительный просмотр", {30, 144, 292, 21});
        CreateCheckBox(8, "Экспорт видео", {328, 144, 292, 21});
    }
};

// A folder list as the first pane and the sounds of one folder as the second. The numbers 1 and 2
// tie each layout item to the list created with that number, so the lists are created first.
struct SoundsPage : LBackButtonPage {
    void Build() override {
        LBackButtonPage::Build();
        CreateListView(1, {{"Папки", 20}});
        for (const char* folder : {"Природа", "Музыка", "Город"}) AddListViewRow(1, {folder});
        CreateListView(2, {{"Имя", 24}, {"Длина", 8}});
        AddListViewRow(2, {"Дождь за окном", "0:42"});
        // The page takes over the layout item through the unique_ptr.
        SetFirstContent(std::make_unique<LGUILayoutControlItem>(this, 1, LLayoutSize{}));
        SetSecondContent(std::make_unique<LGUILayoutControlItem>(this, 2, LLayoutSize{}));
        SetTitle("Природа");
    }
};

// A bare frame around the page: it creates the page, keeps it as large as the window and opens the
// second pane once ready. In a narrow window this shows the sounds rather than the folder list.
struct SoundsDialog : LDialog {
    void Build() override { page.CreateAndFit(*this); }
    void OnSize(platform::Size size) override { page.MoveWindow({0, 0, size.w, size.h}); }
    void OnReady() override { page.ShowSecondPane(); }
    SoundsPage page;
};

struct TypePage : LPagedDialog {
    void Build() override {
        const char* const choices[][2] = {{"Файл", "Экспортировать в файл на компьютер"},
                                          {"Диск", "Экспорт на DVD"},
                                          {"Загрузить", "Загрузка на YouTube, Flickr, Google Диск, Dropbox"}};
        double y = 0;
        // The buttons are 60 high with gaps of 10, so the third ends at 200 on a page of 220.
        // Their numbers follow from y: 100, 170 and 240.
        for (const auto& [title, note] : choices) {
            CreateCommandLinkButton(100 + static_cast<int>(y), title, note, {0, y, 600, 60});
            y += 70;
        }
    }
};

}  // namespace

TEST_F(Gallery, Pages) {
    // Declared before the sheet, so the pages are destroyed after it. The same holds for the
    // wizard below.
    GeneralPage general, disk;
    LPropertySheet sheet;
    sheet.AddPage(general, {.width = 652, .height = 190, .title = "Общие"});
    sheet.AddPage(disk, {.width = 652, .height = 190, .title = "Экспорт"});
    Show("sheet", [&] { sheet.DoModal(&owner, "Morvane Настройки"); });

    TypePage type, settings;
    LWizard wizard;
    wizard.AddPage(type, {600, 220}, "Выберите тип экспорта", "Настройки можно будет изменить на следующем шаге");
    wizard.AddPage(settings, {600, 220}, "Настройки экспорта", "", true);
    Show("wizard", [&] { wizard.DoModal(&owner, "Экспортировать видео"); });

    // The dialog is built anew for each width. The limit of 500 only chooses the file name; the
    // page itself decides whether both panes fit.
    for (const double width : {760.0, 380.0}) {
        SoundsDialog sounds;
        Show(width > 500 ? "panes" : "pane",
             [&] { sounds.RunModal(&owner, {.width = width, .height = 300, .title = "Звуковая библиотека"}); });
    }
}

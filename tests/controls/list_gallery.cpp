// Saves pictures of a dialog with a tree and a list, used with the keyboard alone and with the mouse alone.
#include "controls/lists/list_view.h"
#include "controls/lists/tree_view.h"
#include "gui/windows/dialog.h"
#include "platform/look.h"
#include "tests/controls/controls_window.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;

namespace {

// The last two are commands, not controls. They share one number range because OnCommand receives
// both kinds of id.
enum Id { kFolders = 101, kFiles, kCount, kFolderChosen, kFileOpened };

struct File {
    const char *folder, *name, *kind, *length;
};
// The names are picked to test sorting: 2 must come before 10, "Ё" must count as "Е", and the
// small "д" must not fall behind the capitals. The order here is not the one shown.
constexpr File kAll[] = {
    {"Море", "Волна 2.mp4", "Видео", "0:00:12.480"},
    {"Море", "Волна 10.mp4", "Видео", "0:01:05.000"},
    {"Море", "Чайки над причалом в Светлогорске ранним утром.wav", "Аудио", "0:03:20.117"},
    {"Лес", "Ёлки.jpg", "Фото", ""},
    {"Лес", "Ель.jpg", "Фото", ""},
    {"Лес", "дорога.jpg", "Фото", ""},
};

platform::Image MakeFolder() {
    return platform::look::icon([](platform::Painter& painter) {
        const auto brush = platform::Brush::solid(platform::look::kOutlineHover);
        painter.fill(platform::look::rounded({1, 3, 7, 6}, 1.5), true, brush);
        painter.fill(platform::look::rounded({1, 5, 14, 9}, 1.5), true, brush);
    });
}

// A choice in the tree sends kFolderChosen, which refills the list; the check marks there decide
// the count and whether OK is enabled. Build gives no rectangles, as OnSize places the controls.
struct LibraryDialog : LDialog {
    void Build() override {
        CreateTreeView(kFolders);
        // The first image added has index 0, the number that AddTreeItem gets below.
        GetTreeView(kFolders)->AddImage(MakeFolder());
        SetControlCommandId(kFolders, kFolderChosen, LControlEvent::SelectionChange);
        CreateListView(kFiles,
                       {{.title = "Имя", .width = 20, .stretches = true},
                        {.title = "Тип"},
                        {.title = "Длительность", .width = 13}},
                       {.checkBoxes = true, .sortable = true});
        SetListViewDefaultText(kFiles, "Здесь появятся файлы папки, которую вы выберете слева.");
        SetControlCommandId(kFiles, kFileOpened, LControlEvent::DoubleClick);
        CreateStaticText(kCount, "");
        CreateOkCancelButtons(false);

        LListItem* const root = AddTreeItem(kFolders, nullptr, "Природа", 0, 0);
        for (const char* folder : {"Море", "Горы", "Лес"}) AddTreeItem(kFolders, root, folder, 0, 0);
        AddTreeItem(kFolders, nullptr, "Город", 0, 0);
    }
    void OnSize(platform::Size size) override {
        // At 640 by 360 the tree ends at 200 and the list runs from 208 to 208 + 416 = 624, a
        // margin of 16. Both end at 300, which leaves 60 for the count and the buttons.
        SetControlRect(kFolders, {16, 16, 184, size.h - 76});
        SetControlRect(kFiles, {208, 16, size.w - 224, size.h - 76});
        SetControlRect(kCount, {16, size.h - 37, 150, kButtonHeight});
        PlaceDialogButtons({0, 0, size.w, size.h});
    }
    void OnCommand(int id, int notifyCode) override {
        if (id == kFolderChosen) ShowFolder();
        if (id == kFileOpened) {
            // Read while the list still has its rows and selection, and kept in a member so that
            // it can be returned after the dialog has ended.
            opened = GetListItemText(kFiles, GetListViewSelection(kFiles));
            EndDialog(kCommandOK);
        }
        LDialog::OnCommand(id, notifyCode);
    }
    void UpdateControls() override {
        int checked = 0;
        for (int row = 0; row < GetListViewRowCount(kFiles); ++row)
            checked += GetListView(kFiles)->GetRow(row)->checked;
        SetStaticText(kCount, "Отмечено: " + std::to_string(checked));
        EnableControl(kCommandOK, checked > 0);
    }
    void ShowFolder() {
        // With nothing selected, or a folder that no file names, such as "Горы", the list stays
        // empty. Refilling makes new rows, so earlier check marks are gone.
        const LListItem* const folder = GetSelectedTreeItem(kFolders);
        DeleteAllListViewRows(kFiles);
        for (const File& file : kAll) {
            if (folder && folder->Text() == file.folder) AddListViewRow(kFiles, {file.name, file.kind, file.length});
        }
        GetListView(kFiles)->SortRows();
    }

    std::string opened;
};

// Runs the dialog from a posted call, since RunModal returns only when it ends, and lets the
// script act meanwhile. The script has to close the dialog itself, or the last wait fails. The
// result stays empty unless a file was opened.
std::string Open(const std::function<void(Driver&, LibraryDialog&)>& script) {
    const platform::App app("test");
    LibraryDialog dialog;
    bool over = false;
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  platform::post([&] {
                      dialog.RunModal(nullptr, {.width = 640, .height = 360, .title = "Библиотека"});
                      over = true;
                  });
                  user.waitFor([&] { return dialog.IsVisible(); });
                  script(user, dialog);
                  EXPECT_TRUE(user.waitFor([&] { return over; }));
              }),
              0);
    return dialog.opened;
}

}  // namespace

TEST(Gallery, LibraryWithTheKeyboardAlone) {
    EXPECT_EQ(Open([](Driver& user, LibraryDialog& dialog) {
                  user.grab({}, GalleryPath("library_empty"));
                  // The tree sorts its items, so "Город" comes before "Природа". Two Downs reach
                  // "Природа", Right opens it, and "мо" finds "Море" inside.
                  for (const char* key : {"Down", "Down", "Right"}) user.key(key);
                  user.type("мо");
                  // Space checks rows 0 and 2. Up then goes to row 1, which is "Волна 10.mp4"
                  // because numbers are compared as numbers; letter by letter it would be "Волна
                  // 2.mp4". Return sends the same command as a double click.
                  for (const char* key : {"Tab", "Down", "Space", "Down", "Down", "Space"}) user.key(key);
                  EXPECT_EQ(dialog.GetLabelText(kCount), "Отмечено: 2");
                  user.grab({}, GalleryPath("library_keyboard"));
                  user.key("Up");
                  user.key("Return");
              }),
              "Волна 10.mp4");
}

TEST(Gallery, LibraryWithTheMouseAlone) {
    // Rows are 24 high and the point is in the middle of one. The list has a header of the same
    // height, hence 1.5: row 2 is at 3.5 * 24 = 84, and row -1 is the header at 12.
    const auto row = [](int id, double x, int index) {
        return platform::Target{.tag = id, .at = Point{x, (index + (id == kFiles ? 1.5 : 0.5)) * 24}};
    };
    EXPECT_EQ(Open([&](Driver& user, LibraryDialog&) {
                  // Opens "Природа" at its arrow. The sorted rows are then "Город", "Природа",
                  // "Горы", "Лес" and "Море", so row 3 is "Лес".
                  user.click(row(kFolders, 16, 1));
                  user.click(row(kFolders, 90, 3));
                  user.click(row(kFiles, 17, 2));
                  // The files stand as "дорога", "Ёлки", "Ель". This click on the header turns the
                  // order round, which brings "Ель.jpg" to row 0 for the double click.
                  user.click(row(kFiles, 90, -1));
                  user.grab({}, GalleryPath("library_mouse"));
                  user.click(row(kFiles, 90, 0));
                  user.click(row(kFiles, 90, 0), 0, 0, 2);
              }),
              "Ель.jpg");
}

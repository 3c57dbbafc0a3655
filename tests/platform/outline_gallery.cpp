// Saves pictures of lists and trees in all their states, like gallery.cpp.
#include <QApplication>
#include <QWidget>

#include <gtest/gtest.h>

#include "platform/paint.h"
#include "tests/platform/outline_source.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;

namespace {

constexpr Colour kViolet{0.55f, 0.36f, 0.8f}, kGreen{0.2f, 0.6f, 0.35f}, kYellow{0.95f, 0.7f, 0.2f};

// Makes one image in two resolutions, 16 by 16 pixels for scale 1 and 32 by 32 for scale 2, so
// that the pictures are sharp on either kind of screen.
Image icon(Colour colour) {
    Image image;
    for (const int scale : {1, 2}) {
        const int side = 16 * scale;
        // Four bytes for each pixel, all zero at first, so what the band below doesn't cover stays
        // transparent. The larger size takes 32 * 32 * 4 = 4096 bytes.
        std::vector<uint8_t> memory(static_cast<size_t>(side) * side * 4);
        const PixelView pixels{memory.data(), side, side, ptrdiff_t{4} * side};
        // The band leaves 2 of 16 pixels free above and below, or 4 of 32 at scale 2.
        Painter(pixels).fill({0, 2.0 * scale, 1.0 * side, 12.0 * scale}, Brush::solid(colour));
        if (image) {
            image.addSize(Image(pixels, scale));
        } else {
            image = Image(pixels, scale);
        }
    }
    return image;
}

struct Files : NodeSource {
    Files() {
        const struct {
            const char *name, *kind, *length, *track;
        } rows[] = {{"Летний отпуск, Сочи 2024.mp4", "Видео", "00:12:41", "Дорожка 1"},
                    {"Интервью с режиссёром, второй дубль без звука (исправленный).mov", "Видео", "01:02:07", "Нет"},
                    {"Фон.wav", "Звук", "00:03:00", "Дорожка 1"},
                    {"Титры", "Композиция", "00:00:25", "Нет"},
                    {"Логотип.png", "Изображение", "", "Нет"},
                    {"Шум улицы.flac", "Звук", "00:08:12", "Дорожка 3"}};
        for (const auto& row : rows) {
            // The texts follow the numbers of the columns, not their places on screen. The second
            // is empty, since that column shows only a check box.
            Node& node = root.add({row.name, "", row.kind, row.length, row.track, "Обзор"});
            // The new row is already counted, so the first, third and fifth rows are checked.
            node.checked = root.inside.size() % 2;
            node.image = icon(std::string(row.kind) == "Звук" ? kGreen : kViolet);
        }
    }
};

struct Folders : NodeSource {
    explicit Folders(bool withImages) {
        // These references stay good while more rows are added, because each node has its own
        // allocation.
        Node& nature = root.add({"Природа"});
        Node& sea = nature.add({"Море"});
        for (const char* name : {"Волны", "Берег", "Чайки"}) sea.add({name});
        nature.add({"Лес"});
        root.add({"Город"}).add({"Улицы"});
        root.add({"Люди"});
        sea.inside[1]->checked = true;
        if (withImages) addImages(root);
    }
    // Rows that contain others get yellow icons, the rest violet ones. The root gets one too, but
    // it isn't shown.
    static void addImages(Node& node) {
        node.image = icon(node.inside.empty() ? kViolet : kYellow);
        for (const auto& child : node.inside) addImages(*child);
    }
};

}  // namespace

TEST(Gallery, Lists) {
    const App app("gallery");
    const auto window = makeRef<TestWindow>(Rect{0, 0, 860, 480}), other = makeRef<TestWindow>(Rect{900, 0, 100, 100});
    window->setTitle("Lists");

    struct List : OutlineView {
        using OutlineView::OutlineView;
        bool dragRows(const std::vector<Row>&, std::vector<DragItem>& out) override {
            // One empty item is enough to let a drag begin; nothing here reads its data.
            out.emplace_back();
            return true;
        }
    };
    Files files;
    const auto list = makeRef<List>(files, Rect{16, 16, 828, 180}), off = makeRef<List>(files, Rect{16, 388, 828, 76});
    for (const auto& view : {list, off}) {
        view->setColumns({{.title = "Имя", .minWidth = 100, .stretches = true, .editable = true},
                          {.cell = Column::Check, .width = 20, .userSized = false},
                          {.title = "Тип", .width = 90},
                          {.title = "Длительность", .align = TextBox::Right, .width = 90},
                          {.cell = Column::PullDown, .title = "Звук", .width = 100},
                          {.cell = Column::Push, .width = 70}});
        // Shows the check boxes first. Columns keep their numbers, so the sort mark set below
        // still belongs to the name.
        view->moveColumn(1, 0);
        view->setSortable(true);
        view->setSort(0, true);
        view->setRules(true, true);
        view->reload();
        view->select({1}, false);
        window->content()->insert(view);
    }
    list->tag = 1;
    off->setEnabled(false);

    Folders plain(false), pictures(true);
    const auto addTree = [&](NodeSource& source, double x, Column::CellKind kind) {
        const auto tree = makeRef<OutlineView>(source, Rect{x, 212, 265, 160});
        tree->showHeader(false);
        tree->setColumns({{.cell = kind, .width = 200, .stretches = true}});
        tree->reload();
        // The order matters: only when the first row is open does row 1 mean "Море", which is
        // opened next. Row 2 is then "Волны".
        tree->expand(tree->rowAt(0), true);
        tree->expand(tree->rowAt(1), true);
        tree->select({2}, false);
        window->content()->insert(tree);
    };
    addTree(plain, 16, Column::Text);
    addTree(pictures, 297, Column::Text);
    addTree(pictures, 579, Column::Check);
    window->show();

    const auto row = [](int index, double x = 100) {
        // The header takes 24 and half a row 12, so row 3 is hit at 36 + 72 = 108.
        return Target{.window = "Lists", .tag = 1, .at = Point{x, 36.0 + 24 * index}};
    };
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.click(row(1));
                  user.click(row(3), 0, Shift);
                  // Rests the pointer near the right end, over the column of buttons, in a row
                  // that isn't selected.
                  user.moveTo(row(4, 780));
                  user.grab({}, GalleryPath("lists"));
                  user.key("Down");
                  for (const char* name : {"lists_check", "lists_menu", "lists_push"}) {
                      // Each Right takes the keyboard one cell further, and each stop gets its
                      // picture.
                      user.key("Right");
                      user.grab({}, GalleryPath(name));
                  }
                  user.key("F2");
                  user.grab({}, GalleryPath("lists_edit"));
                  // The editor has to close before the clicks and the drag that follow.
                  user.key("Escape");

                  user.click(row(0));
                  user.click(row(2), 0, Shift);
                  user.press(row(1));
                  user.moveTo(row(5));
                  user.onMain([&] {
                      // The dragged rows are drawn in a top-level window of their own. It is known
                      // by its height, as the main window has 480.
                      for (QWidget* shown : QApplication::topLevelWidgets()) {
                          if (shown->isVisible() && shown->height() < 60)
                              shown->grab().save(GalleryPath("lists_drag").c_str());
                      }
                  });
                  user.releaseButton();
                  user.onMain([&] { other->show(); });
                  // The system activates a window some time after show, and only then does the
                  // first one look inactive.
                  user.waitFor([&] { return other->isKey(); });
                  user.grab({.window = "Lists"}, GalleryPath("lists_inactive"));
              }),
              0);
}

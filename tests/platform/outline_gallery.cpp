// Lists and trees as pictures, made like those of gallery.cpp.
#include <cstdlib>

#include <gtest/gtest.h>

#include "platform/controls.h"
#include "platform/paint.h"
#include "tests/platform/outline_source.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;

namespace {

std::string pathOf(const std::string& name) {
    const char* const wanted = std::getenv("GALLERY");
    return (wanted ? wanted : ScratchFolder()) + "/" + name + ".png";
}

// A small picture with a play sign.
Image icon(Colour colour) {
    Image image;
    for (const int scale : {1, 2}) {
        std::vector<uint8_t> memory(static_cast<size_t>(16 * scale) * 16 * scale * 4);
        const PixelView pixels{memory.data(), 16 * scale, 16 * scale, ptrdiff_t{64} * scale};
        Painter painter(pixels);
        painter.concat({.a = 1.0 * scale, .d = 1.0 * scale});
        painter.fill({0, 2, 16, 12}, Brush::solid(colour));
        Path sign;
        sign.moveTo({6, 5});
        sign.lineTo({11, 8});
        sign.lineTo({6, 11});
        sign.close();
        painter.fill(sign, true, Brush::solid({1, 1, 1}));
        const Image made(pixels, scale);
        if (image)
            image.addSize(made);
        else
            image = made;
    }
    return image;
}

}  // namespace

TEST(Gallery, Lists) {
    const App app("gallery");
    const auto window = makeRef<TestWindow>(Rect{0, 0, 860, 560});
    NodeSource files, tree, plain;
    const Image video = icon({0.55f, 0.36f, 0.8f}), sound = icon({0.2f, 0.6f, 0.35f});
    const struct {
        const char *name, *kind, *length, *track;
        bool checked;
    } rows[] = {
        {"Летний отпуск, Сочи 2024.mp4", "Видео", "00:12:41", "Дорожка 1", true},
        {"Интервью с режиссёром, второй дубль без звука (исправленный).mov", "Видео", "01:02:07", "Дорожка 2", false},
        {"Фон.wav", "Звук", "00:03:00", "Дорожка 1", true},
        {"Титры", "Композиция", "00:00:25", "Нет", false},
        {"Логотип.png", "Изображение", "", "Нет", true},
        {"Шум улицы.flac", "Звук", "00:08:12", "Дорожка 3", false}};
    for (const auto& row : rows) {
        Node& node = files.root.add({row.name, "", row.kind, row.length, row.track, "Обзор"});
        node.checked = row.checked;
        node.image = std::string(row.kind) == "Звук" ? sound : video;
    }
    const auto list = makeRef<OutlineView>(files, Rect{16, 16, 828, 220});
    list->setColumns({{.title = "Имя", .minWidth = 100, .stretches = true, .editable = true},
                      {.cell = Column::Check, .width = 20, .userSized = false},
                      {.title = "Тип", .width = 90},
                      {.title = "Длительность", .align = TextBox::Right, .width = 90},
                      {.cell = Column::PullDown, .title = "Звук", .width = 100},
                      {.cell = Column::Push, .width = 70}});
    list->moveColumn(1, 0);
    list->setSortable(true);
    list->setSort(0, true);
    list->setRules(true, true);
    list->reload();
    list->tag = 1;
    window->content()->insert(list);

    Node& nature = tree.root.add({"Природа"});
    Node& sea = nature.add({"Море"});
    for (const char* name : {"Волны", "Берег", "Чайки"}) sea.add({name});
    nature.add({"Лес"});
    Node& city = tree.root.add({"Город"});
    city.add({"Улицы"});
    tree.root.add({"Люди"});
    for (const bool withImages : {false, true}) {
        const auto view = makeRef<OutlineView>(tree, Rect{withImages ? 300.0 : 16.0, 252, 268, 200});
        view->showHeader(false);
        view->setColumns({{.width = 200, .stretches = true}});
        view->reload();
        view->expand(&nature, true);
        view->expand(&sea, true);
        view->select({2}, false);
        view->tag = withImages ? 3 : 2;
        window->content()->insert(view);
    }
    for (int i = 0; i < 100; ++i) plain.root.add({"Кадр " + std::to_string(i + 1), std::to_string(i * 40) + " мс"});
    const auto frames = makeRef<OutlineView>(plain, Rect{584, 252, 260, 200});
    frames->setColumns(
        {{.title = "Кадр", .stretches = true}, {.title = "Время", .align = TextBox::Right, .width = 70}});
    frames->reload();
    frames->tag = 4;
    window->content()->insert(frames);
    const auto off = makeRef<OutlineView>(files, Rect{16, 468, 400, 76});
    off->setColumns({{.title = "Имя", .stretches = true}, {.cell = Column::Check, .width = 20}, {.title = "Тип"}});
    off->reload();
    off->select({1}, false);
    off->setEnabled(false);
    window->content()->insert(off);
    window->show();

    window->setTitle("Lists");
    const auto other = makeRef<TestWindow>(Rect{900, 0, 100, 100});
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.click({.tag = 1, .at = Point{100, 60}});
                  user.click({.tag = 1, .at = Point{100, 110}}, 0, Shift);
                  user.grab({}, pathOf("lists"));
                  user.onMain([&] { list->edit(0, 0); });
                  user.grab({}, pathOf("lists_edit"));
                  user.key("Escape");
                  user.onMain([&] { other->show(); });
                  user.waitFor([&] { return other->isKey(); });
                  user.grab({.window = "Lists"}, pathOf("lists_inactive"));
              }),
              0);
}
